#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

TEST(CompensationCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(92, 0, 1, 10, 19, 0, controller.table(92, 100));
    controller.set<i8>(92, 100, -1, 2, 3);
    controller.set<i32>(19, 0, 1, 2, 3, 4, 5);
    controller.answer(0x100D, answer_of<i32>({11, 12, 13, 21, 22, 23}));
    for (const u16 command : {0x2007, 0x2014}) controller.answer(command, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 18, .a1 = 10, .a2 = 12}, 0, words({0xFFFF, 2, 3})},
        {{.command = 18, .a1 = 12, .a2 = 10}, RC_NUMBER, {}},
        {{.command = 19, .a1 = 10, .a2 = 11, .data = words({4, 5})}, 0, {}},
        {{.command = 19, .a1 = 10, .a2 = 12, .data = words({4, 5})}, RC_LENGTH, {}},
        {{.command = 20}, 0, dwords({10})},
        {{.command = 222, .a1 = 1, .a2 = 2, .a3 = 2, .a4 = 1}, 0, dwords({12, 13, 21})},
        {{.command = 222, .a1 = 1, .a2 = 4, .a3 = 2, .a4 = 1}, RC_DATA, {}},
        {{.command = 223, .a1 = 1, .a2 = 3, .a3 = 2, .a4 = 1, .data = dwords({6, 7})}, 0, {}},
        {{.command = 224}, 0, dwords({1, 2, 3})},
        {{.command = 614, .a1 = 10, .a2 = 11, .a3 = 2}, 0, words({0xFFFF, 2})},
        {{.command = 615, .a1 = 10, .a2 = 11, .a3 = 2, .data = words({8, 9})}, 0, words({0})},
        {{.command = 615, .a1 = 10, .a2 = 12, .a3 = 2, .data = words({8, 9})}, RC_LENGTH, {}},
    });
    machine.posted();
    EXPECT_EQ(client.ask({.command = 223, .a1 = 1, .a2 = 1, .a3 = 2, .a4 = 3, .data = dwords({1})}),
              Response{});
    EXPECT_EQ(machine.posted(), ""); // nothing is written of a packet that fails
}

TEST(CompensationCommands, TellTheTiltedPlane)
{
    constexpr u32 FEATURES = 243;
    Machine machine;
    machine.controller.set<u32>(FEATURES, 12, 1, 2, 3);
    machine.controller.set<u16>(FEATURES, 24, 11, 12, 13, 21, 22, 23, 31, 32, 33);
    machine.controller.set<u8>(FEATURES, 42, 1);
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 633, .a1 = 1}, 0, dwords({1, 2, 3}) + words({11, 12, 13, 21, 22, 23, 31, 32, 33, 0})},
        {{.command = 633, .a1 = 2}, RC_ATTRIBUTE, {}},
    });
}
