#include <gtest/gtest.h>

#include <kalep/status.h>

#include "cnc/status/timers.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(Clock, IsReadAsDateAndAsTime)
{
    Machine machine;
    using namespace std::chrono;
    machine.controller.set_clock(sys_days{2026y / 12 / 22} + 23h + 58min + 7s);
    TimerRecord timer{.type = 0};
    EXPECT_EQ(cnc_gettimer(machine.handle(), &timer), RC_OK);
    EXPECT_EQ(timer.data.date.year, 2026);
    EXPECT_EQ(timer.data.date.month, 12);
    EXPECT_EQ(timer.data.date.day, 22);
    timer.type = 1;
    EXPECT_EQ(cnc_gettimer(machine.handle(), &timer), RC_OK);
    EXPECT_EQ(timer.data.time.hour, 23);
    EXPECT_EQ(timer.data.time.minute, 58);
    EXPECT_EQ(timer.data.time.second, 7);

    timer.type = 2;
    EXPECT_EQ(cnc_gettimer(machine.handle(), &timer), RC_NUMBER);
    EXPECT_EQ(cnc_settimer(machine.handle(), &timer), RC_NUMBER);
    EXPECT_TRUE(machine.controller.posted.empty());
}

TEST(Clock, IsNotInventedWhereThereIsNone)
{
    Machine machine;
    machine.controller.remove_table(70);
    TimerRecord timer{.type = 0};
    EXPECT_EQ(cnc_gettimer(machine.handle(), &timer), RC_UNKNOWN);
    EXPECT_EQ(timer.data.date.year, 0);
}

TEST(Clock, IsSetByOneRequestEach)
{
    Machine machine;
    const struct {
        TimerRecord timer;
        u16 command;
    } cases[] = {{{.type = 0, .data = {{2027, 1, 2}}}, 0x2009}, {{.type = 1, .data = {{3, 4, 5}}}, 0x200A}};
    for (const auto& c : cases) {
        machine.handle();
        machine.controller.posted.clear();
        EXPECT_EQ(cnc_settimer(machine.handle(), &c.timer), RC_OK);
        ASSERT_EQ(machine.controller.posted.size(), 1u);
        const simulator::Posted& posted = machine.controller.posted.front();
        EXPECT_EQ(posted.entry.command, c.command);
        EXPECT_EQ(posted.kind, 1);
        const u16* values = &c.timer.data.date.year;
        EXPECT_EQ(posted.data<u32>(), (std::vector<u32>{values[0], values[1], values[2]}));
    }
}

TEST(Timers, TravelWithTheirType)
{
    Machine machine;
    machine.controller.answer(0x0056, simulator::answer_of<u32>({12, 3000}));
    machine.controller.answer(0x205A, {});
    u32 values[2];
    EXPECT_EQ(cnc_rdtimer(machine.handle(), 3, values), RC_OK);
    EXPECT_EQ(values[0], 12u);
    EXPECT_EQ(values[1], 3000u);
    EXPECT_EQ(machine.controller.posted.back().entry.arg1, 3u);
    EXPECT_EQ(machine.controller.posted.back().entry.flags, 0x80);

    EXPECT_EQ(cnc_wrtimer(machine.handle(), 1, values), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().data<u32>(), (std::vector<u32>{12, 3000}));

    machine.controller.answer(0x0056, {.status = 4});
    values[0] = 77;
    EXPECT_EQ(cnc_rdtimer(machine.handle(), 9, values), RC_ATTRIBUTE);
    EXPECT_EQ(values[0], 77u);
}

TEST(MenuSwitches, AreWrittenInRuns)
{
    Machine machine;
    using Run = std::vector<u32>; // first, last, states
    const struct {
        u16 mask, values;
        std::vector<Run> runs;
    } cases[] = {
        {0x00F3, 0x0052, {{0, 1, 0, 1}, {4, 7, 1, 0, 1, 0}}},
        {0x8001, 0xFFFF, {{0, 0, 1}, {15, 15, 1}}},
        {0xFFFF, 0x0001, {{0, 15, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}}},
        {0x0000, 0xFFFF, {}},
    };
    for (const auto& c : cases) {
        machine.handle();
        machine.controller.posted.clear();
        EXPECT_EQ(cnc_wrmenuswitch(machine.handle(), static_cast<i16>(c.mask), static_cast<i16>(c.values)),
                  RC_OK);
        std::vector<Run> runs;
        for (const simulator::Posted& posted : machine.controller.posted) {
            runs.push_back({posted.entry.arg1, posted.entry.arg2});
            for (u32 state : posted.data<u32>()) runs.back().push_back(state);
        }
        EXPECT_EQ(runs, c.runs) << c.mask;
    }
    u16 switches;
    EXPECT_EQ(cnc_rdmenuswitch(machine.handle(), &switches), RC_OK);
    EXPECT_EQ(switches, 0x0001);
}

TEST(Control, StartsAndResetsThePath)
{
    Machine machine;
    StatInfoRecord before{}, running{}, after{};
    EXPECT_EQ(cnc_statinfo(machine.handle(), &before), RC_OK);
    EXPECT_EQ(cnc_start(machine.handle()), RC_OK);
    EXPECT_EQ(cnc_statinfo(machine.handle(), &running), RC_OK);
    EXPECT_EQ(cnc_reset(machine.handle()), RC_OK);
    EXPECT_EQ(cnc_statinfo(machine.handle(), &after), RC_OK);
    EXPECT_NE(running.run_state, before.run_state);
    EXPECT_EQ(after.run_state, before.run_state);
}
