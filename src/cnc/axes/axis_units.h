// The units in which axes and feeds are shown.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/axes.h"

namespace kalep
{

enum UnitKind : i16 {
    UNITS_OF_PATH = 0,
    UNITS_OF_AXES = 1,
    UNITS_OF_AXES_SHOWN = 2, // where a parameter may give the machine the units of programs
    UNIT_OF_FEED = 3,        // 4 is the same
};

// Unit codes of programs and of the machine. The kinds of axes write one for each axis that the path has and
// there is room for, the others one.
i16 read_axis_unit_codes(HandleRecord& record, i16 kind, std::span<u16> units, std::span<u16> machine_units);
i16 read_axis_unit_codes_in(HandleRecord& record, AxisNumbering numbering, i16 kind, std::span<u16> units,
                            std::span<u16> machine_units);

} // namespace kalep
