#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

// Values with three decimals, as a client sees them.
Bytes lengths(std::initializer_list<i32> values)
{
    Bytes bytes;
    for (const i32 value : values) {
        append(bytes, value, 4);
        append(bytes, 10, 2);
        append(bytes, 3, 2);
    }
    return bytes;
}

} // namespace

TEST(ToolOffsetCommands, AnswerAsTheirFunctionsDo)
{
    using simulator::answer_of;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x1078, answer_of<i32>({-999, 3, 1, 77, 999, 3, 4}));
    controller.answer(0x0062, answer_of<i32>({10, 11, 12, 13, 14, 15, 16}));
    controller.answer(0x0061, answer_of<u8>({3}));
    for (const u16 command : {0x2098, 0x20B3}) controller.answer(command, {});
    Client client;
    ASSERT_GT(client.open(), 0);

    const u32 FOUR = static_cast<u32>(-3), NINE = static_cast<u32>(-2);
    const Bytes eight = lengths({1, 2, 3, 4, -5, -6, -7, -8});
    client.expect({
        {{.command = 9, .a1 = 7, .a2 = 8, .a3 = FOUR, .data = eight}, 0, {}},
        {{.command = 8, .a1 = 7, .a2 = 8, .a3 = FOUR}, 0, eight},
        {{.command = 8, .a1 = 8, .a2 = 8, .a3 = 1000}, 0, lengths({-8})},
        {{.command = 8, .a1 = 399, .a2 = 402, .a3 = 0}, 0, lengths({0, 0})},
        {{.command = 8, .a1 = 8, .a2 = 7, .a3 = 0}, RC_NUMBER, {}},
        {{.command = 8, .a1 = 1, .a2 = 1, .a3 = 1, .path = 2}, 0, lengths({0})},
        {{.command = 9, .a1 = 7, .a2 = 8, .a3 = FOUR, .data = lengths({1, 2, 3, 4})}, RC_LENGTH, {}},
        {{.command = 9, .a1 = 8, .a2 = 7, .a3 = FOUR, .data = eight}, RC_NUMBER, {}},
        {{.command = 10}, 0, dwords({400}) + words({2, 0x10})},
        {{.command = 200, .a1 = 5, .a3 = 1000}, 0, lengths({-999, 999}) + dwords({5})},
        {{.command = 404}, 0, dwords({10, 12, 14, 15, 16})},
        {{.command = 405}, 0, {3}},
        {{.command = 406, .a1 = 1, .a2 = 2}, 0, {}},
        {{.command = 439, .a1 = 1}, 0, {}},
    });
    // More than a request takes, and more than a packet has room for.
    Bytes hundred;
    for (i32 value = 0; value < 100; ++value) hundred = hundred + lengths({value});
    client.expect({{{.command = 9, .a1 = 201, .a2 = 300, .a3 = 2, .data = hundred}, 0, {}},
                   {{.command = 8, .a1 = 201, .a2 = 300, .a3 = 2}, 0, hundred}});
    EXPECT_TRUE(client.send(packet_of({{.command = 8, .a1 = 1, .a2 = 70, .a3 = NINE, .path = 2}})).empty());
    EXPECT_TRUE(client.send(packet_of({{.command = 8, .a1 = 1, .a2 = 0x7FFFFFFF, .a3 = NINE}})).empty());
}
