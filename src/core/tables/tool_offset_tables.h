// Where the kernel keeps tool offsets, and their values.
#pragma once

#include "core/node_work_area.h"
#include "core/tables/paged.h"
#include "core/tables/table.h"

namespace kalep
{

i32 read_tofs_layout_table(HandleRecord& record, ToolOffsetLayout& layout);
i32 read_tofs_layout_table_bg(HandleRecord& record, ToolOffsetLayout& layout); // for background editing
i32 read_mofs_layout_table(HandleRecord& record, ToolOffsetLayout& layout); // of machine offsets: rows 0 to 4
i32 load_path_offset_layout(HandleRecord& record, u32 path, ToolOffsetPathDescriptor& descriptor);

// Reads tool offsets and machine offsets as callers get them: in whole units of the path's last decimal
// place.
class OffsetReader
{
public:
    OffsetReader(const PagedReader& pages, const ToolOffsetPathDescriptor& path);

    ValuePair read(CncAddress address, u32 element_size); // the size is that of the layout's row

private:
    PagedReader pages_;
    u32 inch_; // 1: the path's programs are in inches, with one more place
    i32 decimals_;
};

// An item of the offsets from number `first` on, which the path must have. Later ones that it doesn't have
// are left out.
i32 read_tofs_items(HandleRecord& record, u32 item, bool shifted, u32 first, std::span<ValuePair> values);
i32 read_tofs_items_bg(HandleRecord& record, u32 item, u32 first, std::span<ValuePair> values);

} // namespace kalep
