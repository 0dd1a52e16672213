#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using test::append;
using test::Bytes;
using test::Client;
using test::Machine;
using test::Request;
using test::operator+;

namespace
{

// Fields as a client sees them, each with its size; an f64 is the upper half of one whose lower half is 0.
Bytes fields(std::initializer_list<std::pair<int, u32>> values)
{
    Bytes bytes;
    for (const auto& [size, value] : values) {
        append(bytes, value, std::min(size, 4));
        if (size == 8) append(bytes, 0, 4);
    }
    return bytes;
}

Bytes padded(std::string_view text, u32 size)
{
    Bytes bytes(text.begin(), text.end());
    bytes.resize(size);
    return bytes;
}

constexpr u32 ONE = 0x3FF00000, TWO = 0x40000000, THREE = 0x40080000; // upper halves

} // namespace

TEST(MacroCommands, AnswerAsTheirFunctionsDo)
{
    using simulator::answer_of;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u32 names = 250;
    controller.set<u32>(154, 8, controller.table(names));
    controller.set_text(names, 32, "WIDTH");
    controller.answer(0x0069, answer_of<u32>({1, 9, 5}));
    controller.set<u8>(123, 0, 0, 0, 1); // P-code macros of kind 0
    controller.answer(0x108A, answer_of<f64>({2, 3}));
    controller.answer(0x105D, answer_of<i32>({7, 0, 8, 1}, DATA_PAIRS));
    for (const u16 command : {0x20E2, 0x20FD, 0x20FE, 0x222F})
        controller.answer(command, {.type = DATA_DOUBLES, .length = -2});
    controller.answer(0x2072, {.type = DATA_PAIRS, .length = -1});
    for (const u16 command : {0x10A1, 0x10A2}) controller.answer(command, answer_of<f64>({1}));
    controller.set_parameters({{9896, simulator::BYTE, {0x10}}, {9935, simulator::BYTE, {0x20}}});
    const CncAddress variables = cnc_address(12, 0x80000);
    controller.set<u32>(168, 4, variables, 0, variables, 3); // word variables
    controller.set<u32>(261, 4, variables + 0x100, 10, 8);
    controller.write<f64>(variables + 0x100, 3);
    Client client;
    ASSERT_GT(client.open(), 0);

    const Bytes doubles = fields({{8, ONE}, {8, TWO}});
    client.expect({
        {{.command = 22,
          .a1 = 500,
          .a2 = 501,
          .data = fields({{4, 15}, {2, 10}, {2, 1}, {4, 2}, {2, 10}, {2, 0}})},
         0,
         {}},
        {{.command = 22, .a1 = 500, .a2 = 502, .data = fields({{4, 15}, {2, 10}, {2, 1}})}, RC_LENGTH, {}},
        {{.command = 21, .a1 = 500, .a2 = 501},
         0,
         fields({{4, 150000000}, {2, 10}, {2, 8}, {4, 200000000}, {2, 10}, {2, 8}})},
        {{.command = 21, .a1 = 501, .a2 = 500}, RC_NUMBER, {}},
        {{.command = 23}, 0, fields({{4, 33}, {4, 1}})},
        {{.command = 168, .a1 = 501, .data = doubles}, 0, fields({{4, 2}})},
        {{.command = 167, .a1 = 501, .a2 = 2}, 0, doubles},
        {{.command = 167, .a1 = 999, .a2 = 2}, 0, fields({{8, 0}})}, // there is one only
        {{.command = 629, .a1 = 501, .a2 = 2}, 0, doubles + padded("WIDTH", 32) + padded("", 32)},
        {{.command = 671, .data = padded("WIDTH", 5)}, 0, fields({{4, 501}, {2, 0xFFFF}})},
        // P-code macros
        {{.command = 45, .a1 = 100, .a2 = 101},
         0,
         fields({{4, 7}, {2, 10}, {2, 0}, {4, 8}, {2, 10}, {2, 1}})},
        {{.command = 46, .a1 = 100, .a2 = 100, .data = fields({{4, 7}, {2, 10}, {2, 0}})}, 0, {}},
        {{.command = 47}, 0, fields({{4, 33}, {4, 100}, {4, 500}, {4, 0}, {4, 0}, {2, 1}, {2, 1}})},
        {{.command = 231},
         0,
         fields({{4, 33}, {4, 100}, {4, 500}, {4, 0}, {4, 0}, {4, 3}, {2, 1}, {2, 1}, {2, 2}, {2, 0}})},
        {{.command = 169, .a1 = 100, .a2 = 2}, 0, fields({{8, TWO}, {8, THREE}})},
        {{.command = 170, .a1 = 100, .data = doubles}, 0, fields({{4, 2}})},
        {{.command = 301, .a1 = 20001, .a2 = 20002, .data = fields({{2, 5}, {2, 6}})}, 0, {}},
        {{.command = 300, .a1 = 20000, .a2 = 20005}, 0, fields({{2, 0}, {2, 5}, {2, 6}})},
        {{.command = 793, .a1 = 10000, .a2 = 1}, 0, fields({{4, 1}, {8, THREE}})},
        {{.command = 814, .a1 = 10000, .a2 = 2, .data = doubles}, 0, fields({{4, 2}})},
        // Real-time macros
        {{.command = 475}, 0, fields({{4, 9}})},
        {{.command = 478}, 0, fields({{4, 5}})},
        {{.command = 476, .a1 = 1, .a2 = 1}, 0, fields({{8, ONE}})},
        {{.command = 479, .a1 = 1, .a2 = 1}, 0, fields({{8, ONE}})},
        {{.command = 477, .a1 = 1, .data = doubles}, 0, fields({{4, 2}})},
        {{.command = 480, .a1 = 1, .data = doubles}, 0, fields({{4, 2}})},
    });
}

// These clients don't learn how many values were written.
TEST(MacroCommands, TellThatSomeValuesWereNotWritten)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u8>(123, 0, 0, 0, 1);
    controller.answer(0x108A, simulator::answer_of<f64>({1}));
    for (const u16 command : {0x2008, 0x2072})
        controller.on(command, [](const KernelQueueEntry& entry) { // up to #531
            if (entry.arg1 > 531) return simulator::refused(RC_NUMBER);
            return simulator::Answer{.type = DATA_PAIRS,
                                     .length = static_cast<i16>(entry.arg1 - entry.arg2 - 1)};
        });
    Client client;
    ASSERT_GT(client.open(), 0);
    for (const u16 command : {22, 46})
        client.expect({
            {{.command = command, .a1 = 500, .a2 = 531, .data = Bytes(32 * 8)}, 0, {}},
            {{.command = command, .a1 = 500, .a2 = 532, .data = Bytes(33 * 8)}, RC_NUMBER, {}},
        });
}

// Whatever a client wants or announces, no more is read or written than it sent or has room for.
TEST(MacroCommands, RefuseWhatDoesNotFit)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const u32 MOST = 0xFFFFFFFF;
    const Request requests[] = {
        {.command = 21, .a1 = 100, .a2 = 0x10000},
        {.command = 167, .a1 = 500, .a2 = 0x20000001},
        {.command = 629, .a1 = 500, .a2 = MOST},
        {.command = 629, .a1 = 500, .a2 = 0x20000000},
        {.command = 814, .a1 = 10000, .a2 = 2, .data = fields({{8, ONE}})},
    };
    for (const Request& request : requests)
        EXPECT_TRUE(client.send(test::packet_of({request})).empty()) << request.command;
}
