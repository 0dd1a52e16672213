#include "core/tables/tool_life_tables.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 LIMITS_TABLE = 138, LAYOUT_TABLE = 139, PATH_TABLE = 140, GROUPS = 300;
constexpr u32 GROUP_BYTES = 128, TOOLS = 16, TOOL_BYTES = 12;

// The second path has four groups of up to three tools: group 1 with the tools 11, 12 and 11, the second in
// use; group 2 with the tool 21, in thirds; group 3 without tools; group 4 that isn't registered.
struct ToolLife : testing::Test {
    static constexpr u32 PATH = 1;
    Machine machine;
    HandleRecord& record = machine.record();

    ToolLife()
    {
        simulator::Controller& controller = machine.controller;
        controller.set<u32>(LIMITS_TABLE, 8 * PATH, 4, 3);
        controller.set<u16>(LAYOUT_TABLE, 0, 8, TOOLS, TOOL_BYTES);
        controller.set<u32>(PATH_TABLE, 44 * PATH + 4, controller.table(GROUPS, 100) - 8);
        controller.set<u32>(PATH_TABLE, 44 * PATH + 12, GROUP_BYTES);
        controller.set<u16>(PATH_TABLE, 44 * PATH + 38, 3);
        set_group(1, 1 | 4, 1, 500, 40);
        set_tool(1, 1, 11, 1, 101, 201);
        set_tool(1, 2, 12, 2, 102, 202);
        set_tool(1, 3, 11, 3, 103, 203);
        set_group(2, 1 | 8, 0, 301, 90);
        set_tool(2, 1, 21, 1, 104, 204);
        set_group(3, 1, 0, 1, 1);
        set_group(4, 0, 0, 1, 1);
        set_tool(4, 1, 41, 1, 105, 205);
    }

    void set_group(u32 group, u32 flags, u32 current, u32 life, u32 count)
    {
        machine.controller.set<u32>(GROUPS, 100 + GROUP_BYTES * (group - 1), flags | current << 16, life,
                                    count);
    }

    void set_tool(u32 group, u32 index, u32 number, u32 info, u32 length, u32 radius)
    {
        const u32 place = 100 + GROUP_BYTES * (group - 1) + TOOLS + TOOL_BYTES * (index - 1);
        machine.controller.set<u32>(GROUPS, place, number, info, length | radius << 16);
    }
};

TEST_F(ToolLife, Queries)
{
    constexpr u32 GROUP = TLQ_TOOL_COUNT | TLQ_LIFE | TLQ_COUNT | TLQ_COUNT_TYPE;
    constexpr u32 TOOL = TLQ_LENGTH | TLQ_RADIUS | TLQ_INFO;
    constexpr u32 INDEX = TLQ_BY_INDEX | TLQ_TOOL_NUMBER | TLQ_LENGTH;
    const struct {
        u32 group, tool, flags;
        i32 result;
        TlifeQueryResult expected;
    } cases[] = {
        {1, 0, GROUP, 0, {3, 500, 40, 0, 0, 0, 0, 1}},
        {2, 0, GROUP, 0, {1, 100, 30, 0, 0, 0, 0, 2}},
        {3, 0, GROUP, 0, {}},
        {4, 0, GROUP, 0, {}},
        {0, 0, GROUP, 0, {}}, // no group is in use
        {5, 0, GROUP, GROUP_OUT_OF_RANGE, {}},

        {1, 12, TOOL, 0, {0, 0, 0, 102, 202, 2, 0, 0}},
        {1, 11, TOOL | TLQ_TOOL_COUNT, 0, {3, 0, 0, 101, 201, 1, 0, 0}},
        {1, 13, TOOL, NOT_FOUND, {}},
        {4, 41, TOOL, NOT_FOUND, {}},
        {1, 99999999, TOOL, NOT_FOUND, {}},
        {1, 100000000, TOOL, BAD_ARGUMENT, {}},
        {1, 100000000, GROUP, 0, {3, 500, 40, 0, 0, 0, 0, 1}},
        {1, 11, TLQ_TOOL_NUMBER, BAD_ARGUMENT, {}},

        {1, 3, INDEX, 0, {0, 0, 0, 103, 0, 0, 11, 0}},
        {1, 4, INDEX, BAD_ARGUMENT, {}},
        {1, 0, INDEX, BAD_ARGUMENT, {}},
        {2, 2, INDEX, NOT_FOUND, {}},

        {1, 0, TOOL | TLQ_CURRENT, 0, {0, 0, 0, 102, 202, 2, 0, 0}},
        {2, 0, TOOL | TLQ_CURRENT, 0, {}}, // none is in use
        {2, 0, INDEX | TLQ_CURRENT, 0, {0, 0, 0, 104, 0, 0, 21, 0}},
    };
    for (const auto& query : cases) {
        SCOPED_TRACE(testing::Message() << query.group << ", " << query.tool << ", " << query.flags);
        TlifeQueryResult result{9, 9, 9, 9, 9, 9, 9, 9};
        EXPECT_EQ(tool_life_find_tool(record, PATH, query.group, query.tool, query.flags, result),
                  query.result);
        const TlifeQueryResult& expected = query.expected;
        EXPECT_EQ(result.tool_count, expected.tool_count);
        EXPECT_EQ(result.life, expected.life);
        EXPECT_EQ(result.count, expected.count);
        EXPECT_EQ(result.length_no, expected.length_no);
        EXPECT_EQ(result.radius_no, expected.radius_no);
        EXPECT_EQ(result.info, expected.info);
        EXPECT_EQ(result.tool_number, expected.tool_number);
        EXPECT_EQ(result.count_type, expected.count_type);
    }
}

TEST_F(ToolLife, TheGroupInUse)
{
    machine.controller.set<u16>(PATH_TABLE, 44 * PATH + 28, 2);
    TlifeQueryResult result;
    EXPECT_EQ(tool_life_find_tool(record, PATH, 0, 0, TLQ_LIFE, result), 0);
    EXPECT_EQ(result.life, 100u);
    machine.controller.set<u16>(PATH_TABLE, 44 * PATH + 38, 0); // a divisor of 0 divides nothing
    EXPECT_EQ(tool_life_find_tool(record, PATH, 0, 0, TLQ_LIFE, result), 0);
    EXPECT_EQ(result.life, 301u);
    EXPECT_EQ(tool_life_find_tool(record, 0, 0, 0, TLQ_LIFE, result), GROUP_OUT_OF_RANGE);
}

} // namespace

} // namespace kalep
