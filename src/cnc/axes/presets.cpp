/*
 * Turns an axis argument and a caller's values into requests that preset positions or act on axes.
 * The writers all end in write_axes: it resolves the axes and their decimals in the handle's
 * numbering, puts each value at the place that the command's numbering gives its axis, and sends
 * one request for each row of neighbouring places. The two actions that need no values send zeros
 * down the same way. All axes are checked before the first request, but when a later request
 * fails, the rows before it have already been sent.
 */
#include "cnc/axes/presets.h"

#include <algorithm>
#include <numeric>

#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/axis_records.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/queues.h"
#include "core/node_work_area.h"
#include "core/tables/consistent.h"
#include "core/tables/node_tables.h"

namespace kalep
{

namespace
{

// -1 stands for an axis without a standard place as well as for one on another path.
// check_standard_places looks for exactly this value.
i32 standard_place(HandleRecord& record, AxisNumbering numbering, i32 axis)
{
    i32 path, index;
    const i32 missing = find_standard_axis(record, numbering, axis, path, index);
    return missing || path != record.path_index ? -1 : index;
}

} // namespace

// With 5 axes and 3 values, ALL_AXES gives {0, 3} for with_values, but RC_LENGTH for of_path, as 5
// is more than 3. Axis 3 alone gives {2, 1} and needs one value.
i16 find_written_axes(i16 axis, AllAxes all, i32 axes, std::size_t values, AxisRange& range)
{
    // The clamp keeps the range within arrays of MAX_AXES and turns a negative count into 0, which
    // ends as RC_LENGTH below.
    if (axis == ALL_AXES)
        range = {0, static_cast<u32>(std::clamp(axes, 0, MAX_AXES))};
    else if (axis >= 1 && axis <= axes)
        range = {axis - 1, 1};
    else
        return RC_ATTRIBUTE;
    // Without any value this brings the count to 0, and the next line refuses that, so an empty
    // write does not pass for a success.
    if (axis == ALL_AXES && all == AllAxes::with_values) range.count = std::min<u32>(range.count, values);
    return range.count == 0 || range.count > values ? RC_LENGTH : RC_OK;
}

// Returns 0 when the decimals and places belong together. The standard numbering is read once; for
// the alternative one, read_consistently gets the map's counter as the sign of a change.
i32 read_axis_decimals(HandleRecord& record, AxisNumbering numbering, const AxisRange& axes,
                       AxisDecimals& decimals)
{
    const bool standard = numbering == AxisNumbering::standard;
    const auto read = [&] {
        const auto& digits = standard ? axis_decimal_digits : axis_decimal_digits_mapped;
        for (u32 i = 0; i < axes.count; ++i) {
            decimals.of_axes[i] = digits(record, axes.first + i);
            decimals.standard_places[i] = standard_place(record, numbering, axes.first + i);
        }
    };
    if (standard) {
        read();
        return 0;
    }
    // The alternative numbering may change while it is read.
    i32 absent = 0;
    // A counter that can't be read still gives a value, so that the axes are read anyway. Only
    // `absent` remembers the failure, and it goes before the result of read_consistently.
    const auto changes = [&] {
        u32 counter = 0;
        absent = read_alt_axis_map_counter(record, counter);
        return std::optional(counter);
    };
    const i32 failed = read_consistently(changes, read);
    return absent ? absent : failed;
}

// Unsteady decimals are no failure here. The reason is kept in `unsteady`, and
// check_standard_places makes RC_UNKNOWN of it.
i16 find_callers_axes(HandleRecord& record, i16 axis, AllAxes all, std::size_t values, WrittenAxes& axes)
{
    const auto numbering = axis_numbering(record);
    // While this stays 0, no axis is accepted: ALL_AXES ends as RC_LENGTH, a single axis as
    // RC_ATTRIBUTE.
    i32 path_axes = 0;
    read_numbered_axis_count(record, record.path_index, numbering, path_axes);
    if (i16 wrong = find_written_axes(axis, all, path_axes, values, axes.range)) return wrong;
    axes.unsteady = read_axis_decimals(record, numbering, axes.range, axes.decimals);
    return RC_OK;
}

namespace
{

// The first four carry the caller's values; the last two get zeros from act_on_axes.
enum Command : u16 {
    RELATIVE = 0x2001,
    RELATIVE2 = 0x2002,
    RELATIVE_ALTERNATIVE = 0x2233, // axes in the alternative numbering
    WORK_COORDINATES = 0x201A,
    SET_FRP = 0x2088,
    CANCEL_OVERLAP = 0x201B,
};

// How the controller takes doubles.
struct AxisValueEntry64 {
    // write_axes fills entries by position, so value and decimals must stay first and in this
    // order. The rest is zeroed by the same initialisation.
    f64 value;
    i32 decimals;
    u32 unused[3];
};

// Values are sorted by place before anything is sent. If three axes have the places 4, 1 and 2,
// their values go to entries 4, 1 and 2, and two requests follow, for 1 to 2 and for 4.
template <typename Entry, typename Value>
i16 write_axes(HandleRecord& record, Command command, DataType type, i16 axis, std::span<const Value> values,
               AllAxes all)
{
    WrittenAxes axes;
    if (i16 wrong = find_callers_axes(record, axis, all, values.size(), axes)) return wrong;
    i32 alternative_places[MAX_AXES];
    std::span<const i32> places = axes.standard_places();
    if (command == RELATIVE_ALTERNATIVE) {
        // Here the caller's own numbers are the places: the range {2, 3} becomes 2, 3, 4. No
        // standard place is needed, so the check below is left to the other commands.
        std::iota(alternative_places, alternative_places + axes.range.count, axes.range.first);
        places = {alternative_places, axes.range.count};
    } else if (i16 wrong = axes.check_standard_places())
        return wrong;

    // Places that no axis has stay unfilled. for_neighbours ends a row before them, so they are
    // not sent.
    Entry entries[MAX_AXES];
    for (u32 i = 0; i < places.size(); ++i)
        entries[places[i]] = {values[i].value, axes.decimals.of(i, values[i])};
    // Both ends count from 0 and belong to the row, hence the 1 more in its length.
    const auto send = [&](i32 first, i32 last) -> i16 {
        return ask(record, {.command = command,
                            .arg1 = first,
                            .arg2 = last,
                            .data = std::span(entries + first, last + 1 - first),
                            .type = type});
    };
    // A row is also cut where its entries would no longer fit into the data of one request; the
    // rest goes into the next one.
    return for_neighbours(places, send, QUEUE_DATA_BYTES / sizeof(Entry));
}

i16 write_axis_preset(HandleRecord& record, Command command, i16 axis, std::span<const ValuePair> values,
                      AllAxes all)
{
    return write_axes<ValuePair>(record, command, DATA_PAIRS, axis, values, all);
}

// The gate comes before the axis is looked at, so without it even a wrong axis gives RC_NO_OPTION.
i16 write_axis_values64(HandleRecord& record, Command command, i16 axis,
                        std::span<const DoublePosition> values, AllAxes all)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    return write_axes<AxisValueEntry64>(record, command, DATA_MONITORS, axis, values, all);
}

// Needs no values.
i16 act_on_axes(HandleRecord& record, Command command, i16 axis)
{
    // One for each axis that a path can have, so that of_path, which wants a value for every axis,
    // finds enough of them.
    constexpr ValuePair ZEROS[MAX_AXES] = {};
    return write_axis_preset(record, command, axis, ZEROS, AllAxes::of_path);
}

} // namespace

i16 cnc_wrrelpos_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all)
{
    const Command command = record.options[LIBOPT_ALT_AXIS_MODE] ? RELATIVE_ALTERNATIVE : RELATIVE;
    return write_axis_preset(record, command, axis, values, all);
}

i16 write_axis_preset_2002(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all)
{
    return write_axis_preset(record, RELATIVE2, axis, values, all);
}

i16 cnc_prstwkcd_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all)
{
    return write_axis_preset(record, WORK_COORDINATES, axis, values, all);
}

// Uses the standard numbering whatever LIBOPT_ALT_AXIS_MODE says, unlike cnc_wrrelpos_impl: an
// axis without a standard place on this path gives RC_ATTRIBUTE.
i16 cnc_wrrelpos64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all)
{
    return write_axis_values64(record, RELATIVE, axis, values, all);
}

i16 cnc_prstwkcd64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all)
{
    return write_axis_values64(record, WORK_COORDINATES, axis, values, all);
}

i16 cnc_setfrp_impl(HandleRecord& record, i16 axis)
{
    return act_on_axes(record, SET_FRP, axis);
}

i16 cnc_canmovrlap_impl(HandleRecord& record, i16 axis)
{
    return act_on_axes(record, CANCEL_OVERLAP, axis);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_wrrelpos(u16 handle, i16 length, const AxisPresetRecord* preset)
{
    return framed<write_preset<cnc_wrrelpos_impl, AxisPresetRecord>, Gate::capability>(handle, length,
                                                                                       preset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_prstwkcd(u16 handle, i16 length, const AxisPresetRecord* preset)
{
    return framed<write_preset<cnc_prstwkcd_impl, AxisPresetRecord>, Gate::capability>(handle, length,
                                                                                       preset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrrelpos64(u16 handle, i16 length, const AxisPreset64Record* preset)
{
    return framed<write_preset<cnc_wrrelpos64_impl, AxisPreset64Record>, Gate::capability>(handle, length,
                                                                                           preset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_prstwkcd64(u16 handle, i16 length, const AxisPreset64Record* preset)
{
    return framed<write_preset<cnc_prstwkcd64_impl, AxisPreset64Record>, Gate::capability>(handle, length,
                                                                                           preset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setfrp(u16 handle, i16 axis)
{
    return framed<cnc_setfrp_impl, Gate::capability>(handle, axis);
}

KALEP_EXPORT i16 KALEP_CALL cnc_canmovrlap(u16 handle, i16 axis)
{
    return framed<cnc_canmovrlap_impl, Gate::capability>(handle, axis);
}
