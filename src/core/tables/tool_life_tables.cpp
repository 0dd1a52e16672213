#include "core/tables/tool_life_tables.h"

#include <algorithm>

namespace kalep
{

namespace
{

constexpr u32 HIGHEST_TOOL = 99'999'999;
constexpr u32 MAX_TOOLS = 0x10000; // of a group; its tool in use has a 16-bit index
constexpr u32 ABOUT_A_TOOL = TLQ_LENGTH | TLQ_RADIUS | TLQ_INFO | TLQ_TOOL_NUMBER;

struct ToolList {
    HandleRecord& record;
    CncAddress first;
    i32 stride;

    TlifeToolEntry operator[](u32 index) const
    {
        return kread<TlifeToolEntry>(record, first + index * stride);
    }

    u32 count(u32 most) const
    {
        u32 tools = 0;
        while (tools < most && (*this)[tools].info != 0) ++tools;
        return tools;
    }

    i32 find(u32 tools, u32 number, TlifeToolEntry& found) const
    {
        for (u32 i = 0; i < tools; ++i) {
            found = (*this)[i];
            if (found.tool_number == number) return 0;
        }
        return NOT_FOUND;
    }
};

} // namespace

i32 tool_life_find_tool(HandleRecord& record, u32 path, u32 group, u32 tool, u32 flags,
                        TlifeQueryResult& result)
{
    result = {};
    const bool about_a_tool = flags & ABOUT_A_TOOL;
    const bool current = flags & TLQ_CURRENT;
    const bool by_index = flags & TLQ_BY_INDEX;

    TlifeLayout layout;
    if (i32 absent = read_tlife_layout(record, layout)) return absent;
    if (about_a_tool && !current && tool > HIGHEST_TOOL) return BAD_ARGUMENT;
    if ((flags & TLQ_TOOL_NUMBER) && !by_index) return BAD_ARGUMENT;

    TlifePathLimits limits;
    TlifePathRow row;
    if (read_tlife_path_limits(record, path, limits) || read_tlife_path_row(record, path, row))
        return TABLE_ABSENT;
    if (limits.max_groups == 0 || group > limits.max_groups) return GROUP_OUT_OF_RANGE;
    if (group == 0 && row.group_in_use <= 0) return 0;
    if (group == 0) group = row.group_in_use;

    const CncAddress address = layout.group_base + row.group_table + (group - 1) * row.group_stride;
    const auto state = kread<TlifeGroupRecord>(record, address);
    const ToolList list{record, address + layout.entry_offset, layout.entry_stride};
    const u32 most = std::min(limits.max_tools, MAX_TOOLS);
    const u32 tools = list.count(most);
    if (!(state.flags & TLIFE_REGISTERED) || tools == 0) return about_a_tool ? NOT_FOUND : 0;

    const bool type1 = state.flags & TLIFE_COUNT_TYPE1;
    const u32 divisor = type1 ? std::max<u32>(row.divisor, 1) : 1;
    if (flags & TLQ_TOOL_COUNT) result.tool_count = tools;
    if (flags & TLQ_COUNT_TYPE) result.count_type = type1 ? 2 : 1;
    if (flags & TLQ_LIFE) result.life = state.life / divisor;
    if (flags & TLQ_COUNT) result.count = state.count / divisor;
    if (!about_a_tool) return 0;

    TlifeToolEntry found;
    if (by_index && !current) {
        if (tool < 1 || tool > most) return BAD_ARGUMENT;
        found = list[tool - 1];
        if (found.info == 0) return NOT_FOUND;
    } else {
        const bool in_use = state.flags & TLIFE_TOOL_IN_USE;
        if (current && !in_use && !by_index) return 0;
        const u32 number = current ? list[in_use ? state.current_index : 0].tool_number : tool;
        if (i32 missing = list.find(tools, number, found)) return missing;
    }
    if (flags & TLQ_LENGTH) result.length_no = found.length_no;
    if (flags & TLQ_RADIUS) result.radius_no = found.radius_no;
    if (flags & TLQ_INFO) result.info = found.info;
    if (flags & TLQ_TOOL_NUMBER) result.tool_number = found.tool_number;
    return 0;
}

} // namespace kalep
