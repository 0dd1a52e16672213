// Reads the tools of a group whose life is managed. Group 0 is the one in use.
#pragma once

#include "core/types.h"

namespace kalep
{

struct HandleRecord;

struct TlifeToolRow {
    u32 tool_number; // 0 where the tool is read by its number
    u32 length_no, radius_no;
    u32 info;
};

// Group 0, and the tool number that stands for the tool in use, are replaced by those that are meant.
i16 tlife_read_tool_entry(HandleRecord& record, u32* group, u32* tool, TlifeToolRow* values);

// By their places, from 1 on; 0 is the tool in use, or the first one while none is. `count`: the room, then
// the tools read.
i16 tlife_read_tool_entries(HandleRecord& record, u32* group, u32* first, u32* last, u32* count,
                            TlifeToolRow* tools);

} // namespace kalep
