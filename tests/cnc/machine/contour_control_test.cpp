#include <kalep/machine.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(ContourControl, AsksForItsTuning)
{
    Machine machine;
    const u16 h = machine.handle();
    u16 level = 7;
    machine.expect(cnc_hpccattune(h, 2, &level), "2054(2)", RC_NOT_AVAILABLE);
    EXPECT_EQ(level, 0);
    for (const u16 command : {0x2053, 0x2055}) machine.controller.answer(command, {});
    machine.expect(cnc_hpccselfine(h, 3), "2053(3)");
    machine.expect(cnc_hpccatset(h), "2055()");
    machine.controller.set_parameters({{31519, simulator::TWO_WORD, {9}}});
    EXPECT_EQ(cnc_hpccactfine(h, &level), RC_OK);
    EXPECT_EQ(level, 9);
    EXPECT_EQ(cnc_rdexecmcode(h, 0, 0, 0), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_rdrstrmcode(h, 0, 0, 0), RC_NOT_AVAILABLE);
}
