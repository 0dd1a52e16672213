#include <kalep/positions.h>
#include <kalep/status.h>

#include "core/link/queues.h"
#include "support/mortal_machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u16 AXES = 5; // of the controller

struct GroupedPositions : testing::Test {
    Machine machine;
    simulator::Controller& controller = machine.controller;
    GrpPosRecord positions[8] = {};
    u16 count = 8;
};

} // namespace

TEST_F(GroupedPositions, AreSampledFromStartToStop)
{
    controller.set<i32>(6, 8, -1234); // the machine's Y
    const u16 h = machine.handle(), other = machine.open();
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_NOT_AVAILABLE);
    EXPECT_EQ(count, 8);
    machine.posted();
    machine.expect(cnc_start_grppos(h), "005E()");
    for (u16 sample = 0; sample < 50; ++sample) {
        count = sample % 2 ? 8 : 2;
        ASSERT_EQ(cnc_rd_grppos(h, &count, positions), RC_OK);
        ASSERT_EQ(count, sample % 2 ? AXES : 2);
        for (u16 axis = 0; axis < count; ++axis) {
            ASSERT_EQ(positions[axis].word, sample);
            ASSERT_EQ(positions[axis].byte, axis);
        }
    }
    EXPECT_EQ(positions[1].values[0], static_cast<u32>(-1234));
    u32 time[2];
    for (const u16 any : {h, other}) EXPECT_EQ(cnc_rdtimer(any, 0, time), RC_BUSY);
    EXPECT_EQ(cnc_rd_grppos(other, &count, positions), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_stop_grppos(other), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(h, 1), RC_OK);
    EXPECT_EQ(cnc_stop_grppos(h), RC_OK);
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_start_grppos(other), RC_OK);
}

// Whole records are delivered, and then the end is told.
TEST_F(GroupedPositions, EndWithTheLastWholeRecord)
{
    std::string sent(AXES * sizeof(GrpPosRecord) + 2 * sizeof(GrpPosRecord) + 7, 'x');
    controller.on(0x005E, simulator::stream_of(sent));
    const u16 h = machine.handle();
    ASSERT_EQ(cnc_start_grppos(h), RC_OK);
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_OK);
    EXPECT_EQ(count, AXES);
    EXPECT_EQ(positions[4].byte, 'x');
    EXPECT_EQ(positions[4].reserved, 0);
    count = 8;
    std::ranges::fill(positions, GrpPosRecord{});
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(positions[1].word, 0x7878);
    EXPECT_EQ(positions[2].word, 0);
    count = 8;
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_END_OF_DATA);
    EXPECT_EQ(count, 8);
    EXPECT_EQ(cnc_stop_grppos(h), RC_OK);
}

TEST_F(GroupedPositions, AreWaitedForAndMayComeInParts)
{
    const u16 h = machine.handle();
    u32 polls = 0;
    controller.on(0x005E, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (polls++ == 0) {
            entry.ring_read = entry.ring_write = 0;
            entry.stream_state = 1;
        }
        const std::byte part[7] = {std::byte(polls)};
        if (polls > 11'000) stream_ring_write(entry, part);
        return {};
    });
    ASSERT_EQ(cnc_start_grppos(h), RC_OK);
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_OK);
    EXPECT_EQ(count, AXES);
}

TEST(GroupedPositionsInVain, AreNotWaitedForWithoutASimulator)
{
    test::MortalMachine machine;
    const u16 h = machine.handle();
    GrpPosRecord positions[8];
    u16 count = 8;
    ASSERT_EQ(cnc_start_grppos(h), RC_OK);
    machine.at_next_sleep([&] { machine.kill(); });
    EXPECT_EQ(cnc_rd_grppos(h, &count, positions), RC_SIMULATOR_GONE);
}

TEST_F(GroupedPositions, AreKeptUntilSomebodyReadsThem)
{
    using namespace test;
    const u16 h = machine.handle();
    const struct {
        i16(KALEP_CALL* start)(u16);
        i16(KALEP_CALL* stop)(u16);
        std::function<i16()> read;
        const char *started, *stopped;
    } generations[] = {
        {cnc_start_grppos2, cnc_stop_grppos2, [&] { return cnc_rd_grppos2(h, &count, positions, 0); },
         "0075()", "007A()"},
        {cnc_start_grppos3, cnc_stop_grppos3, [&] { return cnc_rd_grppos3(h, &count, positions); }, "0078()",
         "0079()"},
    };
    for (const auto& [start, stop, read, started, stopped] : generations) {
        count = 8;
        EXPECT_EQ(read(), RC_UNKNOWN);
        EXPECT_EQ(count, AXES);
        machine.expect(start(h), started);
        platform::sleep(simulator::PositionSampler::CYCLE);
        count = 8;
        EXPECT_EQ(read(), RC_OK);
        EXPECT_EQ(count, AXES);
        EXPECT_EQ(positions[4].byte, 4);
        EXPECT_EQ(positions[4].values[0], controller.get<u32>(6, 8 * 4));
        EXPECT_EQ(positions[5].byte, 0);
        EXPECT_EQ(read(), RC_UNKNOWN) << "it has been read";
        machine.expect(stop(h), stopped);
        platform::sleep(100);
        EXPECT_EQ(read(), RC_UNKNOWN);
    }

    controller.set<u32>(192, 36 + 16, 5, 6, 7, 8);
    for (const auto& [mode, first] : {std::pair(1, 5u), {2, 7u}}) {
        count = 2;
        EXPECT_EQ(cnc_rd_grppos2(h, &count, positions, mode), RC_OK);
        const auto& values = positions[1].values;
        EXPECT_EQ(std::vector(values, values + 4), (std::vector{first, first + 1, first, first + 1}));
    }
    EXPECT_EQ(cnc_rd_grppos2(h, &count, positions, 3), RC_UNKNOWN);
    EXPECT_EQ(cnc_rd_grppos2(h, &count, positions, -1), RC_UNKNOWN);
}

TEST(GroupedAxes, BelongToTheirPaths)
{
    using namespace simulator;
    Machine machine({.paths = 3});
    Controller& controller = machine.controller;
    u16 count = 8;
    const u16 h = machine.handle();
    GrpAxisInfo axes[8] = {};
    EXPECT_EQ(cnc_rd_grpaxisinfo(h, &count, axes), RC_UNKNOWN) << "no such parameter";
    EXPECT_EQ(count, 8);
    controller.set_parameters({{24855, TWO_WORD | PER_AXIS, {1, 2, 0x50003, 4, 5, 6, 7}}});
    EXPECT_EQ(cnc_rd_grpaxisinfo(h, &count, axes), RC_OK);
    EXPECT_EQ(count, 7);
    const u16 expected[][2] = {{1, 1}, {1, 2}, {1, 3}, {2, 4}, {2, 5}, {3, 6}, {3, 7}, {0, 0}};
    for (u32 axis = 0; axis < std::size(expected); ++axis) {
        EXPECT_EQ(axes[axis].path, expected[axis][0]);
        EXPECT_EQ(axes[axis].word, expected[axis][1]);
    }
    std::ranges::fill(axes, GrpAxisInfo{});
    count = 4;
    EXPECT_EQ(cnc_rd_grpaxisinfo(h, &count, axes), RC_OK);
    EXPECT_EQ(axes[3].path, 2);
    EXPECT_EQ(axes[4].path, 0);
}
