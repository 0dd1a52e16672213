#include "cnc/status/positions.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "cnc/status/axis_status.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/numbers.h"
#include "core/tables/axis_tables.h"
#include "core/tables/consistent.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// ---- The kinds ---------------------------------------------------------------------------------------

enum Traits : u8 {
    PLAIN = 0,
    SCALED = 1,    // by the axis's scale word
    ALTERNATE = 2, // in the alternative numbering under LIBOPT_ALT_AXIS_MODE
    PAIR = 4,      // always holds whole numbers with their decimals, whatever the controller's other tables hold
};
constexpr u8 NO_SEQ = 0xFF;

struct Source {
    i16 kind;
    u16 symbol;
    u8 traits;
    u8 seq = NO_SEQ; // the byte of the path that tells of changes

    bool has(Traits trait) const { return traits & trait; }
};

// Read axis by axis.
constexpr Source KINDS[] = {
    {0, 5, PLAIN},
    {1, 6, ALTERNATE},
    {2, 4, ALTERNATE},
    {3, 7, PLAIN},
    {4, 5, PLAIN},
    {5, 6, ALTERNATE},
    {6, 4, ALTERNATE},
    {7, 7, PLAIN},
    {8, 51, ALTERNATE},
    {9, 10, ALTERNATE},
    {10, 11, ALTERNATE},
    {11, 18, ALTERNATE},
    {12, 18, ALTERNATE}, // converted between inch and metric
    {13, 12, ALTERNATE},
    {14, 13, ALTERNATE},
    {15, 15, PAIR},
    {16, 16, PAIR},
    {17, 75, ALTERNATE},
    {18, 74, ALTERNATE},
    {24, 5, SCALED},
    {25, 75, SCALED | ALTERNATE},
    {26, 6, SCALED | ALTERNATE},
    {27, 4, SCALED | ALTERNATE},
    {28, 74, SCALED | ALTERNATE},
    {29, 7, SCALED},
    {30, 173, PAIR | ALTERNATE},
    {31, 173, PAIR | SCALED | ALTERNATE},
    {37, 22, ALTERNATE},
    {38, 222, PAIR},
    {39, 223, PAIR},
    {41, 294, PLAIN},
    {42, 294, PLAIN},
    {43, 295, ALTERNATE},
    {44, 294, SCALED},
    {45, 295, SCALED | ALTERNATE},
    {46, 318, PAIR | ALTERNATE},
};

// Read for all axes at once.
constexpr Source BASIC_KINDS[] = {
    {0, 5, ALTERNATE, 5},
    {3, 7, ALTERNATE, 6},
    {4, 5, ALTERNATE, 5},
    {7, 7, ALTERNATE, 6},
    {22, 39, PAIR, 2},
    {23, 151, PAIR, 3},
    {24, 5, SCALED | ALTERNATE, 5},
    {29, 7, SCALED | ALTERNATE, 6},
    {40, 267, PAIR, 3},
    {41, 294, ALTERNATE, 5},
    {42, 294, ALTERNATE, 5},
    {44, 294, SCALED | ALTERNATE, 5},
};

// Of background editing.
constexpr Source BACKGROUND_KINDS[] = {
    {19, 105, PAIR | ALTERNATE}, {20, 106, PAIR | ALTERNATE}, {21, 125, PAIR | ALTERNATE},
    {32, 176, PAIR},             {33, 125, PAIR | SCALED | ALTERNATE},
    {34, 105, PAIR | ALTERNATE}, {35, 106, PAIR | ALTERNATE}, {36, 176, PAIR}, // scaled by a flag of the axis
};

constexpr i16 CONVERTED = 12;
constexpr u16 MACHINE_FALLBACK = 6; // for table 151 on kernels without it

// What a kind becomes by the handle's options.
struct Remap {
    i16 kind, becomes;
};
constexpr Remap SCALED_KINDS[] = {{0, 24}, {1, 26}, {2, 27}, {3, 29},  {4, 24}, // unless option 5 is set
                                  {5, 26}, {6, 27}, {7, 29}, {17, 25}, {18, 28}};
constexpr Remap SCALED_BASIC_KINDS[] = {{0, 24}, {3, 29}, {4, 24}, {7, 29}};
constexpr Remap OPTION46_KINDS[] = {{0, 41}, {4, 42}, {17, 43}, {24, 44}, {25, 45}};
constexpr Remap OPTION46_BASIC_KINDS[] = {{0, 41}, {4, 42}, {24, 44}};

void remap(i16& kind, std::span<const Remap> remaps)
{
    const auto found = std::ranges::find(remaps, kind, &Remap::kind);
    if (found != remaps.end()) kind = found->becomes;
}

const Source* find_source(std::span<const Source> sources, i16 kind)
{
    const auto found = std::ranges::find(sources, kind, &Source::kind);
    return found == sources.end() ? nullptr : &*found;
}

// ---- One value ---------------------------------------------------------------------------------------

// Positions of the machine have a decimal flag and scale bits of their own.
bool is_machine_table(u16 symbol) { return symbol == 6 || symbol == 173 || symbol == 151; }
int scale_bit(u16 symbol) { return is_machine_table(symbol) ? 30 : 28; }

constexpr u32 unit_decimals(u32 unit_code) { return (unit_code >> 4 & 15) + 2; }
constexpr bool is_tenfold(u32 unit_code) { return (unit_code & 0xF0) == 0x40; }

i32 axis_value_decimals(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, u16 symbol, u32& unit_code,
                        i32& decimals)
{
    u32 flag;
    const auto& read_flag = is_machine_table(symbol) ? read_path_flag24 : read_path_flag20;
    if (read_flag(record, path, flag) || read_axis_unit_code_sel(record, path, axis, numbering, unit_code))
        return TABLE_ABSENT;
    decimals = static_cast<i32>(unit_decimals(unit_code)) + (!(unit_code & 1) && flag);
    return 0;
}

// A table entry: a double, or a whole number with its decimals.
struct Entry {
    u32 words[2];
};

i32 show_double(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, u16 symbol, const Entry& entry,
                ValuePair& shown)
{
    u32 unit_code;
    if (i32 failed = axis_value_decimals(record, path, axis, numbering, symbol, unit_code, shown.decimals))
        return failed;
    f64 value;
    std::memcpy(&value, &entry, sizeof value);
    if (is_tenfold(unit_code) && read_pos_mode_bit1(record)) {
        value = std::trunc(value / 10);
        --shown.decimals;
    }
    shown.value = f64_to_i32(std::clamp(value, -999999999.0, 999999999.0));
    return 0;
}

i32 show(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, const Source& source, const Entry& entry,
         ValuePair& shown)
{
    if (!source.has(PAIR) && read_pos_mode_bit0(record)) {
        if (i32 failed = show_double(record, path, axis, numbering, source.symbol, entry, shown)) return failed;
    } else {
        std::memcpy(&shown, &entry, sizeof shown);
    }
    if (!source.has(SCALED)) return 0;
    u32 scale;
    if (i32 failed = read_axis_flag_word65(record, path, axis, numbering, scale)) return failed;
    shown.value = scale_by_axis(shown.value, scale, scale_bit(source.symbol));
    return 0;
}

// ---- One axis, or all of a path ----------------------------------------------------------------------

AxisNumbering numbering_of(const HandleRecord& record, const Source& source)
{
    const bool alternative = source.has(ALTERNATE) && record.options[LIBOPT_ALT_AXIS_MODE];
    return alternative ? AxisNumbering::alternative : AxisNumbering::standard;
}

i32 map_axis(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, i32& node_axis)
{
    if (numbering == AxisNumbering::standard) return map_path_axis(record, path, axis, node_axis);
    return axis_map_lookup(record, path, axis, numbering, node_axis);
}

i32 read_axis(HandleRecord& record, const Source& source, i32 axis, ValuePair& position)
{
    const u32 path = record.path_index;
    const AxisNumbering numbering = numbering_of(record, source);
    const CncAddress table = kernel_symbol_address(record, source.symbol);
    i32 node_axis;
    if (!table) return TABLE_ABSENT;
    if (i32 missing = map_axis(record, path, axis, numbering, node_axis)) return missing;
    ValuePair shown;
    const auto entry = kread<Entry>(record, table + 8 * node_axis);
    if (i32 failed = show(record, path, axis, numbering, source, entry, shown)) return failed;
    position = shown;
    return 0;
}

i32 read_all_axes(HandleRecord& record, const Source& source, std::span<ValuePair> positions, u8& status)
{
    const u32 path = record.path_index;
    const AxisNumbering numbering = numbering_of(record, source);
    const CncAddress table = kernel_symbol_address(record, source.symbol);
    if (!table) return TABLE_ABSENT;

    i32 count, node_axes[MAX_AXES];
    const i32 unreadable = numbering == AxisNumbering::standard ? read_path_axis_count(record, path, count)
                                                                : read_alt_axis_count(record, path, count);
    if (unreadable) return unreadable;
    count = std::clamp<i32>(count, 0, static_cast<i32>(positions.size()));
    for (i32 axis = 0; axis < count; ++axis)
        if (i32 missing = axis_map_lookup(record, path, axis, numbering, node_axes[axis])) return missing;

    Entry entries[MAX_AXES];
    const BusyByte seq = path_seq_byte(record, path, source.seq);
    const i32 changing = read_consistently(seq, [&] {
        for (i32 axis = 0; axis < count; ++axis) entries[axis] = kread<Entry>(record, table + 8 * node_axes[axis]);
    });
    if (changing) return changing;
    status = seq().value_or(0) >> 1;
    for (i32 axis = 0; axis < count; ++axis)
        if (i32 failed = show(record, path, axis, numbering, source, entries[axis], positions[axis])) return failed;
    return 0;
}

// ---- Conversion between inch and metric --------------------------------------------------------------

// To the nearest whole number, halves away from zero; what an i32 cannot hold is cut to its range.
i32 rounded_quotient(std::int64_t product, std::int64_t divisor)
{
    const std::int64_t half = product > 0 ? divisor / 2 : -(divisor / 2);
    return static_cast<i32>(std::clamp<std::int64_t>((product + half) / divisor, INT32_MIN, INT32_MAX));
}

struct UnitFlags {
    u32 a, b;
};

void convert_unit(HandleRecord& record, i32 axis, const UnitFlags& flags, ValuePair& position)
{
    u32 unit_code = 0;
    read_axis_unit_code_sel(record, record.path_index, axis, numbering_of(record, {CONVERTED, 18, ALTERNATE}),
                            unit_code);
    if (unit_code & 1) return;
    if (flags.a && !flags.b) {
        position.value = rounded_quotient(std::int64_t{position.value} * 254, 100);
        --position.decimals;
    } else if (!flags.a && flags.b) {
        position.value = rounded_quotient(std::int64_t{position.value} * 100, 254);
        ++position.decimals;
    }
}

// ---- Axes that show another position of the machine ---------------------------------------------------

// With option 1024 an axis's status decides which table its machine position comes from.
constexpr u32 OTHER_MACHINE_POSITION = 1u << 26;

bool depends_on_status(const HandleRecord& record, i16 kind)
{
    return record.options[1024] && (kind == 1 || kind == 26);
}

i16 by_axis_status(i16 kind, u32 axis_status)
{
    if (!(axis_status & OTHER_MACHINE_POSITION)) return kind;
    return kind == 1 ? 30 : 31;
}

} // namespace

// ---- The readers -------------------------------------------------------------------------------------

i16 check_axis_argument(HandleRecord& record, i16 axis, std::size_t room, AxisRange& axes)
{
    const u32 max_axes = record.node_work_area->system.max_axes;
    if (axis == ALL_AXES)
        axes = {0, max_axes};
    else if (axis >= 1 && static_cast<u32>(axis) <= max_axes)
        axes = {axis - 1, 1};
    else
        return RC_ATTRIBUTE;
    if (room < axes.count) return RC_LENGTH;
    return RC_OK;
}

i16 read_positions(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count)
{
    u8 status;
    return read_positions_ex(record, kind, axis, positions, count, status);
}

i16 read_positions_ex(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count, u8& status)
{
    select_path(record);
    status = 0;
    const bool absolute = kind == POS_ABSOLUTE || kind == POS_ABSOLUTE2;
    if (kind == POS_MACHINE_WITH_STATUS || kind == POS_MACHINE_FEEDBACK || (absolute && record.options[68]))
        return read_positions_basic(record, kind, axis, positions, count, status);
    if (!record.options[5]) remap(kind, SCALED_KINDS);
    if (record.options[46]) remap(kind, OPTION46_KINDS);

    AxisRange axes;
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), axes)) return wrong;
    count = axes.count;

    UnitFlags flags{};
    if (kind == CONVERTED && (read_path_flag20(record, record.path_index, flags.a) ||
                              read_path_flag24(record, record.path_index, flags.b)))
        return RC_UNKNOWN;
    u32 axis_status[MAX_AXES] = {};
    if (depends_on_status(record, kind)) {
        u32 read;
        if (i16 failed = read_axis_status(record, AxisStatusKind::axes, axis, axis_status, read)) return failed;
    }

    for (u32 i = 0; i < axes.count; ++i) {
        const i16 own_kind = depends_on_status(record, kind) ? by_axis_status(kind, axis_status[i]) : kind;
        const Source* source = find_source(KINDS, own_kind);
        if (!source) return RC_NUMBER;
        const i32 index = axes.first + static_cast<i32>(i);
        const i32 missing = read_axis(record, *source, index, positions[i]);
        if (missing == INDEX_OUT_OF_RANGE) return RC_OK; // the path has no further axis
        if (missing) return RC_NO_OPTION;
        if (kind == CONVERTED) convert_unit(record, index, flags, positions[i]);
    }
    return RC_OK;
}

i16 read_positions_basic(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count,
                         u8& status)
{
    select_path(record);
    status = 0;
    AxisRange axes;
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), axes)) return wrong;
    count = axes.count;

    if (!record.options[5]) remap(kind, SCALED_BASIC_KINDS);
    if (record.options[46]) remap(kind, OPTION46_BASIC_KINDS);
    const Source* found = find_source(BASIC_KINDS, kind);
    if (!found || (kind == 40 && record.options[LIBOPT_ALT_AXIS_MODE])) return RC_NUMBER;
    Source source = *found;
    if (source.symbol == 151 && !kernel_symbol_address(record, 151)) source.symbol = MACHINE_FALLBACK;

    const i32 missing = axis == ALL_AXES ? read_all_axes(record, source, positions.first(axes.count), status)
                                         : read_axis(record, source, axes.first, positions[0]);
    if (missing == INDEX_OUT_OF_RANGE || missing == 0) return RC_OK;
    return RC_NO_OPTION;
}

// ---- Background editing ------------------------------------------------------------------------------

namespace
{

constexpr u16 POSITION_PARAMETER = 3194;

bool position_parameter(HandleRecord& record, u8 mask)
{
    u8 set = 0;
    read_param_bit(record, POSITION_PARAMETER, mask, set);
    return set != 0;
}

i16 background_kind(HandleRecord& record, i16 kind)
{
    if (record.options[5]) return kind;
    switch (kind) {
    case POS_ABSOLUTE_BG: return position_parameter(record, 0x04) ? kind : 34;
    case POS_RELATIVE_BG: return position_parameter(record, 0x04) ? kind : 35;
    case POS_ABSOLUTE_QGD: return 33;
    case POS_MACHINE_BG: return position_parameter(record, 0x08) ? 36 : kind;
    default: return kind;
    }
}

// The bit of the axis's flag word that says whether a kind is scaled; none for most.
int flag_bit(i16 kind) { return kind == 34 || kind == 35 ? 6 : kind == 36 ? 14 : -1; }

i32 apply_axis_flag_scale(HandleRecord& record, const Source& source, i32 axis, i32& value)
{
    const int bit = flag_bit(source.kind);
    if (bit < 0) return 0;
    u32 flags;
    if (i32 failed = read_axis_word178(record, record.path_index, axis, numbering_of(record, source), flags))
        return failed;
    const bool halves = axis < 32 && nwa_path_block(record).axis_mask_1006 >> axis & 1;
    if (flags >> bit & 1) value = halves ? value >> 1 : value * 2;
    return 0;
}

} // namespace

i16 read_positions_bg(HandleRecord& record, i16 kind, i16 axis, std::span<ValuePair> positions, u32& count)
{
    select_path(record);
    AxisRange axes;
    if (i16 wrong = check_axis_argument(record, axis, positions.size(), axes)) return wrong;
    count = axes.count;
    const Source* source = find_source(BACKGROUND_KINDS, background_kind(record, kind));
    if (!source) return RC_NUMBER;
    for (u32 i = 0; i < axes.count; ++i) {
        const i32 index = axes.first + static_cast<i32>(i);
        ValuePair position;
        i32 missing = read_axis(record, *source, index, position);
        if (!missing) missing = apply_axis_flag_scale(record, *source, index, position.value);
        if (missing == INDEX_OUT_OF_RANGE) return RC_OK;
        if (missing) return missing == TABLE_ABSENT ? RC_NOT_AVAILABLE : RC_NO_OPTION;
        positions[i] = position;
    }
    return RC_OK;
}

// ---- Doubles -----------------------------------------------------------------------------------------

namespace
{

struct DoubleTable {
    u16 symbol;
    u8 seq = NO_SEQ;
};
constexpr DoubleTable DOUBLE_TABLES[] = {{5, 5}, {75},   {6},  {173}, {151, 3}, {4},  {74}, {7, 6},   {18},
                                         {12},   {13},   {51}, {10},  {11},     {22}, {294, 5}, {295}};

} // namespace

i32 read_axis_positions_f64(HandleRecord& record, u32 path, u32 type, i32 axis, Consistent consistent, Scaled scaled,
                            std::span<DoublePosition> positions, u32& count)
{
    if (type >= std::size(DOUBLE_TABLES)) return TABLE_ABSENT;
    const DoubleTable& source = DOUBLE_TABLES[type];
    const CncAddress table = kernel_symbol_address(record, source.symbol);
    i32 axes = 1;
    if (!table) return TABLE_ABSENT;
    if (axis == ALL_AXES)
        if (i32 unreadable = read_path_axis_count(record, path, axes)) return unreadable;
    axes = std::clamp<i32>(axes, 0, static_cast<i32>(positions.size()));

    i32 node_axes[MAX_AXES], first = std::max(axis, 0);
    for (i32 i = 0; i < axes; ++i)
        if (i32 missing = map_path_axis(record, path, first + i, node_axes[i])) return missing;
    const auto read = [&] {
        for (i32 i = 0; i < axes; ++i) kread(record, table + 8 * node_axes[i], &positions[i].value, 1);
    };
    if (consistent == Consistent::yes && source.seq != NO_SEQ) {
        if (i32 changing = read_consistently(path_seq_byte(record, path, source.seq), read)) return changing;
    } else {
        read();
    }

    for (i32 i = 0; i < axes; ++i) {
        u32 unit_code, scale;
        if (i32 failed = axis_value_decimals(record, path, first + i, AxisNumbering::standard, source.symbol,
                                             unit_code, positions[i].decimals))
            return failed;
        if (scaled == Scaled::no) continue;
        if (i32 failed = read_axis_flag_word65(record, path, first + i, AxisNumbering::standard, scale)) return failed;
        const int bit = scale_bit(source.symbol);
        if (scale >> bit & 1)
            positions[i].value = round_half_away(positions[i].value * 0.5);
        else if (scale >> (bit + 1) & 1)
            positions[i].value *= 2;
    }
    count = static_cast<u32>(axes);
    return 0;
}

} // namespace kalep
