/*
 * Reads axis values from the controller's tables and returns them as whole numbers with decimal
 * places, or as doubles. A requested kind may first be exchanged for another by the handle's
 * options; the resulting kind is looked up as a Source, which names the table and the treatment of
 * its rows. read_source then maps the axes, reads the rows, turns doubles into whole numbers and
 * halves or doubles them. Around it, read_kind converts units and read_positions_ex replaces
 * machine positions that have a table of their own. Nothing is kept between calls; options and
 * node data come from the HandleRecord.
 */
#include "cnc/axes/positions.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "cnc/axes/axis_numbering.h"
#include "cnc/axes/axis_status.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/numbers.h"
#include "core/tables/axis_rows.h"
#include "core/tables/axis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// ---- The kinds ---------------------------------------------------------------------------------------

enum Traits : u8 {
    // The rows are doubles or pairs, depending on has_double_positions.
    PLAIN = 0,
    PAIR = 1,   // whole numbers with their decimals, also where the controller's other tables hold doubles
    SCALED = 2, // halved or doubled by the axis's scale word
    // The number in the name is the bit in the axis's flag word, while the value is only this
    // trait's own bit.
    FLAG_6 = 4, // halved or doubled where this bit of the axis's flag word is set
    FLAG_14 = 8,
};
// Rows with this mark are read without watching a byte for changes.
constexpr u8 NO_SEQ = 0xFF;

// Says where a kind is read and what happens to its rows afterwards. At most one of SCALED, FLAG_6
// and FLAG_14 is set in the tables below, and read_source applies just the first that it finds.
struct Source {
    i16 kind;
    u16 symbol;
    u8 traits;
    u8 seq = NO_SEQ; // the path's byte that tells of changes

    bool has(Traits trait) const { return traits & trait; }
};

// Several kinds may share a table and differ only in treatment: 0 and 24 both read table 5, but 24
// is scaled, and 12 reads the same table as 11 and is converted afterwards. Kinds 22, 23 and 40
// have their source in BASIC_KINDS instead.
constexpr Source KINDS[] = {
    {0, 5, PLAIN},     {1, 6, PLAIN},     {2, 4, PLAIN},
    {3, 7, PLAIN},     {4, 5, PLAIN},     {5, 6, PLAIN},
    {6, 4, PLAIN},     {7, 7, PLAIN},     {8, 51, PLAIN},
    {9, 10, PLAIN},    {10, 11, PLAIN},   {11, 18, PLAIN},
    {12, 18, PLAIN},   {13, 12, PLAIN},   {14, 13, PLAIN},
    {15, 15, PAIR},    {16, 16, PAIR},    {17, 75, PLAIN},
    {18, 74, PLAIN},   {24, 5, SCALED},   {25, 75, SCALED},
    {26, 6, SCALED},   {27, 4, SCALED},   {28, 74, SCALED},
    {29, 7, SCALED},   {30, 173, PAIR},   {31, 173, PAIR | SCALED},
    {37, 22, PLAIN},   {38, 222, PAIR},   {39, 223, PAIR},
    {41, 294, PLAIN},  {42, 294, PLAIN},  {43, 295, PLAIN},
    {44, 294, SCALED}, {45, 295, SCALED}, {46, 318, PAIR},
};

constexpr Source PLAIN_ABSOLUTE2{0, 156, PAIR}; // for read_positions_plain

// All axes as they were at one moment. The byte of 22 is a status, too.
constexpr Source BASIC_KINDS[] = {
    {0, 5, PLAIN, 5},   {3, 7, PLAIN, 6},    {4, 5, PLAIN, 5},    {7, 7, PLAIN, 6},
    {22, 39, PAIR, 2},  {23, 151, PAIR, 3},  {24, 5, SCALED, 5},  {29, 7, SCALED, 6},
    {40, 267, PAIR, 3}, {41, 294, PLAIN, 5}, {42, 294, PLAIN, 5}, {44, 294, SCALED, 5},
};
// Stands in for kind 23 where the controller lacks table 151. It is PLAIN, so unlike table 151 its
// rows may be doubles and then pass through show_doubles.
constexpr Source WITHOUT_TABLE_151{23, 6, PLAIN, 3};

// Of background editing.
constexpr Source BACKGROUND_KINDS[] = {
    {19, 105, PAIR},          {20, 106, PAIR},          {21, 125, PAIR},          {32, 176, PAIR},
    {33, 125, PAIR | SCALED}, {34, 105, PAIR | FLAG_6}, {35, 106, PAIR | FLAG_6}, {36, 176, PAIR | FLAG_14},
};

constexpr i16 CONVERTED = 12; // between inch and metric

// Returns a pointer into the constant table, so it stays valid, or null for an unlisted kind,
// which the readers answer with RC_NUMBER.
const Source* find_source(std::span<const Source> sources, i16 kind)
{
    const auto found = std::ranges::find(sources, kind, &Source::kind);
    return found == sources.end() ? nullptr : &*found;
}

// ---- What a kind becomes by the handle's options -----------------------------------------------------

struct Remap {
    i16 kind, becomes;
};
// Unless the handle has OPTION_UNSCALED_POSITIONS.
constexpr Remap SCALED_KINDS[] = {{0, 24}, {1, 26}, {2, 27}, {3, 29},  {4, 24},
                                  {5, 26}, {6, 27}, {7, 29}, {17, 25}, {18, 28}};
// Holds only replacements that BASIC_KINDS lists, as a kind without a source there would end in
// RC_NUMBER.
constexpr Remap SCALED_BASIC_KINDS[] = {{0, 24}, {3, 29}, {4, 24}, {7, 29}};
// Applied after SCALED_KINDS, hence the entries for 24 and 25. Kind 0 becomes 24 and then 44 when
// scaled, but goes straight to 41 when the handle wants unscaled positions.
constexpr Remap OTHER_KINDS[] = {{0, 41}, {4, 42}, {17, 43}, {24, 44}, {25, 45}};
constexpr Remap OTHER_BASIC_KINDS[] = {{0, 41}, {4, 42}, {24, 44}};

// Makes a single step through one table: 0 becomes 24 by SCALED_KINDS and is not looked up there
// again. A kind without an entry is returned unchanged.
i16 remapped(i16 kind, std::span<const Remap> remaps)
{
    const auto found = std::ranges::find(remaps, kind, &Remap::kind);
    return found == remaps.end() ? kind : found->becomes;
}

bool is_scaled_by_parameter(HandleRecord& record, u8 mask)
{
    // The result of the read is not looked at; the bit counts as clear unless the read sets it.
    u8 set = 0;
    read_param_bit(record, 3194, mask, set);
    return set;
}

i16 remapped_background(HandleRecord& record, i16 kind)
{
    // Returning here also keeps parameter 3194 from being read for handles that want unscaled
    // positions.
    if (record.options[OPTION_UNSCALED_POSITIONS]) return kind;
    switch (kind) {
    case POS_ABSOLUTE_BG:
        // Mind the opposite senses: a set bit 0x04 keeps kinds 19 and 20 unscaled, while a set bit
        // 0x08 below makes kind 32 the scaled 36. Kind 21 becomes 33 without asking the parameter.
        return is_scaled_by_parameter(record, 0x04) ? kind : 34;
    case POS_RELATIVE_BG:
        return is_scaled_by_parameter(record, 0x04) ? kind : 35;
    case POS_ABSOLUTE_QGD:
        return 33;
    case POS_MACHINE_BG:
        return is_scaled_by_parameter(record, 0x08) ? 36 : kind;
    default:
        return kind;
    }
}

// ---- Doubles -----------------------------------------------------------------------------------------

// Positions of the machine have decimal places and scale bits of their own.
bool is_machine_table(u16 symbol)
{
    return symbol == 6 || symbol == 151 || symbol == 173;
}
// Gives the lower of two neighbouring bits in the scale word. As read_axis_positions_f64 uses
// them, the lower one halves and the one above it doubles: 30 and 31 for machine tables, 28 and 29
// for the others.
int scale_bit(u16 symbol)
{
    return is_machine_table(symbol) ? 30 : 28;
}

// Unit codes of the mapped axes, in the same order as their values, so that index i means the same
// axis in both.
struct AxisUnits {
    u32 codes[MAX_AXES];
    u32 one_more; // place: the path's programs, or its machine, are in inches

    // An axis with bit 0 set in its code keeps its places in inches, too. With the bit clear, a
    // code that stands for 3 places gives 4 when one_more is set.
    i32 decimals(u32 i) const { return unit_decimals(codes[i]) + (one_more && !(codes[i] & 1)); }
};

// Machine tables follow the unit of the machine, the others that of the programs, so the symbol
// decides which of the two flags is read.
i32 read_axis_units(HandleRecord& record, u16 symbol, const MappedAxes& axes, AxisUnits& units)
{
    const auto& read_flag = is_machine_table(symbol) ? read_machine_in_inch : read_programs_in_inch;
    if (i32 absent = read_flag(record, axes.path, units.one_more)) return absent;
    return read_axis_rows(record, AXIS_UNITS, axes, units.codes);
}

// Turns doubles into whole numbers with decimals. An axis that needs the tenfold correction loses
// its last digit and one place: 12345 with 4 places becomes 1234 with 3, cut and not rounded.
i32 show_doubles(HandleRecord& record, u16 symbol, const MappedAxes& axes, const f64* values,
                 ValuePair* positions)
{
    constexpr f64 HIGHEST = 999'999'999;
    AxisUnits units;
    if (i32 absent = read_axis_units(record, symbol, axes, units)) return absent;
    const bool corrects_tenfold = corrects_tenfold_units(record);
    for (u32 i = 0; i < axes.count; ++i) {
        const bool tenfold = corrects_tenfold && is_tenfold(units.codes[i]);
        const f64 value = tenfold ? std::trunc(values[i] / 10) : values[i];
        // The limit is applied after the division by ten and before the conversion, so a double
        // beyond nine digits ends at plus or minus 999999999 instead of leaving the range of an
        // i32.
        positions[i] = {f64_to_i32(std::clamp(value, -HIGHEST, HIGHEST)), units.decimals(i) - tenfold};
    }
    return 0;
}

// ---- Scales ------------------------------------------------------------------------------------------

i32 scale_by_words(HandleRecord& record, u16 symbol, const MappedAxes& axes, ValuePair* positions)
{
    u32 words[MAX_AXES];
    if (i32 absent = read_axis_rows(record, read_axis_scale_word.table, axes, words)) return absent;
    for (u32 i = 0; i < axes.count; ++i)
        positions[i].value = scale_by_axis(positions[i].value, words[i], scale_bit(symbol));
    return 0;
}

// Parameter 1006 of the axis tells, which paths keep by the standard numbering.
bool is_halved(HandleRecord& record, i32 axis)
{
    i32 path, index;
    // An axis that has no place in the standard numbering counts as not halved, so its caller
    // doubles it.
    if (find_standard_axis(record, axis_numbering(record), axis, path, index) != 0) return false;
    // The mask has one bit per axis index; the comparison comes first to keep the shift below 32.
    return index < 32 && record.node_work_area->paths[path].halved_axes >> index & 1;
}

// Changes only axes whose flag bit is set; for those, the path's halved_axes decides between
// halving and doubling. The shift rounds downwards: 3 becomes 1 and -3 becomes -2.
i32 apply_axis_flag_scale(HandleRecord& record, int bit, const MappedAxes& axes, ValuePair* positions)
{
    u32 flags[MAX_AXES];
    if (i32 absent = read_axis_rows(record, read_axis_status_word.table, axes, flags)) return absent;
    for (u32 i = 0; i < axes.count; ++i) {
        if (!(flags[i] >> bit & 1)) continue;
        // The mask goes by the axis's own number, so the position within the request is added to
        // the first mapped axis.
        const bool halves = is_halved(record, axes.first + i);
        positions[i].value = halves ? positions[i].value >> 1 : positions[i].value << 1;
    }
    return 0;
}

// ---- One reader for all kinds ------------------------------------------------------------------------

template <typename Entry>
i32 read_entries(HandleRecord& record, const Source& source, const MappedAxes& axes, Entry* entries, u8& byte)
{
    const Table table{source.symbol, 8};
    // Without a byte to watch, `byte` is left as the caller set it. read_positions_basic relies on
    // that for its status.
    if (source.seq == NO_SEQ) return read_axis_rows(record, table, axes, entries);
    return read_axis_rows_at_once(record, table, axes, source.seq, entries, byte);
}

// What read_source leaves for its callers beside the positions. The axes are needed again for
// converting units.
struct Reading {
    MappedAxes axes; // those of the range that the path has
    u8 byte = 0;     // the one that tells of changes
};

// Does the work common to the readers of whole numbers. The range may hold more axes than the path
// has; only the mapped ones are written, so the zeros that begin_reading put there stay for the
// rest. Failures are passed on as they come, and each reader turns them into its own return code.
i32 read_source(HandleRecord& record, const Source& source, AxisNumbering numbering, const AxisRange& range,
                ValuePair* positions, Reading& reading)
{
    auto& [axes, byte] = reading;
    if (i32 absent = map_path_axes(record, record.path_index, numbering, range.first, range.count, axes))
        return absent;

    // Pairs already carry their decimals and can be read straight into the result. Only doubles
    // need the detour through show_doubles, which must come before scaling, as that works on whole
    // numbers.
    if (source.has(PAIR) || !has_double_positions(record)) {
        if (i32 failed = read_entries(record, source, axes, positions, byte)) return failed;
    } else {
        f64 values[MAX_AXES];
        if (i32 failed = read_entries(record, source, axes, values, byte)) return failed;
        if (i32 failed = show_doubles(record, source.symbol, axes, values, positions)) return failed;
    }

    if (source.has(SCALED)) return scale_by_words(record, source.symbol, axes, positions);
    if (source.has(FLAG_6)) return apply_axis_flag_scale(record, 6, axes, positions);
    if (source.has(FLAG_14)) return apply_axis_flag_scale(record, 14, axes, positions);
    return 0;
}

// ---- Conversion between inch and metric --------------------------------------------------------------

struct InInches {
    u32 programs, machine;
};

// To the nearest whole number, halves away from zero, and cut to the range of an i32.
i32 rounded_quotient(i64 dividend, i64 divisor)
{
    // Division cuts towards zero, so half the divisor is added with the sign of the dividend: -250
    // by 100 becomes -300 by 100, which is -3.
    const i64 half = dividend > 0 ? divisor / 2 : -(divisor / 2);
    return static_cast<i32>(std::clamp<std::int64_t>((dividend + half) / divisor, INT32_MIN, INT32_MAX));
}

// Moves the decimal point by one place to keep the digits: 12345 with 4 places, 1.2345 inches,
// becomes 31356 with 3 places, 31.356 mm. Nothing changes when programs and machine use the same
// unit.
void convert_units(HandleRecord& record, const InInches& in_inches, const MappedAxes& axes,
                   ValuePair* positions)
{
    u32 codes[MAX_AXES] = {};
    // The result is not checked. Codes start at zero, and an axis with code zero is converted.
    read_axis_rows(record, AXIS_UNITS, axes, codes);
    for (u32 i = 0; i < axes.count; ++i) {
        if (codes[i] & 1) continue;
        auto& [value, decimals] = positions[i];
        if (in_inches.programs && !in_inches.machine) {
            // The product may need more than 32 bits, so it is formed as an i64.
            value = rounded_quotient(i64{value} * 254, 100);
            --decimals;
        } else if (!in_inches.programs && in_inches.machine) {
            value = rounded_quotient(i64{value} * 100, 254);
            ++decimals;
        }
    }
}

// ---- The readers -------------------------------------------------------------------------------------

i16 begin_reading(HandleRecord& record, i16 axis, std::span<ValuePair> positions, AxisRange& axes, u32& count)
{
    // Checks the room before anything is written; the fill below depends on it.
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), axes)) return wrong;
    count = axes.count;
    std::ranges::fill(positions.first(count), ValuePair{});
    return RC_OK;
}

// Reads a kind that has already been exchanged and looked up. The unit flags are fetched first,
// and only for the converted kind, so in_inches stays unset for the others.
i16 read_kind(HandleRecord& record, const Source& source, AxisNumbering numbering, const AxisRange& range,
              std::span<ValuePair> positions)
{
    InInches in_inches;
    const bool converted = source.kind == CONVERTED;
    if (converted && (read_programs_in_inch(record, record.path_index, in_inches.programs) ||
                      read_machine_in_inch(record, record.path_index, in_inches.machine)))
        return RC_UNKNOWN;
    Reading reading;
    if (read_source(record, source, numbering, range, positions.data(), reading) != 0) return RC_NO_OPTION;
    if (converted) convert_units(record, in_inches, reading.axes, positions.data());
    return RC_OK;
}

} // namespace

// Turns the callers' numbering from 1 into a range from 0: axis 3 gives {2, 1} and ALL_AXES gives
// {0, max_axes}. Zero, other negative numbers and numbers above the maximum are refused before the
// room is compared.
i16 check_axis_argument(HandleRecord& record, i16 axis, std::size_t room, AxisRange& axes)
{
    const u32 max_axes = record.node_work_area->system.max_axes;
    if (axis == ALL_AXES)
        axes = {0, max_axes};
    else if (axis >= 1 && static_cast<u32>(axis) <= max_axes)
        axes = {axis - 1, 1};
    else
        return RC_ATTRIBUTE;
    return room < axes.count ? RC_LENGTH : RC_OK;
}

// Drops the status, which only kind 22 fills.
i16 read_positions(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count)
{
    u8 status;
    return read_positions_ex(record, kind, axis, positions, count, status);
}

i16 read_positions_ex(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                      u8& status)
{
    status = 0;
    const bool absolute = kind == POS_ABSOLUTE || kind == POS_ABSOLUTE2;
    // The basic reader gets the kind as the caller gave it, because it does its own exchange with
    // shorter tables.
    if (kind == POS_MACHINE_TYPE0 || kind == POS_MACHINE_TYPE2 ||
        (absolute && record.options[OPTION_POSITIONS_AT_ONCE]))
        return read_positions_basic(record, kind, axis, positions, count, status);
    if (!record.options[OPTION_UNSCALED_POSITIONS]) kind = remapped(kind, SCALED_KINDS);
    if (record.options[OPTION_OTHER_ABSOLUTES]) kind = remapped(kind, OTHER_KINDS);

    AxisRange range;
    if (i16 wrong = begin_reading(record, axis, positions, range, count)) return wrong;
    const Source* source = find_source(KINDS, kind);
    if (!source) return RC_NUMBER;
    if (i16 failed = read_kind(record, *source, axis_numbering(record), range, positions)) return failed;
    // The kind has been exchanged by now: a machine position is 1 when unscaled and 26 when
    // scaled, and its replacement is 30 or 31 to match. Neither of those is exchanged again or
    // leads back here, so the nested reading ends after one step.
    if (kind != 1 && kind != 26) return RC_OK;
    return for_other_machine_positions(record, kind == 1 ? 30 : 31, axis,
                                       [&](u32 i, const ValuePair& other) { positions[i] = other; });
}

i16 read_positions_plain(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count)
{
    constexpr i16 LAST = 18;
    AxisRange range;
    if (i16 wrong = begin_reading(record, axis, positions, range, count)) return wrong;
    // KINDS goes beyond 18, so the limit must be tested apart from the search. No option is
    // consulted here.
    const Source* found = kind <= LAST ? find_source(KINDS, kind) : nullptr;
    if (!found) return RC_NUMBER;
    const Source& source = kind == POS_ABSOLUTE2 ? PLAIN_ABSOLUTE2 : *found;
    return read_kind(record, source, AxisNumbering::standard, range, positions);
}

// Without the option nothing is called back and the result is RC_OK. The first failure, of the
// status read or of a callback, ends the loop and is returned.
i16 for_axes_with_other_machine_position(HandleRecord& record, AxisNumbering numbering, i16 axis,
                                         FunctionRef<i16(u32 i, i16 number)> read)
{
    if (!record.options[OPTION_OTHER_MACHINE_POSITIONS]) return RC_OK;
    u32 words[MAX_AXES], count;
    if (i16 failed = read_axis_status_in(record, numbering, axis, words, count)) return failed;
    for (u32 i = 0; i < count; ++i) {
        if (!(words[i] & OTHER_MACHINE_POSITION)) continue;
        // For all axes the callback gets the number from 1 on that belongs to i; for one axis, i
        // is 0 and the number is the axis asked for.
        if (i16 failed = read(i, axis == ALL_AXES ? static_cast<i16>(i + 1) : axis)) return failed;
    }
    return RC_OK;
}

// Reads each such axis singly through read_positions and hands it to `replace`, so positions
// already replaced stay so when a later axis fails.
i16 for_other_machine_positions(HandleRecord& record, i16 kind, i16 axis,
                                FunctionRef<void(u32 i, const ValuePair& position)> replace)
{
    const auto numbering = axis_numbering(record);
    return for_axes_with_other_machine_position(record, numbering, axis, [&](u32 i, i16 number) -> i16 {
        ValuePair position;
        u32 one;
        if (i16 failed = read_positions(record, kind, number, {&position, 1}, one)) return failed;
        replace(i, position);
        return RC_OK;
    });
}

i16 read_positions_basic(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                         u8& status)
{
    status = 0;
    AxisRange range;
    if (i16 wrong = begin_reading(record, axis, positions, range, count)) return wrong;
    // The order matters: OTHER_BASIC_KINDS has an entry for 24, which the line before it may
    // produce.
    if (!record.options[OPTION_UNSCALED_POSITIONS]) kind = remapped(kind, SCALED_BASIC_KINDS);
    if (record.options[OPTION_OTHER_ABSOLUTES]) kind = remapped(kind, OTHER_BASIC_KINDS);
    const Source* found = find_source(BASIC_KINDS, kind);
    if (!found) return RC_NUMBER;

    Source source = *found;
    if (source.symbol == 151 && !kernel_symbol_address(record, 151)) source = WITHOUT_TABLE_151;
    // A single axis has no others to agree with, so the watched read is left out. The byte then
    // stays 0, and so does the status of kind 22.
    if (axis != ALL_AXES) source.seq = NO_SEQ;
    Reading reading;
    if (read_source(record, source, axis_numbering(record), range, positions.data(), reading) != 0)
        return RC_NO_OPTION;
    // The lowest bit is no part of the status: a byte of 5 gives 2.
    if (kind == POS_MACHINE_TYPE0) status = reading.byte >> 1;
    return RC_OK;
}

i16 read_positions_bg(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count)
{
    AxisRange range;
    if (i16 wrong = begin_reading(record, axis, positions, range, count)) return wrong;
    const Source* source = find_source(BACKGROUND_KINDS, remapped_background(record, kind));
    if (!source) return RC_NUMBER;
    Reading reading;
    const i32 failed = read_source(record, *source, axis_numbering(record), range, positions.data(), reading);
    // Unlike the other readers, this one tells a missing table apart from other failures.
    return failed == TABLE_ABSENT ? RC_NOT_AVAILABLE : failed ? RC_NO_OPTION : RC_OK;
}

// ---- Positions as doubles ----------------------------------------------------------------------------

namespace
{

struct DoubleTable {
    u16 symbol;
    u8 seq = NO_SEQ;
};
// The index is the type that callers pass, so the order must stay: ITEMS in positions64.cpp refers
// to these places. Type 3 is table 173 and type 15 is table 294.
constexpr DoubleTable DOUBLE_TABLES[] = {{5, 5}, {75}, {6},  {173}, {151, 3}, {4},  {74},     {7, 6}, {18},
                                         {12},   {13}, {51}, {10},  {11},     {22}, {294, 5}, {295}};

} // namespace

i32 read_axis_positions_f64(HandleRecord& record, u32 path, u32 type, i32 axis, Consistent consistent,
                            Scaled scaled, std::span<DoublePosition> positions, u32& count)
{
    if (type >= std::size(DOUBLE_TABLES)) return TABLE_ABSENT;
    const auto [symbol, seq] = DOUBLE_TABLES[type];
    i32 wanted = 1;
    if (axis < 0)
        if (i32 absent = read_path_axis_count(record, path, wanted)) return absent;
    // Too little room shortens the result instead of failing; `count` tells how many were written.
    wanted = std::clamp<i32>(wanted, 0, std::min<std::size_t>(positions.size(), MAX_AXES));

    MappedAxes axes;
    f64 values[MAX_AXES];
    AxisUnits units;
    u8 byte;
    if (i32 absent = map_path_axes(record, path, AxisNumbering::standard, std::max(axis, 0), wanted, axes))
        return absent;
    // Fewer mapped axes than wanted means that the range goes beyond the path.
    if (std::cmp_less(axes.count, wanted)) return INDEX_OUT_OF_RANGE;
    // read_entries looks only at the symbol and the byte, so the kind and the traits are fillers
    // here.
    const Source source{0, symbol, PLAIN, consistent == Consistent::yes ? seq : NO_SEQ};
    if (i32 failed = read_entries(record, source, axes, values, byte)) return failed;
    if (i32 absent = read_axis_units(record, symbol, axes, units)) return absent;

    // Left at zero when no scaling is wanted, which makes the loop below pass the values through.
    u32 scales[MAX_AXES] = {};
    if (scaled == Scaled::yes)
        if (i32 absent = read_axis_rows(record, read_axis_scale_word.table, axes, scales)) return absent;
    for (u32 i = 0; i < axes.count; ++i) {
        const u32 scale = scales[i] >> scale_bit(symbol);
        // Halving can leave a fraction and is rounded, so 1235 becomes 618; doubling needs no
        // rounding. If both bits are set, halving wins.
        const f64 value = scale & 1   ? round_half_away(values[i] * 0.5)
                          : scale & 2 ? values[i] * 2
                                      : values[i];
        positions[i] = {value, units.decimals(i)};
    }
    count = axes.count;
    return 0;
}

// ---- For exported functions --------------------------------------------------------------------------

i16 copy_positions(HandleRecord& record, i16 kind, StatusField status, i16 axis, i16 length,
                   AxisPositionRecord* positions)
{
    u8 read_status = 0;
    // Chooses by the kind as given, so 33 to 36 can be asked for directly, too. Background reads
    // leave the status at 0.
    const auto read = [&](std::span<ValuePair> room, u32& count) {
        return find_source(BACKGROUND_KINDS, kind)
                   ? read_positions_bg(record, kind, axis, room, count)
                   : read_positions_ex(record, kind, axis, room, count, read_status);
    };
    if (i16 failed = copy_shown_positions(record, axis, length, positions, read)) return failed;
    if (status == StatusField::written) positions->status = read_status;
    return RC_OK;
}

i16 copy_shown_positions(HandleRecord& record, i16 axis, i16 length, AxisPositionRecord* positions,
                         ReadPositions read)
{
    const i32 shown = shown_axis_count(record);
    // Refuses an axis that the node has but callers are not shown. ALL_AXES is negative and
    // passes.
    if (axis > shown) return RC_ATTRIBUTE;
    ValuePair room[MAX_AXES];
    u32 count;
    if (i16 failed = read(room, count)) return failed;

    const i32 copied = std::min<i32>(count, shown);
    // Four bytes precede the values and each value takes four: 3 axes need a length of 16. The
    // record is untouched until this test has passed.
    if (static_cast<u16>(length) < 4 + 4 * copied) return RC_LENGTH;
    // Only the values are handed out; their decimals are dropped.
    for (i32 i = 0; i < copied; ++i) positions->data[i] = room[i].value;
    positions->axis = axis;
    return RC_OK;
}

} // namespace kalep
