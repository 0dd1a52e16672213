#include "cnc/axes/commanded_values.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "cnc/status/modal.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/numbers.h"
#include "core/tables/command_buffer.h"
#include "core/tables/consistent.h"
#include "core/tables/gcode_tables.h"
#include "core/tables/modal_values.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

using std::operator""sv;

constexpr i16 ALL = -1;                 // of the first kind of types; the others follow with -2 and -3
constexpr i32 OTHERS = 100, AXES = 200; // where their types begin

constexpr i32 kernel_block(i16 block)
{
    return block < 0 ? CURRENT_BLOCK : block;
}

// What a table reader's failure means to callers.
i16 result_of(i32 failure)
{
    return failure == INDEX_OUT_OF_RANGE ? RC_ATTRIBUTE : failure == NOT_FOUND ? RC_NUMBER : RC_SYSTEM;
}

// ---- Commanded values --------------------------------------------------------------------------------

// Types of letters: 0 to 25 are A to Z, then come the second to the fifth M code of a block.
constexpr i32 LATER_M_CODES = 24; // and the number of the M code
constexpr i32 TWO_LETTERS = 30;

constexpr bool is_letter(u8 character)
{
    return character >= 'A' && character <= 'Z';
}

Command64Record command_of(const ModalValueItem& item, i32 number)
{
    return {.letter = item.letter,
            .number = static_cast<u8>(number),
            .flags = static_cast<u16>(item.flags),
            .decimals = item.decimals,
            .value = item.value};
}

bool is_of_type(const CmdBufferItem& item, i32 type)
{
    if (item.letter == 'M' && item.number > 1 && item.number + LATER_M_CODES == type) return true;
    if (type == TWO_LETTERS)
        return is_letter(item.second_letter) && std::ranges::count("ABCUVWM"sv, item.letter);
    return item.letter == 'A' + type && !item.second_letter;
}

i16 read_cmd_by_letter(HandleRecord& record, i32 type, i32 block, std::span<Command64Record> values,
                       u32& count)
{
    const CmdItems programmed = current_cmd_items(record, record.path_index);
    std::span items = programmed.all();
    if (type != ALL) {
        const auto found =
            std::ranges::find_if(items, [=](const CmdBufferItem& item) { return is_of_type(item, type); });
        if (found == items.end()) return RC_NUMBER;
        items = {found, 1};
    }
    ModalValueItem read[std::size(programmed.items)];
    const std::span room(read, std::min(std::size(read), values.size()));
    const i32 failed =
        read_item_values(record, ModalSet::foreground, record.path_index, block, items, room, count);
    if (failed == TABLE_ABSENT) return RC_UNKNOWN;
    if (failed) return result_of(failed);
    for (u32 i = 0; i < count; ++i) {
        const bool first_m_code = read[i].letter == 'M' && read[i].number == 0;
        values[i] = command_of(read[i], first_m_code ? 1 : read[i].number);
    }
    return RC_OK;
}

i16 read_cmd_modal_values(HandleRecord& record, i32 type, i32 block, std::span<Command64Record> values,
                          u32& count)
{
    if (type > TWO_LETTERS) return RC_NUMBER;
    ModalValueItem read[20];
    u32 entries;
    if (i32 failed =
            read_modal_value_table(record, ModalSet::foreground, record.path_index, block, read, entries))
        return result_of(failed);

    count = 0;
    i32 m_codes = 0;
    for (const ModalValueItem& item : std::span(read, entries)) {
        const bool two_letters = is_letter(item.second_letter);
        const bool m_code = item.letter == 'M' && !item.second_letter;
        if (m_code) ++m_codes;
        const bool wanted = type == ALL || item.letter == 'A' + type ||
                            (type == TWO_LETTERS && two_letters) ||
                            (m_code && m_codes > 1 && m_codes + LATER_M_CODES == type);
        if (!wanted) continue;
        values[count++] = command_of(item, m_code ? m_codes : two_letters ? item.number : 0);
        if (type != ALL || count == values.size()) break;
    }
    return RC_OK;
}

i16 read_cmd_by_axis(HandleRecord& record, i32 axis, i32 block, std::span<Command64Record> values, u32& count)
{
    ModalValueItem read[MAX_AXES];
    u32 axes;
    if (i32 failed =
            read_axis_modal_values(record, ModalSet::foreground, record.path_index, block, axis, read, axes))
        return result_of(failed);
    count = 0;
    for (const ModalValueItem& item : std::span(read, axes))
        if (item.flags & VALUE_COMMANDED && count < values.size())
            values[count++] = command_of(item, item.number);
    return RC_OK;
}

// ---- More about the blocks ---------------------------------------------------------------------------

constexpr PathField<i32> read_repeat_count{{.symbol = 152, .row = 4}};
constexpr PathField<u16> read_repeat_state_word{{.symbol = 130, .row = 4}};
constexpr PathField<i16> read_coord_system_number{{.symbol = 134, .row = 4}};
constexpr PathField<i32[2]> read_next_block_words{{.symbol = 81, .row = 8}};

} // namespace

// ---- G codes -----------------------------------------------------------------------------------------

i16 read_gcodes(HandleRecord& record, i16 type, i16 block, std::span<GCodeNumberItem> codes, u32& count)
{
    if (block > 2) return RC_ATTRIBUTE;
    if (codes.empty()) return RC_LENGTH;
    const bool one_shot = type == -2 || type >= OTHERS;
    if (type < -2 || type >= OTHERS + static_cast<i32>(ONE_SHOT_GROUPS)) return RC_NUMBER;
    const i32 first = one_shot ? OTHERS : 0;
    const i32 group = type < 0 ? -1 : type - first;

    GCodeItem items[MAX_GCODE_GROUPS];
    const std::span room(items, std::min(std::size(items), codes.size()));
    u32 read;
    const auto read_table = one_shot ? read_gcode_ext_table : read_gcode_table;
    if (i32 failed = read_table(record, ModalSet::foreground, record.path_index, kernel_block(block), group,
                                room, read))
        return result_of(failed);
    for (u32 i = 0; i < read; ++i) {
        const GCodeItem& item = items[i];
        if (item.number == NO_GCODE) return RC_SYSTEM;
        codes[i] = {static_cast<u16>(first + item.group), static_cast<u16>(item.flags),
                    static_cast<i32>(item.number), static_cast<i32>(item.decimals)};
    }
    count = read;
    return RC_OK;
}

GCodeRecord format_gcode_text(const GCodeNumberItem& item)
{
    GCodeRecord code{.group = static_cast<i16>(item.group), .flags = static_cast<i16>(item.flags)};
    i32 unit = 1;
    if (item.decimals <= 9)
        for (i32 i = 0; i < item.decimals; ++i) unit *= 10;
    char text[32];
    if (unit > 1)
        std::snprintf(text, sizeof text, "G%02d.%d", item.number / unit, item.number % unit);
    else
        std::snprintf(text, sizeof text, "G%02d", item.number);
    copy_string(text, code.code);
    return code;
}

// ---- Commanded values --------------------------------------------------------------------------------

i16 cnc_rdcommand64_impl(HandleRecord& record, i16 type, i16 block, std::span<Command64Record> values,
                         u32& count)
{
    if (block > 2) return RC_ATTRIBUTE;
    if (values.empty()) return RC_LENGTH;
    const i32 of = kernel_block(block);
    switch (type) {
    case -1:
        return read_cmd_by_letter(record, ALL, of, values, count);
    case -2:
        return read_cmd_modal_values(record, ALL, of, values, count);
    case -3:
        return read_cmd_by_axis(record, ALL, of, values, count);
    }
    if (type < 0 || type >= AXES + record.node_work_area->system.max_axes) return RC_NUMBER;
    if (type >= AXES) return read_cmd_by_axis(record, type - AXES, of, values, count);
    if (type >= OTHERS) return read_cmd_modal_values(record, type - OTHERS, of, values, count);
    return read_cmd_by_letter(record, type, of, values, count);
}

i16 read_commanded_values(HandleRecord& record, i16 type, i16 block, std::span<CommandRecord> values,
                          u32& count)
{
    Command64Record read[MAX_AXES];
    const std::span room(read, std::min(std::size(read), values.size()));
    if (i16 failed = cnc_rdcommand64_impl(record, type, block, room, count)) return failed;
    const bool by_letter = type >= ALL && type < OTHERS;
    for (u32 i = 0; i < count; ++i) {
        auto [letter, number, flags, places, value] = read[i];
        if (by_letter && (number == 6 || number == 7)) number -= 4;
        u32 decimals = places;
        scale_to_9_digits(value, decimals);
        values[i] = {letter, number, flags, f64_to_i32(value), static_cast<i32>(decimals)};
    }
    return RC_OK;
}

// ---- More about the blocks ---------------------------------------------------------------------------

i16 cnc_rdrepeatval_impl(HandleRecord& record, i32* count)
{
    *count = -1;
    u16 state;
    if (read_repeat_count(record, record.path_index, *count) != 0) return RC_NO_OPTION;
    if (read_repeat_state_word(record, record.path_index, state) != 0) return RC_NOT_AVAILABLE;
    // The path must have canned cycles.
    GCodeNumberItem cycle[1];
    u32 read;
    return read_gcodes(record, path_machine_type(record) == MT_LATHE ? 9 : 8, CURRENT_BLOCK, cycle, read);
}

i16 cnc_rdrepeatval_ext_impl(HandleRecord& record, i32* count, i32* wanted)
{
    constexpr i16 L = 10;
    *count = *wanted = -1;
    if (read_repeat_count(record, record.path_index, *count) != 0) return RC_NO_OPTION;
    ModalDataItem repeats[1];
    u32 read;
    if (i16 failed = read_modal_data(record, ModalSet::foreground, L, 0, repeats, read)) return failed;
    *wanted = *count == -1 ? -1 : repeats[0].value;
    return RC_OK;
}

i16 cnc_rdcoordnum_impl(HandleRecord& record, i16* number)
{
    return read_coord_system_number(record, record.path_index, *number) == 0 ? RC_OK : RC_NO_OPTION;
}

i16 cnc_rdhdnxt_impl(HandleRecord& record, i32* first, i32* second)
{
    i32 words[2];
    if (read_next_block_words(record, record.path_index, words) != 0) return RC_BUSY;
    *first = words[0];
    *second = words[1];
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <auto read, typename Record>
i16 read_records(HandleRecord& record, i16 type, i16 block, i16* count, Record* records)
{
    if (*count < 1) return RC_LENGTH;
    const std::span room(records, static_cast<u32>(*count));
    *count = 0;
    u32 written;
    if (i16 failed = read(record, type, block, room, written)) return failed;
    *count = static_cast<i16>(written);
    return RC_OK;
}

i16 read_gcode_texts(HandleRecord& record, i16 type, i16 block, std::span<GCodeRecord> codes, u32& count)
{
    GCodeNumberItem items[MAX_GCODE_GROUPS];
    const std::span room(items, std::min(std::size(items), codes.size()));
    if (i16 failed = read_gcodes(record, type, block, room, count)) return failed;
    std::ranges::transform(room.first(count), codes.begin(), format_gcode_text);
    return RC_OK;
}

// Groups without a G code are no failure.
i16 read_gcodes_if_any(HandleRecord& record, i16 type, i16 block, i16* count, GCodeRecord* codes)
{
    constexpr i16 EVERY_GROUP = -1, END_OF_ONE_SHOTS = 200;
    GCodeRecord found[MAX_GCODE_GROUPS];
    const std::span room(found, std::clamp<i32>(*count, 0, std::size(found)));
    u32 read = 0;
    const i16 result = read_gcode_texts(record, type, block, room, read);
    if (result == RC_NUMBER && type >= 0 && type < END_OF_ONE_SHOTS) {
        const bool shown = type < static_cast<i32>(OTHERS);
        if (shown) codes[0] = {.group = type};
        *count = shown;
        return RC_OK;
    }
    if (result != RC_OK) return result;

    i16 written = 0;
    for (const GCodeRecord* next = found; next < found + read && written < *count; ++written)
        codes[written] =
            type != EVERY_GROUP || next->group == written ? *next++ : GCodeRecord{.group = written};
    *count = written;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdgcode(u16 handle, i16 type, i16 block, i16* count, GCodeRecord* codes)
{
    return framed<read_records<read_gcode_texts, GCodeRecord>>(handle, type, block, count, codes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdgcodem(u16 handle, i16 type, i16 block, i16* count, GCodeRecord* codes)
{
    return framed<read_gcodes_if_any>(handle, type, block, count, codes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcommand(u16 handle, i16 type, i16 block, i16* count, CommandRecord* values)
{
    return framed<read_records<read_commanded_values, CommandRecord>>(handle, type, block, count, values);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdcommand64(u16 handle, i16 type, i16 block, i16* count,
                                            Command64Record* values)
{
    return framed<read_records<cnc_rdcommand64_impl, Command64Record>, Gate::capability>(handle, type, block,
                                                                                         count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrepeatval(u16 handle, i32* count)
{
    return framed<cnc_rdrepeatval_impl, Gate::capability>(handle, count);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdrepeatval_ext(u16 handle, i32* count, i32* wanted)
{
    return framed<cnc_rdrepeatval_ext_impl, Gate::capability>(handle, count, wanted);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcoordnum(u16 handle, i16* number)
{
    return framed<cnc_rdcoordnum_impl, Gate::capability>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_block_status(u16 handle, BlockStatusRecord* status)
{
    return framed(handle, {status}, [&](HandleRecord& record) -> i16 {
        ModalLayout layout{};
        read_modal_layout(record, record.path_index, layout);
        const u32* const gcodes = layout.gcodes;
        // A block that isn't prepared yet shares its G codes with the one before it.
        *status = {{1, gcodes[1] != gcodes[0], gcodes[2] != gcodes[1]}};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhdnxt(u16 handle, i32* first, i32* second)
{
    return framed<cnc_rdhdnxt_impl, Gate::capability>(handle, first, second);
}

namespace
{

i16 read_canned_cycle(HandleRecord& record, CannedCycleRecord* cycle)
{
    constexpr u32 ROW = 104;
    struct Cycle {
        u8 is_active;
        CannedCycleRecord data;
    } read;
    const CncAddress address = kernel_symbol_address(record, 271);
    if (!address) return RC_NO_OPTION;
    const CncAddress row = address + ROW * record.path_index;
    const auto read_row = [&] {
        read.is_active = kread<u8>(record, row + 1);
        kread(record, row + 8, &read.data, 1);
    };
    if (read_consistently(BusyByte{record, row}, read_row) != 0) return RC_BUSY;
    if (!read.is_active) return RC_MODE;
    for (auto& entry : read.data.entries) entry.reserved = 0;
    *cycle = read.data;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_cannedcycle(u16 handle, CannedCycleRecord* cycle)
{
    return framed<read_canned_cycle>(handle, cycle);
}
