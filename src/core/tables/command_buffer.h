// What the current block of a path programs.
#pragma once

#include <span>

#include "core/node_work_area.h"

namespace kalep
{

// Its addresses, as many as there is room for.
i32 read_cmd_buffer_items(HandleRecord& record, u32 path, std::span<CmdBufferItem> items, u32& count);

// Where the values of the addresses O and N lie; -1 also when the block does not have both.
i32 read_cmd_on_numbers(HandleRecord& record, u32 path, u32 (&offsets)[2]);

} // namespace kalep
