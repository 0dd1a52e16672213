/*
 * Reads positions as doubles by the same kind numbers as positions.cpp, for nodes whose
 * function64_gate is set. ITEMS gives the table type for each kind, and read_axis_positions_f64
 * does the reading and scaling. Kind 12 is then converted between inch and metric, and for kind 1
 * the axes with another machine position are read again from their own table. Axes go by the
 * standard numbering.
 */
#include "cnc/axes/positions64.h"

#include <algorithm>

#include "core/node_work_area.h"
#include "core/numbers.h"
#include "core/tables/axis_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// The table of a kind, as read_axis_positions_f64 numbers them.
struct Item {
    i16 kind;
    u8 table;
    Scaled scaled = Scaled::no;             // unless OPTION_UNSCALED_POSITIONS
    Consistent consistent = Consistent::no; // when all axes are read
    // Same as the normal table unless an item names another, so the choice by option needs no
    // special case.
    u8 other_table = table;
};
constexpr Item ITEMS[] = {
    {0, 0, Scaled::yes, Consistent::yes, 15},
    {1, 2, Scaled::yes},
    {2, 5, Scaled::yes},
    {3, 7, Scaled::yes, Consistent::yes},
    {4, 0, Scaled::yes, Consistent::yes, 15},
    {5, 2},
    {6, 5, Scaled::yes},
    {8, 11},
    {9, 12},
    {10, 13},
    {11, 8},
    {12, 8}, // converted between inch and metric
    {13, 9},
    {14, 10},
    {17, 1, Scaled::yes, Consistent::no, 16},
    {18, 6, Scaled::yes},
    {23, 4},
    {37, 14},
};
// An index into DOUBLE_TABLES, where it stands for table 173.
constexpr u8 OTHER_MACHINE_TABLE = 3;
constexpr i16 CONVERTED = 12;

i16 convert_units(HandleRecord& record, i32 first, std::span<DoublePosition> positions)
{
    const u32 path = record.path_index;
    u32 programs, machine; // whether they are in inches
    if (read_programs_in_inch(record, path, programs) != 0 ||
        read_machine_in_inch(record, path, machine) != 0)
        return RC_UNKNOWN;
    // The flags are compared as true or false, since two different nonzero words both mean inches.
    if (!programs == !machine) return RC_OK;
    for (DoublePosition& position : positions) {
        u32 unit = 0;
        // `first` moves on for every position, also for those skipped below, to stay in step with
        // the loop. The unit starts at 0, which counts as convertible.
        read_axis_unit_code_sel(record, path, first++, AxisNumbering::standard, unit);
        if (unit & 1) continue;
        // To metric, 12345 with 4 places becomes 31356 with 3.
        position.value = round_half_away(programs ? position.value * 2.54 : position.value / 2.54);
        position.decimals += programs ? -1 : 1;
    }
    return RC_OK;
}

i16 read_axis_items64(HandleRecord& record, i16 kind, i16 axis, std::span<DoublePosition> positions,
                      u32& count)
{
    AxisRange range;
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), range)) return wrong;
    const auto item = std::ranges::find(ITEMS, kind, &Item::kind);
    if (item == std::end(ITEMS)) return RC_NUMBER;
    const Scaled scaled = record.options[OPTION_UNSCALED_POSITIONS] ? Scaled::no : item->scaled;
    const auto read = [&](u32 table, i32 index, Consistent consistent, std::span<DoublePosition> to,
                          u32& n) -> i16 {
        const i32 failed =
            read_axis_positions_f64(record, record.path_index, table, index, consistent, scaled, to, n);
        // An axis that the path does not have gets a code of its own; other failures become
        // RC_SYSTEM.
        return failed == 0 ? RC_OK : failed == INDEX_OUT_OF_RANGE ? RC_CNC_CODE_9 : RC_SYSTEM;
    };

    count = range.count;
    std::ranges::fill(positions.first(count), DoublePosition{});
    const bool all = axis == ALL_AXES;
    const u32 table = record.options[OPTION_OTHER_ABSOLUTES] ? item->other_table : item->table;
    u32 present, one;
    if (i16 failed = read(table, all ? ALL_AXES : range.first, all ? item->consistent : Consistent::no,
                          positions, present))
        return failed;
    // Only the axes that were read are converted; the zeros after them keep 0 decimals.
    if (kind == CONVERTED) return convert_units(record, range.first, positions.first(present));
    if (kind != POS_MACHINE) return RC_OK;
    return for_axes_with_other_machine_position(
        record, AxisNumbering::standard, axis, [&](u32 i, i16 number) {
            // Overwrites just the one position, with the same scaling as the first read. The
            // callback's number starts at 1, the table's index at 0.
            return read(OTHER_MACHINE_TABLE, number - 1, Consistent::no, positions.subspan(i, 1), one);
        });
}

} // namespace

i16 read_positions64(HandleRecord& record, i16 kind, i16 axis, std::span<DoublePosition> positions,
                     u32& count)
{
    // Tested before the arguments, so a node without the gate gives RC_NO_OPTION even for a wrong
    // axis or kind.
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    return read_axis_items64(record, kind, axis, positions, count);
}

} // namespace kalep
