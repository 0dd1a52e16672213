#include <kalep/machine.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(Conditions, StandInGroupsOfFourAxes)
{
    Machine machine({.axes = "XYZAB"});
    simulator::Controller& controller = machine.controller;
    const struct {
        i16 axis, length, result;
        std::vector<u8> data;
    } cases[] = {
        {-1, 12, RC_OK, {0x11, 0x21, 0x31, 0x41, 0x51, 0, 0, 0}},
        {-1, 11, RC_LENGTH, {}},
        {2, 5, RC_OK, {0x21}},
        {2, 4, RC_LENGTH, {}},
        {8, 5, RC_OK, {0}},
        {9, 100, RC_ATTRIBUTE, {}},
        {0, 100, RC_ATTRIBUTE, {}},
        {-2, 100, RC_ATTRIBUTE, {}},
    };
    const auto read = [&](i16 axis, i16 length, AllowCndRecord& conditions) {
        std::ranges::fill(std::as_writable_bytes(std::span(&conditions, 1)), std::byte{0x77});
        return cnc_allowcnd(machine.handle(), axis, length, &conditions);
    };
    AllowCndRecord conditions;
    EXPECT_EQ(read(-1, 100, conditions), RC_NO_OPTION);
    for (u32 axis = 0; axis < 5; ++axis) controller.set<u16>(224, 8 * axis, 0xFF01 + 0x10 * (axis + 1));
    for (const auto& c : cases) {
        SCOPED_TRACE(c.axis);
        EXPECT_EQ(read(c.axis, c.length, conditions), c.result);
        EXPECT_TRUE(std::ranges::equal(c.data, std::span(conditions.data, c.data.size())));
        EXPECT_EQ(conditions.data[c.data.size()], 0x77);
        EXPECT_EQ(conditions.axis, c.result == RC_OK ? c.axis : 0x7777);
        EXPECT_EQ(conditions.reserved, 0x7777);
    }
}

TEST(TCodeMessage, FillsItsField)
{
    Machine machine;
    char message[28] = "";
    EXPECT_EQ(cnc_rdtcodemsg(machine.handle(), message), RC_NOT_AVAILABLE);
    machine.controller.set_text(225, 27, "A MESSAGE OF 27 CHARACTERS.NEXT PATH");
    EXPECT_EQ(cnc_setpath(machine.handle(), 2), RC_OK);
    EXPECT_EQ(cnc_rdtcodemsg(machine.handle(), message), RC_OK);
    EXPECT_EQ(std::string_view(message), "A MESSAGE OF 27 CHARACTERS.");
}
