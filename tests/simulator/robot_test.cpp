#include <gtest/gtest.h>

#include <kalep/robot.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(StandardController, KeepsTheSignalsOfARobot)
{
    Machine machine;
    const u16 handle = machine.handle();
    const RoboSignalRecord written[] = {{{1, 0}, 10, {'D', 'o', 'o', 'r'}}, {{0, 1}, 20, {}}};
    EXPECT_EQ(cnc_robo_wrsignals2(handle, 2, 3, 2, written), RC_OK);
    const RoboSignalName name = {"Gripper"};
    u16 count = 1;
    EXPECT_EQ(cnc_robo_wrsignalname(handle, 2, 4, &count, &name), RC_OK);
    EXPECT_EQ(count, 1);

    RoboSignalRecord read[16];
    const auto data = [&](u32 signal) { return std::string(reinterpret_cast<char*>(read[signal].data)); };
    count = 16;
    EXPECT_EQ(cnc_robo_rdsignals(handle, 0, 2, 3, &count, read), RC_OK);
    ASSERT_EQ(count, 16);
    EXPECT_EQ(read[0].bytes[0], 1);
    EXPECT_EQ(data(0), "Door");
    EXPECT_EQ(read[1].word, 20);
    EXPECT_EQ(data(1), "Gripper");
    EXPECT_EQ(read[2].word, 0);

    EXPECT_EQ(cnc_robo_clrsignals(handle), RC_OK);
    EXPECT_EQ(cnc_robo_rdsignals2(handle, 0, 2, 3, &count, read), RC_OK);
    EXPECT_EQ(count, 16);
    EXPECT_EQ(read[0].word, 0);
}
