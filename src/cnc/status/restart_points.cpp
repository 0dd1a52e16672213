#include "cnc/status/restart_points.h"

#include <algorithm>

#include "cnc/axes/positions.h"
#include "cnc/punch_tools/tool_table.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/records.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr RecordLayout LIST_ENTRY = "t245 3*x8 2*u32"_record;
constexpr RecordLayout LIST_ENTRY2 = "t245 x8 u8 x8 3*u32 4*u8 u32 12*x8"_record;
constexpr RecordLayout POINT = "5*u32 4*u16 2*(t245 3*x8) u8 x8 u16 u32"_record;
constexpr RecordLayout POINT2 = "5*u32 4*u16 2*(t245 3*x8) u8 x8 u16 u32 4*u8 u32 12*x8"_record;
constexpr RecordLayout LP_POINT = "3*u32 t246 2*x8"_record;
constexpr RecordLayout BLOCK_SELECTION = "u16 2*x8 16*(t36 u32 u16 2*x8)"_record;

// As the controller counts, whose own numbers less than 0 stay.
constexpr i32 from_1(i16 number)
{
    return number < 0 ? number : number + 1;
}

// The machine has to be one with punch functions, but the path needs no option for them.
i16 check_punch_machine(const HandleRecord& record)
{
    return check_punch_option(record) == RC_NOT_AVAILABLE ? RC_NOT_AVAILABLE : RC_OK;
}

// ---- Records with reserved fields --------------------------------------------------------------------

template <const RecordLayout& layout, typename Record>
i16 read_record(HandleRecord& record, const Question& question, Record* data)
{
    Record answer;
    if (i16 failed = ask(record, question, answer)) return failed;
    copy_fields<layout>(answer, *data);
    return RC_OK;
}

template <const RecordLayout& layout, typename Record>
Reply write_record(HandleRecord& record, Question question, const Record* data)
{
    Record sent{};
    copy_fields<layout>(*data, sent);
    question.data = sent;
    return ask(record, question);
}

template <const RecordLayout& layout, typename Entry>
i16 read_restart_list(HandleRecord& record, u16 command, i16 start, i16* count, Entry* list)
{
    constexpr i16 MOST = 20;
    constexpr u32 IN_REQUEST = 7;
    if (start < 0) return RC_DATA;
    if (*count < 1 || *count > MOST) return RC_NUMBER;
    return in_pieces(count, {.of = IN_REQUEST, .keep_count = true}, [&](u32 done, u32 n) {
        Entry answer[IN_REQUEST];
        const Piece piece = ask_list(record, {.command = command, .arg1 = start + done, .arg2 = n},
                                     room_for(std::span(answer, n)));
        for (u32 i = 0; i < piece.count; ++i) copy_fields<layout>(answer[i], list[done + i]);
        return piece;
    });
}

} // namespace

// ---- Points ------------------------------------------------------------------------------------------

i16 cnc_rstrt_getpntcnt_impl(HandleRecord& record, u16* count)
{
    return ask(record, {.command = 0x10DA}, *count);
}

i16 cnc_rstrt_rdpntlist_impl(HandleRecord& record, i16 start, i16* count, RestartListEntry* list)
{
    return read_restart_list<LIST_ENTRY>(record, 0x10DB, start, count, list);
}

i16 cnc_rstrt_rdpntlist2_impl(HandleRecord& record, i16 start, i16* count, RestartListEntry2* list)
{
    return read_restart_list<LIST_ENTRY2>(record, 0x110C, start, count, list);
}

i16 cnc_rstrt_rdpnt_impl(HandleRecord& record, i16 point, RestartPointRecord* data)
{
    return read_record<POINT>(record, {.command = 0x10DC, .arg1 = from_1(point)}, data);
}

i16 cnc_rstrt_rdpnt2_impl(HandleRecord& record, i16 point, RestartPointRecord2* data)
{
    return read_record<POINT2>(record, {.command = 0x110E, .arg1 = from_1(point)}, data);
}

i16 cnc_rstrt_wrpnt_impl(HandleRecord& record, i16 point, const RestartPointRecord* data)
{
    return write_record<POINT>(record, {.command = 0x21AF, .arg1 = point}, data);
}

i16 cnc_rstrt_wrpnt2_impl(HandleRecord& record, i16 point, const RestartPointRecord2* data)
{
    return write_record<POINT2>(record, {.command = 0x2230, .arg1 = point}, data);
}

i16 cnc_rstrt_rdmodal_impl(HandleRecord& record, i16 point, RestartModalData& data)
{
    const auto read = [&](u16 command, auto& items, u32& count) {
        const std::span wanted(items, std::min<u32>(count, std::size(items)));
        const Question question{.command = command, .arg1 = from_1(point), .arg2 = wanted.size()};
        const Piece piece = ask_list(record, question, room_for(wanted));
        count = piece.count;
        return piece.result;
    };
    if (i16 failed = read(0x10DD, data.gcodes, data.gcode_count)) return failed;
    return read(0x10DE, data.values, data.value_count);
}

i16 cnc_rstrt_getdncprg_impl(HandleRecord& record, i16 point, char* text)
{
    char answer[100];
    const i16 result = ask(record, {.command = 0x2253, .arg1 = from_1(point)}, answer);
    if (result == RC_OK) copy_text(answer, {text, sizeof answer});
    return result;
}

i16 cnc_rstrt_rdaddinfo_impl(HandleRecord& record, i16 point, const i16* items, i16 count, i32* values)
{
    constexpr i16 ITEMS = 5;
    if (count < 1 || count > ITEMS) return RC_LENGTH;
    const std::span wanted(items, count);
    if (std::ranges::any_of(wanted, [](i16 item) { return item < 0 || item >= ITEMS; })) return RC_ATTRIBUTE;
    i32 words[37];
    const Question question{.command = 0x1135, .arg1 = from_1(point), .arg2 = std::size(words)};
    if (i16 failed = ask(record, question, words)) return failed;
    std::ranges::transform(wanted, values, [&](i16 item) { return words[item]; });
    return RC_OK;
}

// ---- The restart -------------------------------------------------------------------------------------

i16 cnc_rstrt_createpnt_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x21B0});
}

i16 cnc_rstrt_selectpnt_impl(HandleRecord& record, i16 point)
{
    return ask(record, {.command = 0x10DF, .arg1 = from_1(point)});
}

i16 cnc_rstrt_search_impl(HandleRecord& record, i16 value)
{
    return ask(record, {.command = 0x21B1, .arg1 = value});
}

i16 cnc_rstrt_setsuppress_impl(HandleRecord& record, i16 axis, i16 on)
{
    if (axis != ALL_AXES && (axis < 1 || axis > record.node_work_area->system.max_axes)) return RC_NUMBER;
    if (on != 0 && on != 1) return RC_DATA;
    return ask(record, {.command = 0x21BE, .arg1 = axis == ALL_AXES ? axis : axis - 1, .arg2 = on});
}

i16 cnc_rstrt_lpslctblk_impl(HandleRecord& record, const RestartBlockSelection* selection)
{
    if (i16 wrong = check_punch_machine(record)) return wrong;
    const Reply reply = write_record<BLOCK_SELECTION>(record, {.command = 0x2291}, selection);
    record.detail_error = reply.detail;
    return reply;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_getpntcnt(u16 handle, u16* count)
{
    return framed<cnc_rstrt_getpntcnt_impl, Gate::capability>(handle, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdpntlist(u16 handle, i16 start, i16* count, RestartListEntry* list)
{
    return framed<cnc_rstrt_rdpntlist_impl, Gate::capability>(handle, start, count, list);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdpntlist2(u16 handle, i16 start, i16* count, RestartListEntry2* list)
{
    return framed<cnc_rstrt_rdpntlist2_impl, Gate::capability>(handle, start, count, list);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdpnt(u16 handle, i16 point, RestartPointRecord* data)
{
    return framed<cnc_rstrt_rdpnt_impl, Gate::capability>(handle, point, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdpnt2(u16 handle, i16 point, RestartPointRecord2* data)
{
    return framed<cnc_rstrt_rdpnt2_impl, Gate::capability>(handle, point, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_wrpnt(u16 handle, i16 point, const RestartPointRecord* data)
{
    return framed<cnc_rstrt_wrpnt_impl, Gate::capability>(handle, point, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_wrpnt2(u16 handle, i16 point, const RestartPointRecord2* data)
{
    return framed<cnc_rstrt_wrpnt2_impl, Gate::capability>(handle, point, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdmodal(u16 handle, i16 point, u16* gcode_count, u16* value_count,
                                              GCodeRecord* gcodes, CommandRecord* values)
{
    const auto body = [=](HandleRecord& record) -> i16 {
        RestartModalData data{*gcode_count, *value_count};
        if (i16 failed = cnc_rstrt_rdmodal_impl(record, point, data)) return failed;
        *gcode_count = data.gcode_count;
        *value_count = data.value_count;
        std::transform(data.gcodes, data.gcodes + data.gcode_count, gcodes, format_gcode_text);
        std::copy_n(data.values, data.value_count, values);
        return RC_OK;
    };
    return framed<Gate::capability>(handle, {gcode_count, value_count, gcodes, values}, body);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_createpnt(u16 handle)
{
    return framed<cnc_rstrt_createpnt_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_selectpnt(u16 handle, i16 point)
{
    return framed<cnc_rstrt_selectpnt_impl, Gate::capability>(handle, point);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_search(u16 handle, i16 value)
{
    return framed<cnc_rstrt_search_impl, Gate::capability>(handle, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_setsuppress(u16 handle, i16 axis, i16 on)
{
    return framed<cnc_rstrt_setsuppress_impl, Gate::capability>(handle, axis, on);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_getdncprg(u16 handle, i16 point, char* text)
{
    return framed<cnc_rstrt_getdncprg_impl, Gate::capability>(handle, point, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdaddinfo(u16 handle, i16 point, const i16* items, i16 count,
                                                i32* values)
{
    return framed<cnc_rstrt_rdaddinfo_impl, Gate::capability>(handle, point, items, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_wrsubinfo(u16 handle, const i16* items, i16 count, const u32* values)
{
    return framed<Gate::capability>(handle, {values}, [=](HandleRecord& record) -> i16 {
        if (count != 1) return RC_LENGTH;
        if (!items) return RC_DATA;
        if (*items != 0) return RC_ATTRIBUTE;
        return ask(record, {.command = 0x22C6, .data = *values, .type = DATA_BYTES});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdrelaxis(u16 handle, i16 number, i16 axis, i16* count, i32* values)
{
    return framed<Gate::capability>(handle, {count, values}, [=](HandleRecord& record) -> i16 {
        const i32 axes = record.node_work_area->system.ctrl_axes;
        if (axis != ALL_AXES && (axis < 1 || axis > axes)) return RC_ATTRIBUTE;
        const i32 first = axis == ALL_AXES ? 0 : axis - 1, end = axis == ALL_AXES ? axes : axis;
        if (*count < end - first) return RC_LENGTH;
        const Question question{
            .command = 0x113C, .arg1 = from_1(number), .arg2 = first, .arg3 = end, .type = DATA_BYTES};
        const Piece read = ask_list(record, question, std::span(values, end - first));
        if (read.result == RC_OK) *count = static_cast<i16>(read.count);
        return read.result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_rdlpmppnt(u16 handle, i16 point, RestartLpPoint* data)
{
    return framed<Gate::capability>(handle, {data}, [=](HandleRecord& record) -> i16 {
        if (i16 wrong = check_punch_machine(record)) return wrong;
        const Question question{.command = 0x2290, .arg1 = from_1(point)};
        return read_record<LP_POINT>(record, question, data);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rstrt_lpslctblk(u16 handle, const RestartBlockSelection* selection)
{
    return framed<cnc_rstrt_lpslctblk_impl, Gate::capability>(handle, selection);
}
