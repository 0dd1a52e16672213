#include "core/tables/axes.h"

#include <algorithm>

#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr u32 AXIS_MAP = 41;
constexpr u32 AXIS_MAP_ALT = 264;
constexpr u32 SPINDLE_MAP = 42;

i32 check_range(i32 index, i32 end)
{
    return index >= 0 && index < end ? 0 : INDEX_OUT_OF_RANGE;
}

template <typename Count>
i32 check_index(HandleRecord& record, const Count& read_count, u32 path, i32 index)
{
    i32 count;
    if (i32 absent = read_count(record, path, count)) return absent;
    return check_range(index, count);
}

u32 map_symbol(AxisNumbering numbering)
{
    return numbering == AxisNumbering::standard ? AXIS_MAP : AXIS_MAP_ALT;
}

// The place of an axis or spindle in a path's row; -2 when it is not there. Free places are negative.
i32 find_in_row(HandleRecord& record, CncAddress row, i32 length, i32 number, i32& index)
{
    i32 numbers[MAX_AXES];
    i32* const end = numbers + std::clamp(length, 0, MAX_AXES);
    kread(record, row, numbers, end - numbers);
    const i32* const found = std::find(numbers, end, number);
    if (number < 0 || found == end) return INDEX_OUT_OF_RANGE;
    index = found - numbers;
    return 0;
}

} // namespace

i32 check_axis_index(HandleRecord& record, u32 path, i32 index)
{
    return check_index(record, read_path_axis_count, path, index);
}

i32 check_servo_index(HandleRecord& record, u32 path, i32 index)
{
    return check_index(record, read_path_servo_axis_count, path, index);
}

i32 check_spindle_index(HandleRecord& record, i32 path, i32 index)
{
    if (path < 0 || path >= MAX_PATHS) return INDEX_OUT_OF_RANGE;
    return check_index(record, read_path_spindle_count, path, index);
}

i32 check_axis_index_alt(HandleRecord& record, u32 path, i32 index)
{
    return check_index(record, read_alt_axis_count, path, index);
}

i32 max_axes_of_node(HandleRecord& record)
{
    i32 count = 0;
    read_max_axes(record, count);
    return std::clamp(count, 32, MAX_AXES);
}

i32 max_spindles_of_node(HandleRecord& record)
{
    i32 count = 0;
    read_max_spindles(record, count);
    return std::clamp(count, 8, MAX_SPINDLES);
}

i32 read_existing(i32 most, FunctionRef<i32(i32 i)> read)
{
    for (i32 i = 0; i < most; ++i)
        if (i32 missing = read(i)) return missing == INDEX_OUT_OF_RANGE ? i : missing;
    return std::max(most, 0);
}

i32 axis_map_lookup(HandleRecord& record, u32 path, i32 index, AxisNumbering numbering, i32& node_axis)
{
    const i32 row = max_axes_of_node(record);
    if (index < 0 || index >= row) return INDEX_OUT_OF_RANGE;
    const CncAddress address = kernel_symbol_address(record, map_symbol(numbering));
    if (!address) return TABLE_ABSENT;
    const i32 axis = kread<i32>(record, address + 4 * (path * row + index));
    if (i32 outside = check_range(axis, MAX_AXES)) return outside;
    node_axis = axis;
    return 0;
}

i32 map_path_axis(HandleRecord& record, u32 path, i32 index, i32& node_axis)
{
    if (i32 outside = check_axis_index(record, path, index)) return outside;
    return axis_map_lookup(record, path, index, AxisNumbering::standard, node_axis);
}

i32 map_path_servo(HandleRecord& record, u32 path, i32 index, i32& node_axis)
{
    if (i32 outside = check_servo_index(record, path, index)) return outside;
    return axis_map_lookup(record, path, index, AxisNumbering::standard, node_axis);
}

i32 map_path_axes(HandleRecord& record, u32 path, AxisNumbering numbering, i32 first, u32 most,
                  MappedAxes& axes)
{
    const CncAddress address = kernel_symbol_address(record, map_symbol(numbering));
    if (!address) return TABLE_ABSENT;
    const i32 row = max_axes_of_node(record);
    i32 end = row;
    if (numbering == AxisNumbering::standard)
        read_path_axis_count(record, path, end);
    else
        read_alt_axis_count(record, path, end);
    const i32 wanted = std::clamp<i32>(std::min(end, row) - first, 0, std::min<u32>(most, MAX_AXES));

    kread(record, address + 4 * (path * row + first), axes.node_axes, wanted);
    const auto is_absent = [](i32 axis) { return check_range(axis, MAX_AXES) != 0; };
    axes.path = path;
    axes.first = first;
    axes.count = std::find_if(axes.node_axes, axes.node_axes + wanted, is_absent) - axes.node_axes;
    if (axes.count == 0) return 0;
    const auto [lowest, highest] = std::ranges::minmax(std::span(axes.node_axes, axes.count));
    axes.lowest = lowest;
    axes.highest = highest;
    return 0;
}

i32 spindle_map_lookup(HandleRecord& record, u32 path, i32 index, i32& node_spindle)
{
    const CncAddress address = kernel_symbol_address(record, SPINDLE_MAP);
    if (!address) return TABLE_ABSENT;
    node_spindle = kread<i32>(record, address + 4 * (path * max_spindles_of_node(record) + index));
    return 0;
}

i32 path_active_spindle(HandleRecord& record, u32 path, i32& index, i32& spindle_path)
{
    i32 selected[2];
    if (i32 absent = read_row(record, PATH_CONFIGURATION, path, 28, selected)) return absent;
    index = selected[0];
    spindle_path = selected[1];
    return 0;
}

i32 map_path_spindle(HandleRecord& record, u32 path, i32 index, i32& node_spindle)
{
    i32 spindle_path = static_cast<i32>(path);
    i32 spindle;
    if (index == -1)
        if (i32 absent = path_active_spindle(record, path, index, spindle_path)) return absent;
    if (i32 outside = check_spindle_index(record, spindle_path, index)) return outside;
    if (i32 absent = spindle_map_lookup(record, spindle_path, index, spindle)) return absent;
    if (i32 outside = check_range(spindle, MAX_SPINDLES)) return outside;
    node_spindle = spindle;
    return 0;
}

i32 axis_map_find(HandleRecord& record, u32 path, i32 node_axis, i32& index, AxisNumbering numbering)
{
    const CncAddress address = kernel_symbol_address(record, map_symbol(numbering));
    if (!address) return TABLE_ABSENT;
    const i32 row = max_axes_of_node(record);
    return find_in_row(record, address + 4 * path * row, row, node_axis, index);
}

i32 axis_find_path(HandleRecord& record, i32 node_axis, AxisNumbering numbering, i32& path, i32& index)
{
    i32 paths;
    const CncAddress address = kernel_symbol_address(record, map_symbol(numbering));
    if (!address || read_path_count(record, paths)) return TABLE_ABSENT;
    const i32 row = max_axes_of_node(record);
    for (i32 p = 0; p < paths; ++p)
        if (find_in_row(record, address + 4 * p * row, row, node_axis, index) == 0) {
            path = p;
            return 0;
        }
    return INDEX_OUT_OF_RANGE;
}

i32 axis_alt_to_path_index(HandleRecord& record, u32 path, i32 index, i32& standard_path, i32& standard_index)
{
    i32 node_axis;
    if (i32 missing = axis_map_lookup(record, path, index, AxisNumbering::alternative, node_axis))
        return missing;
    return axis_find_path(record, node_axis, AxisNumbering::standard, standard_path, standard_index);
}

i32 spindle_find_path(HandleRecord& record, i32 node_spindle, i32& path, i32& index)
{
    i32 paths;
    const CncAddress counts = kernel_symbol_address(record, PATH_SPINDLES.symbol);
    const CncAddress address = kernel_symbol_address(record, SPINDLE_MAP);
    if (!counts || !address || read_path_count(record, paths)) return TABLE_ABSENT;
    const i32 row = max_spindles_of_node(record);
    for (i32 p = 0; p < paths; ++p) {
        const i32 count = std::min(kread<i32>(record, counts + 4 * p), row);
        if (find_in_row(record, address + 4 * p * row, count, node_spindle, index) == 0) {
            path = p;
            return 0;
        }
    }
    return INDEX_OUT_OF_RANGE;
}

} // namespace kalep
