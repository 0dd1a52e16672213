#include <gtest/gtest.h>

#include <kalep/axis_data.h>
#include <kalep/modal.h>
#include <kalep/positions.h>
#include <kalep/servo.h>
#include <kalep/status.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(StandardController, MovesTheAxesOfARunningProgram)
{
    Machine machine;
    const u16 handle = machine.handle();
    // The first axis, a second later.
    const auto position = [&] {
        AxisPositionRecord absolute, distance;
        machine.controller.move_axes(1000);
        EXPECT_EQ(cnc_absolute(handle, 1, 8, &absolute), RC_OK);
        EXPECT_EQ(cnc_distance(handle, 1, 8, &distance), RC_OK);
        return std::pair(absolute.data[0], distance.data[0]);
    };
    const auto state = [&] { // of the run, and of the motion
        StatInfoRecord status;
        EXPECT_EQ(cnc_statinfo(handle, &status), RC_OK);
        return std::pair<int, int>(status.run_state, status.motion);
    };
    GCodeRecord unit;
    i16 count = 1;
    EXPECT_EQ(cnc_rdgcode(handle, 5, 1, &count, &unit), RC_OK);
    EXPECT_STREQ(unit.code, "G21"); // in mm

    EXPECT_EQ(position(), std::pair(0, 80'000));
    EXPECT_EQ(state(), std::pair(1, 0));
    EXPECT_EQ(cnc_start(handle), RC_OK);
    EXPECT_EQ(state(), std::pair(3, 1));
    EXPECT_EQ(position(), std::pair(20'000, 60'000));
    EXPECT_EQ(position(), std::pair(40'000, 40'000));
    EXPECT_EQ(cnc_reset(handle), RC_OK);
    EXPECT_EQ(state(), std::pair(1, 0));
    EXPECT_EQ(position(), std::pair(40'000, 40'000));

    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    EXPECT_EQ(position(), std::pair(40'000, 0)); // the lathe never started
}

TEST(StandardController, KnowsTheNextBlockOfARunningProgram)
{
    Machine machine;
    const u16 handle = machine.handle();
    const auto distances = [&](u32 milliseconds) {
        NextDistance next;
        machine.controller.move_axes(milliseconds);
        EXPECT_EQ(cnc_nextdistance(handle, -1, sizeof next, &next), RC_OK);
        EXPECT_EQ(next.dec[1], 3);
        return std::vector(next.data, next.data + next.count);
    };
    EXPECT_EQ(distances(1000), (std::vector{0, 0, 0}));
    EXPECT_EQ(cnc_start(handle), RC_OK);
    EXPECT_EQ(distances(1000), (std::vector{0, 50'000, 0}));
    EXPECT_EQ(distances(4000), (std::vector{-80'000, 0, 0})); // that block runs now
    EXPECT_EQ(distances(4000), (std::vector{0, -50'000, 7'000}));
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    EXPECT_EQ(cnc_start(handle), RC_OK);
    EXPECT_EQ(distances(1000), (std::vector{4'000, 0}));
}

TEST(StandardController, LoadsTheDrivesOfARunningProgram)
{
    Machine machine;
    const u16 handle = machine.handle();
    const auto monitor = [&](auto& read, i16 type) {
        i32 values[4] = {};
        i16 count = 4;
        machine.controller.move_axes(1000);
        EXPECT_EQ(read(handle, type, -1, &count, values), RC_OK);
        return std::vector(values, values + count);
    };
    EXPECT_EQ(monitor(cnc_rdsvmonitor, 0), (std::vector<i32>{0, 0, 0}));
    EXPECT_EQ(monitor(cnc_rdspmonitor, 1), (std::vector<i32>{0}));
    EXPECT_EQ(cnc_start(handle), RC_OK);
    EXPECT_EQ(monitor(cnc_rdsvmonitor, 0), (std::vector<i32>{120, 0, -10})); // along X, and down
    EXPECT_EQ(monitor(cnc_rdsvmonitor, 1), (std::vector<i32>{28, 4, 6}));
    EXPECT_EQ(monitor(cnc_rdspmonitor, 0), (std::vector<i32>{500}));
    EXPECT_EQ(monitor(cnc_rdspmonitor, 1), (std::vector<i32>{25}));
    LoadElementRecord spindle[2]; // its load and its speed
    i16 count = 1;
    EXPECT_EQ(cnc_rdspmeter(handle, -1, &count, spindle), RC_OK);
    EXPECT_EQ(spindle[0].data, 25);
    EXPECT_EQ(spindle[1].data, 500);
}

TEST(StandardController, RefusesPositionsThatNoAxisCanHave)
{
    Machine machine;
    const u16 handle = machine.handle();
    constexpr i32 MOST = 999'999'999;
    for (const i32 position : {MOST, -MOST, MOST}) { // from one end to the other
        const AxisPresetRecord preset{.axis = -1, .data = {position, position, position}};
        EXPECT_EQ(cnc_wrrelpos(handle, 16, &preset), RC_OK);
    }
    for (const i32 position : {MOST + 1, INT32_MAX, INT32_MIN}) {
        const AxisPresetRecord preset{.axis = -1, .data = {1, 2, position}};
        EXPECT_EQ(cnc_wrrelpos(handle, 16, &preset), RC_DATA);
    }
    AxisPositionRecord positions;
    EXPECT_EQ(cnc_relative(handle, 1, 8, &positions), RC_OK);
    EXPECT_EQ(positions.data[0], MOST);
}
