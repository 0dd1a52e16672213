#include "cnc/servo/monitors.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "core/node_work_area.h"
#include "core/tables/axis_tables.h"

namespace kalep
{

namespace
{

// Fewer places drop digits.
ValuePair with_decimals(ValuePair value, i32 decimals)
{
    for (; value.value != 0 && value.decimals > decimals; --value.decimals) value.value /= 10;
    for (; value.value != 0 && value.decimals < decimals; ++value.decimals)
        value.value = static_cast<i32>(u32(value.value) * 10);
    return {value.value, decimals};
}

i32 read_monitor(HandleRecord& record, i16 kind, i32 axis, ValuePair& monitor)
{
    const u32 path = record.path_index;
    const AxisNumbering numbering = axis_numbering(record);
    u16 half = 0;
    i32 missing;
    switch (kind) {
    case SERVO_LOOP_GAIN:
        return read_axis_loop_gain(record, path, axis, monitor.value);
    case SERVO_CURRENT:
        missing = read_axis_pair28a(record, path, axis, numbering, monitor);
        if (monitor.decimals > 0) monitor = with_decimals(monitor, 0);
        return missing;
    case SERVO_SPEED:
        return read_axis_servo_speed(record, path, axis, monitor.value);
    case SERVO_VALUE2:
        missing = read_axis_pair28b(record, path, axis, numbering, monitor);
        if (!missing) monitor = with_decimals(monitor, 2);
        return missing;
    case SERVO_TSA:
        missing = read_axis_u16_98(record, path, axis, numbering, half);
        break;
    default:
        missing = read_axis_torque_command(record, path, axis, half);
    }
    monitor.value = static_cast<i16>(half);
    return missing;
}

} // namespace

i16 servo_monitor_by_kind(HandleRecord& record, i16 kind, std::span<ValuePair> values, u32& count)
{
    const u32 axes = record.node_work_area->system.max_axes;
    if (values.size() < axes) return RC_LENGTH;
    if (kind < SERVO_LOOP_GAIN || kind > SERVO_TORQUE_COMMAND) return RC_ATTRIBUTE;
    count = axes;
    std::ranges::fill(values.first(axes), ValuePair{});
    const i32 there =
        read_existing(axes, [&](i32 axis) { return read_monitor(record, kind, axis, values[axis]); });
    return there < 0 ? RC_UNKNOWN : RC_OK;
}

} // namespace kalep
