// Which axes and spindles of the controller belong to a path. Paths, axes and spindles count from 0.
#pragma once

#include "core/function_ref.h"
#include "core/link/symbols.h"

namespace kalep
{

// Controllers may number the axes of their paths in a second way (LIBOPT_ALT_AXIS_MODE).
enum class AxisNumbering : u8 { standard, alternative };

// ---- Index checks: 0, -2 outside the path's count, -1 when the count cannot be read ------------------

i32 check_axis_index(HandleRecord& record, u32 path, i32 index);
i32 check_axis_index_alt(HandleRecord& record, u32 path, i32 index);
i32 check_servo_index(HandleRecord& record, u32 path, i32 index);
i32 check_spindle_index(HandleRecord& record, i32 path, i32 index);

i32 max_axes_of_node(HandleRecord& record);     // at least 32: the length of a path's axis map
i32 max_spindles_of_node(HandleRecord& record); // at least 8

// ---- One after the other -----------------------------------------------------------------------------

// Reads up to `most` axes or spindles, until one is not there (-2). Returns how many there were, or the code
// of another failure, which is negative:
//
//     const auto read = [&](i32 i) { return read_axis_movement(record, path, i, states[i]); };
//     if (read_existing(MAX_AXES, read) < 0) return RC_NO_OPTION;
i32 read_existing(i32 most, FunctionRef<i32(i32 i)> read);

// ---- From a path to the controller -------------------------------------------------------------------

i32 axis_map_lookup(HandleRecord& record, u32 path, i32 index, AxisNumbering numbering, i32& node_axis);
i32 map_path_axis(HandleRecord& record, u32 path, i32 index, i32& node_axis);         // checked first
i32 map_path_servo(HandleRecord& record, u32 path, i32 index, i32& node_axis);        // checked first
i32 spindle_map_lookup(HandleRecord& record, u32 path, i32 index, i32& node_spindle); // not checked

// Checked; index -1 is the path's selected spindle, which may belong to another path.
i32 map_path_spindle(HandleRecord& record, u32 path, i32 index, i32& node_spindle);
i32 path_active_spindle(HandleRecord& record, u32 path, i32& index, i32& spindle_path);

// Neighbouring axes of a path, for readers of many axes (axis_rows.h).
struct MappedAxes {
    u32 path;
    i32 first; // index of the first one in the path
    u32 count;
    i32 node_axes[MAX_AXES];
    i32 lowest, highest; // of node_axes
};
// At most `most` axes from `first` on, up to the first one that the path does not have.
i32 map_path_axes(HandleRecord& record, u32 path, AxisNumbering numbering, i32 first, u32 most,
                  MappedAxes& axes);

// ---- From the controller to a path -------------------------------------------------------------------

i32 axis_map_find(HandleRecord& record, u32 path, i32 node_axis, i32& index,
                  AxisNumbering numbering = AxisNumbering::standard);
i32 axis_find_path(HandleRecord& record, i32 node_axis, AxisNumbering numbering, i32& path, i32& index);
// The standard index and path of an axis that is given in the alternative numbering.
i32 axis_alt_to_path_index(HandleRecord& record, u32 path, i32 index, i32& standard_path,
                           i32& standard_index);
i32 spindle_find_path(HandleRecord& record, i32 node_spindle, i32& path, i32& index);

} // namespace kalep
