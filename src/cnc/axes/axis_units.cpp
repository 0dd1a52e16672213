#include "cnc/axes/axis_units.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

i16 read_axis_unit_codes(HandleRecord& record, i16 kind, std::span<u16> units, std::span<u16> machine_units)
{
    return read_axis_unit_codes_in(record, axis_numbering(record), kind, units, machine_units);
}

i16 read_axis_unit_codes_in(HandleRecord& record, AxisNumbering numbering, i16 kind, std::span<u16> units,
                            std::span<u16> machine_units)
{
    constexpr u16 MACHINE_AS_PROGRAMS = 3104; // parameter, bit 0
    constexpr u16 DEGREES = 2, FEED = 3;
    if (kind < UNITS_OF_PATH || kind > UNIT_OF_FEED + 1) return RC_ATTRIBUTE;
    u32 programs, machine;
    if (read_programs_in_inch(record, record.path_index, programs) != 0 ||
        read_machine_in_inch(record, record.path_index, machine) != 0)
        return RC_UNKNOWN;
    const u16 unit = programs != 0, machine_unit = machine != 0;
    if (kind == UNITS_OF_PATH) {
        units[0] = unit;
        machine_units[0] = machine_unit;
        return RC_OK;
    }
    if (kind >= UNIT_OF_FEED) {
        units[0] = machine_units[0] = FEED + unit;
        return RC_OK;
    }

    u8 as_programs = 0;
    if (kind == UNITS_OF_AXES_SHOWN && read_param_bit(record, MACHINE_AS_PROGRAMS, 1, as_programs) != RC_OK)
        return RC_UNKNOWN;
    const i32 room = static_cast<i32>(std::min(units.size(), machine_units.size()));
    const i32 axes = read_existing(room, [&](i32 axis) {
        u32 code;
        if (i32 missing = read_axis_unit_code_sel(record, record.path_index, axis, numbering, code))
            return missing;
        units[axis] = code & 1 ? DEGREES : unit;
        machine_units[axis] = code & 1 ? DEGREES : as_programs ? unit : machine_unit;
        return 0;
    });
    return axes < 0 ? RC_UNKNOWN : RC_OK;
}

} // namespace kalep
