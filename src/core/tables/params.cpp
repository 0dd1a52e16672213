#include "core/tables/params.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <initializer_list>
#include <numeric>

#include "core/numbers.h"
#include "core/tables/axis_tables.h"
#include "core/tables/consistent.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// By number: the row of its descriptor.
constexpr u32 INDEX = 45;
constexpr u16 NO_ROW = 0xFFFF;

constexpr u32 DESCRIPTORS = 46;
struct Descriptor {
    u32 offset;
    u32 attribute;
};

constexpr NodeField<ParamBanks> read_banks{{.symbol = 47}};
static_assert(sizeof(ParamBanks) == 64);

constexpr Table STATISTICS{.symbol = 52, .row = sizeof(NumberRange)}; // a row for each class

constexpr NodeField<i32> read_spindle_total{SYSTEM, 52};
constexpr PathField<i32> read_path_spindle_total{{.symbol = 91, .row = 4}};

// ---- Attributes --------------------------------------------------------------------------------------

constexpr u32 bit(int position)
{
    return 1u << position;
}

// The place in the list, from 1, of the first of these bits that is set; 0: none is.
constexpr u16 first_bit(u32 attribute, std::initializer_list<int> positions)
{
    u16 place = 0;
    for (int position : positions) {
        ++place;
        if (attribute & bit(position)) return place;
    }
    return 0;
}

// These bits side by side, from bit 0 on.
constexpr u16 gather_bits(u32 attribute, std::initializer_list<int> positions)
{
    u16 gathered = 0;
    int place = 0;
    for (int position : positions) gathered |= (attribute >> position & 1) << place++;
    return gathered;
}

constexpr u32 SETTING = bit(4);

// Of real values.
constexpr u32 IN_AXIS_UNITS = bit(21);
constexpr u32 IN_PATH_UNITS = bit(26);
constexpr u32 FEWER_DECIMALS = bit(25) | bit(30); // where the axis's parameter 1013 says so
constexpr u32 INCH_MASK = bit(23) | bit(24) | bit(25) | bit(30);
constexpr u32 INCH = bit(24);

constexpr ParamType param_type(u32 attribute)
{
    return static_cast<ParamType>(attribute & 7);
}
constexpr ParamKind param_kind(u32 attribute)
{
    return static_cast<ParamKind>(first_bit(attribute, {3, 16, 17, 27}));
}

// ---- Descriptors -------------------------------------------------------------------------------------

u16 descriptor_row(ParamCursor& cursor, i32 number)
{
    const i32 first = number - number % ParamCursor::ROWS;
    if (first != cursor.first_row) {
        const CncAddress address = cursor.index + sizeof(u16) * first;
        if (kernel_memory(*cursor.record, address, sizeof cursor.rows))
            kread(*cursor.record, address, cursor.rows, ParamCursor::ROWS);
        else
            std::ranges::fill(cursor.rows, NO_ROW);
        cursor.first_row = first;
    }
    return cursor.rows[number - first];
}

bool find_descriptor(ParamCursor& cursor, i32 number, Descriptor& descriptor)
{
    const u16 row = descriptor_row(cursor, number);
    if (row == NO_ROW) return false;
    descriptor = kread<Descriptor>(*cursor.record, cursor.descriptors + sizeof(Descriptor) * row);
    return true;
}

bool sees(ParamCursor& cursor, i32 number)
{
    if (cursor.scope.numbers == ParamClass::parameters) return descriptor_row(cursor, number) != NO_ROW;
    Descriptor descriptor;
    return find_descriptor(cursor, number, descriptor) && descriptor.attribute & SETTING;
}

// ---- Elements ----------------------------------------------------------------------------------------

// `look_up` gives the number at a place of a path's map, until the map ends.
template <typename LookUp>
i32 read_map(ElementMap& map, i32 count, LookUp look_up)
{
    map.count = std::max(count, 0);
    std::ranges::fill(map.numbers, NO_ELEMENT);
    for (i32 place = 0; place < map.count; ++place) {
        i32 number;
        const i32 missing = look_up(place, number);
        if (missing == INDEX_OUT_OF_RANGE) break;
        if (missing) return missing;
        if (number < 0) break;
        if (number < MAX_AXES) map.numbers[place] = static_cast<i8>(number);
    }
    return 0;
}

i32 read_axis_map(HandleRecord& record, i32 path, AxisNumbering numbering, i32 count, ElementMap& map)
{
    return read_map(map, std::min(count, max_axes_of_node(record)), [&](i32 place, i32& axis) {
        return axis_map_lookup(record, path, place, numbering, axis);
    });
}

i32 read_spindle_map(HandleRecord& record, i32 path, ElementMap& map)
{
    i32 count;
    if (i32 absent = read_path_spindle_total(record, path, count)) return absent;
    const i32 row_length = max_spindles_of_node(record);
    const Table spindles{.symbol = 90, .row = static_cast<u16>(sizeof(i32) * row_length)};
    return read_map(map, std::min(count, row_length), [&](i32 place, i32& spindle) {
        return read_row(record, spindles, path, sizeof(i32) * place, spindle);
    });
}

i32 read_path_axes(HandleRecord& record, i32 path, ElementMap& map)
{
    i32 count;
    if (i32 absent = read_path_axis_count(record, path, count)) return absent;
    return read_axis_map(record, path, AxisNumbering::standard, count, map);
}

// The controller may change this numbering meanwhile.
i32 read_path_axes_alt(HandleRecord& record, i32 path, ElementMap& map)
{
    const auto changes = [&] {
        u32 counter = 0;
        read_alt_axis_map_counter(record, counter);
        return std::optional(counter);
    };
    i32 absent;
    const i32 unsteady = read_consistently(changes, [&] {
        i32 count;
        absent = read_alt_axis_count(record, path, count);
        if (!absent) absent = read_axis_map(record, path, AxisNumbering::alternative, count, map);
    });
    return unsteady ? unsteady : absent;
}

i32 load_path_elements(ParamCursor& cursor)
{
    HandleRecord& record = *cursor.record;
    const i32 path = cursor.scope.path;
    u32 group;
    if (i32 absent = read_path_group_index(record, path, group)) return absent;
    cursor.elements[PARAM_PER_PATH] = {1, {static_cast<i8>(path)}};
    cursor.elements[PARAM_PER_GROUP] = {1, {group < MAX_PATHS ? static_cast<i8>(group) : NO_ELEMENT}};
    if (i32 absent = read_spindle_map(record, path, cursor.elements[PARAM_PER_SPINDLE])) return absent;
    const bool standard = cursor.scope.numbering == AxisNumbering::standard;
    return (standard ? read_path_axes : read_path_axes_alt)(record, path, cursor.elements[PARAM_PER_AXIS]);
}

i32 load_node_elements(ParamCursor& cursor)
{
    struct Count {
        ParamKind kind;
        NodeField<i32> read;
        i32 most;
    };
    constexpr Count COUNTS[] = {
        {PARAM_PER_AXIS, read_node_axis_total, MAX_AXES},
        {PARAM_PER_SPINDLE, read_spindle_total, MAX_SPINDLES},
        {PARAM_PER_PATH, read_path_count, MAX_PATHS},
        {PARAM_PER_GROUP, read_node_group_count, MAX_PATHS},
    };
    const i32 room = max_axes_of_node(*cursor.record); // of a caller's record
    for (const auto& [kind, read_count, most] : COUNTS) {
        ElementMap& map = cursor.elements[kind];
        if (read_count(*cursor.record, map.count) != 0) return TABLE_ABSENT;
        map.count = std::clamp(map.count, 0, std::min(most, room));
        std::iota(map.numbers, std::end(map.numbers), i8{0});
    }
    return 0;
}

i32 load_elements(ParamCursor& cursor)
{
    if (cursor.has_elements) return 0;
    const i32 failed =
        cursor.scope.path == WHOLE_NODE ? load_node_elements(cursor) : load_path_elements(cursor);
    cursor.has_elements = failed == 0;
    return failed;
}

// ---- Places of values --------------------------------------------------------------------------------

i32 load_banks(ParamCursor& cursor)
{
    if (cursor.has_banks) return 0;
    if (i32 absent = read_banks(*cursor.record, cursor.banks)) return absent;
    if (cursor.scope.alt_field && cursor.banks.alt_field_target)
        cursor.banks.targets[1] = cursor.banks.alt_field_target;
    cursor.has_banks = true;
    return 0;
}

// False when the offset lies in no bank.
bool find_values(const ParamBanks& banks, u32 offset, CncAddress& values)
{
    for (int i = 0; i < 3; ++i)
        if (const u32 place = offset - banks.sources[i].start; place < banks.sources[i].length) {
            values = banks.targets[i] + place;
            return true;
        }
    return false;
}

// ---- Units -------------------------------------------------------------------------------------------

i32 load_path_units(HandleRecord& record, i32 path, ParamUnits& units)
{
    u32 flag20, flag24, reference_axis;
    PathFigures figures;
    ElementMap axes;
    if (read_path_flag20(record, path, flag20) != 0) return TABLE_ABSENT;
    if (read_path_flag24(record, path, flag24) != 0) return TABLE_ABSENT;
    if (read_path_word36(record, path, reference_axis) != 0) return TABLE_ABSENT;
    if (read_path_figure_info(record, path, figures) != 0) return TABLE_ABSENT;
    if (i32 absent = read_axis_map(record, path, AxisNumbering::standard, MAX_AXES, axes)) return absent;

    units.paths[path] = {
        .flag20 = flag20 != 0,
        .flag24 = flag24 != 0,
        .decimals = static_cast<u8>(figures.decimals) - (flag20 != 0),
        .reference_axis = reference_axis < MAX_AXES ? static_cast<i32>(reference_axis) : -1,
    };
    for (i8 axis : std::span(axes.numbers, axes.count))
        if (axis != NO_ELEMENT) units.axes[axis].path = static_cast<u8>(path);
    return 0;
}

i32 load_axis_units(ParamCursor& cursor)
{
    HandleRecord& record = *cursor.record;
    const CncAddress address = kernel_symbol_address(record, AXIS_UNITS.symbol);
    i32 count;
    if (!address || read_node_axis_total(record, count) != 0) return TABLE_ABSENT;
    count = std::clamp(count, 0, MAX_AXES);
    u32 codes[MAX_AXES];
    kread(record, address, codes, count);

    u8 param_1013[MAX_AXES] = {};
    Descriptor descriptor;
    CncAddress values;
    if (find_descriptor(cursor, 1013, descriptor) && find_values(cursor.banks, descriptor.offset, values))
        kread(record, values, param_1013, count);

    for (i32 axis = 0; axis < count; ++axis) {
        auto& units = cursor.units.axes[axis];
        units.digits = (codes[axis] >> 4 & 15) + 2;
        units.inch = codes[axis] & 1;
        units.param_1013 = param_1013[axis];
    }
    return 0;
}

i32 load_units(ParamCursor& cursor)
{
    if (cursor.has_units) return 0;
    cursor.units = {};
    i32 paths;
    if (read_path_count(*cursor.record, paths) != 0) return TABLE_ABSENT;
    for (i32 path = 0; path < std::min(paths, MAX_PATHS); ++path)
        if (i32 absent = load_path_units(*cursor.record, path, cursor.units)) return absent;
    if (i32 absent = load_banks(cursor)) return absent;
    if (i32 absent = load_axis_units(cursor)) return absent;
    cursor.units.tenfold = read_pos_mode_bit1(*cursor.record);
    cursor.has_units = true;
    return 0;
}

// -1: the path has none.
i32 reference_axis(const ParamUnits& units, i32 path)
{
    return path >= 0 && path < MAX_PATHS ? units.paths[path].reference_axis : -1;
}

f64 clear_lowest_bit(f64 value)
{
    return std::bit_cast<f64>(std::bit_cast<u64>(value) & ~u64{1});
}

// ---- Values ------------------------------------------------------------------------------------------

template <typename T>
i32 read_integer(HandleRecord& record, CncAddress values, i32 element)
{
    return kread<T>(record, values + sizeof(T) * element);
}

// `convert` makes a pair of a real value.
template <typename Pair, typename Convert>
i32 read_values(ParamCursor& cursor, i32 number, i32 axis, ParamReading<Pair>& read, Convert convert)
{
    if (i32 absent = load_banks(cursor)) return absent;
    Descriptor descriptor;
    if (number < 0 || number > cursor.scope.highest || !find_descriptor(cursor, number, descriptor))
        return NO_SUCH_PARAM;
    CncAddress values;
    if (!find_values(cursor.banks, descriptor.offset, values)) return TABLE_ABSENT;
    ParamElements elements;
    if (i32 failed = param_attr_decode(cursor, descriptor.attribute, axis, elements)) return failed;

    read.number = number;
    read.type = elements.type;
    read.axis = elements.kind == PARAM_SINGLE ? 0 : axis;
    read.count = elements.numbers.size();
    for (u32 i = 0; i < read.count; ++i) {
        Pair& pair = read.values[i];
        pair = {};
        const i8 element = elements.numbers[i];
        if (element == NO_ELEMENT) continue;
        switch (elements.type) {
        case PARAM_BIT:
        case PARAM_BYTE:
            pair.value = read_integer<i8>(*cursor.record, values, element);
            break;
        case PARAM_WORD:
            pair.value = read_integer<i16>(*cursor.record, values, element);
            break;
        case PARAM_TWO_WORD:
            pair.value = read_integer<i32>(*cursor.record, values, element);
            break;
        case PARAM_REAL: {
            const f64 stored = kread<f64>(*cursor.record, values + sizeof(f64) * element);
            if (i32 failed = convert(cursor, descriptor.attribute, element, stored, pair)) return failed;
        }
        }
    }
    return 0;
}

} // namespace

// ---- Which parameters exist --------------------------------------------------------------------------

i32 param_cursor_init(HandleRecord& record, ParamCursor& cursor, const ParamScope& scope)
{
    cursor.record = &record;
    cursor.scope = scope;
    cursor.index = kernel_symbol_address(record, INDEX);
    cursor.descriptors = kernel_symbol_address(record, DESCRIPTORS);
    cursor.first_row = -1;
    cursor.has_banks = cursor.has_elements = cursor.has_units = false;
    cursor.elements[PARAM_SINGLE] = {1, {0}};
    return cursor.index && cursor.descriptors ? 0 : TABLE_ABSENT;
}

i32 param_cursor_next(ParamCursor& cursor, i32& number)
{
    const i32 highest = cursor.scope.highest;
    if (number < 0) return NO_SUCH_PARAM;
    i32 candidate = number;
    for (i32 tried = 0; tried <= highest; ++tried, ++candidate) {
        if (candidate > highest) candidate = 0;
        if (!sees(cursor, candidate)) continue;
        number = candidate;
        return 0;
    }
    return NO_SUCH_PARAM;
}

i32 param_cursor_prev(ParamCursor& cursor, i32& number)
{
    const i32 highest = cursor.scope.highest;
    i32 candidate = number;
    for (i32 tried = 0; tried <= highest; ++tried) {
        candidate = candidate < 1 || candidate > highest ? highest : candidate - 1;
        if (!sees(cursor, candidate)) continue;
        number = candidate;
        return 0;
    }
    return NO_SUCH_PARAM;
}

i32 param_cursor_info(ParamCursor& cursor, i32 number, ParamInfo& info)
{
    Descriptor descriptor;
    if (number > cursor.scope.highest || param_cursor_next(cursor, number) != 0 ||
        !find_descriptor(cursor, number, descriptor))
        return NO_SUCH_PARAM;
    const u32 attribute = descriptor.attribute;
    info = {
        .number = static_cast<u32>(number),
        .attribute = attribute,
        .type = param_type(attribute),
        .kind = param_kind(attribute),
        .groups =
            {
                first_bit(attribute, {21, 22, 26}),
                gather_bits(attribute, {23, 24, 25, 30}),
                first_bit(attribute, {4, 5}),
                gather_bits(attribute, {12, 7, 15, 13}),
                static_cast<u16>(gather_bits(attribute, {8, 10, 9, 29}) << 1),
            },
    };
    return 0;
}

i32 param_table_stats(HandleRecord& record, ParamClass numbers, NumberRange& range)
{
    return read_row(record, STATISTICS, static_cast<u32>(numbers), 0, range);
}

i32 param_scan_stats(HandleRecord& record, ParamClass numbers, i32 highest, NumberRange& range)
{
    ParamCursor cursor;
    if (i32 absent = param_cursor_init(record, cursor, {.numbers = numbers})) return absent;
    range = {};
    for (i32 number = 0; number <= std::min(highest, HIGHEST_PARAM); ++number)
        if (sees(cursor, number)) {
            if (range.count++ == 0) range.lowest = number;
            range.highest = number;
        }
    return 0;
}

// ---- Values ------------------------------------------------------------------------------------------

i32 param_attr_decode(ParamCursor& cursor, u32 attribute, i32 axis, ParamElements& elements)
{
    ParamKind kind = param_kind(attribute);
    if (kind != PARAM_SINGLE)
        if (i32 failed = load_elements(cursor)) return failed;
    const ElementMap& map = cursor.elements[kind];
    const bool on_path = cursor.scope.path != WHOLE_NODE;
    if (on_path && (kind == PARAM_PER_PATH || kind == PARAM_PER_GROUP)) kind = PARAM_SINGLE;

    std::span<const i8> numbers(map.numbers, map.count);
    if (axis != ALL_ELEMENTS) {
        if (kind == PARAM_SINGLE ? axis != 0 : axis < 1 || axis > map.count) return INDEX_OUT_OF_RANGE;
        numbers = numbers.subspan(kind == PARAM_SINGLE ? 0 : axis - 1, 1);
    }
    elements = {param_type(attribute), kind, numbers};
    return 0;
}

i32 param_read(ParamCursor& cursor, i32 number, i32 axis, ParamReadRecord& read)
{
    return read_values(cursor, number, axis, read, param_real_to_fixed);
}

i32 param_read64(ParamCursor& cursor, i32 number, i32 axis, ParamReadRecord64& read)
{
    return read_values(cursor, number, axis, read, param_real_to_fixed64);
}

i32 param_real_to_fixed64(ParamCursor& cursor, u32 attribute, i32 element, f64 stored, RealPair& fixed)
{
    if (i32 absent = load_units(cursor)) return absent;
    const ParamKind kind = param_kind(attribute);
    const bool per_axis = kind == PARAM_PER_AXIS;
    const i32 axis = per_axis ? element : reference_axis(cursor.units, kind == PARAM_PER_PATH ? element : 0);
    if (axis < 0 || axis >= MAX_AXES) return INDEX_OUT_OF_RANGE;
    const auto& unit = cursor.units.axes[axis];
    const auto& path = cursor.units.paths[unit.path];

    const bool by_axis = attribute & IN_AXIS_UNITS;
    const bool by_path = !by_axis && attribute & IN_PATH_UNITS;
    i32 stored_decimals = 9;
    i32 decimals = by_path ? path.decimals : unit.digits;
    bool one_more = path.flag24;
    if (by_axis || by_path) {
        stored_decimals = 8;
        stored = clear_lowest_bit(stored);
        one_more = path.flag20;
    }
    if (attribute & FEWER_DECIMALS && unit.param_1013 & 0x80 && decimals >= 4)
        decimals = decimals == 4 ? 3 : 4;

    const bool inch = per_axis ? unit.inch : (attribute & INCH_MASK) == INCH;
    if (one_more && !inch) {
        ++decimals;
        if (by_axis && !per_axis && unit.inch)
            ++stored_decimals;
        else if (by_axis || by_path)
            stored /= 25.4;
    }
    for (i32 i = decimals; i < stored_decimals; ++i) stored /= 10;
    fixed = {stored, decimals};
    return 0;
}

i32 param_real_to_fixed(ParamCursor& cursor, u32 attribute, i32 element, f64 stored, ValuePair& fixed)
{
    RealPair real;
    if (i32 failed = param_real_to_fixed64(cursor, attribute, element, stored, real)) return failed;
    const bool per_axis = param_kind(attribute) == PARAM_PER_AXIS;
    if (cursor.units.tenfold && per_axis && cursor.units.axes[element].digits == 6) {
        --real.decimals;
        real.value /= 10;
    }
    const bool fits = !std::isnan(real.value) && f64_i32_range_check(real.value) == 0;
    fixed = fits ? ValuePair{f64_to_i32(real.value), real.decimals} : ValuePair{-1, -1};
    return 0;
}

} // namespace kalep
