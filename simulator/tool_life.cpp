// Tool life management of the standard controller: for each path 1024 groups of up to 16 tools.
#include <algorithm>
#include <type_traits>
#include <utility>

#include "core/tables/tool_life_tables.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

// Kernel tables.
constexpr u32 LIMITS = 138;
constexpr u32 LAYOUT = 139;
constexpr u32 PATHS = 140;

constexpr u32 GROUPS = 1024;
constexpr u32 TOOLS = 16;
constexpr u32 DIVISOR = 10; // of the values of groups of count type 1

struct Group {
    TlifeGroupRecord state;
    TlifeToolEntry tools[TOOLS];
};

struct PathGroups {
    Group groups[GROUPS];
    u32 info2[GROUPS];
};

constexpr CncAddress place_of(u32 path)
{
    return cnc_address(12, path * sizeof(PathGroups));
}

PathGroups& groups_of(const Controller& controller, u32 path)
{
    return *reinterpret_cast<PathGroups*>(controller.memory(place_of(path), sizeof(PathGroups)));
}

u32 count_tools(const Group& group)
{
    return std::ranges::find(group.tools, 0, &TlifeToolEntry::info) - group.tools;
}

// By its number, or by its index from 1 on; 0 is the tool in use. Null when there is none.
TlifeToolEntry* find_tool(Group& group, const KernelQueueEntry& entry)
{
    constexpr u8 BY_INDEX = 0x80; // as a flag
    const std::span tools(group.tools, count_tools(group));
    u32 index = 0;
    if (entry.arg3 == 0)
        index = group.state.current_index;
    else if (entry.flags & BY_INDEX)
        index = entry.arg3 - 1;
    else
        index = std::ranges::find(tools, entry.arg3, &TlifeToolEntry::tool_number) - tools.begin();
    return index < tools.size() ? &tools[index] : nullptr;
}

u32 stored_value(const Group& group, u32 value)
{
    return group.state.flags & TLIFE_COUNT_TYPE1 ? value * DIVISOR : value;
}

u32 sent_word(const KernelQueueEntry& entry, u32 index = 0)
{
    u32 word;
    std::memcpy(&word, entry.data + sizeof word * index, sizeof word);
    return word;
}

constexpr u16 WRONG_DATA = 9; // as statuses
constexpr u16 GROUP_FULL = 15;
constexpr u16 MISSING = 22;

Answer add_tool(Group& group, u32 number)
{
    const u32 tools = count_tools(group);
    if (tools == TOOLS) return {.status = GROUP_FULL};
    group.tools[tools] = {.tool_number = number, .info = 1};
    return {};
}

} // namespace

void Controller::set_tool_groups(u32 path, const std::vector<ToolGroup>& groups)
{
    TlifePathRow row{};
    row.group_table = place_of(path);
    row.group_stride = sizeof(Group);
    row.info2_table = place_of(path) + offsetof(PathGroups, info2);
    row.group_in_use = groups.empty() ? 0 : groups.front().number;
    row.divisor = DIVISOR;
    set<TlifePathLimits>(LIMITS, sizeof(TlifePathLimits) * path, TlifePathLimits{GROUPS, TOOLS});
    set<TlifeLayout>(LAYOUT, 0, TlifeLayout{0, offsetof(Group, tools), sizeof(TlifeToolEntry)});
    set<TlifePathRow>(PATHS, sizeof row * path, row);

    PathGroups& laid_out = groups_of(*this, path);
    std::memset(&laid_out, 0, sizeof laid_out);
    for (const auto& [number, life, tools] : groups) {
        Group& group = laid_out.groups[number - 1];
        group.state.flags = TLIFE_REGISTERED | TLIFE_TOOL_IN_USE;
        group.state.life = life;
        for (const u32 tool : tools) add_tool(group, tool);
    }
}

void Controller::use_tool(u32 path, u32 seconds)
{
    const i16 group = get<TlifePathRow>(PATHS, sizeof(TlifePathRow) * path).group_in_use;
    if (group > 0) groups_of(*this, path).groups[group - 1].state.count += seconds;
}

void Controller::furnish_tool_life()
{
    const auto on_group = [this](u16 command, auto change) {
        on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
            if (entry.arg1 < 1 || entry.arg1 > GROUPS) return refused(RC_NUMBER);
            Group& group = groups_of(*this, entry.path_index).groups[entry.arg1 - 1];
            if (!(group.state.flags & TLIFE_REGISTERED)) return {.status = MISSING};
            return change(group, entry);
        });
    };
    const auto on_value = [&](u16 command, u32 TlifeGroupRecord::* value) {
        on_group(command, [=](Group& group, const KernelQueueEntry& entry) -> Answer {
            group.state.*value = stored_value(group, sent_word(entry));
            return {};
        });
    };
    on_value(0x2032, &TlifeGroupRecord::life);
    on_value(0x2033, &TlifeGroupRecord::count);
    on_group(0x2034, [](Group& group, const KernelQueueEntry& entry) -> Answer {
        group.state.flags &= ~TLIFE_COUNT_TYPE1;
        if (sent_word(entry)) group.state.flags |= TLIFE_COUNT_TYPE1;
        return {};
    });
    on_group(0x10B0, [](Group& group, const KernelQueueEntry&) -> Answer {
        group.state.count = 0;
        return {};
    });

    const auto on_tool = [&](u16 command, auto value) {
        on_group(command, [=](Group& group, const KernelQueueEntry& entry) -> Answer {
            TlifeToolEntry* const tool = find_tool(group, entry);
            if (!tool) return {.status = MISSING};
            const u32 wanted = sent_word(entry);
            if (!std::in_range<std::remove_reference_t<decltype(tool->*value)>>(wanted))
                return refused(RC_DATA);
            tool->*value = wanted;
            return {};
        });
    };
    on_tool(0x2035, &TlifeToolEntry::length_no);
    on_tool(0x2036, &TlifeToolEntry::radius_no);
    on_tool(0x2037, &TlifeToolEntry::info);
    on_tool(0x2038, &TlifeToolEntry::tool_number);

    on_group(0x203A, [](Group& group, const KernelQueueEntry& entry) { //
        return add_tool(group, sent_word(entry));
    });
    on_group(0x203B, [](Group& group, const KernelQueueEntry& entry) -> Answer {
        TlifeToolEntry* const tool = find_tool(group, entry);
        if (!tool) return {.status = MISSING};
        *std::copy(tool + 1, std::end(group.tools), tool) = {};
        return {};
    });
    on_group(0x2039, [](Group& group, const KernelQueueEntry&) -> Answer {
        group = {};
        return {};
    });
    on(0x203C, [this](const KernelQueueEntry& entry) -> Answer {
        const u32 number = sent_word(entry);
        if (number < 1 || number > GROUPS) return refused(RC_NUMBER);
        Group& group = groups_of(*this, entry.path_index).groups[number - 1];
        group.state.flags = TLIFE_REGISTERED | TLIFE_TOOL_IN_USE;
        return add_tool(group, sent_word(entry, 1));
    });

    // A value for each group of a range.
    const auto on_range = [this](u16 command, auto value_of) {
        on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
            const u32 first = entry.arg1, last = entry.arg3;
            if (first < 1 || first > last || last > GROUPS) return refused(RC_NUMBER);
            if (entry.data_length != static_cast<i32>(last - first + 1)) return {.status = WRONG_DATA};
            for (u32 i = 0; i <= last - first; ++i)
                value_of(groups_of(*this, entry.path_index), first - 1 + i) = sent_word(entry, i);
            return {};
        });
    };
    on_range(0x2121, [](PathGroups& path, u32 group) -> u32& { return path.info2[group]; });
    on_range(0x2122, [](PathGroups& path, u32 group) -> u32& { return path.groups[group].state.info3; });
}

} // namespace kalep::simulator
