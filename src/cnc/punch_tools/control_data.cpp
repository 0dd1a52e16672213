#include "cnc/punch_tools/control_data.h"

#include <cstring>

#include "cnc/params/path_params.h"
#include "cnc/punch_tools/tool_table.h"
#include "core/handle/frame.h"
#include "core/tables/punch_tables.h"

namespace kalep
{

namespace
{

constexpr i32 NO_AXIS = 0;

// A value of the record and its parameter.
struct ControlValue {
    u16 item;
    i32 number;
    ParamType type; // PARAM_REAL: of the axis that controls the tools
    i32 highest;
};
constexpr ControlValue VALUES[] = {
    {1, 16265, PARAM_WORD, 9999},          {2, 16266, PARAM_WORD, 9999},
    {3, 16267, PARAM_TWO_WORD, 99999999},  {4, 1260, PARAM_REAL, 999999999},
    {5, 16269, PARAM_TWO_WORD, 999999999}, {5, 16270, PARAM_TWO_WORD, 999999999},
};

// From 1 on; NO_AXIS on paths that have none.
i32 find_axis(HandleRecord& record, i32& axis)
{
    PunchAxes axes;
    if (i32 absent = read_punch_axis_row(record, record.path_index, axes)) return absent;
    i32 index;
    const bool found = axis_map_find(record, record.path_index, axes.tool_control, index) == 0;
    axis = found ? index + 1 : NO_AXIS;
    return 0;
}

} // namespace

i16 cnc_rdtlctldata_impl(HandleRecord& record, ToolCtlData* data)
{
    if (i16 failed = check_punch_option(record)) return failed;
    PathParams params(record);
    ValuePair read[std::size(VALUES)] = {};
    for (u32 i = 0; i < std::size(VALUES); ++i) {
        i32 axis = 0;
        if (VALUES[i].type == PARAM_REAL) {
            if (find_axis(record, axis) != 0) return RC_DATA;
            if (axis == NO_AXIS) continue;
        }
        if (params.read(VALUES[i].number, read[i], axis) != RC_OK) return RC_DATA;
    }
    const ToolCtlData all{.items = 0x1F,
                          .item1 = static_cast<i16>(read[0].value),
                          .item2 = static_cast<i16>(read[1].value),
                          .reserved = 0,
                          .item3 = read[2].value,
                          .item4 = read[3].value,
                          .item5 = {read[4].value, read[5].value},
                          .decimals = static_cast<i8>(read[3].decimals),
                          .reserved2 = {}};
    constexpr u32 BYTES = offsetof(ToolCtlData, reserved2) + sizeof ToolCtlData::reserved2;
    std::memcpy(data, &all, BYTES); // callers may have no more: the record ends before its last word does
    return RC_OK;
}

i16 cnc_wrtlctldata_impl(HandleRecord& record, const ToolCtlData* data)
{
    if (i16 failed = check_punch_option(record)) return failed;
    PathParams params(record);
    const i32 written[] = {data->item1, data->item2,    data->item3,
                           data->item4, data->item5[0], data->item5[1]};
    for (u32 i = 0; i < std::size(VALUES); ++i) {
        const auto& [item, number, type, highest] = VALUES[i];
        if (!(data->items >> (item - 1) & 1)) continue;
        if (written[i] < 0 || written[i] > highest) return refuse(record, RC_DATA, item, 0);
        i32 axis = 0;
        if (type == PARAM_REAL) {
            if (find_axis(record, axis) != 0) return RC_DATA;
            if (axis == NO_AXIS) continue;
        }
        const ValuePair value{written[i], type == PARAM_REAL ? data->decimals : -1};
        if (i16 failed = params.write(number, value, type, axis))
            return refuse(record, refused_as(RC_DATA, failed), item, 0);
    }
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdtlctldata(u16 handle, ToolCtlData* data)
{
    return framed<cnc_rdtlctldata_impl, Gate::capability>(handle, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtlctldata(u16 handle, const ToolCtlData* data)
{
    return framed<cnc_wrtlctldata_impl, Gate::capability>(handle, data);
}
