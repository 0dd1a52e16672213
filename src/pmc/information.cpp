#include "pmc/information.h"

#include <algorithm>

#include <kalep/pmc.h>

#include "core/handle/frame.h"
#include "core/pmc/mailbox.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr i16 NO_PATH = 45; // for path -1, which other functions take for the selected one
constexpr u32 LANGUAGES = 15;

std::span<const PmcPath> paths_of(const HandleRecord& record)
{
    const PmcNodeWorkArea& node = *record.pmc_handle_area->node;
    return {node.paths, node.path_count};
}

std::span<const PmcProgramRecord> programs_of(const HandleRecord& record, const PmcPath& path)
{
    return {record.pmc_handle_area->node->programs + path.first_program, path.program_count};
}

i16 select(HandleRecord& record, const PmcPath* path)
{
    if (!path) return RC_NOT_AVAILABLE;
    if (path->unit_type == SAFETY_PMC && !pmc_has_safety_pmc(record)) return RC_UNKNOWN;
    record.pmc_handle_area->path = path->index;
    record.pmc_handle_area->program = 0;
    return RC_OK;
}

} // namespace

// ---- Paths -------------------------------------------------------------------------------------------

i16 pmc_get_number_of_pmc_impl(HandleRecord& record, u32* count)
{
    pmc_enter_memory(record);
    if (paths_of(record).empty()) return RC_NOT_AVAILABLE;
    *count = paths_of(record).size();
    return RC_OK;
}

i16 pmc_get_unit_type_impl(HandleRecord& record, i32 index, u32* type)
{
    pmc_enter_memory(record);
    const PmcPath* path = pmc_path(record, index);
    if (!path) return RC_NOT_AVAILABLE;
    *type = path->unit_type;
    return RC_OK;
}

i16 pmc_get_pmc_unit_types_impl(HandleRecord& record, u32* types, i32* count)
{
    pmc_enter_memory(record);
    const std::span paths = paths_of(record);
    if (paths.empty()) return RC_NOT_AVAILABLE;
    *count = std::clamp<i32>(*count, 0, paths.size());
    std::ranges::transform(paths.first(*count), types, &PmcPath::unit_type);
    return RC_OK;
}

i16 pmc_search_unit_type_impl(HandleRecord& record, u32 type, u32* index)
{
    pmc_enter_memory(record);
    const PmcPath* path = pmc_path_of_unit(record, type);
    if (!path) return RC_NOT_AVAILABLE;
    *index = path->index;
    return RC_OK;
}

i16 pmc_select_pmc_impl(HandleRecord& record, i32 path)
{
    pmc_enter_memory(record);
    if (path == -1) return NO_PATH;
    return path < 0 ? i16{RC_NOT_AVAILABLE} : select(record, pmc_path(record, path));
}

i16 pmc_select_pmc_unit_impl(HandleRecord& record, u32 type)
{
    pmc_enter_memory(record);
    return select(record, pmc_path_of_unit(record, type));
}

i16 pmc_get_current_pmc_impl(HandleRecord& record, u32* index)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    *index = path->index;
    return RC_OK;
}

i16 pmc_get_current_pmc_unit_impl(HandleRecord& record, u32* type)
{
    return pmc_get_unit_type_impl(record, -1, type);
}

// ---- Programs ----------------------------------------------------------------------------------------

namespace
{

i16 read_program_number(HandleRecord& record, i32 place, u32* number)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    if (place < 0 || place >= path->program_count) return RC_NUMBER;
    *number = programs_of(record, *path)[place].number;
    return RC_OK;
}

i16 find_program(HandleRecord& record, u32 number, u32* place)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    const std::span programs = programs_of(record, *path);
    const auto found = std::ranges::find(programs, number, &PmcProgramRecord::number);
    if (found == programs.end()) return RC_NUMBER;
    *place = found - programs.begin();
    return RC_OK;
}

i16 select_program(HandleRecord& record, i32 place)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    if (place < 0 || place >= path->program_count) return RC_NUMBER;
    record.pmc_handle_area->program = static_cast<u16>(place);
    return RC_OK;
}

} // namespace

i16 pmc_get_number_of_ladder_impl(HandleRecord& record, u32* count)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    *count = path->program_count;
    return RC_OK;
}

i16 pmc_get_divided_ladders_impl(HandleRecord& record, u32* numbers, u32* count)
{
    const PmcPath* path = pmc_enter_memory(record);
    if (!path) return RC_NOT_AVAILABLE;
    *count = std::min<u32>(*count, path->program_count);
    std::ranges::transform(programs_of(record, *path).first(*count), numbers, &PmcProgramRecord::number);
    return RC_OK;
}

i16 pmc_select_divided_ladder_impl(HandleRecord& record, u32 number)
{
    u32 place;
    if (i16 failed = find_program(record, number, &place)) return failed;
    return select_program(record, place);
}

i16 pmc_get_current_divided_ladder_impl(HandleRecord& record, u32* number)
{
    return read_program_number(record, record.pmc_handle_area->program, number);
}

// ---- Versions and alarms -----------------------------------------------------------------------------

i16 pmc_read_pmc_software_version_impl(HandleRecord& record, u8* version)
{
    const PmcPath* path = pmc_enter(record);
    if (!path) return RC_NOT_AVAILABLE;
    return pmc_ask(record, {.code = 0x01, .params = {path->index}}, std::span(version, 12));
}

i16 pmc_get_alarm_status_impl(HandleRecord& record, i32 index, u32* status)
{
    pmc_enter(record);
    const PmcPath* path = pmc_path(record, index);
    if (!path) return RC_NOT_AVAILABLE;
    return pmc_ask(record, {.code = 0x03, .params = {path->index}}, *status);
}

i16 pmc_rdalmmsg_impl(HandleRecord& record, i32 start, u16* count, u16* next, char (*messages)[128])
{
    const PmcPath* path = pmc_enter(record);
    const i64 last = i64{start} + *count - 1;
    if (start < 1 || *count < 1 || last > INT32_MAX) return RC_DATA;
    if (!path) return RC_NOT_AVAILABLE;
    u16 total = 0;
    for (i64 number = start; number <= last; ++number) {
        struct {
            u16 count, next;
            char text[PMC_SCRATCH_SIZE - 4];
        } answer{};
        const u32 language = record.pmc_handle_area->language;
        const PmcReply reply =
            pmc_ask_up_to(record, {.code = 0x02, .params = {path->index, number, language}}, answer);
        if (reply != RC_OK) return reply;
        const bool has_text = reply.length > 4;
        if (has_text) {
            copy_string(answer.text, *messages++);
            total += answer.count;
        }
        *count = total;
        *next = answer.next;
        if (!has_text || answer.next == 0 || answer.next == 0xFFFF) break;
    }
    return RC_OK;
}

// ---- The handle's state ------------------------------------------------------------------------------

i16 pmc_set_language_impl(HandleRecord& record, u32 language)
{
    pmc_enter_memory(record);
    if (paths_of(record).empty()) return RC_NOT_AVAILABLE;
    if (language >= LANGUAGES) return RC_NUMBER;
    record.pmc_handle_area->language = language;
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_get_number_of_pmc(u16 handle, u32* count)
{
    return framed<pmc_get_number_of_pmc_impl>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_unit_type(u16 handle, i32 path, u32* type)
{
    return framed<pmc_get_unit_type_impl>(handle, path, type);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_pmc_unit_types(u16 handle, u32* types, i32* count)
{
    return framed<pmc_get_pmc_unit_types_impl>(handle, types, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_unit_type(u16 handle, u32 type, u32* path)
{
    return framed<pmc_search_unit_type_impl>(handle, type, path);
}

KALEP_EXPORT i16 KALEP_CALL pmc_select_pmc(u16 handle, i32 path)
{
    return framed<pmc_select_pmc_impl>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL pmc_select_pmc_unit(u16 handle, u32 type)
{
    return framed<pmc_select_pmc_unit_impl>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_current_pmc(u16 handle, u32* path)
{
    return framed<pmc_get_current_pmc_impl>(handle, path);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_current_pmc_unit(u16 handle, u32* type)
{
    return framed<pmc_get_current_pmc_unit_impl>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_number_of_ladder(u16 handle, u32* count)
{
    return framed<pmc_get_number_of_ladder_impl>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_divided_ladders(u16 handle, u32* numbers, u32* count)
{
    return framed<pmc_get_divided_ladders_impl>(handle, numbers, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_divided_ladder(u16 handle, i32 place, u32* number)
{
    return framed<read_program_number>(handle, place, number);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_divided_ladder(u16 handle, u32 number, u32* place)
{
    return framed<find_program>(handle, number, place);
}

KALEP_EXPORT i16 KALEP_CALL pmc_select_program_number(u16 handle, i32 place)
{
    return framed<select_program>(handle, place);
}

KALEP_EXPORT i16 KALEP_CALL pmc_select_divided_ladder(u16 handle, u32 number)
{
    return framed<pmc_select_divided_ladder_impl>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_current_program_number(u16 handle, u32* place)
{
    return framed(handle, {place}, [&](HandleRecord& record) -> i16 {
        if (!pmc_enter_memory(record)) return RC_NOT_AVAILABLE;
        *place = record.pmc_handle_area->program;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_current_divided_ladder(u16 handle, u32* number)
{
    return framed<pmc_get_current_divided_ladder_impl>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL pmc_local_program_number_to_global(u16 handle, i32 path, i32 place, u32* global)
{
    return framed(handle, {global}, [&](HandleRecord& record) -> i16 {
        pmc_enter_memory(record);
        const PmcPath* found = path < 0 ? nullptr : pmc_path(record, path);
        if (!found) return RC_NOT_AVAILABLE;
        if (place < 0 || place >= found->program_count) return RC_NUMBER;
        *global = found->first_program + place;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_global_program_number_to_local(u16 handle, i32 global, u32* path, u32* place)
{
    return framed(handle, {path, place}, [&](HandleRecord& record) -> i16 {
        pmc_enter_memory(record);
        const std::span paths = paths_of(record);
        if (paths.empty()) return RC_NOT_AVAILABLE;
        const auto found = std::ranges::find_if(paths, [&](const PmcPath& candidate) {
            const i32 first = candidate.first_program;
            return global >= first && global < first + candidate.program_count;
        });
        if (found == paths.end()) return RC_NUMBER;
        *path = found->index;
        *place = global - found->first_program;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_pmc_software_version(u16 handle, u8* version)
{
    return framed<pmc_read_pmc_software_version_impl>(handle, version);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_instruction_set_version(u16 handle, u32* version)
{
    return framed(handle, {version}, [&](HandleRecord& record) -> i16 {
        const PmcPath* path = pmc_enter(record);
        if (!path) return RC_NOT_AVAILABLE;
        return pmc_ask(record, {.code = 0xA5, .params = {path->index}}, *version);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_alarm_status(u16 handle, i32 path, u32* status)
{
    return framed<pmc_get_alarm_status_impl>(handle, path, status);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_common_memory_group(u16 handle, i32 path, u32* group)
{
    return framed(handle, {group}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        const PmcPath* found = path < -1 ? nullptr : pmc_path(record, path);
        if (!found) return RC_NOT_AVAILABLE;
        return pmc_ask(record, {.code = 0xAA, .params = {found->index}}, *group);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdalmmsg(u16 handle, i16 start, u16* count, u16* next, char (*messages)[128])
{
    return framed<pmc_rdalmmsg_impl>(handle, start, count, next, messages);
}

namespace
{

i16 read_alarm_numbers(HandleRecord& record, i32 count, u32* read, u32* numbers)
{
    pmc_enter(record);
    if (count < 1) return RC_LENGTH;
    *read = 0;
    struct {
        u32 count;
        u32 numbers[PMC_SCRATCH_SIZE / 4 - 1];
    } answer;
    const PmcReply reply = pmc_ask_up_to(record, {.code = 0xB4, .params = {count}}, answer);
    if (reply != RC_OK) return reply;
    if (reply.length < 4 || reply.length < 4 * (std::uint64_t{answer.count} + 1)) return RC_SYSTEM;
    std::copy_n(answer.numbers, std::min<u32>(count, answer.count), numbers);
    *read = answer.count;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_read_alarm_number(u16 handle, i32 count, u32* read, u32* numbers)
{
    return framed<read_alarm_numbers>(handle, count, read, numbers);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochain_alarm_info(u16 handle, u8* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (!pmc_enter(record)) return RC_NOT_AVAILABLE;
        return pmc_ask(record, {.code = 0xCC}, std::span(info, 192));
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_set_language(u16 handle, u32 language)
{
    return framed<pmc_set_language_impl>(handle, language);
}

KALEP_EXPORT i16 KALEP_CALL pmc_getdtailerr(u16 handle, u16* details)
{
    return framed(handle, {details}, [&](HandleRecord& record) -> i16 {
        details[0] = record.pmc_handle_area->detail1;
        details[1] = record.pmc_handle_area->detail2;
        return RC_OK;
    });
}

// ---- Without a handle --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_number_of_pmc_path(u32* count)
{
    if (!count) return RC_DATA;
    *count = pmc_known_paths().count;
    return RC_OK;
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_pmc_path_types(u32* types)
{
    if (!types) return RC_DATA;
    const PmcKnownPaths paths = pmc_known_paths();
    std::copy_n(paths.unit_types, paths.count, types);
    return RC_OK;
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_font_information(const u32** fonts)
{
    static constexpr u32 NO_FONTS = 0;
    if (!fonts) return RC_DATA;
    *fonts = &NO_FONTS;
    return RC_OK;
}
