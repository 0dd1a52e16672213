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
#include "core/tables/spindle_tables.h"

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
        const std::byte* const rows = kernel_memory(*cursor.record, address, sizeof cursor.rows);
        const bool readable = copy_items(rows, cursor.rows, ParamCursor::ROWS);
        if (!readable) std::ranges::fill(cursor.rows, NO_ROW);
        cursor.first_row = readable ? first : -1;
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
    if (in_gap(cursor.scope.gaps, number)) return false;
    if (cursor.scope.numbers == ParamClass::parameters) return descriptor_row(cursor, number) != NO_ROW;
    Descriptor descriptor;
    return find_descriptor(cursor, number, descriptor) && descriptor.attribute & SETTING;
}

// ---- Elements ----------------------------------------------------------------------------------------

constexpr i32 NOT_LOADED = -1; // as a count

// Of a table with a row for each path. The first number that can't be ends the map.
i32 read_map(HandleRecord& record, u32 symbol, i32 path, i32 row_length, i32 count, ElementMap& map)
{
    const CncAddress address = kernel_symbol_address(record, symbol);
    if (!address) return TABLE_ABSENT;
    i32 numbers[MAX_AXES];
    map.count = std::clamp(count, 0, row_length);
    kread(record, address + sizeof(i32) * row_length * path, numbers, map.count);
    std::ranges::fill(map.numbers, NO_ELEMENT);
    for (i32 i = 0; i < map.count && numbers[i] >= 0 && numbers[i] < MAX_AXES; ++i)
        map.numbers[i] = static_cast<i8>(numbers[i]);
    return 0;
}

i32 read_spindle_map(HandleRecord& record, i32 path, ElementMap& map)
{
    i32 count;
    if (i32 absent = read_path_spindle_total(record, path, count)) return absent;
    return read_map(record, 90, path, max_spindles_of_node(record), count, map);
}

i32 read_axis_map(HandleRecord& record, i32 path, AxisNumbering numbering, i32 count, ElementMap& map)
{
    const u32 symbol = numbering == AxisNumbering::standard ? 41 : 264;
    return read_map(record, symbol, path, max_axes_of_node(record), count, map);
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

i32 read_path_group(HandleRecord& record, i32 path, ElementMap& map)
{
    u32 group;
    if (i32 absent = read_path_group_index(record, path, group)) return absent;
    map = {1, {group < MAX_PATHS ? static_cast<i8>(group) : NO_ELEMENT}};
    return 0;
}

i32 load_path_elements(ParamCursor& cursor, ParamKind kind)
{
    HandleRecord& record = *cursor.record;
    const i32 path = cursor.scope.path;
    ElementMap& map = cursor.elements[kind];
    const bool standard = cursor.scope.numbering == AxisNumbering::standard;
    switch (kind) {
    case PARAM_PER_AXIS:
        return (standard ? read_path_axes : read_path_axes_alt)(record, path, map);
    case PARAM_PER_SPINDLE:
        return read_spindle_map(record, path, map);
    case PARAM_PER_GROUP:
        return read_path_group(record, path, map);
    default:
        map = {1, {static_cast<i8>(path)}};
        return 0;
    }
}

i32 load_node_elements(ParamCursor& cursor, ParamKind kind)
{
    constexpr TableCount COUNTS[PARAM_KINDS] = {
        {}, read_node_axis_total, read_spindle_total, read_path_count, read_node_group_count};
    i32 count;
    if (i32 absent = COUNTS[kind](*cursor.record, count)) return absent;
    const i32 room = cursor.record->node_work_area->system.max_axes; // of a caller's record
    ElementMap& map = cursor.elements[kind];
    map.count = std::min(count, room);
    std::iota(map.numbers, std::end(map.numbers), i8{0});
    return 0;
}

i32 load_elements(ParamCursor& cursor, ParamKind kind)
{
    if (cursor.elements[kind].count != NOT_LOADED) return 0;
    return (cursor.scope.path == WHOLE_NODE ? load_node_elements : load_path_elements)(cursor, kind);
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

i32 load_axis_units(ParamCursor& cursor)
{
    if (cursor.has_axis_units) return 0;
    HandleRecord& record = *cursor.record;
    const CncAddress address = kernel_symbol_address(record, AXIS_UNITS.symbol);
    i32 count;
    if (!address || read_node_axis_total(record, count) != 0) return TABLE_ABSENT;
    kread(record, address, cursor.axis_units, count);
    std::fill(cursor.axis_units + count, std::end(cursor.axis_units), 0);
    cursor.has_axis_units = true;
    return 0;
}

i32 load_path_units(ParamCursor& cursor, i32 path)
{
    constexpr PathField<PathUnits> read_units{PATH_CONFIGURATION, 20};
    if (path == cursor.units_path) return 0;
    if (path < 0 || path >= MAX_PATHS) return INDEX_OUT_OF_RANGE;
    if (i32 absent = read_units(*cursor.record, path, cursor.path_units)) return absent;
    cursor.units_path = path;
    return 0;
}

// The axis in whose units an element is shown.
i32 find_axis(ParamCursor& cursor, ParamKind kind, i32 element, i32& axis)
{
    axis = element;
    if (kind != PARAM_PER_AXIS) {
        if (i32 failed = load_path_units(cursor, kind == PARAM_PER_PATH ? element : 0)) return failed;
        axis = cursor.path_units.reference_axis;
    }
    return axis >= 0 && axis < MAX_AXES ? 0 : INDEX_OUT_OF_RANGE;
}

i32 path_of_axis(ParamCursor& cursor, ParamKind kind, i32 axis)
{
    const bool own = cursor.scope.path != WHOLE_NODE && cursor.scope.numbering == AxisNumbering::standard;
    if (kind == PARAM_PER_AXIS && own) return cursor.scope.path;
    i32 path = 0, index;
    axis_find_path(*cursor.record, axis, AxisNumbering::standard, path, index);
    return path;
}

// Whether parameter 1013 takes decimals from an axis.
bool has_fewer_decimals(ParamCursor& cursor, i32 axis)
{
    Descriptor descriptor;
    CncAddress values;
    return load_banks(cursor) == 0 && find_descriptor(cursor, 1013, descriptor) &&
           find_values(cursor.banks, descriptor.offset, values) &&
           kread<u8>(*cursor.record, values + axis) & 0x80;
}

f64 clear_lowest_bit(f64 value)
{
    return std::bit_cast<f64>(std::bit_cast<u64>(value) & ~u64{1});
}

// ---- Values ------------------------------------------------------------------------------------------

// Where the values of all elements stand; null when some of them lie outside of the controller's memory.
const std::byte* find_memory(ParamCursor& cursor, CncAddress values, const ParamElements& elements)
{
    constexpr u32 BYTES[] = {1, 1, 2, 4, 8, 0, 0, 0}; // of a value, by type
    i8 last = NO_ELEMENT;
    for (i8 element : elements.numbers) last = std::max(last, element);
    return kernel_memory(*cursor.record, values, BYTES[elements.type] * (last + 1));
}

template <typename T>
T stored_value(const std::byte* values, i32 element)
{
    T value;
    copy_items(values + sizeof(T) * element, &value, 1);
    return value;
}

// `convert` makes a pair of a real value.
template <typename Pair, typename Convert>
i32 read_values(ParamCursor& cursor, i32 number, i32 axis, ParamReading<Pair>& read, Convert convert)
{
    if (i32 absent = load_banks(cursor)) return absent;
    Descriptor descriptor;
    if (number < 0 || number > cursor.scope.highest) return NO_SUCH_PARAM;
    if (!find_descriptor(cursor, number, descriptor))
        return cursor.first_row < 0 ? TABLE_ABSENT : NO_SUCH_PARAM;
    CncAddress address;
    if (!find_values(cursor.banks, descriptor.offset, address)) return TABLE_ABSENT;
    ParamElements elements;
    if (i32 failed = param_attr_decode(cursor, descriptor.attribute, axis, elements)) return failed;
    const std::byte* const values = find_memory(cursor, address, elements);
    if (!values) return TABLE_ABSENT;

    read.number = number;
    read.type = elements.type;
    read.kind = elements.kind;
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
            pair.value = stored_value<i8>(values, element);
            break;
        case PARAM_WORD:
            pair.value = stored_value<i16>(values, element);
            break;
        case PARAM_TWO_WORD:
            pair.value = stored_value<i32>(values, element);
            break;
        case PARAM_REAL: {
            const f64 stored = stored_value<f64>(values, element);
            if (i32 failed = convert(cursor, descriptor.attribute, element, stored, pair)) return failed;
        }
        }
    }
    return 0;
}

} // namespace

// ---- Which parameters exist --------------------------------------------------------------------------

bool in_gap(std::span<const NumberGap> gaps, i32 number)
{
    return std::ranges::any_of(gaps, [=](const NumberGap& gap) { return gap.holds(number); });
}

i32 param_cursor_init(HandleRecord& record, ParamCursor& cursor, const ParamScope& scope)
{
    cursor.record = &record;
    cursor.scope = scope;
    cursor.index = kernel_symbol_address(record, INDEX);
    cursor.descriptors = kernel_symbol_address(record, DESCRIPTORS);
    cursor.first_row = -1;
    cursor.has_banks = cursor.has_axis_units = false;
    cursor.units_path = -1;
    for (ElementMap& map : cursor.elements) map.count = NOT_LOADED;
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
    if (i32 failed = load_elements(cursor, kind)) return failed;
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
    const ParamKind kind = param_kind(attribute);
    i32 axis;
    if (i32 failed = find_axis(cursor, kind, element, axis)) return failed;
    if (i32 absent = load_axis_units(cursor)) return absent;
    if (i32 absent = load_path_units(cursor, path_of_axis(cursor, kind, axis))) return absent;
    const u32 unit = cursor.axis_units[axis];
    const PathUnits& path = cursor.path_units;
    const bool per_axis = kind == PARAM_PER_AXIS;
    const bool in_degrees = unit & 1;

    const bool by_axis = attribute & IN_AXIS_UNITS;
    const bool by_path = !by_axis && attribute & IN_PATH_UNITS;
    i32 stored_decimals = 9;
    i32 decimals = unit_decimals(unit);
    bool one_more = path.machine_in_inch;
    if (by_axis || by_path) {
        stored_decimals = 8;
        stored = clear_lowest_bit(stored);
        one_more = path.programs_in_inch;
    }
    if (by_path) {
        PathFigures figures;
        if (i32 absent = read_path_figure_info(*cursor.record, cursor.units_path, figures)) return absent;
        decimals = static_cast<u8>(figures.decimals) - one_more;
    }
    if (attribute & FEWER_DECIMALS && decimals >= 4 && has_fewer_decimals(cursor, axis))
        decimals = decimals == 4 ? 3 : 4;

    const bool stays = per_axis ? in_degrees : (attribute & INCH_MASK) == INCH || (by_axis && in_degrees);
    if (one_more && !stays) {
        ++decimals;
        if (by_axis || by_path) stored /= 25.4;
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
    if (per_axis && unit_decimals(cursor.axis_units[element]) == 6 &&
        corrects_tenfold_units(*cursor.record)) {
        --real.decimals;
        real.value /= 10;
    }
    const auto fits = [&] { return !std::isnan(real.value) && f64_i32_range_check(real.value) == 0; };
    for (; cursor.scope.drops_places && !fits() && real.decimals > 0; --real.decimals) real.value /= 10;
    fixed = fits() ? ValuePair{f64_to_i32(real.value), real.decimals} : ValuePair{-1, -1};
    return 0;
}

} // namespace kalep
