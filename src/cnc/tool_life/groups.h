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

// The tool number that stands for the tool in use: 0, or -1 with an option.
u32 tlife_tool_in_use(const HandleRecord& record);

// Records of callers go through a work area, and so in pieces.
template <typename Record>
inline constexpr u32 IN_WORK_AREA = 3072 / sizeof(Record);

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

// Two further values of groups. They are only there together with long lives.
bool tlife_has_long_lives(HandleRecord& record);
inline constexpr i16 TLIFE_SWITCHED_OFF = RC_CNC_CODE_9; // or a group has none

// `values` has room for the whole range.
i16 tlife_read_info2_range(HandleRecord& record, u16* first, u16* last, u32* values);
i16 tlife_read_info3_range(HandleRecord& record, u16* first, u16* last, u32* values);

} // namespace kalep
