/*
 * Reads what a path's laser unit is doing and what it has recorded, mostly straight from tables in
 * the kernel. The functions first check that the path has the laser option or a unit, then use the
 * unit's or path's index to find a row. Rows that the kernel may be changing are read between two
 * looks at a busy word, and recorded lists share one bounds-checked reader. Most results are
 * gathered in a local record first, so that a failure does not leave the caller with half of one.
 */
#include "cnc/laser/unit_data.h"

#include <optional>
#include <utility>

#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/commanded_values.h"
#include "cnc/axes/positions.h"
#include "cnc/laser/laser_unit.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/numbers.h"
#include "core/tables/axis_rows.h"
#include "core/tables/modal_blocks.h"
#include "core/tables/path_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// ---- Rows of the unit --------------------------------------------------------------------------------

struct CommandRow {
    // Mirrors the bytes of a kernel row, so order and widths must stay. The 6 words place values
    // at byte 12, and the unused bytes bring extension to byte 26 without hidden padding.
    i16 words1[6];
    i32 values[2];
    i16 word2;
    u8 unused1;
    u8 bytes[2];
    u8 unused2;
    i16 extension;
};
static_assert(sizeof(CommandRow) == 28);
// Rows are 36 bytes apart although the struct covers 28 of them; using the struct's size as the
// distance would hit the wrong row from the second on.
constexpr RowField<CommandRow> read_command_row{{.symbol = 191, .row = 36}};
constexpr RowField<i16[3]> read_power_words{{.symbol = 202, .row = 16}, 2};
constexpr RowField<i16[3]> read_act_numbers{{.symbol = 203, .row = 18}, 2};

constexpr PathField<u16> read_path_error_z{{.symbol = 301, .row = 2}};
constexpr RowField<u16> read_unit_error_z{{.symbol = 207, .row = 2}};
constexpr RowField<u16> read_aging_mode{{.symbol = 208, .row = 2}};
constexpr RowField<u16> read_aging_time{{.symbol = 209, .row = 2}};

// A word that can't be read gives RC_UNKNOWN, whatever the reason the reader had.
i16 read_unit_word(HandleRecord& record, const RowField<u16>& read, u16* word)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    return read(record, laser_unit(record), *word) == 0 ? RC_OK : RC_UNKNOWN;
}

// The fields follow a word whose bit 0 is set while the kernel writes them, and that differs after each
// change.
template <typename Record>
i16 read_busy_row(HandleRecord& record, Table table, Record* fields)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return RC_NOT_AVAILABLE;
    // Rows follow one another by unit: with rows of 32 bytes, index 1 starts 32 bytes into the
    // table.
    const CncAddress row = address + table.row * laser_unit(record);
    const auto mark = [&] {
        const u32 word = kread<u32>(record, row);
        // An odd word means that a write is under way, so there is no mark to compare with.
        return word & 1 ? std::nullopt : std::optional(word);
    };
    Record read;
    // The fields start 4 bytes into the row, after the busy word.
    const auto read_fields = [&] { kread(record, row + sizeof(u32), &read, 1); };
    if (read_consistently(mark, read_fields) != 0) return RC_BUSY;
    // The copy brings along whatever the kernel has in the reserved words; they are cleared so
    // that the caller doesn't see it.
    for (u32& reserved : read.reserved) reserved = 0;
    *fields = read;
    return RC_OK;
}

// ---- The commanded feed ------------------------------------------------------------------------------

i16 read_feed_decimals(HandleRecord& record, u8& decimals)
{
    constexpr u16 DECIMALS = 3135, INCH = 0;
    u8 own, inch;
    if (read_param_axis_bytes(record, DECIMALS, {&own, 1}) != RC_OK ||
        read_param_bit(record, INCH, 0x04, inch) != RC_OK)
        return RC_DATA;
    // More than 3 decimals counts as 0, and inch adds 2: a setting of 1 gives 3 with inch, a
    // setting of 7 gives 0 without.
    decimals = (own <= 3 ? own : 0) + (inch ? 2 : 0);
    return RC_OK;
}

// 0 when there is none.
i32 commanded_feed(HandleRecord& record, u8 decimals)
{
    constexpr i16 FEED = 'F' - 'A';
    // Zeroed because the result of the read isn't checked: when no feed is delivered, the 0 goes
    // through the conversion and is returned.
    CommandRecord command[1]{};
    u32 count;
    read_commanded_values(record, FEED, CURRENT_BLOCK, command, count);
    f64 value = command[0].value;
    u32 places = command[0].decimals;
    // Brings the value to the decimals that the caller reports beside it, so that the integer and
    // feed_decimals belong together.
    set_decimals(value, places, decimals);
    return f64_to_i32(value);
}

// ---- Lists -------------------------------------------------------------------------------------------

struct EntryList {
    LaserTable table;
    u32 entries;
    u32 size; // of an entry in the kernel
    // The code to return when the kernel doesn't have the table; it differs between the lists.
    i16 missing;
};

template <typename Entry>
i16 read_entries(HandleRecord& record, const EntryList& list, u32 first, i32* count, Entry* entries)
{
    // Count is 0 from here on and gets its number back only after the entries are copied, so each
    // failure reports no entries.
    const i32 wanted = std::exchange(*count, 0);
    if (i16 failed = check_laser_unit(record)) return failed;
    if (first >= list.entries) return RC_NUMBER;
    // Subtracting can't wrap, since first is below entries here, whereas first + wanted could.
    // With 30 entries and first 28, 2 entries are allowed and 3 give RC_LENGTH.
    if (wanted < 0 || static_cast<u32>(wanted) > list.entries - first) return RC_LENGTH;
    // Asking for nothing succeeds even if the table is missing, because the table is looked up
    // after this.
    if (wanted == 0) return RC_OK;
    const CncAddress table = laser_table(record, list.table);
    if (!table) return list.missing;
    // Steps by the kernel's entry size, not by the size of Entry, so the two may differ.
    for (i32 i = 0; i < wanted; ++i) kread(record, table + list.size * (first + i), entries + i, 1);
    *count = wanted;
    return RC_OK;
}

} // namespace

// ---- What the unit does ------------------------------------------------------------------------------

i16 cnc_rdlcmddat_impl(HandleRecord& record, LaserCmdRecord* data)
{
    // Bits 0 to 9 for the usual fields; the second mask adds bit 11 for the extension and leaves
    // bit 10 clear.
    constexpr u16 FIELDS = 0x3FF, FIELDS_AND_EXTENSION = 0xBFF;
    if (i16 failed = check_laser_unit(record)) return failed;
    CommandRow row;
    if (read_command_row(record, laser_unit(record), row) != 0) return RC_UNKNOWN;
    // Starts as zeros because the result of the read below is not checked.
    LaserUnitRow unit{};
    read_laser_unit_row(record, laser_unit(record), unit);
    u8 decimals;
    // The last step that can fail; the caller's record is first touched after it.
    if (i16 failed = read_feed_decimals(record, decimals)) return failed;

    const bool is_extended = path_block(record).laser_unit_ext2;
    data->mask = is_extended ? FIELDS_AND_EXTENSION : FIELDS;
    data->feed = commanded_feed(record, decimals);
    std::ranges::copy(row.words1, data->words);
    data->words[6] = row.word2;
    std::ranges::copy(row.values, data->values);
    data->unit_byte = unit.unit_byte;
    data->feed_decimals = decimals;
    std::ranges::copy(row.bytes, data->bytes);
    data->extension = is_extended ? row.extension : i16{0};
    std::ranges::fill(data->zeros, i16{0});
    return RC_OK;
}

i16 cnc_rdlpwrdat_impl(HandleRecord& record, LaserPowerRecord* data)
{
    constexpr u16 FIELDS = 15;
    if (i16 failed = check_laser_unit(record)) return failed;
    LaserPowerRecord read{.mask = FIELDS};
    if (read_power_words(record, laser_unit(record), read.words) != 0) return RC_UNKNOWN;
    ValuePair feed;
    if (read_path_actual_feed(record, record.path_index, feed) != 0) {
        // When the feed can't be read, the mask is cleared to show that no field is valid; the
        // other fields keep what the caller had in them.
        data->mask = 0;
        return RC_UNKNOWN;
    }
    read.feed = feed.value;
    read.feed_decimals = static_cast<u8>(feed.decimals);
    *data = read;
    return RC_OK;
}

i16 cnc_rdlactnum_impl(HandleRecord& record, LaserActNumRecord* numbers)
{
    constexpr u16 FIELDS = 3;
    if (i16 failed = check_laser_unit(record)) return failed;
    LaserActNumRecord read{.mask = FIELDS};
    // A failed read is reported as a missing option here, not as RC_UNKNOWN as for the power
    // words.
    if (read_act_numbers(record, laser_unit(record), read.words) != 0) return RC_NO_OPTION;
    *numbers = read;
    return RC_OK;
}

// The caller must provide room for 25 characters. A text that fills the whole field leaves no
// place for a terminator and gives RC_LENGTH, but the copy has already been made by then.
i16 cnc_rdlcmmt_impl(HandleRecord& record, char* comment)
{
    constexpr u32 FIELD = 25;
    if (i16 failed = check_laser_unit(record)) return failed;
    const CncAddress address = laser_table(record, LaserTable::comment);
    if (!address) return RC_UNKNOWN;
    char text[FIELD];
    kread(record, address, text, FIELD);
    copy_string(text, {comment, FIELD});
    return Text(text).size() < FIELD ? RC_OK : RC_LENGTH;
}

i16 cnc_rdlhsstate_impl(HandleRecord& record, LaserHsStateRecord* state)
{
    return read_busy_row(record, {.symbol = 241, .row = 32}, state);
}

i16 cnc_rdlpoweroffset_impl(HandleRecord& record, LaserPowerOffsetRecord* offset)
{
    return read_busy_row(record, {.symbol = 242, .row = 24}, offset);
}

i16 cnc_rdlerrz_impl(HandleRecord& record, u16* error)
{
    if (i16 failed = check_laser_option(record)) return failed;
    // The path's own word comes first; the unit's word is the fallback. That is also why the unit
    // is checked only in read_unit_word: a path word can be given without one.
    if (read_path_error_z(record, record.path_index, *error) == 0) return RC_OK;
    return read_unit_word(record, read_unit_error_z, error);
}

i16 cnc_rdlagingmode_impl(HandleRecord& record, u16* mode)
{
    return read_unit_word(record, read_aging_mode, mode);
}

i16 cnc_rdlagingtime_impl(HandleRecord& record, u16* time)
{
    return read_unit_word(record, read_aging_time, time);
}

i16 cnc_rdlnzlmcn_impl(HandleRecord& record, i16 axis, std::span<ValuePair> positions, u32& count)
{
    constexpr u16 AT_ONE_MOMENT = 11300; // bit 5
    if (i16 failed = check_laser_option(record)) return failed;
    const PathBlock& path = path_block(record);
    // One of the three being 1 is enough.
    if (path.laser_nozzle_a != 1 && path.laser_nozzle_b != 1 && path.laser_nozzle_c != 1) return RC_NO_OPTION;
    // With bit 5 of parameter 11300 set, the general position reader supplies the values, and its
    // status is dropped. Otherwise they are read from the axis rows below.
    if (param_bit(record, AT_ONE_MOMENT, 5)) {
        u8 status;
        return read_positions_basic(record, POS_NOZZLE, axis, positions, count, status);
    }

    AxisRange range;
    // Also checks the axis against the room in positions, which has to happen before the entries
    // are cleared.
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), range)) return wrong;
    count = range.count;
    std::ranges::fill(positions.first(count), ValuePair{});
    MappedAxes axes;
    // The rows are read only once the path's axes are mapped, as axes tells which rows to take. If
    // either step fails, the positions have already been cleared and count is set.
    if (map_path_axes(record, record.path_index, axis_numbering(record), range.first, range.count, axes) !=
            0 ||
        read_axis_rows(record, {.symbol = 267, .row = 8}, axes, positions.data()) != 0)
        return RC_NO_OPTION;
    return RC_OK;
}

// ---- What the unit has recorded ----------------------------------------------------------------------

i16 cnc_rdpwofsthis_impl(HandleRecord& record, u32 first, i32* count, PowerOffsetHistoryEntry* entries)
{
    // Up to 30 entries, 24 bytes apart in the kernel. The distance is written out here, while the
    // two lists below take it from the size of their entry.
    constexpr EntryList LIST{LaserTable::power_offset_history, 30, 24, RC_UNKNOWN};
    return read_entries(record, LIST, first, count, entries);
}

i16 cnc_rdmngtime_impl(HandleRecord& record, u32 first, i32* count, ManagementTimeEntry* entries)
{
    constexpr EntryList LIST{LaserTable::management_times, 30, sizeof *entries, RC_NO_OPTION};
    return read_entries(record, LIST, first, count, entries);
}

i16 cnc_rddischrgalm_impl(HandleRecord& record, u32 first, i32* count, DischargeAlarmEntry* entries)
{
    // With 5 entries, first runs from 0 to 4, and from 4 just one can be read.
    constexpr EntryList LIST{LaserTable::discharge_alarms, 5, sizeof *entries, RC_NO_OPTION};
    return read_entries(record, LIST, first, count, entries);
}

i16 cnc_rddischarge_impl(HandleRecord& record, DischargeRecord* discharge)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    const CncAddress address = laser_table(record, LaserTable::discharge);
    if (!address) return RC_NO_OPTION;
    DischargeRecord read;
    kread(record, address, &read, 1);
    // Puts the caller's own reserved field back, so the assignment below leaves it unchanged. The
    // record is thus read as well as written.
    read.reserved = discharge->reserved;
    *discharge = read;
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdlcmddat(u16 handle, LaserCmdRecord* data)
{
    return framed<cnc_rdlcmddat_impl, Gate::capability>(handle, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlpwrdat(u16 handle, LaserPowerRecord* data)
{
    return framed<cnc_rdlpwrdat_impl, Gate::capability>(handle, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlactnum(u16 handle, LaserActNumRecord* numbers)
{
    return framed<cnc_rdlactnum_impl, Gate::capability>(handle, numbers);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlcmmt(u16 handle, char* comment)
{
    return framed<cnc_rdlcmmt_impl, Gate::capability>(handle, comment);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlhsstate(u16 handle, LaserHsStateRecord* state)
{
    return framed<cnc_rdlhsstate_impl, Gate::capability>(handle, state);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlpoweroffset(u16 handle, LaserPowerOffsetRecord* offset)
{
    return framed<cnc_rdlpoweroffset_impl, Gate::capability>(handle, offset);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlerrz(u16 handle, u16* error)
{
    return framed<cnc_rdlerrz_impl, Gate::capability>(handle, error);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlagingmode(u16 handle, u16* mode)
{
    return framed<cnc_rdlagingmode_impl, Gate::capability>(handle, mode);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdlagingtime(u16 handle, u16* time)
{
    return framed<cnc_rdlagingtime_impl, Gate::capability>(handle, time);
}

// Hands the reading over as a callback: copy_shown_positions provides the room for the values, and
// cnc_rdlnzlmcn_impl fills it and sets how many there are. Unlike the other exports here, this one
// names no Gate::capability.
KALEP_EXPORT i16 KALEP_CALL cnc_rdlnzlmcn(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return framed(handle, {positions}, [=](HandleRecord& record) {
        const auto read = [&](std::span<ValuePair> room, u32& count) {
            return cnc_rdlnzlmcn_impl(record, axis, room, count);
        };
        return copy_shown_positions(record, axis, length, positions, read);
    });
}

// The count goes in as the number wanted and comes out as the number copied, 0 on a failure inside
// the reader.
KALEP_EXPORT i16 KALEP_CALL cnc_rdpwofsthis(u16 handle, u32 first, i32* count,
                                            PowerOffsetHistoryEntry* entries)
{
    return framed<cnc_rdpwofsthis_impl, Gate::capability>(handle, first, count, entries);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdmngtime(u16 handle, u32 first, i32* count, ManagementTimeEntry* entries)
{
    return framed<cnc_rdmngtime_impl, Gate::capability>(handle, first, count, entries);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rddischrgalm(u16 handle, u32 first, i32* count, DischargeAlarmEntry* entries)
{
    return framed<cnc_rddischrgalm_impl, Gate::capability>(handle, first, count, entries);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rddischarge(u16 handle, DischargeRecord* discharge)
{
    return framed<cnc_rddischarge_impl, Gate::capability>(handle, discharge);
}
