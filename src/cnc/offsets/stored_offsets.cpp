/*
 * Turns the doubles that the kernel stores into the values that callers see. find_stored_offsets
 * comes first: it settles the axes and reads their units and whether they are in inches.
 * show_stored then needs no tables and can be called for one number after another with the same
 * StoredOffsets. Both result types share one conversion, which the pairs round to integers
 * afterwards.
 */
#include "cnc/offsets/stored_offsets.h"

#include <bit>

#include "cnc/axes/axis_numbering.h"
#include "core/numbers.h"
#include "core/tables/axis_rows.h"
#include "core/tables/axis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// Stored values count in steps of this many decimal places: 25.4 mm is 2540000000.
constexpr i32 STORED_DECIMALS = 8;
constexpr Table AXIS_PATHS{.symbol = 266, .row = 4}; // whose unit an axis has in the alternative numbering

// In the standard numbering one setting of the path holds for all axes. In the alternative one
// each axis follows the path that its row names: with the option byte set, row value 1 on path 2
// means path 3.
i32 read_inches(HandleRecord& record, const MappedAxes& axes, AxisNumbering numbering, u32* inches)
{
    if (numbering == AxisNumbering::standard) {
        u32 all;
        if (i32 absent = read_programs_in_inch(record, axes.path, all)) return absent;
        std::fill_n(inches, axes.count, all);
        return 0;
    }
    u32 paths[MAX_AXES];
    if (i32 absent = read_axis_rows(record, AXIS_PATHS, axes, paths)) return absent;
    const u32 first = read_zofs_option_byte(record) ? axes.path : 0; // where the paths count from
    for (u32 i = 0; i < axes.count; ++i)
        if (i32 absent = read_programs_in_inch(record, first + paths[i], inches[i])) return absent;
    return 0;
}

void show_value(const StoredOffsets& offsets, u32 i, f64 stored, DoublePosition& shown)
{
    // Units with the lowest bit set are not converted, even where the path programs in inches.
    const u32 unit = offsets.units[i];
    const bool converted = offsets.inches[i] && !(unit & 1);
    // The lowest bit is a mark of the kernel's.
    f64 value = std::bit_cast<f64>(std::bit_cast<std::uint64_t>(stored) & ~std::uint64_t{1});
    if (converted) value /= 25.4;
    // Inches get one place more. For a unit of 3 decimals, a stored 2540000000 is shown as 25400
    // with 3 places, or in inches as 10000 with 4.
    const i32 decimals = unit_decimals(unit) + converted;
    for (i32 places = decimals; places < STORED_DECIMALS; ++places) value /= 10;
    shown = {value, decimals};
}

void show_value(const StoredOffsets& offsets, u32 i, f64 stored, ValuePair& shown)
{
    DoublePosition exact;
    show_value(offsets, i, stored, exact);
    // Value and places shrink together, so the quantity stays the same: 12340 with 4 places
    // becomes 1234 with 3. The doubles are shown without this step.
    const bool tenfold = offsets.corrects_tenfold && is_tenfold(offsets.units[i]);
    shown = {f64_to_i32(tenfold ? exact.value / 10 : exact.value), exact.decimals - tenfold};
}

template <typename Value>
void show_values(const StoredOffsets& offsets, const f64* stored, Value* values)
{
    // There may be more places for a number than axes; those left over stay zero.
    std::fill_n(values, offsets.values.per_number, Value{});
    for (u32 i = 0; i < offsets.axes.count; ++i) show_value(offsets, i, stored[i], values[i]);
}

} // namespace

i16 find_stored_offsets(HandleRecord& record, OffsetData data, u32 numbers, i16 axis, u32 per_number,
                        std::size_t room, StoredOffsets& found)
{
    const auto numbering = axis_numbering(record);
    // Any axis below ALL_AXES is raised to it, as find_offset_values compares with that one value.
    const i16 wrong = find_offset_values(record, numbering, numbers, std::max(axis, ALL_AXES), per_number,
                                         room, found.values);
    if (wrong) return wrong;
    const AxisRange& range = found.values.axes;
    found.corrects_tenfold = data == OffsetData::current && corrects_tenfold_units(record);
    // The order matters: units and inches are read for the axes that map_path_axes has just filled
    // in.
    if (map_path_axes(record, record.path_index, numbering, range.first, range.count, found.axes) != 0 ||
        read_axis_rows(record, AXIS_UNITS, found.axes, found.units) != 0 ||
        read_inches(record, found.axes, numbering, found.inches) != 0)
        return RC_NO_OPTION;
    return RC_OK;
}

void show_stored(const StoredOffsets& offsets, const f64* stored, ValuePair* values)
{
    show_values(offsets, stored, values);
}
void show_stored(const StoredOffsets& offsets, const f64* stored, DoublePosition* values)
{
    show_values(offsets, stored, values);
}

} // namespace kalep
