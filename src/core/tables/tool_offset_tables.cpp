#include "core/tables/tool_offset_tables.h"

#include <algorithm>

#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

struct LayoutTable {
    u32 group_stride;
    struct {
        CncAddress base;
        u32 unused;
        u32 element_size, number_stride, per_group;
    } rows[12];
};

i32 read_layout(HandleRecord& record, u16 symbol, ToolOffsetLayout& layout)
{
    LayoutTable table;
    if (i32 absent = NodeField<LayoutTable>{{symbol}}(record, table)) return absent;
    layout.group_stride = table.group_stride;
    for (u32 i = 0; i < std::size(table.rows); ++i) {
        const auto& row = table.rows[i];
        layout.rows[i] = {row.base, row.element_size, row.number_stride, row.per_group};
    }
    return 0;
}

struct PathOffsets {
    u32 slot_base, split;
    u32 low_path; // whose slots hold the offsets up to `split`
    ToolOffsetItem items[32];
};
constexpr Table PATH_OFFSETS{.symbol = 80, .row = 140};
static_assert(sizeof(PathOffsets) == PATH_OFFSETS.row);

} // namespace

i32 read_tofs_layout_table(HandleRecord& record, ToolOffsetLayout& layout)
{
    return read_layout(record, 79, layout);
}
i32 read_tofs_layout_table_bg(HandleRecord& record, ToolOffsetLayout& layout)
{
    return read_layout(record, 120, layout);
}

i32 load_path_offset_layout(HandleRecord& record, u32 path, ToolOffsetPathDescriptor& descriptor)
{
    const CncAddress configuration = kernel_symbol_address(record, PATH_CONFIGURATION.symbol);
    const CncAddress figures = kernel_symbol_address(record, PATH_FIGURES.symbol);
    PathOffsets offsets;
    if (!configuration || !figures || read_row(record, PATH_OFFSETS, path, 0, offsets) != 0)
        return TABLE_ABSENT;

    descriptor.unit_flag_address = configuration + path * PATH_CONFIGURATION.row + 20;
    descriptor.decimals_address = figures + path * PATH_FIGURES.row + 8;
    descriptor.max_number = kread<u32>(record, figures + path * PATH_FIGURES.row + 4);
    descriptor.slot_base = offsets.slot_base;
    descriptor.split = offsets.split;
    descriptor.low_slot_base = offsets.slot_base;
    if (offsets.split > 0 && offsets.low_path < MAX_PATHS)
        read_row(record, PATH_OFFSETS, offsets.low_path, 0, descriptor.low_slot_base);
    for (u32 i = 0; i < std::size(offsets.items); ++i)
        descriptor.items[i] = offsets.items[i].present ? offsets.items[i] : ToolOffsetItem{};
    return 0;
}

} // namespace kalep
