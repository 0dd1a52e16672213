#include "core/tables/path_table_operation.h"

#include "core/tables/axes.h"
#include "core/tables/layout.h"

namespace kalep
{

namespace
{

struct StatusTable {
    u16 address; // where its symbol names the table's address
    u16 row;
    std::span<const LayoutItem> items;
};

constexpr LayoutItem AXIS_0[] = {copied<f64>(0, 4), copied<u16>(32, 7)};
constexpr LayoutItem AXIS_1[] = {copied<f64>(0, 3), copied<u32>(24, 2), copied<u16>(32, 6)};
constexpr StatusTable AXES[] = {{4, 48, AXIS_0}, {12, 48, AXIS_1}};

constexpr LayoutItem SPINDLE_0[] = {copied<f64>(0, 4), copied<u32>(32, 3), copied<u16>(44, 4), copied<u8>(52),
                                    copied<u8>(54)};
constexpr LayoutItem SPINDLE_1[] = {copied<f64>(0, 3), copied<u32>(24, 2), copied<u16>(32, 4)};
constexpr StatusTable SPINDLES[] = {{4, 56, SPINDLE_0}, {12, 40, SPINDLE_1}};

constexpr LayoutItem FUNCTION_0[] = {copied<f64>(0, 3), copied<u32>(24, 3), copied<u16>(36, 8)};
constexpr LayoutItem FUNCTION_1[] = {copied<f64>(0, 2), copied<u32>(16, 2), copied<u16>(24, 6)};
constexpr StatusTable FUNCTIONS[] = {{4, 56, FUNCTION_0}, {12, 40, FUNCTION_1}};

void copy_row(HandleRecord& record, CncAddress symbol, const StatusTable (&tables)[2], u16 kind, i32 row,
              std::span<std::byte> status)
{
    if (kind >= std::size(tables)) return;
    const StatusTable& table = tables[kind];
    const auto address = kread<CncAddress>(record, symbol + table.address);
    if (address) copy_by_layout(record, table.items, address + row * table.row, table.row, status);
}

} // namespace

i32 read_pt_axis_table_status(HandleRecord& record, u32 path, u16 kind, i16 axis, std::span<std::byte> status)
{
    const CncAddress symbol = kernel_symbol_address(record, 160);
    if (!symbol) return TABLE_ABSENT;
    i32 node_axis;
    if (i32 missing = map_path_axis(record, path, axis - 1, node_axis)) return missing;
    copy_row(record, symbol, AXES, kind, node_axis, status);
    return 0;
}

i32 read_pt_spindle_table_status(HandleRecord& record, u32 path, u16 kind, i16 spindle,
                                 std::span<std::byte> status)
{
    const CncAddress symbol = kernel_symbol_address(record, 161);
    if (!symbol) return TABLE_ABSENT;
    if (spindle < 1) return INDEX_OUT_OF_RANGE; // not the selected one
    i32 node_spindle;
    if (i32 missing = map_path_spindle(record, path, spindle - 1, node_spindle)) return missing;
    copy_row(record, symbol, SPINDLES, kind, node_spindle, status);
    return 0;
}

i32 read_pt_axfunc_table_status(HandleRecord& record, u32 path, u16 kind, std::span<std::byte> status)
{
    const CncAddress symbol = kernel_symbol_address(record, 162);
    if (!symbol) return TABLE_ABSENT;
    copy_row(record, symbol, FUNCTIONS, kind, path, status);
    return 0;
}

} // namespace kalep
