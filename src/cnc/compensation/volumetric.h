// Volumetric compensation: three components for each point of a grid.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

// From a component of a point to one of another; all count from 1.
struct VolcPosition {
    u32 start_point, start_component;
    u32 end_point, end_component;

    // Modulo 2^32: senseless positions have a senseless count.
    u32 values() const { return 3 * (end_point - start_point) + end_component - start_component + 1; }
};
inline constexpr u32 MOST_VOLC_VALUES = 78; // that callers read or write at once

// RC_DATA for a position that can't be; the detail tells its field.
i16 check_volc_position(HandleRecord& record, const VolcPosition& position);

// The values of whole points, from the first component of the first one on.
i16 read_volc_data(HandleRecord& record, const VolcPosition& position, std::span<i32> values);

i16 write_volc_data(HandleRecord& record, const VolcPosition& position, const i32* values);

// How the machine is corrected now: three amounts or five, with room for five.
i16 cnc_rdvolccomp_impl(HandleRecord& record, i32* amounts, u32* count);

} // namespace kalep
