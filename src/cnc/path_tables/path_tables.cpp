#include "cnc/path_tables/path_tables.h"

#include <algorithm>
#include <cstring>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/tables/path_table_operation.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

constexpr u32 PATHS = 10; // that can take part in a conversion

i16 result_of_table(i32 code)
{
    return code == TABLE_ABSENT ? i16{RC_NO_OPTION} : code == INDEX_OUT_OF_RANGE ? i16{RC_DATA} : i16(code);
}

template <typename Status>
std::span<std::byte> bytes_of(Status* status)
{
    return std::as_writable_bytes(std::span(status, 1));
}

} // namespace

// ---- Conversion --------------------------------------------------------------------------------------

i16 cnc_startptcnv_impl(HandleRecord& record, u16* paths)
{
    const std::span<u16> flags(paths, PATHS);
    const u32 there = std::min<u32>(record.node_work_area->system.path_count, PATHS);
    if (std::ranges::any_of(flags.first(there), [](u16 flag) { return flag > 1; })) return RC_ATTRIBUTE;
    return ask_list(record, {.command = 0x10C1, .data = flags}, flags).result;
}

i16 cnc_rdptcnvinfo_impl(HandleRecord& record, u16* words1, u32* values, u16* words2)
{
    struct {
        u16 words1[PATHS];
        u32 values[PATHS];
        u16 words2[PATHS];
    } info;
    static_assert(sizeof info == 80);
    if (i16 failed = ask(record, {.command = 0x10C2, .type = DATA_BYTES, .length = sizeof info}, info))
        return failed;
    std::ranges::copy(info.words1, words1);
    std::ranges::copy(info.values, values);
    std::ranges::copy(info.words2, words2);
    return RC_OK;
}

i16 cnc_rdptcnvalm_impl(HandleRecord& record, u32* alarm, char* text1, char* text2)
{
    struct {
        u32 alarm;
        char text1[242], text2[130];
    } answer;
    static_assert(sizeof answer == 376);
    if (i16 failed = ask(record, {.command = 0x10C3, .type = DATA_BYTES, .length = sizeof answer}, answer))
        return failed;
    *alarm = answer.alarm;
    const auto hand_out = [](std::span<char> field, char* text) {
        field.back() = '\0';
        std::strcpy(text, field.data());
    };
    hand_out(answer.text1, text1);
    hand_out(answer.text2, text2);
    return RC_OK;
}

i16 cnc_rdptexedistalm_impl(HandleRecord& record, u32* alarm)
{
    return ask(record, {.command = 0x10C4, .type = DATA_BYTES, .length = sizeof *alarm}, *alarm);
}

// ---- Tables ------------------------------------------------------------------------------------------

i16 cnc_clrptdata_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x21A5});
}

i16 cnc_ptlink_impl(HandleRecord& record, i16 value)
{
    return ask(record, {.command = 0x21A6, .arg1 = value, .length = 2});
}

i16 cnc_rdptstoptime_impl(HandleRecord& record, f64* time)
{
    return ask(record, {.command = 0x1109, .type = DATA_DOUBLES, .length = 1}, *time);
}

i16 cnc_wrptstoptime_impl(HandleRecord& record, f64 time)
{
    const bool fits = time >= 0 && time <= 99999999.999999; // not-a-number doesn't
    if (!fits) return RC_DATA;
    return ask(record, {.command = 0x110A, .data = time});
}

// ---- What runs ---------------------------------------------------------------------------------------

i16 cnc_rdptaxitablestatus_impl(HandleRecord& record, u16 kind, i16 axis, PtAxisStatus* status)
{
    if (kind > 1) return RC_ATTRIBUTE;
    return result_of_table(
        read_pt_axis_table_status(record, record.path_index, kind, axis, bytes_of(status)));
}

i16 cnc_rdptsptablestatus_impl(HandleRecord& record, u16 kind, i16 spindle, PtSpindleStatus* status)
{
    if (kind > 1) return RC_ATTRIBUTE;
    return result_of_table(
        read_pt_spindle_table_status(record, record.path_index, kind, spindle, bytes_of(status)));
}

i16 cnc_rdptaxfunctablestatus_impl(HandleRecord& record, u16 kind, PtFunctionStatus* status)
{
    if (kind > 1) return RC_ATTRIBUTE;
    return result_of_table(read_pt_axfunc_table_status(record, record.path_index, kind, bytes_of(status)));
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_startptcnv(u16 handle, u16* paths)
{
    return framed<cnc_startptcnv_impl, Gate::capability>(handle, paths);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptcnvinfo(u16 handle, u16* words1, u32* values, u16* words2)
{
    return framed<cnc_rdptcnvinfo_impl, Gate::capability>(handle, words1, values, words2);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptcnvinfo2(u16 handle, PtConversionInfo2* info)
{
    return framed<Gate::capability>(handle, {info}, [=](HandleRecord& record) { //
        return ask(record, {.command = 0x10E9}, *info);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptcnvalm(u16 handle, u32* alarm, char* text1, char* text2)
{
    return framed<cnc_rdptcnvalm_impl, Gate::capability>(handle, alarm, text1, text2);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptexedistalm(u16 handle, u32* alarm)
{
    return framed<cnc_rdptexedistalm_impl, Gate::capability>(handle, alarm);
}

KALEP_EXPORT i16 KALEP_CALL cnc_clrptdata(u16 handle)
{
    return framed<cnc_clrptdata_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_slctptdata(u16 handle, i16 data)
{
    return framed(handle, {}, [=](HandleRecord& record) { //
        return ask(record, {.command = 0x21EA, .arg1 = data});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_slctpttype(u16 handle, i16 type)
{
    return framed(handle, {}, [=](HandleRecord& record) { //
        return ask(record, {.command = 0x21EC, .arg1 = type});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_ptlink(u16 handle, i16 value)
{
    return framed<cnc_ptlink_impl>(handle, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_ptlink2(u16 handle)
{
    return framed(handle, {}, [](HandleRecord& record) { //
        return ask(record, {.command = 0x21EB});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptstoptime(u16 handle, double* time)
{
    return framed<cnc_rdptstoptime_impl, Gate::capability>(handle, time);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrptstoptime(u16 handle, double time)
{
    return framed<cnc_wrptstoptime_impl, Gate::capability>(handle, time);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptcmdsize(u16 handle, i16 value, void* size)
{
    return framed<Gate::capability>(handle, {size}, [=](HandleRecord& record) {
        const Output room = std::span(static_cast<std::byte*>(size), QUEUE_DATA_BYTES);
        return ask_list(record, {.command = 0x110B, .arg1 = value}, room).result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptcomment(u16 handle, PtCommentRecord* comment)
{
    return framed<Gate::capability>(handle, {comment}, [=](HandleRecord& record) -> i16 {
        const i8 wanted = comment->count;
        if (wanted < 0 || wanted > static_cast<i32>(std::size(comment->lines))) return RC_DATA;
        const i32 code = read_pt_comment(record, record.path_index, *comment);
        if (code != NOT_CONSISTENT) return result_of_table(code);
        comment->count = wanted; // for the next attempt
        return RC_BUSY;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptaxitablestatus(u16 handle, u16 kind, i16 axis, PtAxisStatus* status)
{
    return framed<cnc_rdptaxitablestatus_impl, Gate::capability>(handle, kind, axis, status);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptsptablestatus(u16 handle, u16 kind, i16 spindle, PtSpindleStatus* status)
{
    return framed<cnc_rdptsptablestatus_impl, Gate::capability>(handle, kind, spindle, status);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdptaxfunctablestatus(u16 handle, u16 kind, PtFunctionStatus* status)
{
    return framed<cnc_rdptaxfunctablestatus_impl, Gate::capability>(handle, kind, status);
}
