// Positions, distances and delays of the axes of a path, by the number of their kind.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

// Some kinds in words; positions.cpp lists them all.
enum PositionKind : i16 {
    POS_ABSOLUTE2 = 0,
    POS_MACHINE = 1,
    POS_RELATIVE2 = 2,
    POS_ABSOLUTE = 4,
    POS_RELATIVE = 6,
    POS_DISTANCE = 7,
    POS_SKIP = 8,
    POS_SERVO_DELAY = 9,
    POS_ACCELERATION_DELAY = 10,
    POS_ABSOLUTE_BG = 19,
    POS_RELATIVE_BG = 20,
    POS_ABSOLUTE_QGD = 21,
    POS_MACHINE_WITH_STATUS = 22,
    POS_MACHINE_FEEDBACK = 23,
    POS_MACHINE_BG = 32,
};

inline constexpr i16 ALL_AXES = -1;

// Positions of one axis, from 1 on, or of all of them. `positions` is the room, which must hold the node's
// maximum for all axes; `count` becomes 1 or that maximum. Axes that the path does not have are left alone.
i16 read_positions(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count);
i16 read_positions_ex(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                      u8& status);
// All axes in one consistent read; only for the kinds that have one.
i16 read_positions_basic(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                         u8& status);
i16 read_positions_bg(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count);

// How many axes an argument names: 0-based first axis and count. RC_ATTRIBUTE for a wrong axis, RC_LENGTH when
// there is no room for them.
struct AxisRange {
    i32 first;
    u32 count;
};
i16 check_axis_argument(HandleRecord& record, i16 axis, std::size_t room, AxisRange& axes);

// ---- Positions as doubles ----------------------------------------------------------------------------

struct DoublePosition {
    f64 value;
    i32 decimals;
};
// The tables that hold doubles, in an order of their own. One axis from 0 on, or all of the path with ALL_AXES.
// Results are those of core/link/symbols.h.
enum class Consistent : bool { no, yes };
enum class Scaled : bool { no, yes };
i32 read_axis_positions_f64(HandleRecord& record, u32 path, u32 type, i32 axis, Consistent consistent, Scaled scaled,
                            std::span<DoublePosition> positions, u32& count);

} // namespace kalep
