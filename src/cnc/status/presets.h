// Writes positions: presets of the relative position and of the work coordinates, and actions on axes.
#pragma once

#include <algorithm>
#include <span>

#include "cnc/status/positions.h"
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

// Negative decimals stand for those that the axis has.
i16 cnc_wrrelpos_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);
i16 cnc_prstwkcd_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);
i16 write_axis_preset_2002(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);

i16 cnc_wrrelpos64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all);
i16 cnc_prstwkcd64_impl(HandleRecord& record, i16 axis, std::span<const DoublePosition> values, AllAxes all);

i16 cnc_setfrp_impl(HandleRecord& record, i16 axis);
i16 cnc_canmovrlap_impl(HandleRecord& record, i16 axis);

// ---- The records of callers --------------------------------------------------------------------------

inline ValuePair preset_value(i32 value)
{
    return {value, -1};
}
inline DoublePosition preset_value(const ExDigitPositionRecord& value)
{
    return {value.value, value.dec};
}

// For all axes, the caller gives a value for each that it sees.
template <auto write, typename Record>
i16 write_preset(HandleRecord& record, i16 length, const Record* preset)
{
    const i32 shown = std::clamp(curpath_api_axes(record), 0, MAX_AXES);
    if (preset->axis > shown) return RC_ATTRIBUTE;
    const u32 count = preset->axis == ALL_AXES ? shown : 1;
    if (static_cast<u16>(length) < offsetof(Record, data) + sizeof preset->data[0] * count) return RC_LENGTH;
    decltype(preset_value(preset->data[0])) values[MAX_AXES];
    for (u32 i = 0; i < count; ++i) values[i] = preset_value(preset->data[i]);
    return write(record, preset->axis, std::span(values, count), AllAxes::with_values);
}

} // namespace kalep
