// The status word of each axis: whether it shows a position, and how the position is scaled.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/axes.h"

namespace kalep
{

enum class AxisStatusKind : i16 { axes = 0, spindles = 1, axes2 = 2 };

// The axis has its machine position in a table of its own (for_other_machine_positions).
inline constexpr u32 OTHER_MACHINE_POSITION = 1u << 26;

// Of one axis or spindle, from 1 on, or of all with -1; spindle 0 is the path's active one. `count` becomes
// the number of words that were asked for; those of axes and spindles that the path does not have are 0.
i16 read_axis_status(HandleRecord& record, AxisStatusKind kind, i16 number, std::span<u32> words, u32& count);
i16 read_axis_status_in(HandleRecord& record, AxisNumbering numbering, i16 axis, std::span<u32> words,
                        u32& count);

} // namespace kalep
