#include "core/tables/axis_tables.h"

#include <algorithm>

#include "core/numbers.h"
#include "core/tables/consistent.h"
#include "core/tables/path_tables.h"

namespace kalep
{

// ---- Servo -------------------------------------------------------------------------------------------

namespace
{

// Read until it stays the same.
i32 read_servo_pair(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, u16 offset,
                    ValuePair& value)
{
    const NumberedAxisField<ValuePair> read_pair{{.symbol = 28, .row = 16}, offset};
    ValuePair pair;
    if (i32 missing = read_pair(record, path, axis, numbering, pair)) return missing;
    const auto read = [&] {
        read_pair(record, path, axis, numbering, pair);
        return std::optional(pair);
    };
    if (i32 failed = read_consistently(read, [] {})) return failed;
    value = pair;
    return 0;
}

} // namespace

i32 read_axis_current(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, ValuePair& current)
{
    return read_servo_pair(record, path, axis, numbering, 0, current);
}

i32 read_axis_pair28b(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, ValuePair& value)
{
    return read_servo_pair(record, path, axis, numbering, 8, value);
}

// ---- States ------------------------------------------------------------------------------------------

u8 read_axis_safety_byte(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering)
{
    u8 byte = 0;
    NumberedAxisField<u8>{{.symbol = 268, .row = 1}}(record, path, axis, numbering, byte);
    return byte;
}

i32 read_axis_diagnosis(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, u32 number,
                        u8& value)
{
    if (number != 308 && number != 309) return TABLE_ABSENT;
    const auto check = numbering == AxisNumbering::standard ? check_axis_index : check_axis_index_alt;
    if (i32 outside = check(record, path, axis)) return outside;
    const NumberedAxisField<u8> read_byte{{.symbol = 163, .row = 4}, static_cast<u16>(number - 308)};
    return read_byte(record, path, axis, numbering, value);
}

namespace
{

i32 read_pressure(HandleRecord& record, u32 path, i32 axis, Pressure& value)
{
    constexpr Table PRESSURES{.symbol = 270, .row = 12}; // two words and their busy byte
    const CncAddress address = kernel_symbol_address(record, PRESSURES.symbol);
    if (!address) return TABLE_ABSENT;
    i32 node_axis;
    if (i32 missing = map_path_axis(record, path, axis, node_axis)) return missing;
    const CncAddress row = address + node_axis * PRESSURES.row;
    Pressure pressure;
    if (i32 failed =
            read_consistently(BusyByte{record, row + 8}, [&] { pressure = kread<Pressure>(record, row); }))
        return failed;
    value = pressure;
    return 0;
}

} // namespace

i32 read_axis_pressure(HandleRecord& record, u32 path, i32 axis, std::span<Pressure> values, u32& count)
{
    count = 0;
    i32 first = axis, end = axis + 1;
    if (axis == -1) {
        first = 0;
        if (i32 absent = read_path_axis_count(record, path, end)) return absent;
    }
    end = std::min(end, first + static_cast<i32>(values.size()));
    for (i32 i = first; i < end; ++i)
        if (i32 failed = read_pressure(record, path, i, values[i - first])) return failed;
    count = std::max(end - first, 0);
    return 0;
}

// ---- The next block ----------------------------------------------------------------------------------

i32 read_next_distance(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, Table distances,
                       Scaling scaling, i32 length, std::span<ValuePair> values, u32& count)
{
    constexpr i32 AXES = 32; // of a row: their values, then their decimals
    const bool standard = numbering == AxisNumbering::standard;
    const CncAddress address = kernel_symbol_address(record, distances.symbol);
    i32 axes;
    if (!address ||
        (standard ? read_path_axis_count(record, path, axes) : read_alt_axis_count(record, path, axes)))
        return TABLE_ABSENT;
    if (axis < -1 || axis >= axes) return INDEX_OUT_OF_RANGE;
    const i32 first = std::max(axis, 0);
    const i32 wanted = axis == -1 ? std::min<i32>({axes, AXES, static_cast<i32>(values.size())}) : 1;

    for (i32 i = 0; i < wanted; ++i) {
        i32 row = path, place = first + i;
        if (!standard)
            if (i32 missing = axis_alt_to_path_index(record, path, first + i, row, place)) return missing;
        if (place >= AXES) return INDEX_OUT_OF_RANGE;
        const CncAddress value = address + row * distances.row + 4 * place;
        values[i] = {kread<i32>(record, value), kread<i32>(record, value + 4 * AXES)};
        u32 scale_word = 0;
        if (scaling == Scaling::by_axis)
            if (i32 missing = read_axis_scale_word(record, path, first + i, numbering, scale_word))
                return missing;
        values[i].value = scale_by_axis(values[i].value, scale_word, 28);
    }
    if (axis == -1 ? (length - 4) / 8 < wanted : length != 12) return BAD_ARGUMENT;
    count = wanted;
    return 0;
}

// ---- Offset vectors ----------------------------------------------------------------------------------

i32 read_ofs_vector(HandleRecord& record, u32 path, Table offsets, i16 start, i16& count,
                    std::span<ValuePair> values)
{
    constexpr i16 MOST_AXES = 24;
    constexpr f64 HIGHEST_VALUE = 999'999'999;
    struct Offset {
        f64 value;
        i32 decimals;
    };
    if (start < 0 || start > MOST_AXES) return NOT_FOUND;
    if (start > 0 && (count < 1 || count > MOST_AXES)) return BAD_ARGUMENT;
    i32 axes;
    const CncAddress address = kernel_symbol_address(record, offsets.symbol);
    if (!address || read_path_axis_count(record, path, axes) != 0) return TABLE_ABSENT;
    const i32 first = start == 0 ? 0 : start - 1;
    const i32 end = start == 0 ? axes : std::min(axes, first + count);
    if (end <= first) return NOT_FOUND;

    count = 0;
    for (i32 axis = first; axis < end && static_cast<u32>(count) < values.size(); ++axis) {
        i32 node_axis;
        if (map_path_axis(record, path, axis, node_axis) != 0) return INDEX_OUT_OF_RANGE;
        const auto offset = kread<Offset>(record, address + node_axis * offsets.row);
        if (!(std::abs(offset.value) <= HIGHEST_VALUE)) return INDEX_OUT_OF_RANGE;
        values[count++] = {f64_to_i32(offset.value), offset.decimals};
    }
    return 0;
}

// ---- Names -------------------------------------------------------------------------------------------

i32 read_axis_name(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, KernelName& name)
{
    i32 node_axis;
    if (!kernel_symbol_address(record, AXIS_NAMES.symbol)) return TABLE_ABSENT;
    if (i32 missing = axis_map_lookup(record, path, axis, numbering, node_axis)) return missing;
    return read_node_axis_name(record, node_axis, name);
}

i32 read_node_axis_name(HandleRecord& record, u32 node_axis, KernelName& name)
{
    AxisNameRow row;
    if (i32 absent = read_row(record, AXIS_NAMES, node_axis, 0, row)) return absent;
    name = kernel_name(row.length, row.text);
    return 0;
}

i32 read_axis_second_name(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, KernelName& name)
{
    struct Row {
        u16 length;
        u16 unused;
        char text[4];
    } row;
    if (i32 missing = NumberedAxisField<Row>{{.symbol = 181, .row = 8}}(record, path, axis, numbering, row))
        return missing;
    name = kernel_name(row.length, row.text);
    return 0;
}

} // namespace kalep
