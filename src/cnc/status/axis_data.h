// What cnc_rdaxisdata shows beside positions: the units of axes, and the data of spindles.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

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

// Of one spindle, from 1 on, of all with -1, or of the path's active one with 0. `count` becomes 1 or the
// node's maximum, for which there must be room; spindles that the path does not have are left alone. Some
// kinds have a word for each spindle, too.
i16 read_spindle_data(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values,
                      std::span<u16> words, u32& count);
i16 read_spindle_values(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values, u32& count);

} // namespace kalep
