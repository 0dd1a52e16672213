#include "core/tables/tool_life_tables.h"

#include <algorithm>

namespace kalep
{

namespace
{

constexpr u32 HIGHEST_TOOL = 99'999'999;
constexpr u32 MAX_GROUPS = 0x7FFF; // their numbers have 16 bits and a sign
constexpr u32 MAX_TOOLS = 0x10000; // of a group; its tool in use has a 16-bit index
constexpr u32 ABOUT_A_TOOL = TLQ_LENGTH | TLQ_RADIUS | TLQ_INFO | TLQ_TOOL_NUMBER;

struct ToolList {
    HandleRecord& record;
    CncAddress first;
    i32 stride;
    u32 most;

    TlifeToolEntry operator[](u32 index) const
    {
        return kread<TlifeToolEntry>(record, first + index * stride);
    }

    u32 count() const
    {
        u32 tools = 0;
        while (tools < most && (*this)[tools].info != 0) ++tools;
        return tools;
    }

    i32 find(u32 number, TlifeToolEntry& found) const
    {
        for (u32 i = 0; i < most; ++i) {
            found = (*this)[i];
            if (found.info == 0) break;
            if (found.tool_number == number) return 0;
        }
        return NOT_FOUND;
    }
};

struct GroupTable {
    HandleRecord& record;
    TlifeLayout layout;
    TlifePathLimits limits;
    TlifePathRow row;

    i32 read(u32 path)
    {
        if (read_tlife_layout(record, layout) || read_tlife_path_limits(record, path, limits) ||
            read_tlife_path_row(record, path, row))
            return TABLE_ABSENT;
        limits.max_groups = std::min(limits.max_groups, MAX_GROUPS);
        limits.max_tools = std::min(limits.max_tools, MAX_TOOLS);
        return 0;
    }

    bool has(u32 group) const { return limits.max_groups > 0 && group <= limits.max_groups; }

    CncAddress address(u32 group) const
    {
        return layout.group_base + row.group_table + (group - 1) * row.group_stride;
    }
    TlifeGroupRecord group(u32 group) const { return kread<TlifeGroupRecord>(record, address(group)); }
    ToolList tools(u32 group) const
    {
        return {record, address(group) + layout.entry_offset, layout.entry_stride, limits.max_tools};
    }

    u32 divisor(const TlifeGroupRecord& group) const
    {
        return group.flags & TLIFE_COUNT_TYPE1 ? std::max<u32>(row.divisor, 1) : 1;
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

    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    if (about_a_tool && !current && tool > HIGHEST_TOOL) return BAD_ARGUMENT;
    if ((flags & TLQ_TOOL_NUMBER) && !by_index) return BAD_ARGUMENT;
    if (!table.has(group)) return GROUP_OUT_OF_RANGE;
    if (group == 0 && table.row.group_in_use <= 0) return 0;
    if (group == 0) group = table.row.group_in_use;

    const TlifeGroupRecord state = table.group(group);
    const ToolList list = table.tools(group);
    const u32 tools = list.count();
    if (!(state.flags & TLIFE_REGISTERED) || tools == 0) return about_a_tool ? NOT_FOUND : 0;

    const u32 divisor = table.divisor(state);
    if (flags & TLQ_TOOL_COUNT) result.tool_count = tools;
    if (flags & TLQ_COUNT_TYPE) result.count_type = state.flags & TLIFE_COUNT_TYPE1 ? 2 : 1;
    if (flags & TLQ_LIFE) result.life = state.life / divisor;
    if (flags & TLQ_COUNT) result.count = state.count / divisor;
    if (!about_a_tool) return 0;

    TlifeToolEntry found;
    if (by_index && !current) {
        if (tool < 1 || tool > list.most) return BAD_ARGUMENT;
        found = list[tool - 1];
        if (found.info == 0) return NOT_FOUND;
    } else {
        const bool in_use = state.flags & TLIFE_TOOL_IN_USE;
        if (current && !in_use && !by_index) return 0;
        const u32 number = current ? list[in_use ? state.current_index : 0].tool_number : tool;
        if (i32 missing = list.find(number, found)) return missing;
    }
    if (flags & TLQ_LENGTH) result.length_no = found.length_no;
    if (flags & TLQ_RADIUS) result.radius_no = found.radius_no;
    if (flags & TLQ_INFO) result.info = found.info;
    if (flags & TLQ_TOOL_NUMBER) result.tool_number = found.tool_number;
    return 0;
}

// ---- Groups ------------------------------------------------------------------------------------------

i32 tlife_find_tool_groups(HandleRecord& record, u32 path, u32 tool, std::span<u32> groups, u32& found)
{
    if (tool > HIGHEST_TOOL || groups.empty()) return BAD_ARGUMENT;
    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    u32 holding = 0;
    for (u32 group = 1; group <= table.limits.max_groups && holding < groups.size(); ++group) {
        TlifeToolEntry entry;
        if ((table.group(group).flags & TLIFE_REGISTERED) && table.tools(group).find(tool, entry) == 0)
            groups[holding++] = group;
    }
    if (holding == 0) return NOT_FOUND;
    found = holding;
    return 0;
}

i32 tlife_count_used_groups(HandleRecord& record, u32 path, u32& groups)
{
    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    if (table.limits.max_groups == 0) return GROUP_OUT_OF_RANGE;
    groups = 0;
    for (u32 group = 1; group <= table.limits.max_groups; ++group)
        if ((table.group(group).flags & TLIFE_REGISTERED) && table.tools(group).count() > 0) ++groups;
    return 0;
}

i32 tlife_read_use_groups(HandleRecord& record, u32 path, i32 (&groups)[3])
{
    TlifePathRow row;
    if (i32 absent = read_tlife_path_row(record, path, row)) return absent;
    groups[0] = row.group_word1;
    groups[1] = row.group_in_use;
    groups[2] = row.group_word3;
    return 0;
}

i32 tlife_read_info2_values(HandleRecord& record, u32 path, u32 first, u32 last, u32* values)
{
    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    if (first > last || last > table.limits.max_groups) return BAD_ARGUMENT;
    if (!table.row.info2_table) return NOT_FOUND;
    if (first == 0) {
        *values++ = 0;
        ++first;
    }
    kread(record, table.row.info2_table + (first - 1) * sizeof(u32), values, last + 1 - first);
    return 0;
}

i32 tlife_read_info3_values(HandleRecord& record, u32 path, u32 first, u32 last, u32* values)
{
    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    if (first > last || last > table.limits.max_groups) return BAD_ARGUMENT;
    for (u32 group = first; group <= last; ++group) {
        const TlifeGroupRecord state = group ? table.group(group) : TlifeGroupRecord{TLIFE_REGISTERED};
        if (!(state.flags & TLIFE_REGISTERED)) return NOT_FOUND;
        *values++ = state.info3 / table.divisor(state);
    }
    return 0;
}

i32 tlife_count_info1_tools(HandleRecord& record, u32 path, u32 group, u32& tools)
{
    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    if (!table.has(group)) return GROUP_OUT_OF_RANGE;
    tools = 0;
    if (group == 0 || !(table.group(group).flags & TLIFE_REGISTERED)) return 0;
    const ToolList list = table.tools(group);
    for (u32 i = 0, count = list.count(); i < count; ++i) tools += list[i].info == 1;
    return 0;
}

i32 tlife_current_tool_index(HandleRecord& record, u32 path, u32 group, u32& index)
{
    GroupTable table{record};
    if (i32 absent = table.read(path)) return absent;
    if (!table.has(group)) return GROUP_OUT_OF_RANGE;
    index = 0;
    if (group == 0) return 0;
    const TlifeGroupRecord state = table.group(group);
    const bool in_use = (state.flags & TLIFE_TOOL_IN_USE) && state.current_index < table.limits.max_tools;
    if (in_use && table.tools(group)[state.current_index].info != 0) index = state.current_index + 1;
    return 0;
}

} // namespace kalep
