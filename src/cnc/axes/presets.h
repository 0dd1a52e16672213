// Writes positions: presets of the relative position and of the work coordinates, and actions on axes.
//
// Whoever writes values for axes finds these first:
//
//     WrittenAxes axes;
//     if (i16 wrong = find_callers_axes(record, axis, all, values.size(), axes)) return wrong;
//     if (i16 wrong = axes.check_standard_places()) return wrong;
//     for (const i32 place : axes.standard_places()) ...
//
// Exported functions write AllAxes::with_values, as their callers may see fewer axes than the path has;
// remote clients send a value for each, AllAxes::of_path.
#pragma once

#include <algorithm>
#include <span>

#include "cnc/axes/axis_records.h"
#include "cnc/axes/positions.h"
#include "core/handle/path.h"

namespace kalep
{

// What a writer does for ALL_AXES.
enum class AllAxes : u8 {
    of_path,     // there must be a value for each axis of the path, else RC_LENGTH
    with_values, // only the first axes have values, and the others stay as they are
};

// The axes that a writer addresses, from 0. `axes` is how many the path has, `values` how many values there
// are.
i16 find_written_axes(i16 axis, AllAxes all, i32 axes, std::size_t values, AxisRange& range);

// The decimal places of the axes that are written. Negative ones that come with a value stand for these.
// Where values of 32 bits are read with one place less (OPTION_ALL_FIGURES), only a controller can tell
// whether it takes written ones so, too: until one has been asked, this stays as it is.
struct AxisDecimals {
    i32 of_axes[MAX_AXES]; // from the first written one on

    // What the same axes are to requests that know only the standard numbering; -1: they belong to another
    // path.
    i32 standard_places[MAX_AXES];

    template <typename Value>
    i32 of(u32 i, const Value& value) const
    {
        return value.decimals < 0 ? of_axes[i] : value.decimals;
    }
};
// Axes in the alternative numbering may change meanwhile. The result tells when they don't come to rest, or
// when nothing tells of changes; they are read all the same.
i32 read_axis_decimals(HandleRecord& record, AxisNumbering numbering, const AxisRange& axes,
                       AxisDecimals& decimals);

// The axes that a writer addresses, as callers see them.
struct WrittenAxes {
    AxisRange range;
    AxisDecimals decimals;
    i32 unsteady; // why the decimals may be wrong; 0

    // For requests that know only the standard numbering. RC_ATTRIBUTE when an axis belongs to another path.
    std::span<const i32> standard_places() const { return {decimals.standard_places, range.count}; }
    i16 check_standard_places() const
    {
        if (unsteady) return RC_UNKNOWN;
        return std::ranges::count(standard_places(), -1) ? RC_ATTRIBUTE : RC_OK;
    }
};
i16 find_callers_axes(HandleRecord& record, i16 axis, AllAxes all, std::size_t values, WrittenAxes& axes);

// A request names neighbouring axes, and may have room for `most` values: calls send(first, last) for each
// row of them.
template <typename Send>
i16 for_neighbours(std::span<const i32> axes, Send send, i32 most = MAX_AXES)
{
    bool wanted[MAX_AXES + 1] = {};
    for (const i32 axis : axes) wanted[axis] = true;
    for (i32 first = 0, last; first < i32{MAX_AXES}; first = last + 1) {
        last = first;
        if (!wanted[first]) continue;
        while (wanted[last + 1] && last + 1 - first < most) ++last;
        if (i16 failed = send(first, last)) return failed;
    }
    return RC_OK;
}

i16 cnc_wrrelpos_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);
i16 cnc_prstwkcd_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);
i16 write_axis_preset_2002(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);

i16 cnc_wrrelpos64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all);
i16 cnc_prstwkcd64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all);

i16 cnc_setfrp_impl(HandleRecord& record, i16 axis);
i16 cnc_canmovrlap_impl(HandleRecord& record, i16 axis);

// An exported function of a writer: the caller's record has a value for each axis that callers see.
template <auto write, typename Record>
i16 write_preset(HandleRecord& record, i16 length, const Record* preset)
{
    return write_axis_record(record, length, *preset, [&](auto values) {
        return write(record, preset->axis, values, AllAxes::with_values);
    });
}

} // namespace kalep
