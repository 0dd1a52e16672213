#include "cnc/tool_life/group_reads.h"

#include <numeric>

#include "cnc/tool_life/groups.h"
#include "cnc/tool_life/tool_groups.h"
#include "support/busy.h"

using namespace kalep;
using simulator::refused;
using test::Machine;
using test::ToolGroups;

namespace
{

constexpr u32 IN_USE = TLIFE_REGISTERED | TLIFE_TOOL_IN_USE;
constexpr u32 ALL_SWITCHES = 0x28; // of parameter 6802: info 2 and 3

// 200 groups of up to 5 tools. Three have tools: 3 with two, the second in use; 7 with one, in tenths; 150.
// Group 9 is registered, and empty.
struct ToolLifeGroups : testing::Test {
    Machine machine;
    ToolGroups groups{machine, 200, 5};
    const u16 handle = machine.handle();

    ToolLifeGroups()
    {
        groups.set(3, {IN_USE, 1, 100, 95, 5, {{31, 2, 131, 231}, {77, 1, 132, 232}}});
        groups.set(7, {TLIFE_REGISTERED | TLIFE_COUNT_TYPE1, 0, 1000, 400, 50, {{77, 1, 171, 271}}});
        groups.set(9, {TLIFE_REGISTERED, 0, 9, 9, 0, {}});
        groups.set(150, {TLIFE_REGISTERED, 0, 15, 1, 0, {{150, 3, 1, 1}}});
        groups.set_divisor(10);
        groups.set_info2(3, 32);
        groups.set_info2(7, 72);
    }

    void set_option(u32 value) { machine.record().options[LIBOPT_TLIFE_TOOL_MINUS1] = value; }
};

TEST_F(ToolLifeGroups, AreFoundByTheirTools)
{
    groups.use(9);
    const struct {
        u32 option;
        i32 tool, group;
        i16 result = RC_OK;
    } cases[] = {
        {0, 77, 3},
        {0, 150, 150},
        {0, 0, 9},
        {0, 78, 0, RC_ATTRIBUTE},
        {0, -1, 0, RC_ATTRIBUTE},
        {0, 100000000, 0, RC_ATTRIBUTE},
        {1, 77, 3},
        {1, -1, 9},
        {1, 0, 0, RC_ATTRIBUTE},
        {1, -2, 0, RC_ATTRIBUTE},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.tool << " with option " << c.option);
        set_option(c.option);
        TlifeToolGroup2 found{};
        EXPECT_EQ(cnc_rdgrpid2(handle, c.tool, &found), c.result);
        EXPECT_EQ(found.group, c.group);
        EXPECT_EQ(found.tool, c.result == RC_OK ? c.tool : 0);
    }
    for (const u32 option : {0, 1}) { // short numbers have 0 for the tool in use in any case
        set_option(option);
        TlifeToolGroup found{9, 9, 9};
        EXPECT_EQ(cnc_rdgrpid(handle, 0, &found), RC_OK);
        EXPECT_EQ(found.reserved, 0);
        EXPECT_EQ(found.tool, 0);
        EXPECT_EQ(found.group, 9);
        EXPECT_EQ(cnc_rdgrpid(handle, 77, &found), RC_OK);
        EXPECT_EQ(found.tool, 77);
        EXPECT_EQ(found.group, 3);
    }

    u32 both[5], count;
    EXPECT_EQ(tlife_find_tool_groups(machine.record(), 0, 77, both, count), 0);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(both[0], 3u);
    EXPECT_EQ(both[1], 7u);
}

TEST_F(ToolLifeGroups, HaveLimits)
{
    const struct {
        u32 param_6805;
        i32 type1, type0;
    } cases[] = {{0, 4300, 65535}, {0x01, 4300, 65535}, {0x10, 100000, 99999999}, {0x11, 60000, 99999999}};
    for (const auto& c : cases) {
        groups.set_switches(0, c.param_6805);
        TlifeInfo info{};
        EXPECT_EQ(cnc_rdtlinfo(handle, &info), RC_OK);
        EXPECT_EQ(info.max_groups, 200);
        EXPECT_EQ(info.max_tools, 5);
        EXPECT_EQ(info.max_life_type1, c.type1);
        EXPECT_EQ(info.max_life_type0, c.type0);
    }
    TlifeNumber used{};
    TlifeMaximum maximum{};
    EXPECT_EQ(cnc_rdngrp(handle, &used), RC_OK);
    EXPECT_EQ(used.number, 3);
    groups.set(150, {IN_USE, 4, 15, 1, 0, {{150, 3, 1, 1}}}); // its tool in use is none
    EXPECT_EQ(cnc_rdngrp(handle, &used), RC_OK);
    EXPECT_EQ(used.number, 3);
    EXPECT_EQ(cnc_rdmaxgrp(handle, &maximum), RC_OK);
    EXPECT_EQ(maximum.number, 200);
    EXPECT_EQ(cnc_rdmaxtool(handle, &maximum), RC_OK);
    EXPECT_EQ(maximum.number, 5);

    TlifePathInfo info;
    path_block(machine.record()).answers.max_1035_a = 999;
    EXPECT_EQ(tlife_read_path_info(machine.record(), &info), RC_OK);
    EXPECT_EQ(info.max_groups, 200u);
    EXPECT_EQ(info.max_tools, 5u);
    EXPECT_EQ(info.bounds[0], 999u);
}

TEST_F(ToolLifeGroups, TellTheirValues)
{
    const struct {
        i16 group;
        i32 tools, life, count, type;
    } cases[] = {{3, 2, 100, 95, 0}, {7, 1, 100, 40, 1}, {9, 0, 0, 0, 0}, {10, 0, 0, 0, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.group);
        TlifeGroupValue value{};
        EXPECT_EQ(cnc_rdntool(handle, c.group, &value), RC_OK);
        EXPECT_EQ(value.group, c.group);
        EXPECT_EQ(value.value, c.tools);
        EXPECT_EQ(cnc_rdlife(handle, c.group, &value), RC_OK);
        EXPECT_EQ(value.value, c.life);
        EXPECT_EQ(cnc_rdcount(handle, c.group, &value), RC_OK);
        EXPECT_EQ(value.value, c.count);
        EXPECT_EQ(cnc_rdcnttype(handle, c.group, &value), RC_OK);
        EXPECT_EQ(value.value, c.type);
    }
    TlifeGroupValue value{1, 1, 1};
    EXPECT_EQ(cnc_rdlife(handle, 201, &value), RC_NUMBER);
    EXPECT_EQ(cnc_rdlife(handle, -1, &value), RC_NUMBER);
    EXPECT_EQ(cnc_rdcnttype(handle, 201, &value), RC_NUMBER);
    EXPECT_EQ(value.group, 1);

    EXPECT_EQ(cnc_rdntool(handle, 0, &value), RC_OK); // none is in use
    EXPECT_EQ(value.group, 0);
    EXPECT_EQ(value.value, 0);
    groups.use(3);
    EXPECT_EQ(cnc_rdntool(handle, 0, &value), RC_OK);
    EXPECT_EQ(value.group, 3);
    EXPECT_EQ(value.value, 2);
}

TEST_F(ToolLifeGroups, AreReadAsARange)
{
    struct {
        TlifeGroupRange range;
        TlifeGroupInfo more[249];
    } long_range{};
    const TlifeGroupInfo* const all = long_range.range.groups;
    constexpr i16 LENGTH = sizeof long_range;
    EXPECT_EQ(cnc_rdgrpinfo(handle, 3, 150, LENGTH, &long_range.range), RC_OK);
    EXPECT_EQ(long_range.range.first, 3);
    EXPECT_EQ(long_range.range.last, 150);
    EXPECT_EQ(all[0].tools, 2);
    EXPECT_EQ(all[4].life, 100);
    EXPECT_EQ(all[4].count, 40);
    EXPECT_EQ(all[4].count_type, 1);
    EXPECT_EQ(all[147].life, 15);

    // A piece that goes beyond the last group is left out, unless it is the first.
    EXPECT_EQ(cnc_rdgrpinfo(handle, 1, 250, LENGTH, &long_range.range), RC_OK);
    EXPECT_EQ(long_range.range.last, 192);
    EXPECT_EQ(cnc_rdgrpinfo(handle, 190, 201, LENGTH, &long_range.range), RC_NUMBER);
    EXPECT_EQ(cnc_rdgrpinfo(handle, 4, 3, LENGTH, &long_range.range), RC_NUMBER);
    EXPECT_EQ(cnc_rdgrpinfo(handle, -1, 3, LENGTH, &long_range.range), RC_NUMBER);
    EXPECT_EQ(long_range.range.first, 1);

    struct {
        TlifeCountRange range;
        TlifeGroupCounts next, unread;
    } counts{.range = {}, .next = {}, .unread = {7, 7, 7}};
    EXPECT_EQ(cnc_rdtoolrng(handle, 6, 7, 31, &counts.range), RC_LENGTH);
    EXPECT_EQ(cnc_rdtoolrng(handle, 6, 7, 32, &counts.range), RC_OK);
    EXPECT_EQ(counts.next.tools, 1);
    EXPECT_EQ(counts.next.life, 100);
    EXPECT_EQ(counts.next.count, 40);
    EXPECT_EQ(counts.unread.tools, 7);

    struct {
        TlifeValueRange range;
        i32 more[300];
    } tools{};
    EXPECT_EQ(cnc_rdusetlno(handle, 0, 300, sizeof tools, &tools.range), RC_OK);
    EXPECT_EQ(tools.range.last, 200);
    EXPECT_EQ(tools.range.values[0], 0);
    EXPECT_EQ(tools.more[2], 2);
    EXPECT_EQ(tools.more[6], 0);
}

TEST_F(ToolLifeGroups, TellWhichAreUsed)
{
    TlifeUseGroups use{.reserved = 7};
    u16 count_over;
    machine.controller.set<u16>(140, 28, 3, 0, 55, 7, 150); // in use, -, count over, the first, the third
    EXPECT_EQ(cnc_rdusegrpid(handle, &use), RC_OK);
    EXPECT_EQ(use.reserved, 7);
    EXPECT_EQ(std::vector(use.groups, use.groups + 3), (std::vector<i32>{7, 3, 150}));
    EXPECT_EQ(cnc_rdcntover(handle, &count_over), RC_OK);
    EXPECT_EQ(count_over, 55);
}

TEST_F(ToolLifeGroups, HaveFurtherValuesWhereTheyAreSwitchedOn)
{
    struct {
        TlifeValueRange range;
        i32 more[4];
    } values{};
    constexpr i16 LENGTH = sizeof values;
    for (const auto& [param_6802, param_6805] : {std::pair(0x28, 0), {0, 0x10}}) {
        groups.set_switches(param_6802, param_6805);
        EXPECT_EQ(cnc_rdgrpinfo2(handle, 3, 7, LENGTH, &values.range), RC_CNC_CODE_9);
        EXPECT_EQ(cnc_rdgrpinfo3(handle, 3, 3, LENGTH, &values.range), RC_CNC_CODE_9);
    }
    TlifeUseGroupInfo use{};
    groups.use(3);
    EXPECT_EQ(cnc_rdtlusegrp(handle, &use), RC_OK);
    EXPECT_EQ(use.groups[1], 3);
    EXPECT_EQ(use.info2[1], -1);

    groups.set_switches(ALL_SWITCHES, 0x10);
    EXPECT_EQ(cnc_rdtlusegrp(handle, &use), RC_OK);
    EXPECT_EQ(use.info2[0], -1);
    EXPECT_EQ(use.info2[1], 32);
    EXPECT_EQ(cnc_rdgrpinfo2(handle, 3, 7, LENGTH - 1, &values.range), RC_LENGTH);
    EXPECT_EQ(cnc_rdgrpinfo2(handle, 3, 7, LENGTH, &values.range), RC_OK);
    EXPECT_EQ(values.range.first, 3);
    EXPECT_EQ(values.range.last, 7);
    EXPECT_EQ(values.range.values[0], 32);
    EXPECT_EQ(values.more[3], 72);
    EXPECT_EQ(cnc_rdgrpinfo2(handle, 198, 201, LENGTH, &values.range), RC_NUMBER);
    EXPECT_EQ(cnc_rdgrpinfo3(handle, 7, 7, LENGTH, &values.range), RC_OK);
    EXPECT_EQ(values.range.values[0], 5);
    EXPECT_EQ(cnc_rdgrpinfo3(handle, 3, 7, LENGTH, &values.range), RC_CNC_CODE_9); // not all are registered

    groups.set_divisor(0);
    EXPECT_EQ(cnc_rdgrpinfo3(handle, 7, 7, LENGTH, &values.range), RC_OK);
    EXPECT_EQ(values.range.values[0], 50);

    u32 words[] = {9, 9};
    u16 first = 0, last = 0;
    EXPECT_EQ(tlife_read_info2_range(machine.record(), &first, &last, words), RC_OK);
    EXPECT_EQ(words[0], 0u);
    words[0] = 9;
    EXPECT_EQ(tlife_read_info3_range(machine.record(), &first, &last, words), RC_OK);
    EXPECT_EQ(words[0], 0u);
    first = 2;
    EXPECT_EQ(tlife_read_info2_range(machine.record(), &first, &last, words), RC_NUMBER);
    EXPECT_EQ(tlife_read_info3_range(machine.record(), &first, &last, words), RC_NUMBER);
    EXPECT_EQ(words[1], 9u);
}

TEST_F(ToolLifeGroups, WithToolsAreListedInBothDirections)
{
    groups.set_switches(ALL_SWITCHES, 0x10);
    const struct {
        i16 start, direction, room;
        std::vector<i16> expected;
    } cases[] = {{1, 0, 5, {3, 7, 150}}, {4, 0, 1, {7}}, {149, 1, 5, {7, 3}}, {200, 1, 2, {150, 7}}};
    for (const auto& c : cases) {
        TlifeUsedGroup found[5]{};
        u16 count = 0;
        EXPECT_EQ(cnc_rdgrpinfo4(handle, c.start, c.direction, c.room, &count, found), RC_OK);
        ASSERT_EQ(count, c.expected.size());
        for (u32 i = 0; i < count; ++i) EXPECT_EQ(found[i].group, c.expected[i]);
        if (found[0].group != 7) continue;
        EXPECT_EQ(found[0].tools, 1);
        EXPECT_EQ(found[0].life, 100);
        EXPECT_EQ(found[0].count, 40);
        EXPECT_EQ(found[0].count_type, 1);
        EXPECT_EQ(found[0].info2, 72);
        EXPECT_EQ(found[0].info3, 5);
    }
    TlifeUsedGroup found;
    u16 count = 9;
    EXPECT_EQ(cnc_rdgrpinfo4(handle, 0, 0, 1, &count, &found), RC_NUMBER);
    EXPECT_EQ(cnc_rdgrpinfo4(handle, 201, 0, 1, &count, &found), RC_NUMBER);
    EXPECT_EQ(cnc_rdgrpinfo4(handle, 1, 0, 0, &count, &found), RC_LENGTH);
    EXPECT_EQ(cnc_rdgrpinfo4(handle, 1, 2, 1, &count, &found), RC_ATTRIBUTE);
    EXPECT_EQ(count, 9);

    // More than a work area holds.
    for (u32 group = 1; group <= 200; ++group)
        groups.set(group, {TLIFE_REGISTERED, 0, group, 0, 0, {{1, 1}}});
    std::vector<TlifeUsedGroup> all(250);
    for (const i16 start : {199, 109}) { // two pieces; exactly one
        EXPECT_EQ(cnc_rdgrpinfo4(handle, start, 1, 250, &count, all.data()), RC_OK);
        EXPECT_EQ(count, start);
        EXPECT_EQ(all[start - 1].group, 1);
        EXPECT_EQ(all[start - 1].life, 1);
    }
}

TEST_F(ToolLifeGroups, TellTheirState)
{
    TlifeGroupState states[101]{};
    i16 count = 101;
    EXPECT_EQ(cnc_rdtlgrp(handle, 3, &count, states), RC_OK);
    EXPECT_EQ(count, 101);
    EXPECT_EQ(states[0].tools, 2);
    EXPECT_EQ(states[0].info1_tools, 1);
    EXPECT_EQ(states[0].life, 100);
    EXPECT_EQ(states[0].count, 95);
    EXPECT_EQ(states[0].tool_in_use, 2);
    EXPECT_EQ(states[0].info2, -1);
    EXPECT_EQ(states[0].notice, 0);
    EXPECT_EQ(states[4].count_type, 1);

    const struct {
        u32 count;
        i16 notice, notice_exactly; // with bit 7 of parameter 6802
    } cases[] = {{94, 0, 0}, {95, 1, 1}, {96, 1, 0}, {101, 1, 0}};
    for (const auto& c : cases) {
        groups.set(3, {TLIFE_REGISTERED, 0, 100, c.count, 5, {{31, 2}}});
        for (const u32 exactly : {0, 0x80}) {
            groups.set_switches(ALL_SWITCHES | exactly, 0x10);
            count = 1;
            EXPECT_EQ(cnc_rdtlgrp(handle, 3, &count, states), RC_OK);
            EXPECT_EQ(states[0].info2, 32);
            EXPECT_EQ(states[0].info3, 5);
            EXPECT_EQ(states[0].notice, exactly ? c.notice_exactly : c.notice) << c.count;
        }
    }
    groups.set_switches(0, 0);
    for (const i16 left : {11, 85}) { // 85 are exactly a piece
        count = 101;
        EXPECT_EQ(cnc_rdtlgrp(handle, 201 - left, &count, states), RC_OK);
        EXPECT_EQ(count, left);
    }
    EXPECT_EQ(cnc_rdtlgrp(handle, 201, &count, states), RC_NUMBER);
    EXPECT_EQ(count, 85);
    EXPECT_EQ(cnc_rdtlgrp(handle, 0, &count, states), RC_NUMBER);
}

// Every second group is due, up to the 160th.
simulator::Answer due_groups(const KernelQueueEntry& entry)
{
    std::vector<u32> groups;
    for (u32 group = entry.arg1; group <= 160 && groups.size() < entry.arg2; ++group)
        if (group % 2 == 0) groups.push_back(group);
    return groups.empty() ? refused(RC_NUMBER) : simulator::answer_of(groups);
}

TEST_F(ToolLifeGroups, DueForExchange)
{
    machine.controller.on(0x10AF, due_groups);
    u32 numbers[130];
    std::ranges::fill(numbers, 9);
    machine.expect(cnc_rdtoolchggrp(handle, 1, 130, numbers), "10AF(1, 64); 10AF(129, 64)");
    EXPECT_EQ(numbers[0], 2u);
    EXPECT_EQ(numbers[79], 160u);
    EXPECT_EQ(numbers[80], 0u);
    EXPECT_EQ(numbers[129], 0u);
    machine.expect(cnc_rdtoolchggrp(handle, 5, 2, numbers), "10AF(5, 2)");
    EXPECT_EQ(numbers[1], 8u);
    machine.expect(cnc_rdtoolchggrp(handle, 5, 0, numbers), "10AF(5)", RC_NUMBER); // as the controller says
    EXPECT_EQ(numbers[0], 6u);
    machine.expect(cnc_rdtoolchggrp(handle, 161, 2, numbers), "10AF(161, 2)", RC_NUMBER);
    EXPECT_EQ(numbers[0], 6u) << "as it was";
    machine.expect(cnc_rdtoolchggrp(handle, 33, 64, numbers), "10AF(33, 64)");
    EXPECT_EQ(numbers[63], 160u);
    machine.expect(cnc_rdtoolchggrp(handle, 33, 65, numbers), "10AF(33, 64); 10AF(161, 1)"); // ends the list

    groups.set_info2(4, 42);
    for (const u32 switched_on : {0, 1}) {
        groups.set_switches(ALL_SWITCHES, switched_on ? 0x10 : 0);
        TlifeExchangeGroup due[200]{};
        i16 count = 200;
        machine.expect(cnc_rdexchgtgrp(handle, &count, due), "10AF(1, 64); 10AF(129, 64)");
        EXPECT_EQ(count, 80);
        EXPECT_EQ(due[1].group, 4);
        EXPECT_EQ(due[1].info2, switched_on ? 42 : 0);
    }
    i16 count = 201;
    TlifeExchangeGroup due[201];
    EXPECT_EQ(cnc_rdexchgtgrp(handle, &count, due), RC_LENGTH);
    EXPECT_EQ(count, 0);
    machine.controller.answer(0x10AF, refused(RC_NUMBER));
    count = 3;
    due[0].group = 77;
    EXPECT_EQ(cnc_rdexchgtgrp(handle, &count, due), RC_LENGTH);
    EXPECT_EQ(due[0].group, 77);
}

TEST(ToolLifeGroupsOfAPath, DueForExchangeMayBeMany)
{
    constexpr i16 ALL = 400;
    Machine machine;
    ToolGroups(machine, ALL, 1);
    u32 last = ALL;
    machine.controller.on(0x10AF, [&](const KernelQueueEntry& entry) {
        if (entry.arg1 > last) return refused(RC_NUMBER);
        std::vector<u32> groups(std::min(entry.arg2, last + 1 - entry.arg1));
        std::iota(groups.begin(), groups.end(), entry.arg1);
        return simulator::answer_of(groups);
    });
    const u16 handle = machine.handle();
    for (const u32 busy : {1, 2, 7}) {
        machine.controller.disturb(test::busy_at(busy));
        TlifeExchangeGroup due[ALL];
        i16 count = ALL;
        EXPECT_EQ(cnc_rdexchgtgrp(handle, &count, due), RC_OK);
        EXPECT_EQ(count, ALL) << busy;
    }
    last = 384; // exactly a piece
    TlifeExchangeGroup due[ALL];
    i16 count = ALL;
    EXPECT_EQ(cnc_rdexchgtgrp(handle, &count, due), RC_OK);
    EXPECT_EQ(count, 384);
}

TEST_F(ToolLifeGroups, KeepToTheRoomOfBodies)
{
    HandleRecord& record = machine.record();
    u32 first = 3, last = 7, count = 4, tools[5];
    TlifeGroupRow rows[5]{};
    EXPECT_EQ(tlife_read_group_rows(record, &first, &last, &count, rows), RC_LENGTH);
    EXPECT_EQ(tlife_read_current_indexes(record, &first, &last, &count, tools), RC_LENGTH);
    EXPECT_EQ(rows[0].tools, 0u);
    first = last = count = 0;
    EXPECT_EQ(tlife_read_group_rows(record, &first, &last, &count, rows), RC_LENGTH);
    first = 199, last = 203, count = 5;
    EXPECT_EQ(tlife_read_current_indexes(record, &first, &last, &count, tools), RC_OK);
    EXPECT_EQ(last, 200u);
    EXPECT_EQ(count, 2u);
}

TEST(ToolLifeGroupsOfAPath, NeedTheOption)
{
    Machine machine;
    const u16 handle = machine.handle();
    for (const bool has_tables : {false, true}) {
        if (has_tables) ToolGroups(machine, 0, 0);
        TlifeUsedGroup used;
        TlifeExchangeGroup due;
        TlifeGroupValue value;
        u16 delivered;
        i16 count = 1;
        EXPECT_EQ(cnc_rdgrpinfo4(handle, 1, 0, 1, &delivered, &used), RC_NO_OPTION);
        EXPECT_EQ(cnc_rdexchgtgrp(handle, &count, &due), RC_NO_OPTION);
        EXPECT_EQ(cnc_rdlife(handle, 1, &value), has_tables ? RC_NUMBER : RC_NO_OPTION);
        TlifeInfo info;
        EXPECT_EQ(cnc_rdtlinfo(handle, &info), has_tables ? RC_OK : RC_NO_OPTION);
    }
}

} // namespace
