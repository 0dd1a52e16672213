#include "core/tables/tool_life_tables.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(StandardController, CountsTheUseOfAToolWhileAProgramRuns)
{
    Machine machine;
    machine.controller.set_tool_groups(0, {{3, 100, {31}}, {1, 100, {11}}});
    const auto count = [&](u32 group) {
        TlifeQueryResult found;
        EXPECT_EQ(tool_life_find_tool(machine.record(), 0, group, 0, TLQ_COUNT, found), 0);
        return found.count;
    };
    machine.controller.move_axes(1500);
    EXPECT_EQ(count(3), 0u);
    machine.controller.run_program(0, true);
    machine.controller.move_axes(1500);
    EXPECT_EQ(count(3), 1u);
    machine.controller.move_axes(500);
    EXPECT_EQ(count(3), 2u);
    EXPECT_EQ(count(1), 0u);
}
