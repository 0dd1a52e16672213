#include "cnc/axes/figures.h"

#include <vector>

#include <kalep/kalep.h>

#include "support/machine.h"

namespace kalep
{

namespace
{

using namespace simulator;
using test::Machine;
using Words = std::vector<u16>;

struct Figures {
    u16 digits = 99;
    Words decimals = Words(32, 99), machine_decimals = Words(32, 99);

    i16 read(Machine& machine, i16 type)
    {
        return cnc_getfigure(machine.handle(), type, &digits, decimals.data(), machine_decimals.data());
    }
};

Words first(const Words& words, u32 count)
{
    return {words.begin(), words.begin() + count};
}

} // namespace

TEST(Figures, AxesHaveTheDecimalPlacesOfTheirUnits)
{
    Machine machine;
    machine.controller.set<u32>(2, 0, 0x30, 0x31, 0x40);
    machine.controller.set_parameters({{3104, BIT, {1}}});
    const struct {
        u32 programs, machine; // whether they have one more place
        u8 tenfold;            // bit 1
        i32 all_figures;
        i16 type;
        Words decimals, machine_decimals;
    } cases[] = {
        {0, 0, 0, 0, 0, {5, 5, 6}, {5, 5, 6}}, {1, 0, 0, 0, 0, {6, 5, 7}, {5, 5, 6}},
        {0, 1, 1, 0, 0, {5, 5, 6}, {6, 5, 7}}, {1, 0, 2, 0, 0, {6, 5, 6}, {5, 5, 5}},
        {1, 0, 2, 1, 0, {6, 5, 7}, {5, 5, 6}}, {1, 0, 0, 0, 3, {6, 5, 7}, {5, 5, 6}},
        {1, 0, 0, 0, 5, {6, 5, 7}, {6, 5, 7}}, // parameter 3104
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        machine.controller.set<u32>(40, 20, c.programs, c.machine);
        machine.controller.set<u8>(153, 5, c.tenfold);
        machine.record().options[OPTION_ALL_FIGURES] = c.all_figures;
        Figures figures;
        EXPECT_EQ(figures.read(machine, c.type), RC_OK);
        EXPECT_EQ(figures.digits, 9);
        EXPECT_EQ(first(figures.decimals, 3), c.decimals);
        EXPECT_EQ(first(figures.machine_decimals, 3), c.machine_decimals);
        EXPECT_EQ(figures.decimals[3], 99) << "the path has three axes";
    }
}

TEST(Figures, OfOneAxis)
{
    Machine machine;
    machine.controller.set<u32>(2, 0, 0x10, 0x20, 0x30);
    Figures figures;
    EXPECT_EQ(figures.read(machine, -2), RC_OK);
    EXPECT_EQ(first(figures.decimals, 2), (Words{4, 99}));
    EXPECT_EQ(first(figures.machine_decimals, 2), (Words{4, 99}));
    for (const i16 type : {-4, -33, -32768, 7}) {
        Figures none;
        EXPECT_EQ(none.read(machine, type), RC_ATTRIBUTE) << type;
        EXPECT_EQ(none.digits, 99);
        EXPECT_EQ(none.decimals[0], 99);
    }
    machine.controller.set<i32>(264, 0, 2);
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    EXPECT_EQ(figures.read(machine, -1), RC_OK);
    EXPECT_EQ(figures.decimals[0], 5);
}

TEST(Figures, OfOtherValues)
{
    Machine machine;
    machine.controller.remove_table(8);
    machine.controller.set_parameters({});
    Figures unreadable;
    EXPECT_EQ(unreadable.read(machine, 2), RC_UNKNOWN) << "without parameter 6008";
    EXPECT_EQ(unreadable.read(machine, 4), RC_UNKNOWN) << "without a feed";
    EXPECT_EQ(unreadable.read(machine, 5), RC_UNKNOWN) << "without parameter 3104";
    EXPECT_EQ(unreadable.digits, 99);

    machine.controller.set<u32>(8, 0, 1500, 2); // feed
    machine.controller.set<u32>(2, 4, 0x21);
    machine.controller.set<u32>(40, 36, 1); // the reference axis
    const struct {
        i16 type;
        u32 programs, machine; // whether they have one more place
        u32 offset_decimals;
        double short_macros;
        u16 digits, decimals, machine_decimals;
    } cases[] = {
        {1, 0, 0, 3, 0, 7, 3, 99}, {1, 1, 0, 3, 0, 6, 3, 99}, {1, 1, 0, 6, 0, 9, 6, 99},
        {1, 0, 0, 8, 0, 9, 8, 99}, {1, 0, 0, 0, 0, 4, 0, 99}, {2, 0, 0, 3, 0, 12, 3, 99},
        {2, 1, 0, 3, 1, 8, 4, 99}, {4, 1, 0, 3, 0, 9, 2, 99}, {6, 0, 1, 3, 0, 9, 4, 5},
        {6, 1, 0, 3, 0, 9, 5, 4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        machine.controller.set<u32>(40, 20, c.programs, c.machine);
        machine.controller.set<u32>(17, 8, c.offset_decimals);
        machine.controller.set_parameters({{6008, BIT, {c.short_macros}}});
        Figures figures;
        EXPECT_EQ(figures.read(machine, c.type), RC_OK);
        EXPECT_EQ(figures.digits, c.digits);
        EXPECT_EQ(figures.decimals[0], c.decimals);
        EXPECT_EQ(figures.machine_decimals[0], c.machine_decimals);
    }
}

} // namespace kalep
