// Values, states and names of axes. Axes count from 0 in their path.
#pragma once

#include <span>

#include "core/tables/table.h"

namespace kalep
{

inline constexpr Table AXIS_UNITS{.symbol = 2, .row = 4};
inline constexpr Table AXIS_NAMES{.symbol = 44, .row = 16};
inline constexpr Table AXIS_NAME_CUTS{.symbol = 279, .row = 4};

// What an axis's unit code says. Bit 0: paths with one more decimal place don't add it to this axis.
constexpr u32 unit_decimals(u32 unit_code)
{
    return (unit_code >> 4 & 15) + 2;
}
constexpr bool is_tenfold(u32 unit_code)
{
    return (unit_code & 0xF0) == 0x40;
}

// ---- Positions ---------------------------------------------------------------------------------------

// An axis's scale word has pairs of bits: the first halves a value, rounding down, the second doubles it.
constexpr i32 scale_by_axis(i32 value, u32 scale_word, int first_bit)
{
    if (scale_word >> first_bit & 1) return value >> 1;
    return scale_word >> (first_bit + 1) & 1 ? value << 1 : value;
}

enum class Scaling : u8 { none, by_axis };

inline constexpr NumberedAxisField<u32> read_axis_unit_code_sel{AXIS_UNITS};
inline constexpr NumberedAxisField<u32> read_axis_scale_word{{.symbol = 65, .row = 4}};
inline constexpr NumberedAxisField<u32> read_axis_status_word{{.symbol = 178, .row = 4}};

// ---- Servo -------------------------------------------------------------------------------------------

inline constexpr ServoField<i32> read_axis_loop_gain{{.symbol = 27, .row = 4}};
inline constexpr ServoField<i32> read_axis_servo_speed{{.symbol = 29, .row = 4}};
inline constexpr NumberedAxisField<i32> read_axis_load_torque{{.symbol = 37, .row = 4}};
inline constexpr NumberedAxisField<u16> read_axis_load_meter{{.symbol = 25, .row = 4}};
inline constexpr NumberedAxisField<u16> read_axis_tsa{{.symbol = 98, .row = 8}};
inline constexpr AxisField<u16> read_axis_torque_command{{.symbol = 98, .row = 8}, 2};
i32 read_axis_current(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, ValuePair& current);
i32 read_axis_pair28b(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, ValuePair& value);

// ---- States ------------------------------------------------------------------------------------------

inline constexpr AxisField<u8> read_axis_movement{{.symbol = 211, .row = 1}};
inline constexpr AxisField<u32[3]> read_manual_feed{{.symbol = 43, .row = 12}};
inline constexpr AxisField<u16> read_allowable_cond{{.symbol = 224, .row = 8}};
// 0 also when it cannot be read.
u8 read_axis_safety_byte(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering);
// Two values of each servo, by the kind that callers ask for, from 1 on.
inline constexpr Table SERVO_SAFETY[] = {
    {.symbol = 141, .row = 8}, {.symbol = 143, .row = 8}, {.symbol = 144, .row = 8}};

// Diagnosis 308 or 309.
i32 read_axis_diagnosis(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, u32 number,
                        u8& value);

struct Pressure {
    u32 words[2];
};
// Of one axis, or of all axes of the path with -1.
i32 read_axis_pressure(HandleRecord& record, u32 path, i32 axis, std::span<Pressure> values, u32& count);

// ---- The next block ----------------------------------------------------------------------------------

inline constexpr Table NEXT_DISTANCES{.symbol = 100, .row = 256};
inline constexpr Table NEXT_DISTANCES_BG{.symbol = 119, .row = 256}; // of background editing

// How far an axis still goes there, or each axis of the path with -1. `length` is that of the caller's
// record, which has 4 bytes before the values: 12 for one axis, else as long as the axes need; -4.
i32 read_next_distance(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, Table distances,
                       Scaling scaling, i32 length, std::span<ValuePair> values, u32& count);

// ---- Offset vectors ----------------------------------------------------------------------------------

inline constexpr Table SU_OFFSETS{.symbol = 194, .row = 16};
inline constexpr Table NUTATOR_OFFSETS{.symbol = 195, .row = 16};

// Of `count` axes from `start` on, which counts from 1, or of all axes of the path with 0. `count` becomes
// the number of values read, also when one is out of range (-2).
i32 read_ofs_vector(HandleRecord& record, u32 path, Table offsets, i16 start, i16& count,
                    std::span<ValuePair> values);

// ---- Names -------------------------------------------------------------------------------------------

struct AxisNameRow {
    u32 length;
    u32 is_long; // 0: only the first character counts, and the path's number may follow it
    char text[8];
};
i32 read_axis_name(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, KernelName& name);
i32 read_node_axis_name(HandleRecord& record, u32 node_axis, KernelName& name); // by its number, too
i32 read_axis_second_name(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering,
                          KernelName& name);
inline constexpr AxisField<u32> read_axis_name_is_long{AXIS_NAMES, offsetof(AxisNameRow, is_long)};

// Bit 0: the name is cut after its first character.
inline constexpr NumberedAxisField<u8> read_axis_name_cut{AXIS_NAME_CUTS};
// The same by the axis's number in the controller.
inline constexpr RowField<u8> read_node_axis_name_cut{AXIS_NAME_CUTS};

} // namespace kalep
