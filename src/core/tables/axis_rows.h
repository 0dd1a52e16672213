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

// The same from an address, with so many bytes from one axis of the controller to the next.
template <typename Row>
void read_axis_rows(HandleRecord& record, CncAddress address, u32 stride, const MappedAxes& axes, Row* rows)
{
    if (axes.count == 0) return;
    const auto offset = [&](i32 axis) { return std::uint64_t{stride} * (axis - axes.lowest); };
    const std::byte* const lowest =
        kernel_memory(record, address + stride * axes.lowest, offset(axes.highest) + sizeof(Row));
    for (u32 i = 0; i < axes.count; ++i)
        copy_items(lowest ? lowest + offset(axes.node_axes[i]) : nullptr, rows + i, 1);
}

template <typename Row>
i32 read_axis_rows(HandleRecord& record, Table table, const MappedAxes& axes, Row* rows)
{
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    read_axis_rows(record, address, table.row, axes, rows);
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
