#include "core/tables/service_tables.h"

#include "core/tables/axis_tables.h"
#include "core/tables/spindle_tables.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(ServiceTables, SamplesAreTakenOnce)
{
    Machine machine;
    machine.controller.table(148);
    GroupedPosition positions[2];
    machine.controller.table(302);
    EXPECT_EQ(read_grouped_positions3(machine.record(), positions), TABLE_ABSENT) << "no block is full";
    machine.controller.set<u8>(302, 1924, 1);
    machine.controller.set<u32>(302, 1924 + 4, 1, 2, 3, 4, 0x99060005, 10);
    EXPECT_EQ(read_grouped_positions3(machine.record(), positions), 0);
    EXPECT_EQ(positions[0].values[3], 4u);
    EXPECT_EQ(positions[0].word, 5);
    EXPECT_EQ(positions[0].byte, 6);
    EXPECT_EQ(positions[0].unused, 0);
    EXPECT_EQ(positions[1].values[0], 10u);
    EXPECT_EQ(read_grouped_positions3(machine.record(), positions), TABLE_ABSENT);

    machine.controller.set<u32>(192, 0, 1, 2, 3, 4, 5, 6, 7, 8, 0x00060005);
    const u32 first[] = {0, 5, 7};
    for (const u32 kind : {1u, 2u}) {
        EXPECT_EQ(read_grouped_positions2(machine.record(), kind, positions), 0);
        EXPECT_EQ(positions[0].values[0], first[kind]);
        EXPECT_EQ(positions[0].values[3], first[kind] + 1);
        EXPECT_EQ(positions[0].byte, 6);
    }
    EXPECT_EQ(read_grouped_positions2(machine.record(), 0, positions), TABLE_ABSENT);
    EXPECT_EQ(read_grouped_positions2(machine.record(), 3, positions), TABLE_ABSENT);
}

TEST(ServiceTables, ToolsOfAnAnimationHaveNumbersInTheirGroup)
{
    Machine machine;
    machine.controller.set<u32>(334, 4, machine.controller.table(399));
    const i16 numbers[] = {2000, 2001, 1999, 2999, 3000, 2002};
    for (u32 i = 0; i < std::size(numbers); ++i)
        machine.controller.set<i16>(399, 12 * (i + 1), numbers[i], 7);
    AnmToolRadiusRecord tools[8];
    u32 count = 5;
    EXPECT_EQ(read_anm_tool_radius(machine.record(), 2, 0, 2, count, tools), 0);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(tools[0].number, 1);
    EXPECT_EQ(tools[1].number, 999);
    EXPECT_EQ(tools[1].word, 7);
}

TEST(ServiceTables, ATiltedPlaneMayHaveNoCoordinates)
{
    Machine machine;
    machine.controller.set<u32>(243, 44 + 12, 1, 2, 3);
    machine.controller.set<u16>(243, 44 + 24, 9, 8, 7);
    TwpFeature feature{};
    EXPECT_EQ(read_twp_feature_coord(machine.record(), 1, 2, feature), BAD_ARGUMENT);
    for (const i8 state : {-1, 0, 1}) {
        machine.controller.set<i8>(243, 44 + 42, state);
        EXPECT_EQ(read_twp_feature_coord(machine.record(), 1, 1, feature), state > 0 ? 0 : NO_COORDINATES);
        EXPECT_EQ(feature.origin[2], 3u);
        EXPECT_EQ(feature.angles[0][1], 8);
    }
    machine.controller.set<u8>(243, 44 + 43, 1);
    EXPECT_EQ(read_twp_feature_coord(machine.record(), 1, 1, feature), NOT_CONSISTENT);
}

TEST(ServiceTables, ServoBusDetailsLieByLineAndSlave)
{
    Machine machine;
    machine.controller.set<u32>(239, 0, 0, machine.controller.table(399));
    machine.controller.set<u32>(399, 0, 0);
    const struct {
        u16 version;
        u32 group;
        i32 selector, item;
        u32 words, bytes;
    } cases[] = {{3, 2, 1, 0, 256, 1624},  {4, 1, 1, 5, 32, 2088},   {3, 1, 2, 2, 776, 1754},
                 {4, 2, 2, 1, 1280, 2400}, {3, 3, 2, 0, 1552, 1948}, {4, 4, 2, 0, 2072, 2598}};
    for (const auto& c : cases) {
        machine.controller.set<u16>(292, 0, c.version);
        machine.controller.set<u32>(399, c.words, 11, 22);
        machine.controller.set<u8>(399, c.bytes, 33, 44);
        QvlkComstatDetail detail{};
        EXPECT_EQ(read_qvlk_comstat_detail(machine.record(), c.group, c.selector, c.item, detail), 0);
        EXPECT_EQ(detail.words[1], 22u) << c.words;
        EXPECT_EQ(detail.bytes[1], 44) << c.bytes;
        machine.controller.set<u32>(399, c.words, 0, 0);
        machine.controller.set<u8>(399, c.bytes, 0, 0);
    }
    QvlkComstatDetail detail{};
    EXPECT_EQ(read_qvlk_comstat_detail(machine.record(), 5, 1, 1, detail), TABLE_ABSENT);
}

TEST(AxisTables, TheNextDistanceNeedsARecordOfItsLength)
{
    Machine machine;
    machine.controller.set<i32>(100, 0, 10, 20, 31);
    machine.controller.set<i32>(100, 128, 3, 3, 4);
    machine.controller.set<u32>(65, 8, 1u << 28); // halves the third one
    const struct {
        i32 axis, length, result;
        std::vector<i32> values;
    } cases[] = {{-1, 28, 0, {10, 20, 15}},
                 {-1, 27, BAD_ARGUMENT, {}},
                 {2, 12, 0, {15}},
                 {2, 16, BAD_ARGUMENT, {}},
                 {3, 12, INDEX_OUT_OF_RANGE, {}}};
    for (const auto& c : cases) {
        ValuePair values[32];
        u32 count = 0;
        EXPECT_EQ(read_next_distance(machine.record(), 0, c.axis, AxisNumbering::standard, NEXT_DISTANCES,
                                     Scaling::by_axis, c.length, values, count),
                  c.result);
        std::vector<i32> read;
        for (u32 i = 0; i < count; ++i) read.push_back(values[i].value);
        EXPECT_EQ(read, c.values) << c.axis << ' ' << c.length;
    }
}

TEST(SpindleTables, SynchronisedSpindlesTellHowFarTheyAreApart)
{
    Machine machine;
    machine.controller.set<u32>(0, 16, 2);
    machine.controller.set<u32>(53, 0, 10, 11, 20, 21);
    const struct {
        u32 modes[2];
        i32 masters[2];
        SpindleSyncErrors errors; // of the second path, which has the second spindle
    } cases[] = {{{0, 0}, {0, 0}, {0, 0, 0}}, {{0, 3}, {0, 0}, {10, 20, 21}}, {{3, 3}, {1, 1}, {20, 10, 21}}};
    for (const auto& c : cases) {
        machine.controller.set<u32>(30, 0, c.modes[0], c.modes[1]);
        for (u32 i = 0; i < 2; ++i) machine.controller.set<i32>(3, 8 * i + 4, c.masters[i]);
        SpindleSyncErrors errors{9, 9, 9};
        EXPECT_EQ(read_spindle_sync_errors(machine.record(), 1, errors), 0);
        EXPECT_EQ(errors.master, c.errors.master);
        EXPECT_EQ(errors.slave, c.errors.slave);
        EXPECT_EQ(errors.third, c.errors.third);
    }
}

} // namespace

} // namespace kalep
