#include <kalep/programs.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(Directory, TellsHowManyFoldersBelongToTheController)
{
    Machine machine;
    u16 count = 7;
    EXPECT_EQ(cnc_getsysfolder_num(machine.handle(), &count), RC_UNKNOWN);
    machine.controller.set<u16>(165, 0, 4);
    EXPECT_EQ(cnc_getsysfolder_num(machine.handle(), &count), RC_OK);
    EXPECT_EQ(count, 4);
}
