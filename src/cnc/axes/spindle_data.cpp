/*
 * Answers questions about spindles by the number of a kind, for one spindle, all of them or the
 * active one. read_spindle_data checks the arguments, makes a path, a first index and a count of
 * them, clears the results and fills in the spindles that exist. read_spindle_value chooses the
 * table for the kind, mostly from VALUES. The exported functions for loads, speeds and gears pass
 * through copy_spindle_values, which applies the limits that callers see and copies the plain
 * values.
 */
#include "cnc/axes/spindle_data.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/spindle_tables.h"

#include <kalep/axis_data.h>

namespace kalep
{

namespace
{

// Kinds that are no plain value.
constexpr i16 OF_ACTIVE_SPINDLE = 11;
// These two kinds and SPINDLE_ACTUAL_SPEED have empty entries in VALUES, so read_spindle_value
// must catch them before it uses the array. The entries still count, as the size of VALUES is the
// limit for kinds.
constexpr i16 WITH_DECIMALS = 12;

// The values of the other kinds.
constexpr SpindleField<i32> VALUES[] = {
    {read_spindle_monitor_row.table, 0}, // 0
    {read_spindle_monitor_row.table, 4},
    {read_spindle_monitor_row.table, 8},
    {},
    {read_spindle_load.table},
    {read_spindle_speeds.table, 0}, // 5
    {read_spindle_word49.table},
    {read_spindle_speeds.table, 4},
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
    if (i32 missing = read_spindle_command(record, path, spindle, command)) return missing;
    // With states 2 and 0, a command of path 1 shows as -1 to a handle on path 0 and as its value
    // to one on path 1. With other states the path makes no difference. The -1 is an ordinary
    // value with a result of 0, not a failure.
    const bool elsewhere =
        command.states[0] == 2 && command.states[1] == 0 && command.path != record.path_index;
    value = elsewhere ? -1 : command.value;
    return 0;
}

// `kind` must have been checked, as it becomes an index. Only the actual speed and WITH_DECIMALS
// hand over the whole pair; the other kinds leave the decimals at what the caller set, 0.
i32 read_spindle_value(HandleRecord& record, i16 kind, u32 path, i32 spindle, ValuePair& value)
{
    switch (kind) {
    case SPINDLE_ACTUAL_SPEED:
        return read_spindle_actual_speed(record, path, spindle, value);
    case OF_ACTIVE_SPINDLE:
        return read_value_of_active(record, path, spindle, value.value);
    case WITH_DECIMALS:
        return read_value_with_decimals(record, path, spindle, value);
    default:
        return VALUES[kind](record, path, spindle, value.value);
    }
}

// `first` counts from 0. `path` may differ from the handle's path when the active spindle belongs
// to another one.
struct SpindleRange {
    i32 path, first;
    u32 count;
};

i16 check_spindle_argument(HandleRecord& record, i16 spindle, bool active_only, std::size_t room,
                           SpindleRange& range)
{
    const u16 max_spindles = record.node_work_area->system.max_spindles;
    // Spindle 3 becomes index 2. For ACTIVE_SPINDLE the -1 that arises here is replaced by
    // path_active_spindle, and an index that is still negative is refused.
    range = {record.path_index, spindle - 1, 1};
    if (spindle == ACTIVE_SPINDLE) {
        if (path_active_spindle(record, record.path_index, range.first, range.path) != 0) return RC_UNKNOWN;
        if (range.first < 0) return RC_ATTRIBUTE;
    } else {
        // The range is tested before the kind's own limit: for OF_ACTIVE_SPINDLE a spindle above
        // the maximum is RC_NUMBER, while a valid number or ALL_SPINDLES is RC_ATTRIBUTE.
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
    // Both spans get an entry for each spindle, so the shorter one decides.
    const std::size_t room = std::min(values.size(), words.size());
    if (i16 wrong = check_spindle_argument(record, spindle, kind == OF_ACTIVE_SPINDLE, room, range))
        return wrong;

    count = range.count;
    // Spindles for which the reading below finds nothing keep these zeros.
    std::ranges::fill(values.first(count), ValuePair{});
    std::ranges::fill(words.first(count), 0);
    // A spindle's value and word are stored together once both readings have succeeded, so a value
    // never stands beside a word that failed.
    const i32 spindles = read_existing(count, [&](i32 i) {
        ValuePair value{};
        u16 word = 0;
        i32 missing = read_spindle_value(record, kind, range.path, range.first + i, value);
        // Only these kinds have a word; for the others it stays 0.
        if (!missing && kind >= 8 && kind <= 10)
            missing = read_spindle_word(record, range.path, range.first + i, word);
        if (missing) return missing;
        values[i] = value;
        words[i] = word;
        return 0;
    });
    // `count` stays that of the range, not the number of spindles found.
    return spindles < 0 ? RC_UNKNOWN : RC_OK;
}

// Drops the words. Their array also limits the range to MAX_SPINDLES, however long `values` is.
i16 read_spindle_values(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values, u32& count)
{
    u16 words[MAX_SPINDLES];
    return read_spindle_data(record, kind, spindle, values, words, count);
}

i16 cnc_rdactspdl_impl(HandleRecord& record, u16* spindle, u16* path)
{
    // Held here first, so that the caller's two numbers change only after a success.
    i32 index, spindle_path;
    if (i32 missing = active_spindle_checked(record, record.path_index, index, spindle_path))
        return missing == INDEX_OUT_OF_RANGE ? RC_CNC_CODE_9 : RC_SYSTEM;
    *spindle = static_cast<u16>(index);
    *path = static_cast<u16>(spindle_path);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// As many as callers see spindles.
template <typename Record>
i16 copy_spindle_values(HandleRecord& record, i16 kind, i16 spindle, Record* values)
{
    const i32 spindles = path_spindle_count(record);
    if (spindles <= 0) return RC_NO_OPTION;
    // Stricter than check_spindle_argument, which knows only the node's maximum: on a path with 2
    // spindles, spindle 3 is refused even if the node can have 4. ACTIVE_SPINDLE and ALL_SPINDLES
    // are below any count and pass.
    if (spindle > spindles) return RC_NUMBER;
    ValuePair read[MAX_SPINDLES];
    u32 count;
    if (i16 failed = read_spindle_values(record, kind, spindle, read, count)) return failed;
    // ALL_SPINDLES reads up to the node's maximum, which may be more than callers see; the record
    // gets no more than the shown ones.
    const i32 copied = std::min<i32>(count, shown_spindle_count(record));
    for (i32 i = 0; i < copied; ++i) values->data[i] = read[i].value;
    // The argument as it came: 0 or -1 stays so and is not replaced by the spindle that was found.
    values->spindle = spindle;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdspload(u16 handle, i16 spindle, SpindleValuesRecord* loads)
{
    return framed<copy_spindle_values<SpindleValuesRecord>>(handle, SPINDLE_LOAD, spindle, loads);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspmaxrpm(u16 handle, i16 spindle, SpindleValuesRecord* speeds)
{
    return framed<copy_spindle_values<SpindleValuesRecord>>(handle, SPINDLE_MAX_SPEED, spindle, speeds);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspgear(u16 handle, i16 spindle, SpindleValuesRecord* gears)
{
    return framed<copy_spindle_values<SpindleValuesRecord>>(handle, SPINDLE_GEAR, spindle, gears);
}

// The only one of these whose kind reads a value with decimals; copy_spindle_values leaves them
// out.
KALEP_EXPORT i16 KALEP_CALL cnc_acts2(u16 handle, i16 spindle, SpindleSpeedsRecord* speeds)
{
    return framed<copy_spindle_values<SpindleSpeedsRecord>>(handle, SPINDLE_ACTUAL_SPEED, spindle, speeds);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdactspdl(u16 handle, u16* spindle, u16* path)
{
    return framed<cnc_rdactspdl_impl, Gate::capability>(handle, spindle, path);
}
