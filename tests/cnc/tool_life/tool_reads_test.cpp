#include "cnc/tool_life/tool_reads.h"

#include <kalep/tool_life.h>

#include "cnc/tool_life/tool_groups.h"
#include "core/tables/tool_life_tables.h"

using namespace kalep;
using test::Machine;
using test::ToolGroups;

namespace
{

// Group 1 uses the second of its two tools, group 2 none of its 300, and group 3 has none.
struct ToolLifeTools : testing::Test {
    Machine machine;
    ToolGroups groups{machine, 4, 310};
    const u16 handle = machine.handle();

    ToolLifeTools()
    {
        groups.set(
            1, {TLIFE_REGISTERED | TLIFE_TOOL_IN_USE, 1, 100, 10, 0, {{11, 1, 101, 201}, {12, 2, 102, 202}}});
        test::ToolGroup long_group{TLIFE_REGISTERED, 0, 200, 20, 0, {}};
        for (u32 i = 1; i <= 300; ++i) long_group.tools.push_back({2000 + i, 5, i, 1000 + i});
        groups.set(2, long_group);
        groups.set(3, {TLIFE_REGISTERED, 0, 300, 30, 0, {}});
    }

    void set_option(u32 value) { machine.record().options[LIBOPT_TLIFE_TOOL_MINUS1] = value; }
};

TEST_F(ToolLifeTools, AreReadByTheirNumber)
{
    const struct {
        i16 group, tool;
        i32 found, length, radius, info;
        i16 result = RC_OK;
    } cases[] = {
        {1, 11, 11, 101, 201, 1},
        {1, 0, 12, 102, 202, 2},  // the tool in use
        {2, 0, 2001, 1, 1001, 5}, // the first one, as none is
        {3, 0, 0, 0, 0, 0},       // there is none at all
        {1, 13, 7, 7, 7, 7, RC_ATTRIBUTE},
        {1, -1, 7, 7, 7, 7, RC_ATTRIBUTE},
        {5, 11, 7, 7, 7, 7, RC_NUMBER},
    };
    for (const u32 option : {0, 1}) {
        set_option(option);
        for (const auto& c : cases) {
            if (option && c.tool == -1) continue; // it is the tool in use then
            SCOPED_TRACE(testing::Message() << c.group << ", " << c.tool << " with option " << option);
            TlifeToolValue length{7, 7, 7}, radius{7, 7, 7}, info{7, 7, 7};
            TlifeToolRecord all{7, 7, 7, 7, 7, 7};
            EXPECT_EQ(cnc_rd1length(handle, c.group, c.tool, &length), c.result);
            EXPECT_EQ(cnc_rd1radius(handle, c.group, c.tool, &radius), c.result);
            EXPECT_EQ(cnc_t1info(handle, c.group, c.tool, &info), c.result);
            EXPECT_EQ(cnc_rd1tlifedata(handle, c.group, c.tool, &all), c.result);
            EXPECT_EQ(length.group, c.result == RC_OK ? c.group : 7);
            EXPECT_EQ(length.tool, c.found);
            EXPECT_EQ(length.value, c.length);
            EXPECT_EQ(radius.value, c.radius);
            EXPECT_EQ(info.value, c.info);
            EXPECT_EQ(all.tool_number, c.found);
            EXPECT_EQ(all.length_no, c.length);
            EXPECT_EQ(all.radius_no, c.radius);
            EXPECT_EQ(all.info, c.info);
        }
    }
    TlifeToolRecord2 tool{};
    EXPECT_EQ(cnc_rd1tlifedat2(handle, 1, 0, &tool), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rd1tlifedat2(handle, 1, -1, &tool), RC_OK);
    EXPECT_EQ(tool.tool_number, 12);
    EXPECT_EQ(tool.info, 2);
    set_option(0);
    EXPECT_EQ(cnc_rd1tlifedat2(handle, 1, -1, &tool), RC_ATTRIBUTE);
}

TEST_F(ToolLifeTools, AreReadByTheirPlace)
{
    const struct {
        i16 group, index, found_index;
        i32 tool, length, radius, info;
        i16 result = RC_OK;
    } cases[] = {
        {1, 1, 1, 11, 101, 201, 1},           {1, 0, 2, 12, 102, 202, 2},
        {2, 0, 0, 2001, 1, 1001, 5},          {2, 300, 300, 2300, 300, 1300, 5},
        {1, 3, 7, 7, 7, 7, 7, RC_ATTRIBUTE},  {1, 311, 7, 7, 7, 7, 7, RC_ATTRIBUTE},
        {1, -1, 7, 7, 7, 7, 7, RC_ATTRIBUTE}, {5, 1, 7, 7, 7, 7, 7, RC_NUMBER},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.group << ", " << c.index);
        TlifeToolValue length{7, 7, 7}, radius{7, 7, 7}, info{7, 7, 7}, number{7, 7, 7};
        TlifeToolRecord all{7, 7, 7, 7, 7, 7};
        EXPECT_EQ(cnc_rd2length(handle, c.group, c.index, &length), c.result);
        EXPECT_EQ(cnc_rd2radius(handle, c.group, c.index, &radius), c.result);
        EXPECT_EQ(cnc_t2info(handle, c.group, c.index, &info), c.result);
        EXPECT_EQ(cnc_toolnum(handle, c.group, c.index, &number), c.result);
        EXPECT_EQ(cnc_rd2tlifedata(handle, c.group, c.index, &all), c.result);
        EXPECT_EQ(length.tool, c.found_index);
        EXPECT_EQ(length.value, c.length);
        EXPECT_EQ(radius.value, c.radius);
        EXPECT_EQ(info.value, c.info);
        EXPECT_EQ(number.value, c.tool);
        EXPECT_EQ(all.tool, c.found_index);
        EXPECT_EQ(all.tool_number, c.tool);
        EXPECT_EQ(all.radius_no, c.radius);
    }
}

TEST_F(ToolLifeTools, OfTheGroupInUse)
{
    TlifeToolValue value{7, 7, 7};
    EXPECT_EQ(cnc_rd1length(handle, 0, 11, &value), RC_OK); // none is in use
    EXPECT_EQ(value.group, 0);
    EXPECT_EQ(value.value, 0);
    EXPECT_EQ(cnc_rd2length(handle, 0, 0, &value), RC_OK);
    EXPECT_EQ(value.tool, 0);
    EXPECT_EQ(value.value, 0);
    groups.use(1);
    EXPECT_EQ(cnc_rd1length(handle, 0, 11, &value), RC_OK);
    EXPECT_EQ(value.group, 1);
    EXPECT_EQ(value.value, 101);
    EXPECT_EQ(cnc_rd2length(handle, 0, 2, &value), RC_OK);
    EXPECT_EQ(value.group, 1);
    EXPECT_EQ(value.value, 102);

    HandleRecord& record = machine.record();
    TlifeToolRow rows[2]{{7}, {7}};
    for (u32 group : {0, 2}) { // rooms of bodies
        u32 first = 0, last = 0, count = 0;
        EXPECT_EQ(tlife_read_tool_entries(record, &group, &first, &last, &count, rows), RC_LENGTH);
    }
    for (u32 group : {0, 1, 2}) { // the tool in use is one, however many there is room for
        u32 first = 0, last = 2, count = 2;
        EXPECT_EQ(tlife_read_tool_entries(record, &group, &first, &last, &count, rows), RC_OK);
        EXPECT_EQ(count, 1u);
        EXPECT_EQ(last, first);
    }
    rows[0] = {7};
    u32 group = 1, first = 1, last = 2, count = 1;
    EXPECT_EQ(tlife_read_tool_entries(record, &group, &first, &last, &count, rows), RC_LENGTH);
    EXPECT_EQ(rows[0].tool_number, 7u);
}

TEST_F(ToolLifeTools, AreReadWithTheirGroup)
{
    struct {
        TlifeGroupTools group;
        decltype(TlifeGroupTools::tools) more[300];
    } read{};
    EXPECT_EQ(cnc_rdtoolgrp(handle, 2, 20 + 20 * 300, &read.group), RC_OK);
    EXPECT_EQ(read.group.group, 2);
    EXPECT_EQ(read.group.tool_count, 300);
    EXPECT_EQ(read.group.life, 200);
    EXPECT_EQ(read.group.count, 20);
    EXPECT_EQ(read.group.tools[0].tool_number, 2001);
    EXPECT_EQ(read.more[298]->index, 300);
    EXPECT_EQ(read.more[298]->radius_no, 1300);
    EXPECT_EQ(read.more[299]->index, 0);

    read.group = {};
    EXPECT_EQ(cnc_rdtoolgrp(handle, 1, 19, &read.group), RC_LENGTH);
    EXPECT_EQ(read.group.group, 0);
    EXPECT_EQ(cnc_rdtoolgrp(handle, 1, 59, &read.group), RC_LENGTH);
    EXPECT_EQ(read.group.tool_count, 2);
    EXPECT_EQ(read.group.tools[0].index, 0);
    EXPECT_EQ(cnc_rdtoolgrp(handle, 3, 20, &read.group), RC_OK);
    EXPECT_EQ(read.group.tool_count, 0);
}

TEST_F(ToolLifeTools, AreListed)
{
    TlifeTool tools[10]{};
    i16 count = 10;
    EXPECT_EQ(cnc_rdtltool(handle, 2, 297, &count, tools), RC_OK);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(tools[3].tool_number, 2300);
    EXPECT_EQ(tools[3].length_no, 300);
    EXPECT_EQ(tools[4].tool_number, 0);
    EXPECT_EQ(cnc_rdtltool(handle, 1, 3, &count, tools), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdtltool(handle, 1, 0, &count, tools), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdtltool(handle, 5, 1, &count, tools), RC_NUMBER);
    count = 0;
    EXPECT_EQ(cnc_rdtltool(handle, 1, 1, &count, tools), RC_LENGTH);
}

} // namespace
