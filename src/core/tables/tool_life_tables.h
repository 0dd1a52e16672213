// Tool life management: numbered groups of tools, each with its life and its count.
#pragma once

#include "core/tables/table.h"

namespace kalep
{

// ---- The kernel's records ----------------------------------------------------------------------------

struct TlifePathLimits {
    u32 max_groups; // 0: the path has no tool life management
    u32 max_tools;  // in each group
};
inline constexpr Table TLIFE_LIMITS{.symbol = 138, .row = 8};
inline constexpr PathField<TlifePathLimits> read_tlife_path_limits{TLIFE_LIMITS};
inline constexpr PathField<u32> tlife_read_max_groups{TLIFE_LIMITS, 0};
inline constexpr PathField<u32> tlife_read_max_tools{TLIFE_LIMITS, 4};

struct TlifeLayout {
    i16 group_base;
    i16 entry_offset; // of the first tool in a group
    i16 entry_stride;
};
inline constexpr NodeField<TlifeLayout> read_tlife_layout{{.symbol = 139}};

// Group g stands at group_base + group_table + (g - 1) * group_stride.
struct TlifePathRow {
    u32 unused1;
    CncAddress group_table;
    u32 unused2;
    u32 group_stride;
    u32 unused3;
    CncAddress info2_table; // a word for each group; 0: none
    u32 unused4;
    i16 group_in_use; // 0: none
    u16 unused5;
    u16 count_over;
    i16 group_word1, group_word3;
    u16 divisor; // of the values of groups of count type 1
    u32 unused6;
};
inline constexpr Table TLIFE_PATHS{.symbol = 140, .row = 44};
inline constexpr PathField<TlifePathRow> read_tlife_path_row{TLIFE_PATHS};
inline constexpr PathField<u16> tlife_read_count_over{TLIFE_PATHS, 32};
static_assert(sizeof(TlifePathRow) == 44);

enum : u16 {
    TLIFE_REGISTERED = 1 << 0,
    TLIFE_TOOL_IN_USE = 1 << 2, // current_index is valid
    TLIFE_COUNT_TYPE1 = 1 << 3,
};
struct TlifeGroupRecord {
    u16 flags;
    u16 current_index;
    u32 life, count;
    u32 info3;
};

// A group's tools end at the first entry without information.
struct TlifeToolEntry {
    u32 tool_number;
    u16 info;
    u16 unused;
    u16 length_no, radius_no; // compensation numbers
};

// ---- The query ---------------------------------------------------------------------------------------

enum : u32 {
    TLQ_TOOL_COUNT = 0x0001,
    TLQ_LIFE = 0x0002,
    TLQ_COUNT = 0x0004,
    TLQ_LENGTH = 0x0008,
    TLQ_RADIUS = 0x0010,
    TLQ_INFO = 0x0020,
    TLQ_TOOL_NUMBER = 0x0040, // only together with TLQ_BY_INDEX
    TLQ_COUNT_TYPE = 0x0080,
    TLQ_CURRENT = 0x4000,  // of the tool in use; with TLQ_BY_INDEX else of the first tool
    TLQ_BY_INDEX = 0x8000, // `tool` counts the group's tools from 1
};

struct TlifeQueryResult {
    u32 tool_count, life, count;
    u32 length_no, radius_no, info, tool_number;
    u16 count_type; // 1 or 2
};

inline constexpr i32 GROUP_OUT_OF_RANGE = -6;

// Group 0 is the group in use. What is not asked for stays 0, and so does everything without such a group.
i32 tool_life_find_tool(HandleRecord& record, u32 path, u32 group, u32 tool, u32 flags,
                        TlifeQueryResult& result);

// The same; tool or index 0 is the tool in use.
inline i32 tlife_query_tool(HandleRecord& record, u32 path, u32 group, u32 tool, u32 flags,
                            TlifeQueryResult& result)
{
    return tool_life_find_tool(record, path, group, tool, tool == 0 ? flags | TLQ_CURRENT : flags, result);
}

// ---- Groups ------------------------------------------------------------------------------------------

// The groups that hold a tool, up to the room there is; `found`: how many.
i32 tlife_find_tool_groups(HandleRecord& record, u32 path, u32 tool, std::span<u32> groups, u32& found);

// Those with tools.
i32 tlife_count_used_groups(HandleRecord& record, u32 path, u32& groups);

// The second one is in use.
i32 tlife_read_use_groups(HandleRecord& record, u32 path, i32 (&groups)[3]);

// A value for each group from `first` to `last`; group 0 has 0. BAD_ARGUMENT for a range that can't be,
// NOT_FOUND where the path has no info 2, or a group isn't registered.
i32 tlife_read_info2_values(HandleRecord& record, u32 path, u32 first, u32 last, u32* values);
i32 tlife_read_info3_values(HandleRecord& record, u32 path, u32 first, u32 last, u32* values);

// Those of a group whose information is 1.
i32 tlife_count_info1_tools(HandleRecord& record, u32 path, u32 group, u32& tools);

// Counted from 1; 0: none is in use.
i32 tlife_current_tool_index(HandleRecord& record, u32 path, u32 group, u32& index);

} // namespace kalep
