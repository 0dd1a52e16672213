#include "cnc/axes/axis_numbering.h"

#include <algorithm>
#include <utility>

#include "cnc/axes/positions.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"
#include "core/tables/spindle_tables.h"

namespace kalep
{

i32 find_standard_axis(HandleRecord& record, AxisNumbering numbering, i32 axis, i32& path, i32& index)
{
    if (numbering == AxisNumbering::alternative)
        return axis_alt_to_path_index(record, record.path_index, axis, path, index);
    path = record.path_index;
    index = axis;
    return 0;
}

// ---- How many there are ------------------------------------------------------------------------------

i32 read_numbered_axis_count(HandleRecord& record, u32 path, AxisNumbering numbering, i32& count)
{
    return numbering == AxisNumbering::standard ? read_path_axis_count(record, path, count)
                                                : read_alt_axis_count(record, path, count);
}

namespace
{

i32 read_servo_count(HandleRecord& record, u32 path, i32& count)
{
    if (axis_numbering(record) == AxisNumbering::standard)
        return read_path_servo_axis_count(record, path, count);
    return read_alt_axis_count(record, path, count);
}

i32 read_active_spindle_count(HandleRecord& record, u32 path, i32& count)
{
    i32 index, spindle_path;
    const i32 missing = active_spindle_checked(record, path, index, spindle_path);
    count = missing == 0;
    return missing == INDEX_OUT_OF_RANGE ? 0 : missing;
}

i16 store_count(i32 failed, i32 count, u16* number)
{
    if (failed) return RC_UNKNOWN;
    *number = static_cast<u16>(count);
    return RC_OK;
}

} // namespace

i16 read_axis_count(HandleRecord& record, i16 type, u16* number)
{
    const u32 path = record.path_index;
    i32 count = 0, failed = 0;
    switch (type) {
    case COUNT_AXES:
        failed = read_numbered_axis_count(record, path, axis_numbering(record), count);
        break;
    case COUNT_SPINDLES:
        failed = read_path_spindle_count(record, path, count);
        break;
    case COUNT_SERVOS:
        failed = read_servo_count(record, path, count);
        break;
    case COUNT_ACTIVE_SPINDLE:
        failed = read_active_spindle_count(record, path, count);
        break;
    default:
        return RC_ATTRIBUTE;
    }
    return store_count(failed, count, number);
}

// ---- Lists of numbers --------------------------------------------------------------------------------

namespace
{

// Callers say 0 for the alternative numbering and 1 for the standard one.
bool parse_numbering(i16 argument, AxisNumbering& numbering)
{
    numbering = argument == 1 ? AxisNumbering::standard : AxisNumbering::alternative;
    return argument == 0 || argument == 1;
}

// Stores one axis or all of `total` by `store(axis, place)`, whose axes count from 0. `count` follows them.
template <typename Store>
i16 list_axes(i16 axis, i32 total, i16 room, i16* count, const Store& store)
{
    if (axis != ALL_AXES && (axis < 1 || axis > total)) return RC_ATTRIBUTE;
    const i32 first = axis == ALL_AXES ? 0 : axis - 1;
    const i32 wanted = axis == ALL_AXES ? total : 1;
    if (room < wanted) return RC_LENGTH;
    for (; *count < wanted; ++*count)
        if (store(first + *count, *count) != 0) return RC_UNKNOWN;
    return RC_OK;
}

} // namespace

i16 cnc_rdrelaxis_impl(HandleRecord& record, i16 numbering, i16 axis, i16* count, u16* axes)
{
    AxisNumbering map;
    if (!parse_numbering(numbering, map)) return RC_NUMBER;
    const i16 room = std::exchange(*count, 0);
    i32 total;
    if (read_node_axis_total(record, total) != 0) return RC_NOT_AVAILABLE;
    return list_axes(axis, total, room, count, [&](i32 node_axis, i32 place) {
        i32 path, index;
        if (i32 missing = axis_find_path(record, node_axis, map, path, index)) return missing;
        axes[2 * place] = static_cast<u16>(path + 1);
        axes[2 * place + 1] = static_cast<u16>(index + 1);
        return 0;
    });
}

i16 cnc_rdabsaxis_impl(HandleRecord& record, i16 numbering, i16 path, i16 axis, i16* count, u16* axes)
{
    AxisNumbering map;
    if (!parse_numbering(numbering, map)) return RC_NUMBER;
    const i16 room = std::exchange(*count, 0);
    if (path < 1 || path > record.node_work_area->system.path_count) return RC_PATH;
    i32 total;
    if (read_numbered_axis_count(record, path - 1, map, total) != 0) return RC_NOT_AVAILABLE;
    return list_axes(axis, total, room, count, [&](i32 index, i32 place) {
        i32 node_axis;
        if (i32 missing = axis_map_lookup(record, path - 1, index, map, node_axis)) return missing;
        axes[place] = static_cast<u16>(node_axis + 1);
        return 0;
    });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_axisnum(u16 handle, i16 type, u16* number)
{
    return framed<read_axis_count>(handle, type, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_axisnum2(u16 handle, i16 type, i16 scope, u16* number)
{
    return framed(handle, {number}, [&](HandleRecord& record) -> i16 {
        const u32 path = record.path_index;
        i32 count = 0, failed;
        if (type == COUNT_AXES)
            failed = scope ? read_node_axis_total(record, count)
                           : read_numbered_axis_count(record, path, axis_numbering(record), count);
        else if (type == COUNT_SPINDLES)
            failed = scope ? read_spindle_total(record, count) : read_path_spindle_total(record, path, count);
        else
            return RC_ATTRIBUTE;
        return store_count(failed, count, number);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrelaxis(u16 handle, i16 numbering, i16 axis, i16* count, u16* axes)
{
    return framed<cnc_rdrelaxis_impl, Gate::capability>(handle, numbering, axis, count, axes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdabsaxis(u16 handle, i16 numbering, i16 path, i16 axis, i16* count,
                                          u16* axes)
{
    return framed<cnc_rdabsaxis_impl, Gate::capability>(handle, numbering, path, axis, count, axes);
}
