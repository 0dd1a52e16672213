#include <kalep/screens.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(CurrentScreen, IsSelectedAndRead)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x2142, 0x104B}) controller.answer(command, {});
    const u16 h = machine.handle();
    machine.expect(cnc_setcurscrn(h, -2), "2142(-2)");
    machine.expect(cnc_startnccmd(h), "104B(1)");
    machine.expect(cnc_stopnccmd(h), "104B()");

    u16 mode = 9;
    controller.answer(0x0011, simulator::refused(RC_REJECTED));
    machine.expect(cnc_getdspmode(h, &mode), "0011()", RC_REJECTED);
    EXPECT_EQ(mode, 9);
    controller.answer(0x0011, simulator::answer_of<u16>({3, 4}));
    machine.expect(cnc_getdspmode(h, &mode), "0011()");
    EXPECT_EQ(mode, 3);
}
