#include "cnc/axes/speeds.h"

#include <kalep/axis_data.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(Speeds, AreThoseOfThePathAndItsSelectedSpindle)
{
    Machine machine;
    const u16 handle = machine.handle();
    ActValueRecord value{{7, 7}, 7};
    i32 values[3];
    for (const u32 table : {8, 9}) machine.controller.remove_table(table);
    EXPECT_EQ(cnc_actf(handle, &value), RC_UNKNOWN); // without their tables
    EXPECT_EQ(cnc_rdspcss(handle, values), RC_NO_OPTION);
    EXPECT_EQ(cnc_acts(handle, &value), RC_OK);
    EXPECT_EQ(value.data, 0);

    machine.controller.set<i32>(8, 0, 1200, 1);
    machine.controller.set<i32>(9, 0, 500, 0, 600, 0);
    machine.controller.set<i32>(72, 0, 1, -2, 3);
    EXPECT_EQ(cnc_actf(handle, &value), RC_OK);
    EXPECT_EQ(value.data, 1200);
    EXPECT_EQ(cnc_acts(handle, &value), RC_OK);
    EXPECT_EQ(value.data, 500);
    machine.controller.set<u32>(40, 28, 0, 1); // the other path's spindle is selected
    EXPECT_EQ(cnc_acts(handle, &value), RC_OK);
    EXPECT_EQ(value.data, 600);
    EXPECT_EQ(value.reserved[0], 7);
    EXPECT_EQ(cnc_rdspcss(handle, values), RC_OK);
    EXPECT_EQ(values[1], -2);
}

TEST(Speeds, OfAnAxis)
{
    Machine machine;
    ValuePair speed;
    u16 word;
    const auto read = [&](i16 axis) { return rdaxisdata_speed_item2(machine.record(), axis, speed, &word); };
    EXPECT_EQ(read(1), RC_NO_OPTION);
    machine.controller.set<i32>(43, 0, 1, 10, 1, 2, 20, 2);
    for (const i16 axis : {0, 1, 2}) {
        EXPECT_EQ(read(axis), RC_OK);
        EXPECT_EQ(speed, axis == 2 ? (ValuePair{20, 2}) : (ValuePair{10, 1}));
        EXPECT_EQ(word, axis == 2 ? 2 : 1);
    }
    for (const i16 axis : {-1, 4, 33}) EXPECT_EQ(read(axis), RC_ATTRIBUTE) << axis;
}

TEST(FeedMode, StandsAmongTheValuesOfThePath)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 handle = machine.handle();
    const CncAddress values = controller.table(350);
    controller.set<u8>(350, 0, 0, 0, 0, 0, 0x81, 0, 2, 3);
    controller.set<u32>(54, 28, 0, 2, 3);
    controller.set<u32>(54, 64, values);
    u16 mode;
    for (const i16 kind : {0, 1, 2}) {
        EXPECT_EQ(cnc_rdfeedmode(handle, kind, &mode), RC_OK);
        EXPECT_EQ(mode, kind + 1);
    }
    for (const i16 kind : {-1, 3}) EXPECT_EQ(cnc_rdfeedmode(handle, kind, &mode), RC_ATTRIBUTE);
}
