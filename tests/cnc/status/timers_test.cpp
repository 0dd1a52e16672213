#include <gtest/gtest.h>

#include <kalep/status.h>

#include "cnc/status/timers.h"
#include "support/machine.h"

using namespace kalep;
using simulator::refused;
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
    machine.expect(cnc_gettimer(machine.handle(), &timer), "", RC_NUMBER);
    machine.expect(cnc_settimer(machine.handle(), &timer), "", RC_NUMBER);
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
    const u16 h = machine.handle();
    const TimerRecord date{.type = 0, .data = {{2027, 1, 2}}}, time{.type = 1, .data = {{3, 4, 5}}};
    machine.expect(cnc_settimer(h, &date), "2009() 2027 1 2");
    machine.expect(cnc_settimer(h, &time), "200A() 3 4 5");
}

TEST(Timers, TravelWithTheirType)
{
    Machine machine;
    const u16 h = machine.handle();
    u32 values[] = {12, 3000}, read[2];
    machine.expect(cnc_wrtimer(h, 3, values), "205A(3, flags 80) 12 3000");
    machine.expect(cnc_rdtimer(h, 3, read), "0056(3, flags 80)");
    EXPECT_EQ(read[0], 12u);
    EXPECT_EQ(read[1], 3000u);

    machine.controller.answer(0x0056, refused(RC_ATTRIBUTE));
    EXPECT_EQ(cnc_rdtimer(h, 9, read), RC_ATTRIBUTE);
    EXPECT_EQ(read[0], 12u);
}

TEST(MenuSwitches, AreWrittenInRuns)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.expect(cnc_wrmenuswitch(h, 0x00F3, 0x0052), "2027(0, 1) 0 1; 2027(4, 7) 1 0 1 0");
    machine.expect(cnc_wrmenuswitch(h, -0x7FFF, -1), "2027() 1; 2027(15, 15) 1"); // the first and the last
    machine.expect(cnc_wrmenuswitch(h, -1, 0x0001), "2027(0, 15) 1 0*15");
    machine.expect(cnc_wrmenuswitch(h, 0, -1), "");
    u16 switches;
    machine.expect(cnc_rdmenuswitch(h, &switches), "1021(0, 15)");
    EXPECT_EQ(switches, 0x0001);
}

TEST(Control, StartsAndResetsThePath)
{
    Machine machine;
    const u16 h = machine.handle();
    StatInfoRecord before{}, running{}, after{};
    EXPECT_EQ(cnc_statinfo(h, &before), RC_OK);
    machine.expect(cnc_start(h), "104C()");
    EXPECT_EQ(cnc_statinfo(h, &running), RC_OK);
    machine.expect(cnc_reset(h), "0057()");
    EXPECT_EQ(cnc_statinfo(h, &after), RC_OK);
    machine.controller.answer(0x0065, {});
    machine.expect(cnc_reset2(h), "0065()");
    EXPECT_NE(running.run_state, before.run_state);
    EXPECT_EQ(after.run_state, before.run_state);
}

TEST(Control, PassesAKeyOn)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2143, simulator::Answer{});
    const u8 key[8] = {1, 2, 3, 4, 5, 6, 7, 8};
    machine.expect(cnc_sendkey(h, key), "2143() 01 02 03 04 05 06 07 08");
}
