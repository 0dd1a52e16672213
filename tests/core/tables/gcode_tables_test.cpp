#include "core/tables/gcode_tables.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(GCodeTables, ACodeOfEachGroup)
{
    Machine machine;
    constexpr u32 FIRST = 3;
    for (u32 element = 0; element < 40; ++element)
        machine.controller.set<u16>(56, 2 * (FIRST + element), 100 + element);
    const CncAddress table = machine.controller.table(56);

    // The element that a code stands for, on a path of kind 0, of another kind, and there with a sixth code.
    const struct {
        u32 group, code, kind0, kind2, with_six;
    } cases[] = {
        {13, 5, 5, 5, 5},     {13, 6, 0, 0, 6},     {13, 7, 0, 0, 0},     {15, 9, 9, 9, 9},
        {15, 10, 10, 10, 10}, {15, 29, 10, 29, 29}, {15, 30, 30, 30, 30}, {22, 8, 8, 0, 0},
        {22, 9, 9, 9, 9},     {29, 8, 8, 0, 0},     {1, 9, 9, 9, 9},      {1, 12, 12, 10, 10},
        {2, 12, 12, 12, 12},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << "group " << expected.group << ", code " << expected.code);
        const auto element = [&](u32 kind, bool six) {
            u32 number = 0, decimals;
            const GCodePlace place{table, FIRST, expected.group, expected.code, kind, false, six};
            EXPECT_EQ(read_gcode_group(machine.record(), place, number, decimals), 0);
            EXPECT_EQ(decimals, 0u);
            return number - 100;
        };
        EXPECT_EQ(element(0, true), expected.kind0);
        EXPECT_EQ(element(2, false), expected.kind2);
        EXPECT_EQ(element(2, true), expected.with_six);
    }
}

TEST(GCodeTables, NumbersAsTheyAreWritten)
{
    Machine machine;
    const struct {
        u16 word;
        u32 group, kind;
        bool variant;
        i32 result;
        u32 number, decimals;
    } cases[] = {
        {54, 5, 1, true, 0, 54, 0}, {0x8005, 5, 1, false, 0, 5, 1}, {0xFFFF, 5, 1, false, 1, 7, 7},
        {20, 5, 1, true, 0, 70, 0}, {21, 5, 1, true, 0, 71, 0},     {22, 5, 1, true, 0, 22, 0},
        {20, 5, 2, true, 0, 20, 0}, {20, 5, 1, false, 0, 20, 0},    {20, 6, 1, true, 0, 20, 0},
    };
    for (const auto& expected : cases) {
        machine.controller.set<u16>(56, 0, expected.word);
        const GCodePlace place{
            machine.controller.table(56), 0, expected.group, 0, expected.kind, expected.variant, false};
        u32 number = 7, decimals = 7;
        EXPECT_EQ(read_gcode_group(machine.record(), place, number, decimals), expected.result);
        EXPECT_EQ(number, expected.number);
        EXPECT_EQ(decimals, expected.decimals);
    }
}

TEST(GCodeTables, TellWhatEachGroupNeedsToKnow)
{
    constexpr u32 GROUPS = 30, CODES = 40, VARIANT = 62, SIX_IN_GROUP_13 = 6;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u32 table : {55, 57}) { // of the mill and the lathe
        controller.set<u32>(table, 0, GROUPS);
        for (u32 group = 0; group < GROUPS; ++group) controller.set<u32>(table, 4 + 4 * group, CODES * group);
        for (u32 i = 0; i < CODES * GROUPS; ++i) controller.set<u16>(table + 1, 2 * i, i % CODES);
    }
    const struct {
        u32 path, group;
        u8 code;
        bool variant, six;
        u32 number;
    } cases[] = {
        {0, 13, 6, false, true, 6},  {0, 13, 6, false, false, 0},  {1, 13, 6, false, true, 0},
        {0, 22, 8, false, false, 0}, {1, 22, 8, false, false, 8},  {1, 15, 12, false, false, 10},
        {0, 5, 20, true, false, 70}, {0, 5, 20, false, false, 20}, {1, 5, 20, true, false, 20},
    };
    for (const auto& [path, group, code, variant, six, number] : cases) {
        SCOPED_TRACE(testing::Message() << "path " << path << ", group " << group);
        controller.set<u8>(54, 68 * path + VARIANT, variant);
        controller.set<u8>(153, SIX_IN_GROUP_13, six);
        controller.set_gcode({.path = path}, group, code);
        GCodeItem items[GROUPS];
        u32 count;
        EXPECT_EQ(read_gcode_table(machine.record(), ModalSet::foreground, path, 1, -1, items, count), 0);
        EXPECT_EQ(items[group].code, code);
        EXPECT_EQ(items[group].number, number);
    }
}

TEST(GCodeTables, FollowTheGCodeSystemOfLathes)
{
    constexpr u32 PATHS = 40;
    Machine machine;
    const struct {
        u32 kind, system, number;
        i32 result;
    } cases[] = {{1, 7, 55, 0}, {2, 0, 55, 0}, {0, 0, 57, 0},
                 {0, 1, 59, 0}, {0, 2, 61, 0}, {0, 3, 0, TABLE_ABSENT}};
    for (const u32 groups : {55, 57, 59, 61}) {
        machine.controller.set<u32>(groups, 0, 1, 0);
        machine.controller.set<u16>(groups + 1, 0, groups);
    }
    for (const auto& [kind, system, number, result] : cases) {
        machine.controller.set<u32>(PATHS, 0, kind);
        machine.controller.set<u32>(PATHS, 44, system);
        for (const ModalSet set : {ModalSet::foreground, ModalSet::background}) {
            GCodeItem item[1]{};
            u32 count;
            EXPECT_EQ(read_gcode_table(machine.record(), set, 0, 1, 0, item, count), result);
            EXPECT_EQ(item[0].number, number);
        }
    }
}

} // namespace

} // namespace kalep
