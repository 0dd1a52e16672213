#include <kalep/tuning.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

// The controller answers more than was asked, and then less.
TEST(CuttingTuning, GetsTheValuesOfItsKeys)
{
    Machine machine;
    const u16 h = machine.handle();
    const u16 keys[13] = {3, 0xFFFF, 5};
    u16 values[3] = {1, 1, 1};
    RctPatternSelect selects[11] = {{3, 1}, {0xFFFF, 1}, {5, 1}};
    for (const u16 command : {0x2255, 0x2267})
        machine.controller.answer(command, answer_of<u32>({0x10007, 8, 9}));
    machine.expect(cnc_rct_rdCtgInfo(h, 2, keys, values), "2255() 3 65535");
    machine.expect(cnc_rct_rdPtnSlct(h, 2, selects), "2267() 3 65535");
    for (const u16 command : {0x2255, 0x2267}) machine.controller.answer(command, answer_of<u32>({6}));
    machine.expect(cnc_rct_rdCtgInfo(h, 3, keys, values), "2255() 3 65535 5");
    machine.expect(cnc_rct_rdPtnSlct(h, 3, selects), "2267() 3 65535 5");
    EXPECT_EQ(std::vector(values, values + 3), (std::vector<u16>{6, 8, 1}));
    EXPECT_EQ((std::vector{selects[0].selection, selects[1].selection, selects[2].selection}),
              (std::vector<u16>{6, 8, 1}));

    machine.expect(cnc_rct_rdCtgInfo(h, 0, keys, values), "2255()");
    machine.expect(cnc_rct_rdCtgInfo(h, 13, keys, values), "", RC_DATA);
    machine.expect(cnc_rct_rdPtnSlct(h, 11, selects), "", RC_DATA);
    machine.controller.answer(0x2255, refused(RC_MODE));
    EXPECT_EQ(cnc_rct_rdCtgInfo(h, 1, keys, values), RC_MODE);
}

TEST(CuttingTuning, SelectsPatterns)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2268, {});
    const RctPatternSelect selects[11] = {{1, 2}, {3, 0xFFFF}};
    machine.expect(cnc_rct_wrPtnSlct(h, 2, selects), "2268(2) 1 2 3 65535");
    machine.expect(cnc_rct_wrPtnSlct(h, 11, selects), "", RC_DATA);

    RctSelectedPattern pattern;
    EXPECT_EQ(cnc_rct_rdslctptnname(h, &pattern), RC_UNKNOWN);
    machine.controller.set<u32>(291, 32, 70000, 5);
    ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
    EXPECT_EQ(cnc_rct_rdslctptnname(h, &pattern), RC_OK);
    EXPECT_EQ(u32{pattern.pattern}, 70000u);
    EXPECT_EQ(u16{pattern.value}, 5);
    machine.controller.set<u32>(291, 32, 9);
    EXPECT_EQ(cnc_rct_rdslctptnname(h, &pattern), RC_NO_OPTION);
}

// Words carry the five bytes of each group, and some more at their end.
TEST(CuttingTuning, NamesEachGroup)
{
    Machine machine;
    const u16 h = machine.handle();
    RctGroupName groups[11];
    std::memset(groups, 0xA5, sizeof groups);
    for (u16 i = 0; i < 11; ++i) groups[i].number = 300 + i;
    const std::string names = std::string("\1ABCD\2EFGH", 10) + "IJ";
    machine.controller.answer(0x2263, answer_of(std::vector(names.begin(), names.end()), DATA_WORDS));
    machine.expect(cnc_rct_rdGrpName(h, 3, groups), "2263() 300 301 302");
    for (const auto& [group, number, byte, last] : {std::tuple(0, 300, 1, "D"), {1, 301, 2, "H"}}) {
        EXPECT_EQ(groups[group].number, number);
        EXPECT_EQ(groups[group].byte, byte);
        EXPECT_STREQ(groups[group].fields[3], last);
    }
    EXPECT_EQ(groups[2].byte, 0xA5);
    machine.expect(cnc_rct_rdGrpName(h, 11, groups), "", RC_DATA);
}
