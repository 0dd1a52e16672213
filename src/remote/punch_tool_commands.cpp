// Remote commands for the tools and zones of punch presses.
#include <algorithm>
#include <vector>

#include "cnc/programs/active_program.h"
#include "cnc/punch_tools/control_data.h"
#include "cnc/punch_tools/punch_data.h"
#include "cnc/punch_tools/single_items.h"
#include "cnc/punch_tools/zones.h"
#include "remote/commands.h"
#include "remote/numbered_values.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Records with decimal numbers --------------------------------------------------------------------

constexpr RecordLayout TOOL = "i16 2*x8 9*i32 i8 3*x8 3*i32 8*i8 4*x8"_record;
constexpr RecordLayout SAFETY_ZONE = "i16 2*x8 3*i32"_record, TOOL_ZONE = "i16 2*x8 2*i32"_record;

constexpr RecordType WIRE_TOOL = NUMBERED_VALUES<25>;
constexpr RecordType WIRE_SAFETY_ZONE = NUMBERED_VALUES<3>;
constexpr RecordType WIRE_TOOL_ZONE = NUMBERED_VALUES<2>;

// ---- Tools -------------------------------------------------------------------------------------------

// Multi-tools travel as tools that have their items in these places.
ToolDataRecord as_tool(const MultiToolRecord& tool)
{
    const i8(&decimals)[7] = tool.decimals;
    return {
        .items = tool.items,
        .item1 = static_cast<i16>(tool.item17),
        .item2 = tool.item20,
        .item3 = tool.item21,
        .item8 = tool.item8,
        .item9 = tool.item9,
        .item10 = tool.item22,
        .item11 = tool.item23,
        .item12 = tool.item24,
        .item13 = tool.item25,
        .decimals = {decimals[2], decimals[3], 0, decimals[0], decimals[1], decimals[4], decimals[5],
                     decimals[6]},
    };
}
MultiToolRecord as_multi_tool(const ToolDataRecord& tool)
{
    const i8(&decimals)[8] = tool.decimals;
    return {
        .items = tool.items,
        .item17 = static_cast<u16>(tool.item1),
        .item8 = tool.item8,
        .item9 = tool.item9,
        .item20 = tool.item2,
        .item21 = tool.item3,
        .item22 = tool.item10,
        .item23 = tool.item11,
        .item24 = tool.item12,
        .item25 = tool.item13,
        .decimals = {decimals[3], decimals[4], decimals[0], decimals[1], decimals[5], decimals[6],
                     decimals[7]},
    };
}

i16 read_multi_tools(HandleRecord& record, i16 first, i16* count, ToolDataRecord* tools)
{
    std::vector<MultiToolRecord> multi_tools(*count);
    if (i16 failed = cnc_rdmultitldt_impl(record, first, count, multi_tools.data())) return failed;
    std::ranges::transform(multi_tools, tools, as_tool);
    return RC_OK;
}
i16 write_multi_tools(HandleRecord& record, i16 first, i16* count, const ToolDataRecord* tools)
{
    std::vector<MultiToolRecord> multi_tools(*count);
    std::transform(tools, tools + *count, multi_tools.begin(), as_multi_tool);
    return cnc_wrmultitldt_impl(record, first, count, multi_tools.data());
}

// Clients can also ask for less than none, which the bodies refuse.
struct NotNegative {
    SentArgument<u16> records;

    u32 value(const Call& call) const { return std::max<i16>(records.get<i16>(call), 0); }
};

template <auto read>
constexpr auto read_tools_with = run<read_numbered_list<read, TOOL, ToolDataRecord, 25, i16>, A2W, COUNT,
                                     list<WIRE_TOOL, NotNegative{A3W}>>;

i16 read_tools(Call& call)
{
    switch (A1W.value(call)) {
    case 0:
        return read_tools_with<cnc_rdtooldata_impl>(call);
    case 1:
        return read_tools_with<read_multi_tools>(call);
    default:
        return RC_UNKNOWN;
    }
}

// A wrong range is answered with the number of tools that were taken, too.
template <auto write>
i16 write_tools_with(Call& call)
{
    const i16 result =
        run<write_numbered_list<write, TOOL, ToolDataRecord, 25, i16>, A2W, COUNT16, data_list<WIRE_TOOL>>(
            call);
    return result == RC_NUMBER || result == RC_LENGTH ? call.with_answer(result) : result;
}

i16 write_tools(Call& call)
{
    switch (A1W.value(call)) {
    case 0:
        return write_tools_with<cnc_wrtooldata_impl>(call);
    case 1:
        return write_tools_with<write_multi_tools>(call);
    default:
        return RC_UNKNOWN;
    }
}

struct WireToolInfo {
    i32 tools, multi_tools;
    u32 unused;
};

i16 read_info(HandleRecord& record, WireToolInfo& wire, i16 (&sizes)[48])
{
    ToolDataInfo info;
    if (i16 failed = read_tool_info(record, &info)) return failed;
    wire = {info.tools, info.multi_tools, 0};
    std::ranges::copy(info.multi_sizes, std::ranges::copy(info.sizes, sizes).out);
    return RC_OK;
}

// ---- Their control -----------------------------------------------------------------------------------

struct WireControl {
    i32 items, item1, item2, item3, item5[2], item4, unused, decimals;
};

i16 read_control(HandleRecord& record, WireControl& wire)
{
    ToolCtlData data;
    if (i16 failed = cnc_rdtlctldata_impl(record, &data)) return failed;
    wire = {.items = data.items,
            .item1 = data.item1,
            .item2 = data.item2,
            .item3 = data.item3,
            .item5 = {data.item5[0], data.item5[1]},
            .item4 = data.item4,
            .unused = 0,
            .decimals = data.decimals};
    return RC_OK;
}

i16 write_control(HandleRecord& record, const WireControl& wire)
{
    const ToolCtlData data{.items = static_cast<u16>(wire.items),
                           .item1 = static_cast<i16>(wire.item1),
                           .item2 = static_cast<i16>(wire.item2),
                           .item3 = wire.item3,
                           .item4 = wire.item4,
                           .item5 = {wire.item5[0], wire.item5[1]},
                           .decimals = static_cast<i8>(wire.decimals)};
    return cnc_wrtlctldata_impl(record, &data);
}

// ---- Single items ------------------------------------------------------------------------------------
// Their values are a first and a second one; a word behind the decimals of the answers stays 0.

i16 read_item(HandleRecord& record, u16 number, u16 index, i32& form, u16 (&item)[2], i32 (&values)[2],
              i16 (&decimals)[2])
{
    PunchToolItem found{.number = number, .item = index};
    u16 found_form = READ_NOTHING;
    if (i16 failed = cnc_rd1punchtl_ex_impl(record, &found_form, &found)) return failed;
    form = found_form;
    item[0] = found.number;
    item[1] = found.item;
    values[0] = found.first.value;
    values[1] = found.second;
    decimals[0] = found.decimals;
    return RC_OK;
}

i16 read_item_by_key(HandleRecord& record, u32 key, u16 index, i32& form, u32& found_key, u16 (&item)[2],
                     i32 (&values)[2], i16 (&decimals)[2])
{
    PunchToolItem2 found{.key = key, .item = index};
    u16 found_form = READ_NOTHING;
    if (i16 failed = cnc_rd2punchtl_ex_impl(record, &found_form, &found)) return failed;
    form = found_form;
    found_key = found.key;
    item[0] = found.item;
    values[0] = found.first.value;
    values[1] = found.second;
    decimals[0] = found.decimals;
    return RC_OK;
}

i16 write_item(HandleRecord& record, i16 form, const u16 (&item)[2], const i32 (&values)[2], i16 decimals)
{
    const PunchToolItem written{.number = item[0],
                                .item = item[1],
                                .first = {.value = values[0]},
                                .second = values[1],
                                .decimals = decimals};
    return cnc_wrpunchtl_ex_impl(record, form, &written);
}

// ---- Zones -------------------------------------------------------------------------------------------

// From a number on; 0 stands for the active one.
i16 read_tool_zones(Call& call)
{
    if (A1W.value(call) == 0)
        return run<read_numbered<cnc_rdacttlzone_impl, TOOL_ZONE, ActiveToolZone, 2>, answer<WIRE_TOOL_ZONE>>(
            call);
    return run<read_numbered_list<cnc_rdtoolzone_impl, TOOL_ZONE, ToolZone, 2, u16>, A1W, COUNT,
               list<WIRE_TOOL_ZONE, A2W>>(call);
}

// ---- The active point of the U and V axes ------------------------------------------------------------

i16 read_uv_point(Call& call)
{
    struct WirePoint {
        UvActivePoint point;
        u32 unused;
    };
    return cnc_rduvactpt2_impl(call.record, &call.answer<"248*x8 3*u32 2*u16", WirePoint>().point);
}

// ---- The table ---------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // Tools
    {153, run<read_info, answer<U32, 3>, answer<U16, 48>>},
    {154, run<read_control, answer<U32, 9>>},
    {155, run<write_control, data<U32, 9>>},
    {156, read_tools},
    {157, write_tools},
    {630, run<read_item, A1W, A2W, answer<U32>, answer<U16, 2>, answer<U32, 2>, answer<U16, 2>>},
    {631, run<read_item_by_key, A1, A2W, answer<U32>, answer<U32>, answer<U16, 2>, answer<U32, 2>,
              answer<U16, 2>>},
    {632, run<write_item, A1W, data<U16, 2>, data<U32, 2>, data<U16>>},

    // Zones
    {158, run<read_numbered_list<cnc_rdsafetyzone_impl, SAFETY_ZONE, SafetyZone, 3, u16>, A1W, COUNT,
              list<WIRE_SAFETY_ZONE, A2W>>},
    {159, run<write_numbered_list<cnc_wrsafetyzone_impl, SAFETY_ZONE, SafetyZone, 3, u16>, A1W, COUNT16,
              data_list<WIRE_SAFETY_ZONE>>},
    {256, read_tool_zones},
    {257, run<write_numbered_list<cnc_wrtoolzone_impl, TOOL_ZONE, ToolZone, 2, u16>, A1W, COUNT16,
              data_list<WIRE_TOOL_ZONE>>},
    {604, run<cnc_rdsetzone_impl, answer<U16>>},
    {605, run<cnc_wrsetzone_impl, A1W>},

    {652, read_uv_point},
};

} // namespace

std::span<const Command> punch_tool_commands()
{
    return COMMANDS;
}

} // namespace kalep
