#include "cnc/punch_tools/punch_data.h"

#include <algorithm>
#include <utility>

#include "core/handle/frame.h"
#include "core/handle/path.h"

namespace kalep
{

i16 cnc_rdtoolinfo_impl(HandleRecord& record, ToolDataInfo* info)
{
    if (i16 failed = check_punch_option(record)) return failed;
    return read_tool_data_info(record, *info) == 0 ? RC_OK : RC_NOT_AVAILABLE;
}

i16 read_tool_info(HandleRecord& record, ToolDataInfo* info)
{
    if (i16 failed = check_punch_option(record)) return failed;
    return path_block(record).has_punch_tool_data ? cnc_rdtoolinfo_impl(record, info) : i16{RC_NO_OPTION};
}

// ---- Ranges ------------------------------------------------------------------------------------------

namespace
{

// Both kinds of tools exist side by side only with a flag of its own.
template <typename Tool>
bool has_tools(HandleRecord& record)
{
    if (&KIND_OF<Tool> != &MULTI_TOOLS) return true;
    const PathBlock& path = path_block(record);
    return path.has_punch_multi_tools && (path.allows_both_punch_kinds || !path.has_punch_tool_data);
}

template <typename Tool>
i16 check_range(HandleRecord& record, i16 first, i16* count, ToolDataInfo& info)
{
    if (i16 failed = cnc_rdtoolinfo_impl(record, &info)) return failed;
    if (!has_tools<Tool>(record)) return RC_NO_OPTION;
    const i32 highest = info.*KIND_OF<Tool>.highest;
    const i16 wanted = std::exchange(*count, 0);
    if (first < 1 || first > highest) return RC_NUMBER;
    if (wanted < 1 || first + wanted - 1 > highest) return RC_LENGTH;
    *count = wanted;
    return RC_OK;
}

template <typename Tool>
i16 read_range(HandleRecord& record, i16 first, i16* count, Tool* tools)
{
    ToolDataInfo info;
    if (i16 failed = check_range<Tool>(record, first, count, info)) return failed;
    if (read_tool_records(record, info, first, std::span(tools, *count)) == 0) return RC_OK;
    *count = 0;
    return RC_NOT_AVAILABLE;
}

template <typename Tool>
i16 write_range(HandleRecord& record, i16 first, i16* count, const Tool* tools)
{
    ToolDataInfo info;
    if (i16 failed = check_range<Tool>(record, first, count, info)) return failed;
    return in_pieces(count, {.of = KIND_OF<Tool>.in_request, .until_empty = true}, [&](u32 done, u32 n) {
        return write_tool_records(record, first + done, std::span(tools + done, n));
    });
}

} // namespace

template <typename Tool>
Piece write_tool_records(HandleRecord& record, i16 first, std::span<const Tool> tools)
{
    constexpr u32 MOST = 15;
    const ToolKind& kind = KIND_OF<Tool>;
    const u32 count = std::min<u32>({tools.size(), kind.in_request, MOST});
    Tool sent[MOST]{};
    for (u32 i = 0; i < count; ++i) copy_fields(kind.layout, &tools[i], &sent[i]);
    const Reply reply = ask(record, {.command = kind.write,
                                     .arg1 = first,
                                     .arg2 = count,
                                     .data = std::span(sent, count),
                                     .flags = MARKED_WRITE});
    if (reply != RC_OK) refuse(record, reply, reply.detail, reply.third);
    return {reply, static_cast<u32>(std::max<i16>(reply.length, 0))}; // the answer's length counts tools
}

template Piece write_tool_records(HandleRecord&, i16, std::span<const ToolDataRecord>);
template Piece write_tool_records(HandleRecord&, i16, std::span<const MultiToolRecord>);

i16 cnc_rdtooldata_impl(HandleRecord& record, i16 first, i16* count, ToolDataRecord* tools)
{
    return read_range(record, first, count, tools);
}

i16 cnc_wrtooldata_impl(HandleRecord& record, i16 first, i16* count, const ToolDataRecord* tools)
{
    return write_range(record, first, count, tools);
}

i16 cnc_rdmultitldt_impl(HandleRecord& record, i16 first, i16* count, MultiToolRecord* tools)
{
    return read_range(record, first, count, tools);
}

i16 cnc_wrmultitldt_impl(HandleRecord& record, i16 first, i16* count, const MultiToolRecord* tools)
{
    return write_range(record, first, count, tools);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoolinfo(u16 handle, ToolDataInfo* info)
{
    return framed<read_tool_info, Gate::capability>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtooldata(u16 handle, i16 first, i16* count, ToolDataRecord* tools)
{
    return framed<cnc_rdtooldata_impl, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtooldata(u16 handle, i16 first, i16* count, const ToolDataRecord* tools)
{
    return framed<cnc_wrtooldata_impl, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmultitldt(u16 handle, i16 first, i16* count, MultiToolRecord* tools)
{
    return framed<cnc_rdmultitldt_impl, Gate::capability>(handle, first, count, tools);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmultitldt(u16 handle, i16 first, i16* count, const MultiToolRecord* tools)
{
    return framed<cnc_wrmultitldt_impl, Gate::capability>(handle, first, count, tools);
}
