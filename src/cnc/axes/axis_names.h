// What axes and spindles are called.
//
// `names` is the room, RC_LENGTH when it is too small. `count` becomes the names written: those up to the
// first axis or spindle that is not there.
#pragma once

#include <span>

#include "cnc/axes/axis_numbering.h"

namespace kalep
{

// An axis may have other names in other positions.
enum AxisNameKind : i16 {
    NAME_EACH = -1, // all four, side by side
    NAME_PLAIN = 0,
    NAME_ABSOLUTE = 1,
    NAME_MACHINE = 2,
    NAME_RELATIVE = 3,
};
// With OPTION_SECOND_NAMES a kind may also be SECOND_NAMES + kind, for axes that have a second name.
inline constexpr i16 SECOND_NAMES = 257;

i16 read_axis_names(HandleRecord& record, i16 kind, std::span<ExAxisNameRecord> names, u32& count);
i16 read_axis_names_in(HandleRecord& record, AxisNumbering numbering, i16 kind,
                       std::span<ExAxisNameRecord> names, u32& count);

// The first character of an axis's name can stand in a parameter, which has a byte for each axis. What a byte
// stands for; 0: the name stays.
inline constexpr u16 AXIS_LETTER = 3132;
char axis_name_char(u8 value);

// All spindles of the path, also with kind -1, or its active one.
inline constexpr i16 NAMES_OF_ALL = 0, NAME_OF_ACTIVE = 1;
i16 read_spindle_names(HandleRecord& record, i16 kind, std::span<ExAxisNameRecord> names, u32& count);

// How many servos or spindles the path has, and their plain names; empty where one has none.
i16 read_counted_names(HandleRecord& record, CountType type, std::span<ExAxisNameRecord, MAX_AXES> names,
                       u16& count);

// ---- Of the path with scope 0, else of the whole controller ------------------------------------------

i16 read_exaxis_names(HandleRecord& record, u32 scope, std::span<ExAxisNameRecord> names, u32& count);
i16 read_exaxis_names_cut(HandleRecord& record, u32 scope, std::span<ExAxisNameRecord> names, u32& count);
// -2 when there are none.
i16 read_exspindle_names(HandleRecord& record, u32 scope, std::span<ExAxisNameRecord> names, u32& count);

} // namespace kalep
