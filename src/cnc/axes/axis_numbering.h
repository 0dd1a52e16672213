// How many axes and spindles a path has, and how its axes are numbered:
//
//     const AxisNumbering numbering = axis_numbering(record);
//     i32 axes, path, index;
//     if (read_numbered_axis_count(record, record.path_index, numbering, axes) != 0) return RC_UNKNOWN;
//     if (find_standard_axis(record, numbering, axes - 1, path, index) != 0) return RC_UNKNOWN;
#pragma once

#include "core/handle_record.h"
#include "core/tables/axes.h"

#include <kalep/axes.h>

namespace kalep
{

// The numbering in which the handle sees axes (LIBOPT_ALT_AXIS_MODE).
inline AxisNumbering axis_numbering(const HandleRecord& record)
{
    return record.options[LIBOPT_ALT_AXIS_MODE] ? AxisNumbering::alternative : AxisNumbering::standard;
}

// The path and the index in it that the standard numbering has for an axis of the handle's path, from 0 on.
// Requests and the tables of paths mostly know only that one. A result of core/link/symbols.h.
i32 find_standard_axis(HandleRecord& record, AxisNumbering numbering, i32 axis, i32& path, i32& index);

// The axes of a path, at most MAX_AXES. Results are those of core/link/symbols.h.
i32 read_numbered_axis_count(HandleRecord& record, u32 path, AxisNumbering numbering, i32& count);

enum CountType : i16 { COUNT_AXES = 0, COUNT_SPINDLES = 1, COUNT_SERVOS = 2, COUNT_ACTIVE_SPINDLE = 3 };
i16 read_axis_count(HandleRecord& record, i16 type, u16* number);

i16 cnc_rdrelaxis_impl(HandleRecord& record, i16 numbering, i16 axis, i16* count, u16* axes);
i16 cnc_rdabsaxis_impl(HandleRecord& record, i16 numbering, i16 path, i16 axis, i16* count, u16* axes);

} // namespace kalep
