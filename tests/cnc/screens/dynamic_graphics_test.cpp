#include <numeric>

#include <kalep/screens.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr CncAddress RING = cnc_address(COMMON_AREA, 0xBF400);
constexpr CncAddress WORDS = cnc_address(COMMON_AREA, 0xBFFE8);
constexpr CncAddress READ = cnc_address(COMMON_AREA, 0xBFFF8), WRITTEN = cnc_address(COMMON_AREA, 0xBFFFC);
constexpr u32 SIZE = 8; // of the ring
constexpr u32 POSITIONS = 185;

// Path 2 draws, and the position is that of path 1.
struct DynamicGraphics : testing::Test {
    Machine machine;

    DynamicGraphics()
    {
        machine.controller.set<u32>(POSITIONS, 0, machine.controller.table(POSITIONS, 8));
        machine.controller.write<u32>(WORDS, 77, SIZE, 0, 1);
    }
};

} // namespace

TEST_F(DynamicGraphics, RunOnTheirOwnPath)
{
    for (const u16 command : {0x10D6, 0x0071, 0x21A2}) machine.controller.answer(command, {});
    const u16 h = machine.handle();
    machine.expect(cnc_startdyngrph(h), "10D6(77, path 2)");
    machine.expect(cnc_stopdyngrph(h), "0071(path 2)");
    machine.expect(cnc_data_copy(h, 1, 2, 6), "21A2(0, 1, 6)");
    for (const u16 kind : {0, 7}) machine.expect(cnc_data_copy(h, 1, 2, kind), "", RC_ATTRIBUTE);
    for (const auto& [first, second] : {std::pair(1, 1), {2, 2}, {2, 1}, {0, 2}, {1, 17}})
        machine.expect(cnc_data_copy(h, first, second, 0), "", RC_DATA);

    machine.controller.set<u32>(POSITIONS, 8, 1, 2, 3, 4, 5, 6, 7);
    u32 position[6];
    EXPECT_EQ(cnc_rdactpos_w(h, 24, position), RC_OK);
    EXPECT_EQ(position[5], 6u);
    EXPECT_EQ(cnc_rdactpos_w(h, 20, position), RC_LENGTH);
    u16 path, most;
    EXPECT_EQ(cnc_getpath(h, &path, &most), RC_OK);
    EXPECT_EQ(path, 1);
}

TEST_F(DynamicGraphics, AreMissingOnMostControllers)
{
    machine.controller.write<u32>(WORDS, 77, SIZE, 0, 0xFFFFFFFF);
    const u16 h = machine.handle();
    i16 count = 1;
    u8 commands[1];
    u32 position[6];
    machine.expect(cnc_startdyngrph(h), "", RC_NO_OPTION);
    machine.expect(cnc_stopdyngrph(h), "", RC_NO_OPTION);
    machine.expect(cnc_data_copy(h, 1, 1, 0), "", RC_NO_OPTION);
    machine.expect(cnc_rdgrphcmd(h, &count, commands), "", RC_NO_OPTION);
    machine.expect(cnc_rdactpos_w(h, 0, position), "", RC_NO_OPTION);
}

TEST_F(DynamicGraphics, CommandsAreTakenOutOfTheRing)
{
    const u16 h = machine.handle();
    for (u32 i = 0; i < SIZE; ++i) machine.controller.write<u8>(RING + i, i);
    const struct {
        u32 read, written;
        i16 wanted, result, came;
        u32 next;
    } cases[] = {
        {3, 3, 5, RC_OK, 0, 3},       // empty
        {2, 6, 3, RC_OK, 3, 5},       //
        {2, 6, 7, RC_OK, 4, 6},       //
        {6, 3, 7, RC_OK, 5, 3},       // goes on at the start
        {6, 3, 2, RC_OK, 2, 0},       // ends at the end
        {2, 6, 0, RC_LENGTH, 0, 2},   //
        {2, 6, -1, RC_LENGTH, -1, 2}, //
        {2, 6, SIZE, RC_LENGTH, SIZE, 2}, {SIZE, 6, 3, RC_UNKNOWN, 0, SIZE}, {2, SIZE, 3, RC_UNKNOWN, 0, 2},
    };
    for (const auto& expected : cases) {
        machine.controller.write<u32>(READ, expected.read);
        machine.controller.write<u32>(WRITTEN, expected.written);
        i16 count = expected.wanted;
        std::vector<u8> commands(SIZE, 0xEE), wanted(SIZE, 0xEE);
        EXPECT_EQ(cnc_rdgrphcmd(h, &count, commands.data()), expected.result);
        EXPECT_EQ(count, expected.came);
        EXPECT_EQ(machine.controller.read<u32>(READ), expected.next);
        for (i16 i = 0; expected.result == RC_OK && i < count; ++i) wanted[i] = (expected.read + i) % SIZE;
        EXPECT_EQ(commands, wanted);
    }
}
