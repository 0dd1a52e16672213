// Positions, distances and delays of the axes of a path, by the number of their kind.
#pragma once

#include <span>

#include "core/function_ref.h"
#include "core/handle_record.h"
#include "core/tables/table.h"

#include <kalep/positions.h>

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
    POS_MACHINE_TYPE0 = 22,
    POS_MACHINE_TYPE2 = 23,
    POS_OTHER_MACHINE = 30,
    POS_MACHINE_BG = 32,
    POS_SLIDE = 38,
    POS_ALLOWANCE = 39,
    POS_NOZZLE = 40,
};
// By the type that callers give.
inline constexpr i16 MACHINE_TYPES[] = {POS_MACHINE_TYPE0, POS_MACHINE, POS_MACHINE_TYPE2};

inline constexpr i16 ALL_AXES = -1;

// Axes are those that the handle sees (axis_numbering.h).

// Positions of one axis, from 1 on, or of all. `positions` is the room, which must hold the node's maximum
// for all axes. `count` becomes 1 or that maximum: so many are written, zeros for axes that the path does not
// have. After a failure their contents mean nothing.
i16 read_positions(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count);
i16 read_positions_ex(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                      u8& status);
// All axes as they were at one moment; only for the kinds that have it.
i16 read_positions_basic(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                         u8& status);
i16 read_positions_bg(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count);

// Kinds 0 to 18 as the controller keeps them, whatever the handle's options say: also in its numbering.
i16 read_positions_plain(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions,
                         u32& count);

// With OPTION_OTHER_MACHINE_POSITIONS, axes with OTHER_MACHINE_POSITION (axis_status.h) have their machine
// position in a table of its own: kind 30, scaled 31. Calls back for those among the requested ones; `i`
// counts from 0.
i16 for_axes_with_other_machine_position(HandleRecord& record, AxisNumbering numbering, i16 axis,
                                         FunctionRef<i16(u32 i, i16 number)> read);
i16 for_other_machine_positions(HandleRecord& record, i16 kind, i16 axis,
                                FunctionRef<void(u32 i, const ValuePair& position)> replace);

// The axes that an argument names. RC_ATTRIBUTE for a wrong axis, RC_LENGTH without room for them.
struct AxisRange {
    i32 first; // from 0 on
    u32 count;
};
i16 check_axis_argument(HandleRecord& record, i16 axis, std::size_t room, AxisRange& axes);

// Positions of any kind as exported functions hand them out: as many as callers see axes.
enum class StatusField : bool { untouched, written };
i16 copy_positions(HandleRecord& record, i16 kind, StatusField status, i16 axis, i16 length,
                   AxisPositionRecord* positions);

// The same with positions from elsewhere. `read` finds room for all axes of the node.
using ReadPositions = FunctionRef<i16(std::span<ValuePair> positions, u32& count)>;
i16 copy_shown_positions(HandleRecord& record, i16 axis, i16 length, AxisPositionRecord* positions,
                         ReadPositions read);

// ---- Positions as doubles ----------------------------------------------------------------------------

struct DoublePosition {
    f64 value;
    i32 decimals;
    u32 unused; // remote clients get it, too
};
// The tables that hold doubles, in an order of their own. One axis from 0 on, or all of the path with
// ALL_AXES. Results are those of core/link/symbols.h.
enum class Consistent : bool { no, yes };
enum class Scaled : bool { no, yes };
i32 read_axis_positions_f64(HandleRecord& record, u32 path, u32 type, i32 axis, Consistent consistent,
                            Scaled scaled, std::span<DoublePosition> positions, u32& count);

} // namespace kalep
