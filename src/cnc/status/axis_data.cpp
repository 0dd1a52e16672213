#include "cnc/status/axis_data.h"

#include <algorithm>

#include "cnc/status/axis_numbering.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/spindle_tables.h"

namespace kalep
{

// ---- Units -------------------------------------------------------------------------------------------

i16 read_axis_unit_codes(HandleRecord& record, i16 kind, std::span<u16> units, std::span<u16> machine_units)
{
    constexpr u16 MACHINE_AS_PROGRAMS = 3104; // parameter, bit 0
    constexpr u16 DEGREES = 2, FEED = 3;
    if (kind < UNITS_OF_PATH || kind > UNIT_OF_FEED + 1) return RC_ATTRIBUTE;
    u32 programs, machine;
    if (read_path_flag20(record, record.path_index, programs) != 0 ||
        read_path_flag24(record, record.path_index, machine) != 0)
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
        if (i32 missing =
                read_axis_unit_code_sel(record, record.path_index, axis, axis_numbering(record), code))
            return missing;
        units[axis] = code & 1 ? DEGREES : unit;
        machine_units[axis] = code & 1 ? DEGREES : as_programs ? unit : machine_unit;
        return 0;
    });
    return axes < 0 ? RC_UNKNOWN : RC_OK;
}

// ---- Spindles ----------------------------------------------------------------------------------------

namespace
{

constexpr i16 ACTIVE_SPINDLE = 0, ALL_SPINDLES = -1;

// Kinds that are no plain value.
constexpr i16 ACTUAL_SPEED = 3;
constexpr i16 OF_ACTIVE_SPINDLE = 11;
constexpr i16 WITH_DECIMALS = 12;

// The values of the other kinds.
constexpr SpindleField<i32> VALUES[] = {
    {read_spindle_monitor_row.table, 0}, // 0
    {read_spindle_monitor_row.table, 4},
    {read_spindle_monitor_row.table, 8},
    {},
    {read_spindle_word48.table},
    {read_spindle_pair50.table, 0}, // 5
    {read_spindle_word49.table},
    {read_spindle_pair50.table, 4},
    {read_spindle_entry283.table, 4},
    {read_spindle_entry283.table, 8},
    {read_spindle_entry283.table, 12}, // 10
    {},
    {},
};
constexpr SpindleField<ValuePair> read_value_with_decimals{read_spindle_pair335.table};
constexpr SpindleField<u16> read_spindle_word{read_spindle_entry283.table}; // of kinds 8 to 10

// Nothing to show while another path commands the spindle.
i32 read_value_of_active(HandleRecord& record, u32 path, i32 spindle, i32& value)
{
    SpindleCommand command;
    if (i32 missing = read_spindle_entry327(record, path, spindle, command)) return missing;
    const bool elsewhere =
        command.states[0] == 2 && command.states[1] == 0 && command.path != record.path_index;
    value = elsewhere ? -1 : command.value;
    return 0;
}

i32 read_spindle_value(HandleRecord& record, i16 kind, u32 path, i32 spindle, ValuePair& value)
{
    switch (kind) {
    case ACTUAL_SPEED:
        return read_spindle_actual_speed(record, path, spindle, value);
    case OF_ACTIVE_SPINDLE:
        return read_value_of_active(record, path, spindle, value.value);
    case WITH_DECIMALS:
        return read_value_with_decimals(record, path, spindle, value);
    default:
        return VALUES[kind](record, path, spindle, value.value);
    }
}

struct SpindleRange {
    i32 path, first;
    u32 count;
};

i16 check_spindle_argument(HandleRecord& record, i16 spindle, bool active_only, std::size_t room,
                           SpindleRange& range)
{
    const u16 max_spindles = record.node_work_area->system.max_spindles;
    range = {record.path_index, spindle - 1, 1};
    if (spindle == ACTIVE_SPINDLE) {
        if (path_active_spindle(record, record.path_index, range.first, range.path) != 0) return RC_UNKNOWN;
        if (range.first < 0) return RC_ATTRIBUTE;
    } else {
        if (spindle < ALL_SPINDLES || spindle > max_spindles) return RC_NUMBER;
        if (active_only) return RC_ATTRIBUTE;
        if (spindle == ALL_SPINDLES) range = {record.path_index, 0, max_spindles};
    }
    return room < range.count ? RC_LENGTH : RC_OK;
}

} // namespace

i16 read_spindle_data(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values,
                      std::span<u16> words, u32& count)
{
    if (record.node_work_area->system.ctrl_spindles == 0) return RC_NO_OPTION;
    if (kind < 0 || kind >= static_cast<i16>(std::size(VALUES))) return RC_ATTRIBUTE;
    SpindleRange range;
    const std::size_t room = std::min(values.size(), words.size());
    if (i16 wrong = check_spindle_argument(record, spindle, kind == OF_ACTIVE_SPINDLE, room, range))
        return wrong;

    count = range.count;
    const i32 spindles = read_existing(count, [&](i32 i) {
        ValuePair value{};
        u16 word = 0;
        i32 missing = read_spindle_value(record, kind, range.path, range.first + i, value);
        if (!missing && kind >= 8 && kind <= 10)
            missing = read_spindle_word(record, range.path, range.first + i, word);
        if (missing) return missing;
        values[i] = value;
        words[i] = word;
        return 0;
    });
    return spindles < 0 ? RC_UNKNOWN : RC_OK;
}

i16 read_spindle_values(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values, u32& count)
{
    u16 words[MAX_SPINDLES];
    return read_spindle_data(record, kind, spindle, values, words, count);
}

} // namespace kalep
