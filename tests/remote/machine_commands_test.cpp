#include <kalep/machine.h>

#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u32 ALL = 0xFFFFFFFF;

Bytes zeros(u32 count)
{
    return Bytes(count);
}

} // namespace

TEST(MachineCommands, TellConditionsAndSafetyFunctions)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u16>(224, 0, 0x0102);
    controller.set<i32>(141, 0, 1, 2, 3, 4);
    controller.answer(0x0066, answer_of<u32>({7, 1, 2, 3, 4, 5}));
    controller.answer(0x0067, answer_of<u32>({1, 2}, DATA_PAIRS));
    controller.answer(0x0068, answer_of<u8>({1}, DATA_BYTES_4));
    controller.answer(0x006D, answer_of<SafetySts2Record>({{{1, 2}, {3, 4}, {5}}}, DATA_BYTES_4));
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes one = dwords({0x3FF00000, 0}), two = dwords({0x40000000, 0});
    const Bytes three = dwords({0x40080000, 0}), four = dwords({0x40100000, 0});
    client.expect({
        {{.command = 302, .a1 = 1}, 0, words({0x0102})},
        {{.command = 302, .a1 = ALL}, 0, words({0x0102}) + zeros(2 * 31)},
        {{.command = 302, .a1 = 33}, RC_ATTRIBUTE, {}},
        {{.command = 713, .a1 = 1}, 0, dwords({7, 1, 2, 3, 4, 5})},
        {{.command = 714, .a1 = 5, .a2 = 3}, 0, dwords({1, 2})},
        {{.command = 715, .a1 = 9}, 0, {}},
        {{.command = 716, .a1 = 1, .a2 = 1, .a3 = 2}, 0, one + two + three + four},
        {{.command = 716, .a1 = 1, .a2 = 1, .a3 = 4}, RC_END_OF_DATA, {}}, // a path of three axes
        {{.command = 716, .a1 = 4, .a2 = 1, .a3 = 1}, RC_UNKNOWN, {}},
        {{.command = 717, .a1 = 1, .a2 = 1, .a3 = 1}, 0, one + two + words({3, 4}) + Bytes{5, 0, 0, 0}},
        {{.command = 717, .a1 = 2, .a2 = 2, .a3 = 1}, RC_NUMBER, {}},
    });
    EXPECT_EQ(client.ask({.command = 713, .a1 = 247}), Response{}); // finds no room
}
