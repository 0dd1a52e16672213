// Where the kernel keeps tool offsets.
#pragma once

#include "core/node_work_area.h"

namespace kalep
{

i32 read_tofs_layout_table(HandleRecord& record, ToolOffsetLayout& layout);
i32 read_tofs_layout_table_bg(HandleRecord& record, ToolOffsetLayout& layout); // for background editing
i32 load_path_offset_layout(HandleRecord& record, u32 path, ToolOffsetPathDescriptor& descriptor);

} // namespace kalep
