// A controller whose first path has groups of tools: each with its life, its count and its tools.
#pragma once

#include <vector>

#include "support/machine.h"

namespace kalep::test
{

struct ToolInGroup {
    u32 number, info, length_no, radius_no;
};

struct ToolGroup {
    u32 flags; // TLIFE_REGISTERED and others
    u32 current_index;
    u32 life, count;
    u32 info3;
    std::vector<ToolInGroup> tools;
};

class ToolGroups
{
public:
    ToolGroups(Machine& machine, u32 max_groups, u32 max_tools)
        : controller_(machine.controller), max_tools_(max_tools)
    {
        controller_.set<u32>(138, 0, max_groups, max_tools);
        controller_.set<u16>(139, 0, 8, HEAD, TOOL);
        controller_.set<u32>(GROUPS, max_groups * group_size(), 0);
        controller_.set<u32>(INFO2, 4 * max_groups, 0);
        controller_.set<u32>(140, 4, controller_.table(GROUPS) - 8);
        controller_.set<u32>(140, 12, group_size());
        controller_.set<u32>(140, 20, controller_.table(INFO2));
    }

    void set(u32 number, const ToolGroup& group)
    {
        const u32 place = (number - 1) * group_size();
        controller_.set<u32>(GROUPS, place, group.flags | group.current_index << 16, group.life, group.count,
                             group.info3);
        for (u32 i = 0; i < max_tools_; ++i) {
            const ToolInGroup tool = i < group.tools.size() ? group.tools[i] : ToolInGroup{};
            controller_.set<u32>(GROUPS, place + HEAD + i * TOOL, tool.number, tool.info,
                                 tool.length_no | tool.radius_no << 16);
        }
    }

    void set_info2(u32 group, u32 value) { controller_.set<u32>(INFO2, 4 * (group - 1), value); }
    void use(u32 group) { controller_.set<u16>(140, 28, group); }
    void set_divisor(u32 divisor) { controller_.set<u16>(140, 38, divisor); }

    // Parameters 6802 and 6805, which switch values of groups on.
    void set_switches(u32 param_6802, u32 param_6805)
    {
        controller_.set_parameters({{6802, simulator::BYTE, {static_cast<double>(param_6802)}},
                                    {6805, simulator::BYTE, {static_cast<double>(param_6805)}}});
    }

private:
    static constexpr u32 GROUPS = 300, INFO2 = 301, HEAD = 16, TOOL = 12;
    u32 group_size() const { return HEAD + max_tools_ * TOOL; }

    simulator::Controller& controller_;
    u32 max_tools_;
};

} // namespace kalep::test
