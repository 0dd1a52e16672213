// Rows of several axes at once. Their map and their table are looked up once, not for each axis:
//
//     MappedAxes axes;
//     i32 torques[MAX_AXES];
//     if (map_path_axes(record, path, numbering, 0, MAX_AXES, axes) != 0) return RC_UNKNOWN;
//     if (read_axis_rows(record, {.symbol = 37, .row = 4}, axes, torques) != 0) return RC_UNKNOWN;
#pragma once

#include "core/tables/consistent.h"
#include "core/tables/table.h"

namespace kalep
{

template <typename Row>
i32 read_axis_rows(HandleRecord& record, Table table, const MappedAxes& axes, Row* rows)
{
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    if (axes.count == 0) return 0;
    const std::byte* const lowest = kernel_memory(record, address + table.row * axes.lowest,
                                                  table.row * (axes.highest - axes.lowest) + sizeof(Row));
    for (u32 i = 0; i < axes.count; ++i)
        copy_items(lowest ? lowest + table.row * (axes.node_axes[i] - axes.lowest) : nullptr, rows + i, 1);
    return 0;
}

// All rows as they were at one moment. `seq` is the number of the path's byte that tells of changes, `byte`
// what it was then.
template <typename Row>
i32 read_axis_rows_at_once(HandleRecord& record, Table table, const MappedAxes& axes, u32 seq, Row* rows,
                           u8& byte)
{
    if (!kernel_symbol_address(record, table.symbol)) return TABLE_ABSENT;
    const BusyByte seq_byte = path_seq_byte(record, axes.path, seq);
    const auto mark = [&] {
        const std::optional<u8> now = seq_byte();
        byte = now.value_or(0);
        return now;
    };
    return read_consistently(mark, [&] { read_axis_rows(record, table, axes, rows); });
}

} // namespace kalep
