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

// ---- As the node remembers it ------------------------------------------------------------------------
// On some controllers a path can change between mill and lathe: only then it is read anew.

// The addresses of the path, with their letters of this moment.
struct CmdItems {
    CmdBufferItem items[std::size(CmdCache{}.items)];
    u32 count;

    std::span<const CmdBufferItem> all() const { return {items, count}; }
};
CmdItems current_cmd_items(HandleRecord& record, u32 path);

// The value of an address, O or N.
enum class OnAddress : u8 { o, n };
i32 read_on_value(HandleRecord& record, u32 path, OnAddress address, i32& value);

} // namespace kalep
