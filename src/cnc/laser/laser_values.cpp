#include "cnc/laser/laser_values.h"

#include <bit>
#include <cmath>

#include "cnc/laser/laser_unit.h"
#include "core/numbers.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr f64 PER_MM = 1e8, PER_INCH = 2.54e9;

f64 shift_decimals(f64 value, i32 decimals)
{
    for (; decimals > 0; --decimals) value *= 10;
    return value;
}

// ---- What the step of a path's values means, in the order of its kinds -------------------------------

constexpr i8 LENGTH_DECIMALS[] = {3, 2, 4, 5, 6}; // one more on an inch path
constexpr i32 LENGTH_LIMITS[] = {999999999, 99999999, 999999999, 999999999, 999999999};

constexpr i8 INCREMENT_DECIMALS[] = {2, 3, 4, 5, 6}; // one more on an inch path
constexpr i32 INCREMENT_LIMITS[] = {999999, 9999999, 99999999, 999999999, 999999999};

constexpr i8 FLAGGED_FEED_DECIMALS[] = {3, 2, 3, 4, 4}; // one more on an inch path
constexpr f64 FEED_LIMITS[2][2][5] = {                  // by the path's unit and the axis flag
    {{999000, 999000, 99999.9999, 9999.99999, 999.999999}, {999000, 999000, 999000, 99999.9999, 99999.9999}},
    {{9600, 96000, 4000, 400, 40}, {9600, 96000, 999000, 99999.9999, 99999.9999}}};

bool has_step(i8 kind)
{
    return kind >= 0 && kind < 5;
}

// With as many decimal places, if it lies between the bounds and 32 bits hold it.
LaserValue written(f64 value, f64 lowest, f64 highest, i32 decimals)
{
    if (!(value >= lowest && value <= highest)) return NOT_REPRESENTABLE;
    const f64 whole = shift_decimals(value, decimals);
    const f64 rounded = std::trunc(whole > 0 ? whole + 0.5 : whole - 0.5);
    if (f64_i32_range_check(rounded) != 0) return NOT_REPRESENTABLE;
    return {static_cast<i32>(rounded), static_cast<u8>(decimals)};
}

f64 shown_unit(bool inch)
{
    return inch ? PER_INCH : PER_MM;
}

// Of either sign, by the tables of lengths or of increments.
LaserValue written_distance(f64 kernel, bool inch, i8 kind, const i8 (&all_decimals)[5],
                            const i32 (&limits)[5])
{
    if (!has_step(kind)) return NOT_REPRESENTABLE;
    const i32 decimals = all_decimals[kind] + inch;
    const f64 limit = limits[kind] / shift_decimals(1, decimals);
    return written(kernel / shown_unit(inch), -limit, limit, decimals);
}

LaserValue written_feed(const LaserScale& scale, f64 value)
{
    const i8 kind = scale.unit_kind;
    if (!has_step(kind)) return NOT_REPRESENTABLE;
    const i32 decimals = (scale.axis_flag ? FLAGGED_FEED_DECIMALS : LENGTH_DECIMALS)[kind] + scale.inch;
    return written(value, 0, FEED_LIMITS[scale.inch][scale.axis_flag][kind], decimals);
}

} // namespace

LaserValue LaserScale::length(f64 kernel) const
{
    return written_distance(kernel, inch, unit_kind, LENGTH_DECIMALS, LENGTH_LIMITS);
}

LaserValue LaserScale::metric_length(f64 kernel) const
{
    if (!has_step(unit_kind)) return NOT_REPRESENTABLE;
    const i32 decimals = LENGTH_DECIMALS[unit_kind];
    return written(kernel / PER_MM, 0, LENGTH_LIMITS[unit_kind] / shift_decimals(1, decimals + inch),
                   decimals);
}

LaserValue LaserScale::increment(f64 kernel) const
{
    return written_distance(kernel, inch, increment_kind, INCREMENT_DECIMALS, INCREMENT_LIMITS);
}

LaserValue LaserScale::feed(f64 kernel) const
{
    return written_feed(*this, kernel / shown_unit(inch));
}

LaserValue LaserScale::metric_feed(f64 kernel) const
{
    return written_feed(*this, kernel / PER_MM);
}

i16 LaserScale::short_length(f64 kernel) const
{
    if (length(kernel).decimals == NOT_REPRESENTABLE.decimals) return 0;
    const f64 value = round_half_away(inch ? kernel / PER_INCH * 10000 : kernel / PER_MM * 1000);
    return value >= -32767 && value <= 32767 ? static_cast<i16>(value) : i16{0};
}

LaserScale laser_scale(HandleRecord& record)
{
    const PathBlock& path = path_block(record);
    u32 inch = 0, axis = MAX_AXES;
    LaserUnitRow unit{};
    read_programs_in_inch(record, record.path_index, inch);
    read_reference_axis(record, record.path_index, axis);
    read_laser_unit_row(record, laser_unit(record), unit);

    constexpr i8 INCREMENT_KINDS[] = {0, 2, 3, 4}; // by their bits
    const u8 bits = path.laser_increment_bits;
    const int lowest = std::countr_zero(bits);
    return {.inch = inch != 0,
            .axis_flag = axis < MAX_AXES && (path.laser_axis_flags[axis] & 0x80),
            .unit_kind = unit.unit_kind,
            .increment_kind = bits == 0    ? i8{1}
                              : lowest < 4 ? INCREMENT_KINDS[lowest]
                                           : i8{-1}};
}

f64 fixed_to_double(i8 decimals, i32 value)
{
    return value / shift_decimals(1, decimals);
}

} // namespace kalep
