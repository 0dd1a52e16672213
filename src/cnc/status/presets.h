// Writes positions: presets of the relative position and of the work coordinates, and actions on axes.
#pragma once

#include <span>

#include "cnc/status/positions.h"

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

// Negative decimals stand for those that the axis has.
i16 cnc_wrrelpos_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);
i16 cnc_prstwkcd_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);
i16 write_axis_preset_2002(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);

i16 cnc_wrrelpos64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all);
i16 cnc_prstwkcd64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all);

i16 cnc_setfrp_impl(HandleRecord& record, i16 axis);
i16 cnc_canmovrlap_impl(HandleRecord& record, i16 axis);

} // namespace kalep
