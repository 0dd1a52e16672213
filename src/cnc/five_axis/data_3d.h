// 3D machining data. They are of two kinds, 1 and 2: RC_ATTRIBUTE for others.
#pragma once

#include <kalep/five_axis.h>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

inline constexpr u16 NO_AXIS = 0xFFFF;

// Every kind has a row in each table of a path.
constexpr bool is_kind(i16 kind)
{
    return kind == 1 || kind == 2;
}

// The axes as the handle sees them; NO_AXIS where there is none, or the path doesn't show it.
i16 read_3d_axis_numbers(HandleRecord& record, i16 kind, u16 (&axes)[5]);
i16 cnc_rd3dtooltip_impl(HandleRecord& record, i16 kind, ValuePair (&tips)[5]);
i16 cnc_rd3dmovrlap_impl(HandleRecord& record, i16 kind, ValuePair (&overlaps)[5]);
i16 read_3d_pulse_values(HandleRecord& record, i16 kind,
                         ValuePair (&values)[6]); // and the change of the offset

// Clears the pulses at a place, or all with -1; in 5-axis machining, too.
i16 cnc_clr3dplsmov_impl(HandleRecord& record, i16 kind, i16 place);

} // namespace kalep
