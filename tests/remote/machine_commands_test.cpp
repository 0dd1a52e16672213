#include <kalep/machine.h>

#include "remote/connected.h"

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

Bytes client_data(Connected<>& machine, const Request& request)
{
    const Response response = machine.client.ask(request);
    EXPECT_EQ(response.result, RC_OK);
    return response.data;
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

TEST(MachineCommands, SetMcodeGroupsAndContourControl)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    struct {
        u32 group = 5, mcode = 77, name_length = 7;
        char name[72] = "COOLANT";
    } group;
    controller.answer(0x1069, answer_of(std::vector{group}));
    for (const u16 command : {0x2053, 0x2054, 0x2055, 0x2089}) controller.answer(command, {});
    controller.set_parameters({{31519, simulator::TWO_WORD, {9}}});
    machine.expect({
        {{.command = 119, .a1 = 400, .a2 = 3}, 0, dwords({5, 77, 7}) + text("COOLANT", 20), "1069(400, 3)"},
        {{.command = 120, .a1 = 480, .data = dwords({5, 0x10006, ALL})}, 0, {}, "2089(480, 3) 5 65542 -1"},
        {{.command = 291}, 0, {}, "2055()"},
        {{.command = 292, .a1 = 2}, 0, words({0}), "2054(2)"},
        {{.command = 293}, 0, words({9}), ""},
        {{.command = 294, .a1 = 3}, 0, {}, "2053(3)"},
    });
}

TEST(MachineCommands, TellWhatTheKernelCounts)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u16>(249, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10);
    controller.set<u32>(310, 0, 11, 12, 13);
    controller.set<u32>(313, 108, 1);
    controller.answer(0x22B2, answer_of<u16>({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}));
    machine.expect({
        {{.command = 751, .a1 = 2}, 0, dwords({2}) + words({1, 2}), ""},
        {{.command = 751, .a1 = 12}, 0, dwords({10}) + words({1, 2, 3, 4, 5, 6, 7, 8, 9, 10}), ""},
        {{.command = 751}, RC_NUMBER, {}, ""},
        {{.command = 861, .a1 = 2}, 0, dwords({11, 12}), ""},
        {{.command = 861, .a1 = 19}, RC_UNKNOWN, {}, ""},
    });
    const Bytes answered = words({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16});
    EXPECT_EQ(client_data(machine, {.command = 871, .a1 = 77}), answered);
    controller.set<u16>(323, 0, 1, 2, 3, 4, 5, 6, 7, 8);
    controller.set<u16>(324, 0, 21, 22, 23, 24, 25, 26, 27);
    EXPECT_EQ(client_data(machine, {.command = 871, .a1 = 77}),
              words({77, 1, 2, 21, 3, 4, 5, 6, 7, 8, 22, 23, 24, 25, 26, 27}));
}

TEST(MachineCommands, ReachMemoriesInTheirUnits)
{
    constexpr CncAddress FIRST = cnc_address(56, 0x1000), SECOND = cnc_address(56, 0x2000);
    constexpr CncAddress CRAM = cnc_address(12, 0);
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{9821, simulator::BIT, {0x80}}});
    controller.set<u32>(149, 0, FIRST, 0x800);
    controller.set<u32>(245, 0, SECOND, 0x800);
    controller.set<u32>(246, 0, 0, 0);
    controller.set<u32>(204, 0, 0xC0000000);
    controller.write<u32>(CRAM + 0x1FFF8, 0x01020304, 0x05060708);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes data = {1, 2, 3, 4, 5, 6, 7, 8}, words_turned = {2, 1, 4, 3, 6, 5, 8, 7},
                turned = {4, 3, 2, 1, 8, 7, 6, 5};
    client.expect({
        // Of the C board
        {{.command = 210, .a1 = 8, .data = data}, 0, {}},
        {{.command = 209, .a1 = 8, .a2 = 8}, 0, data},
        {{.command = 209, .a1 = 7, .a2 = 8}, RC_NUMBER, {}},
        {{.command = 563, .a1 = 0, .a2 = 8, .a3 = 3}, 0, {1, 2, 3}},
        {{.command = 563, .a1 = 1, .a2 = 8, .a3 = 8}, 0, words_turned},
        {{.command = 563, .a1 = 2, .a2 = 8, .a3 = 8}, 0, turned},
        {{.command = 563, .a1 = 3, .a2 = 8, .a3 = 8}, 0, data},
        {{.command = 563, .a1 = 4, .a2 = 8, .a3 = 8}, RC_ATTRIBUTE, {}},
        {{.command = 563, .a1 = 2, .a2 = 8, .a3 = ALL}, RC_LENGTH, {}},
        {{.command = 564, .a1 = 102, .a2 = 4, .data = data}, 0, {}},
        {{.command = 563, .a1 = 100, .a2 = 4, .a3 = 8}, 0, turned},

        // EDM
        {{.command = 550, .a1 = 0x1FFF8, .a2 = 2, .a3 = 2}, 0, dwords({0x01020304, 0x05060708})},
        {{.command = 550, .a1 = 0x1FFF8, .a2 = 1, .a3 = 1}, 0, words({0x0304})},
        {{.command = 550, .a1 = 0x1FFFC, .a2 = 0, .a3 = 5}, RC_LENGTH, {8, 7, 6, 5}},
        {{.command = 550, .a1 = 0, .a2 = 0, .a3 = 0}, RC_LENGTH, {}},
        {{.command = 550, .a1 = 0, .a2 = 3, .a3 = 1}, RC_ATTRIBUTE, {}},
        {{.command = 550, .a1 = 0, .a2 = 64, .a3 = 1}, RC_ATTRIBUTE, {}},
        {{.command = 551, .a1 = 0, .a2 = 1, .data = data}, 0, dwords({4})},
        {{.command = 550, .a1 = 0, .a2 = 0, .a3 = 8}, 0, words_turned},
        {{.command = 551, .a1 = 0x1FFFC, .a2 = 2, .data = data}, RC_LENGTH, {}},
        {{.command = 551, .a1 = 0, .a2 = 0xFFFF, .data = data}, RC_ATTRIBUTE, {}},
    });
    EXPECT_EQ(client.ask({.command = 550, .a2 = 2, .a3 = 0x40000000}), Response{}); // finds no room
    EXPECT_EQ(client.ask({.command = 209, .a2 = 4097}).result, RC_LENGTH);
}

TEST(MachineCommands, ReadAndWriteParametersOfTheBoard)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x2070, {});
    const auto answer = [&](const std::vector<u8>& record) { controller.answer(0x105A, answer_of(record)); };
    const Bytes info_of_bytes = words({0, 1, 8}), info_of_pairs = words({4, 5, 260});
    machine.expect({
        {{.command = 628, .a1 = 15}, 0, info_of_bytes, ""},
        {{.command = 628, .a1 = 4000, .a2 = ALL}, 0, info_of_pairs, ""},
        {{.command = 628, .a1 = 4000}, RC_ATTRIBUTE, {}, ""},
        {{.command = 628, .a1 = 5000}, RC_NUMBER, {}, ""},
        {{.command = 626, .a1 = 1, .a3 = 0}, RC_LENGTH, {}, ""},
        {{.command = 627, .a1 = 1, .data = {0, 1, 0, 0, 9, 8, 7, 6}},
         0,
         {},
         "2070(flags 01) 01 00 00 00 09 08 07 06"},
        {{.command = 627, .a1 = 1000, .data = words({1000, 0, 1, 2})},
         0,
         {},
         "2070(flags 01) E8 03 00 00 02 00 01 00"},
        {{.command = 627, .a1 = 3000, .data = words({3000, 0, 1, 2, 3, 4})},
         0,
         {},
         "2070(flags 01) B8 0B 00 00 02 00 01 00 04 00 03 00"},
        {{.command = 627, .a1 = 1, .data = {0, 1, 0}}, RC_LENGTH, {}, ""},
    });
    answer({1, 0, 0, 0, 9, 8, 7, 6});
    EXPECT_EQ(client_data(machine, {.command = 626, .a1 = 1, .a3 = 1}), (Bytes{0, 1, 0, 0, 9, 8, 7, 6}));
    answer({0xE8, 3, 0, 0, 4, 3, 2, 1, 0xE9, 3, 0, 0, 8, 7, 6, 5});
    EXPECT_EQ(client_data(machine, {.command = 626, .a1 = 1000, .a3 = 1001}),
              words({1000, 0, 0x0102, 0x0304, 1001, 0, 0x0506, 0x0708}));
    answer({0xB8, 0xB, 0, 0, 4, 3, 2, 1, 8, 7, 6, 5});
    EXPECT_EQ(client_data(machine, {.command = 626, .a1 = 3000, .a3 = 3000}),
              words({3000, 0, 0x0102, 0x0304, 0x0506, 0x0708}));
}
