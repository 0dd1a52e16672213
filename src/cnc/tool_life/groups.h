// Groups of tools whose life is managed, as the kernel's tables show them. Group 0 is the one in use.
#pragma once

#include "core/tables/tool_life_tables.h"
#include "core/types.h"

namespace kalep
{

struct HandleRecord;

// What the tables' readers say of a group or a tool: RC_NUMBER, RC_ATTRIBUTE, and RC_NO_OPTION without
// tables.
i16 tlife_result(i32 read);

// The current path's groups; 0 without tool life management.
u32 tlife_group_count(HandleRecord& record);

// ---- Limits ------------------------------------------------------------------------------------------

// The highest life and count of a group.
struct TlifeBounds {
    u32 type1, type0; // by the group's count type
};
TlifeBounds tlife_bounds(HandleRecord& record);

struct TlifeLimits {
    u32 used_groups, max_groups;
    u32 max_tools; // in each group
    TlifeBounds bounds;
};
i16 tlife_read_limits(HandleRecord& record, TlifeLimits* limits);

// ---- Values by group ---------------------------------------------------------------------------------

// `values` has room for the whole range. 9 where these values are switched off, or a group has none.
i16 tlife_read_info2_range(HandleRecord& record, u16* first, u16* last, u32* values);
i16 tlife_read_info3_range(HandleRecord& record, u16* first, u16* last, u32* values);

} // namespace kalep
