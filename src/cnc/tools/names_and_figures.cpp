#include "cnc/tools/names_and_figures.h"

#include <utility>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/text/text.h"

namespace kalep
{

// ---- Names -------------------------------------------------------------------------------------------

namespace
{

template <u32 size>
i16 read_name(HandleRecord& record, u16 command, i16 number, char* name)
{
    char answer[size];
    const i16 result = ask(record, {.command = command, .arg1 = number, .type = DATA_BYTES_4}, answer);
    if (result == RC_OK) copy_text(answer, {name, size});
    return result;
}

} // namespace

i16 cnc_rdctname_impl(HandleRecord& record, i16 number, char* name)
{
    return read_name<16>(record, 0x1084, number, name);
}

i16 cnc_rdtlname_impl(HandleRecord& record, i16 number, char* name)
{
    return read_name<13>(record, 0x1085, number, name);
}

const ToolNameList& tool_name_list(i16 list)
{
    static constexpr ToolNameList LIST_6{4, 4, 40}, LIST_7{4, 8, 80}, OTHERS{17, 10, 0};
    return list == 6 ? LIST_6 : list == 7 ? LIST_7 : OTHERS;
}

i16 cnc_rdtlmgr_name_impl(HandleRecord& record, i16 list, i16 number, i16* count, char* names)
{
    const ToolNameList& form = tool_name_list(list);
    const i16 wanted = std::exchange(*count, i16{0});
    const bool all = wanted == -1 && number == -1 && form.all > 0;
    if (wanted < 1 && !all) return RC_LENGTH;
    const i16 asked = std::min(wanted, form.in_request);
    char answer[320];
    Output room = std::span(answer).first((all ? form.all : asked) * form.name_size);
    room.record = form.name_size;
    const Question question{
        .command = 0x10CB, .arg1 = list, .arg2 = number, .arg3 = asked, .type = DATA_BYTES_4};
    const Piece read = ask_list(record, question, room);
    for (u32 i = 0; i < read.count; ++i) {
        const std::span name(answer + i * form.name_size, form.name_size);
        copy_text(std::string_view(name.data(), strnlen(name.data(), name.size())),
                  {names + i * form.name_size, form.name_size});
    }
    *count = static_cast<i16>(read.count);
    return read.result;
}

// ---- Figures and geometry ----------------------------------------------------------------------------

i16 cnc_rdcstmdecfig_impl(HandleRecord& record, u32* figures)
{
    return ask(record, {.command = 0x109E, .type = DATA_BYTES_4}, std::span(figures, 10));
}

i16 cnc_rdcstm_decfig_impl(HandleRecord& record, i16 list, i16 number, i16* count, u8* figures)
{
    constexpr i16 IN_REQUEST = 40;
    const i16 wanted = std::min(std::exchange(*count, i16{0}), IN_REQUEST);
    if (wanted < 1) return RC_LENGTH;
    const Question question{.command = 0x10CC,
                            .arg1 = list,
                            .arg2 = number,
                            .arg3 = wanted,
                            .type = DATA_BYTES_4,
                            .length = IN_REQUEST};
    const Piece read = ask_list(record, question, std::span(figures, wanted));
    *count = static_cast<i16>(read.count);
    return read.result;
}

namespace
{
constexpr i16 MAX_GEOMETRY = 100;
}

i16 cnc_rdtoolgeom_tlm_impl(HandleRecord& record, i16 number, i16* count, ToolGeometryEntry* entries)
{
    const i16 wanted = std::exchange(*count, i16{0});
    if (wanted < 1 || wanted > MAX_GEOMETRY) return RC_LENGTH;
    const Question question{
        .command = 0x10A7, .arg1 = number, .arg2 = wanted, .length = sizeof(ToolGeometryEntry)};
    const Piece read = ask_list(record, question, std::span(entries, wanted));
    *count = static_cast<i16>(read.count);
    return read.result;
}

i16 cnc_wrtoolgeom_tlm_impl(HandleRecord& record, i16 number, i16* count, const ToolGeometryEntry* entries)
{
    const i16 wanted = std::exchange(*count, i16{0});
    if (wanted < 1 || wanted > MAX_GEOMETRY) return RC_LENGTH;
    const Piece written =
        tell_list(record, {.command = 0x2107, .arg1 = number, .arg2 = wanted}, std::span(entries, wanted));
    *count = static_cast<i16>(std::min<u32>(written.count, wanted));
    return written.result;
}

// ---- States ------------------------------------------------------------------------------------------

i16 cnc_rdinterference_impl(HandleRecord& record, u16* words)
{
    return ask(record, {.command = 0x10AD, .type = DATA_BYTES, .length = 5}, std::span(words, 2));
}

i16 cnc_rdtlmgr_check_impl(HandleRecord& record, TlmgrCheckResult* check)
{
    return ask(record, {.command = 0x2120, .type = DATA_BYTES, .length = sizeof *check}, *check);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdctname(u16 handle, i16 number, char* name)
{
    return framed<cnc_rdctname_impl, Gate::capability>(handle, number, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlname(u16 handle, i16 number, char* name)
{
    return framed<cnc_rdtlname_impl, Gate::capability>(handle, number, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlmgr_name(u16 handle, i16 list, i16 number, i16* count, char* names)
{
    return framed<cnc_rdtlmgr_name_impl, Gate::capability>(handle, list, number, count, names);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspdlwaitname(u16 handle, SpindleWaitNames* names)
{
    return framed<Gate::capability>(handle, {names}, [&](HandleRecord& record) -> i16 {
        constexpr u32 PATHS = std::size(SpindleWaitNames().paths);
        struct {
            char names[8][4];
        } answer[PATHS];
        if (i16 failure = ask(record, {.command = 0x109D, .type = DATA_BYTES_4}, std::span(answer)))
            return failure;
        *names = {};
        const u32 paths = std::min<u32>(record.node_work_area->system.path_count, PATHS);
        for (u32 path = 0; path < paths; ++path)
            for (u32 i = 0; i < 8; ++i) copy_string(answer[path].names[i], names->paths[path].names[i]);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtldspcstms(u16 handle, u16* words)
{
    return framed<Gate::capability>(handle, {words}, [&](HandleRecord& record) {
        return ask_list(record, {.command = 0x109C}, std::span(words, 200)).result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcstmdecfig(u16 handle, u32* figures)
{
    return framed<cnc_rdcstmdecfig_impl, Gate::capability>(handle, figures);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcstm_decfig(u16 handle, i16 list, i16 number, i16* count, u8* figures)
{
    return framed<cnc_rdcstm_decfig_impl, Gate::capability>(handle, list, number, count, figures);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoolgeom_tlm(u16 handle, i16 number, i16* count, ToolGeometryEntry* entries)
{
    return framed<cnc_rdtoolgeom_tlm_impl>(handle, number, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtoolgeom_tlm(u16 handle, i16 number, i16* count,
                                               const ToolGeometryEntry* entries)
{
    return framed<cnc_wrtoolgeom_tlm_impl>(handle, number, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlnewstatus(u16 handle, u32* status)
{
    return framed<Gate::capability>(handle, {status}, [&](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x109F, .type = DATA_WORDS}, *status);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdinterference(u16 handle, u16* words)
{
    return framed<cnc_rdinterference_impl>(handle, words);
}

// Callers have room for six bytes.
KALEP_EXPORT i16 KALEP_CALL cnc_rdtlmgr_check(u16 handle, ToolCheckResult* check)
{
    return framed<Gate::capability>(handle, {check}, [&](HandleRecord& record) -> i16 {
        TlmgrCheckResult answer;
        if (i16 failure = cnc_rdtlmgr_check_impl(record, &answer)) return failure;
        check->word = answer.word;
        check->half = answer.first;
        return RC_OK;
    });
}
