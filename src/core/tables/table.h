// Kernel tables, each named once with its symbol and row size, and their fields as readers that are called by
// name:
//
//     inline constexpr Table PATH_STATUS{.symbol = 1, .row = 44};
//     inline constexpr PathField<i32> read_run_state{PATH_STATUS, 20};
//
//     i32 run_state;
//     if (read_run_state(record, record.path_index, run_state) != 0) return RC_UNKNOWN;
//
// Results are those of core/link/symbols.h; a value is written on success only. A field may be an array, or a
// record of several values that stand side by side.
#pragma once

#include <algorithm>
#include <span>

#include "core/link/symbols.h"
#include "core/tables/axes.h"

namespace kalep
{

struct Table {
    u16 symbol;
    u16 row = 0; // bytes from one path, axis or spindle to the next
};

// A whole number in units of its last decimal place.
struct ValuePair {
    i32 value, decimals;
    bool operator==(const ValuePair&) const = default;
};

// A name as the kernel keeps it: its characters and zeros after them.
struct KernelName {
    u32 length;
    char text[8];
};

// The byte that ends a name comes along when it fills a word.
constexpr KernelName kernel_name(u32 length, std::span<const char> text)
{
    KernelName name{.length = std::min<u32>(length, text.size()), .text = {}};
    const u32 bytes = name.length % 4 == 3 ? name.length + 1 : name.length;
    std::copy_n(text.begin(), bytes, name.text);
    return name;
}

template <typename T>
i32 read_row(HandleRecord& record, Table table, u32 row, u32 offset, T& value)
{
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    kread(record, address + row * table.row + offset, &value, 1);
    return 0;
}

// One value for the whole node.
template <typename T>
struct NodeField {
    Table table;
    u16 offset = 0;

    i32 operator()(HandleRecord& record, T& value) const { return read_row(record, table, 0, offset, value); }
};

// The same; 0 where the kernel has no such table.
template <typename T>
struct NodeFieldOrZero {
    Table table;
    u16 offset = 0;

    T operator()(HandleRecord& record) const
    {
        T value{};
        read_row(record, table, 0, offset, value);
        return value;
    }
};

// One value a row; a row is a path, or an axis or spindle by its number in the whole controller.
template <typename T>
struct RowField {
    Table table;
    u16 offset = 0;

    i32 operator()(HandleRecord& record, u32 row, T& value) const
    {
        return read_row(record, table, row, offset, value);
    }
};
template <typename T>
using PathField = RowField<T>;

// How many there are of something, in the whole node or in a path: never more than a controller can have.
struct TableCount {
    Table table;
    u16 offset = 0;
    i32 most;

    i32 operator()(HandleRecord& record, u32 row, i32& count) const
    {
        if (i32 absent = read_row(record, table, row, offset, count)) return absent;
        count = std::clamp(count, 0, most);
        return 0;
    }
    i32 operator()(HandleRecord& record, i32& count) const { return (*this)(record, 0, count); }
};

// One value for each axis or spindle of the controller, read by its index in a path, which `map` finds there.
// AxisField and ServoField know the standard numbering only (LIBOPT_ALT_AXIS_MODE): what callers get by axes
// needs a NumberedAxisField, or a place in the list of kalep/handles.h.
template <typename T, auto map>
struct MappedField {
    Table table;
    u16 offset = 0;

    i32 operator()(HandleRecord& record, u32 path, i32 index, T& value) const
    {
        if (!kernel_symbol_address(record, table.symbol)) return TABLE_ABSENT;
        i32 row;
        if (i32 missing = map(record, path, index, row)) return missing;
        return read_row(record, table, row, offset, value);
    }
};
template <typename T>
using AxisField = MappedField<T, map_path_axis>;
template <typename T>
using ServoField = MappedField<T, map_path_servo>;
template <typename T>
using SpindleField = MappedField<T, map_path_spindle>; // index -1: the path's selected spindle

// The same for an axis in either numbering.
template <typename T>
struct NumberedAxisField {
    Table table;
    u16 offset = 0;

    i32 operator()(HandleRecord& record, u32 path, i32 axis, AxisNumbering numbering, T& value) const
    {
        if (!kernel_symbol_address(record, table.symbol)) return TABLE_ABSENT;
        i32 row;
        if (i32 missing = axis_map_lookup(record, path, axis, numbering, row)) return missing;
        return read_row(record, table, row, offset, value);
    }
};

} // namespace kalep
