#include "core/tables/tool_offset_tables.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/numbers.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

template <u32 row_count>
struct LayoutTable {
    u32 group_stride;
    struct {
        CncAddress base;
        u32 unused;
        u32 element_size, number_stride, per_group;
    } rows[row_count];
};

template <u32 row_count>
i32 read_layout(HandleRecord& record, u16 symbol, ToolOffsetLayout& layout)
{
    LayoutTable<row_count> table;
    if (i32 absent = read_row(record, {symbol}, 0, 0, table)) return absent;
    layout.group_stride = table.group_stride;
    for (u32 i = 0; i < row_count; ++i) {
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
    return read_layout<12>(record, 79, layout);
}
i32 read_tofs_layout_table_bg(HandleRecord& record, ToolOffsetLayout& layout)
{
    if (i32 absent = read_layout<12>(record, 120, layout)) return absent;
    for (auto& row : layout.rows) row.per_group = UINT32_MAX; // there are no groups
    return 0;
}

i32 read_mofs_layout_table(HandleRecord& record, ToolOffsetLayout& layout)
{
    return read_layout<5>(record, 145, layout);
}

i32 load_path_offset_layout(HandleRecord& record, u32 path, ToolOffsetPathDescriptor& descriptor)
{
    const CncAddress configuration = kernel_symbol_address(record, PATH_CONFIGURATION.symbol);
    const CncAddress figures = kernel_symbol_address(record, PATH_FIGURES.symbol);
    PathOffsets offsets;
    if (!configuration || !figures || read_row(record, PATH_OFFSETS, path, 0, offsets) != 0)
        return TABLE_ABSENT;

    descriptor.inch_address = configuration + path * PATH_CONFIGURATION.row + 20;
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

// ---- Values ------------------------------------------------------------------------------------------

namespace
{

f64 highest_offset(i32 decimals)
{
    switch (decimals) {
    case 2:
        return 999'999;
    case 4:
        return 99'999'999;
    case 5:
    case 6:
        return 999'999'999;
    default:
        return 9'999'999;
    }
}

} // namespace

OffsetReader::OffsetReader(const PagedReader& pages, const ToolOffsetPathDescriptor& path)
    : pages_(pages), inch_(kread<u32>(pages.record, path.inch_address)),
      decimals_(kread<i32>(pages.record, path.decimals_address))
{
}

ValuePair OffsetReader::read(CncAddress address, u32 element_size)
{
    if (element_size != sizeof(f64)) {
        u8 byte;
        paged_read(pages_, address, &byte, 1);
        return {byte, 0};
    }
    f64 value;
    paged_read(pages_, address, &value, 1);
    const f64 highest = highest_offset(static_cast<i32>(decimals_ - inch_));
    // The kernel has 50 steps to the last place in mm, and 50 * 2.54 to that in inches, which is one further.
    const f64 units = std::clamp(value / (inch_ ? 127 : 50), -highest, highest);
    return {f64_to_i32(round_half_away(units)), decimals_};
}

// ---- Items -------------------------------------------------------------------------------------------

namespace
{

// How far behind an item its second copy lies: the table has an index for each sort of items.
constexpr NodeField<u16[5]> read_shifts{{.symbol = 170}};
constexpr u16 NO_COPY = 0xFFFF;
constexpr struct {
    u8 first, last;
    u8 sort;
    u8 element_size;
} SHIFTED_ITEMS[] = {{7, 12, 0, 8}, {13, 15, 2, 8}, {16, 18, 1, 8}, {19, 19, 3, 1}, {20, 22, 4, 8}};

i32 tofs_shift_offset(HandleRecord& record, u32 item, u32& shift)
{
    u16 shifts[5];
    if (i32 absent = read_shifts(record, shifts)) return absent;
    for (const auto& items : SHIFTED_ITEMS)
        if (item >= items.first && item <= items.last) {
            if (shifts[items.sort] == NO_COPY) return TABLE_ABSENT;
            shift = shifts[items.sort] * items.element_size;
            return 0;
        }
    return INDEX_OUT_OF_RANGE;
}

i32 read_items(const PagedReader& pages, const ToolOffsetLayout& layout, u32 item, u32 shift, u32 first,
               std::span<ValuePair> values)
{
    const HandleRecord& record = pages.record;
    const ToolOffsetPathDescriptor& path = record.node_work_area->paths[record.path_index].tofs_path_desc;
    if (first < 1 || first > path.max_number) return NOT_FOUND;
    if (item >= std::size(path.items) || !path.items[item].present) return INDEX_OUT_OF_RANGE;
    const ToolOffsetItem& place = path.items[item];
    if (place.layout_row >= std::size(layout.rows) || layout.rows[place.layout_row].per_group == 0)
        return TABLE_ABSENT;
    const auto& row = layout.rows[place.layout_row];

    OffsetReader reader(pages, path);
    const u32 count = std::min<u32>(values.size(), path.max_number - first + 1);
    for (u32 i = 0; i < count; ++i) {
        const u32 number = first + i;
        const u32 slot = (number <= path.split ? path.low_slot_base : path.slot_base) + number - 2; // from 0
        const CncAddress address =
            row.base + slot / row.per_group * layout.group_stride + slot % row.per_group * row.number_stride;
        values[i] = reader.read(address + place.position * row.element_size + shift, row.element_size);
    }
    return 0;
}

} // namespace

i32 read_tofs_items(HandleRecord& record, u32 item, bool shifted, u32 first, std::span<ValuePair> values)
{
    u32 shift = 0;
    if (shifted)
        if (i32 absent = tofs_shift_offset(record, item, shift)) return absent;
    const ToolOffsetLayout& layout = record.node_work_area->config.tofs_layout;
    return read_items(paged_reader_init(record), layout, item, shift, first, values);
}

i32 read_tofs_items_bg(HandleRecord& record, u32 item, u32 first, std::span<ValuePair> values)
{
    const ToolOffsetLayout& layout = record.node_work_area->config.tofs_layout_bg;
    return read_items(paged_reader_init_direct(record), layout, item, 0, first, values);
}

} // namespace kalep
