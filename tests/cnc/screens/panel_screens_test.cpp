#include <gtest/gtest.h>

#include <kalep/screens.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(PanelScreens, TellTheControllerWhatIsShown)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x113D, {});
    machine.controller.answer(0x113E, {});
    const u8 info[] = {1, 2, 3, 4, 5, 6, 7, 0xFF};
    machine.expect(cnc_panx_setcurscrninfo(h, info), "113D() 01 02 03 04 05 06 07 FF");
    machine.expect(cnc_panx_stopgetofsnumfromvdf(h, -2), "113E(-2)");
}
