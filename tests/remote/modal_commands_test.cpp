#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

// Fields as a client sees them, each with its size.
Bytes fields(std::initializer_list<std::pair<int, i32>> values)
{
    Bytes bytes;
    for (const auto& [size, value] : values) append(bytes, value, size);
    return bytes;
}

Bytes first(u32 size, Bytes bytes)
{
    bytes.resize(size);
    return bytes;
}

} // namespace

TEST(ModalCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const bool background : {false, true}) {
        controller.set_gcode({.background = background}, 1, 0x82);
        controller.set_value({.background = background}, 'F', 2500, 1);
        controller.keep_value({.background = background}, "X", -1500, 3);
    }
    controller.set_one_shot_gcode({}, 2, {.number = 651, .decimals = 1});
    controller.set<u32>(55, 0, 25);
    controller.set<u32>(152, 0, 5);
    controller.table(130);
    controller.set<i16>(134, 0, -2);
    controller.set<i32>(81, 0, 3, -4);
    Client client;
    ASSERT_GT(client.open(), 0);

    const u32 ALL = 0xFFFFFFFF, F = 5, X = 200;
    const Bytes x64 =
        fields({{4, 1}, {1, 'X'}, {1, 1}, {2, 0x8810}, {4, 3}, {4, static_cast<i32>(0xC0977000)}, {4, 0}});
    client.expect({
        {{.command = 33, .a1 = 1}, 0, {2, 1}},
        {{.command = 33, .a1 = ALL}, 0, first(2 * 21, {0, 0, 2, 1})},
        {{.command = 33, .a1 = ALL - 2}, 0, first(2 * 25, {0, 0, 2, 1})},
        {{.command = 33, .a1 = 1, .a2 = 3}, RC_ATTRIBUTE, {}},
        {{.command = 34, .a1 = F}, 0, fields({{4, 2500}, {2, 0xC4}, {2, 1}})},
        {{.command = 34, .a1 = 100}, 0, fields({{4, -1500}, {2, 0xC4}, {2, 0}})},
        {{.command = 150, .a1 = 1, .a2 = 1}, 0, fields({{2, 1}, {2, 0x80}, {4, 19}, {4, 0}})},
        {{.command = 150, .a1 = 102, .a2 = 1}, 0, fields({{2, 102}, {2, 0x80}, {4, 651}, {4, 1}})},
        {{.command = 151, .a1 = F, .a2 = 1}, 0, fields({{1, 'F'}, {1, 0}, {2, 0x8810}, {4, 2500}, {4, 1}})},
        {{.command = 347}, 0, fields({{4, -2}})},
        {{.command = 416}, 0, fields({{4, 3}, {4, -4}})},
        {{.command = 710}, 0, fields({{4, 5}})},
        {{.command = 783, .a1 = X, .a2 = 1, .a3 = 2}, 0, x64},
        {{.command = 783, .a1 = X, .a2 = 1}, RC_LENGTH, {}},
        {{.command = 795}, 0, fields({{4, 5}, {4, 0}})},
        {{.command = 819, .a1 = 1}, 0, first(4 + 2 * 50, {0, 0, 0, 1, 2, 1})},
        {{.command = 820, .a1 = F}, 0, first(4 + 8 * 50, fields({{4, 1}, {4, 2500}, {2, 0xC4}, {2, 1}}))},
    });
}

// Where an answer before took the room, a list is shorter or refused, and the packet goes on.
TEST(ModalCommands, MakeDoWithTheRoomThatIsLeft)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const u32 ALL = 0xFFFFFFFF;
    for (const auto& [left, size, result] :
         {std::tuple(30u, 24u, i16{RC_OK}), std::tuple(8u, 0u, i16{RC_LENGTH})}) {
        const std::vector<Response> responses =
            client.ask_all({{.command = 39, .a1 = 32, .a2 = 0x40000, .a4 = 4948 - 2 * 16 - left},
                            {.command = 150, .a1 = ALL, .a2 = 1}});
        ASSERT_EQ(responses.size(), 2u);
        EXPECT_EQ(responses[1].result, result);
        EXPECT_EQ(responses[1].data.size(), size);
    }
}
