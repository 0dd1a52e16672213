#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u32 AXES_HERE = 32; // those that a node of this kind could have

Bytes pairs(std::initializer_list<std::pair<u32, u32>> values) // with their decimals
{
    Bytes bytes;
    for (const auto& [value, decimals] : values) bytes = bytes + dwords({value}) + words({10, decimals});
    return bytes;
}

Bytes for_all_axes(Bytes of_three, u32 size)
{
    for (u32 i = 3; i < AXES_HERE; ++i)
        for (u32 bytes = 0; bytes < size; bytes += 8) of_three = of_three + pairs({{0, 0}});
    return of_three;
}

} // namespace

TEST(OperatorCommands, RestartPrograms)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x1015, answer_of<u32>({11, 12}));
    controller.answer(0x1092, answer_of<u32>({2, 3, 4, 5}));
    controller.answer(0x1091,
                      answer_of<u8>({1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0, 4, 0, 0, 0, 'M', 'S', 'T', 'B'}));
    controller.answer_unknown({});
    controller.set<u32>(14, 0, 4711);
    controller.set<u16>(308, 0, 3);
    controller.set<u16>(314, 0, 4, 5);
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();

    const Bytes codes = text({"M\0\0\0\0\0\0\1S\0\0\0\0\0\0\2T\0\0\0\0\0\0\3B\0\0\0\xFF\xFF\xFF\xFF", 32});
    client.expect({
        {{.command = 67}, 0, dwords({4711})},
        {{.command = 67, .a1 = 1}, 0, dwords({11, 12})},
        {{.command = 67, .a1 = 5}, RC_ATTRIBUTE, {}},
        {{.command = 68, .a1 = 1, .a2 = 1, .data = dwords({5, 100, 7})}, 0, {}},
        {{.command = 746}, 0, {}},
        {{.command = 804, .a1 = 2}, 0, {}},
        {{.command = 838}, 0, words({4, 5})},
        {{.command = 912}, 0, words({3})},
        {{.command = 743}, 0, {}},
        {{.command = 745}, 0, {}},
        {{.command = 790, .a1 = 'X', .a4 = 'Y'},
         0,
         text({"X\0\0\0\0\0\0\1S\0\0\0\0\0\0\2T\0\0\0\0\0\0\3Y\0\0\0\0\0\0\4", 32})},
        {{.command = 791}, 0, dwords({2})},
        {{.command = 812, .data = codes}, 0, {}},
    });
    EXPECT_EQ(machine.posted("4*i32 4*u8"_record),
              "1015(0, 34); 2020(3, 5, 7) 100; 2198(1); 2198(0, 1); 20E6(); 20E5(); "
              "1091() 0 0 0 0 88 0 0 89; 1092() 0 0 0 0; 20E4() 1 2 3 -1 77 83 84 66");
    EXPECT_EQ(client.ask({.command = 812, .data = Bytes(31)}), Response{});
}

TEST(OperatorCommands, WorkThePanel)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{7200, simulator::BYTE, {0x21}}, {9928, simulator::BYTE, {0xA0}}});
    controller.answer(0x101A, answer_of<u32>({0, 1, 2, 3, 4, 5, 6, 7, 100, 90, 100, 11, 12}));
    controller.answer(0x101B, answer_of<u32>({1, 0, 1, 1}));
    controller.answer(0x1022, answer_of<char>({'L', 'A', 'M', 'P'}));
    controller.answer_unknown({});
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();

    Bytes names = text({"\0\0\0\0\0\0\0\0LAMP", 12});
    names.resize(16 * 8);
    client.expect({
        {{.command = 92}, 0, words({0x801, 16})},
        {{.command = 93, .a1 = 0x1FFF}, 0, words({2, 10, 12, 1, 8, 9, 10, 4, 3, 5, 6, 7, 2, 0, 0, 0})},
        {{.command = 94, .a1 = 0x11, .data = words({0, 0, 0, 0, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, 0, {}},
        {{.command = 95, .a1 = 0xFFFB}, 0, words({9})},
        {{.command = 96, .a1 = 0x8001, .data = words({1})}, 0, {}},
        {{.command = 97, .a1 = 2}, 0, names},
        {{.command = 98, .a1 = 2, .data = text("12345678LAMP0001")}, 0, {}},
    });
    EXPECT_EQ(machine.posted(), "101A(); 2018() 3; 2018(8) 100; 101B(0, 15); 2019() 1; 2019(15, 15) 0; "
                                "1022(1); 2028(1, type 4) LAMP0001");
    // A name that isn't there is not written, and none before it.
    EXPECT_EQ(client.ask({.command = 98, .a1 = 3, .data = Bytes(15)}), Response{});
    EXPECT_EQ(client.ask({.command = 94, .a1 = 1, .data = Bytes(31)}), Response{});
    EXPECT_EQ(machine.posted(), "");
}

TEST(OperatorCommands, TellCompensations)
{
    Machine machine;
    std::vector<u32> rows; // 10 * row + word
    for (u32 row = 0; row < 4; ++row)
        for (u32 word = 0; word < 4; ++word) rows.push_back(10 * row + word);
    for (u16 command = 0x2D; command <= 0x34; ++command)
        machine.controller.answer(command, answer_of(rows, DATA_QUADS));
    Client client;
    ASSERT_GT(client.open(), 0);

    Bytes conversion = dwords({0, 1, 10, 11, 12}) + pairs({{20, 21}, {30, 31}});
    for (int i = 0; i < 12; ++i) conversion = conversion + pairs({{0, 0}});
    const Bytes of_axes = pairs({{10, 11}, {20, 21}, {30, 31}});
    const Bytes all_of_axes = pairs({{10, 11}, {12, 13}, {20, 21}, {22, 23}, {30, 31}, {32, 33}});
    client.expect({
        {{.command = 279}, 0, dwords({0, 2, 3}) + pairs({{10, 11}, {20, 21}})},
        {{.command = 280}, 0, dwords({0}) + for_all_axes(of_axes, 8)},
        {{.command = 281},
         0,
         dwords({0, 2, 3, 10, 12, 13}) + pairs({{20, 21}, {30, 31}, {0, 0}, {0, 0}, {0, 0}, {0, 0}})},
        {{.command = 282}, 0, dwords({0, 2, 3}) + of_axes},
        {{.command = 283}, 0, conversion},
        {{.command = 284}, 0, dwords({0, 7}) + for_all_axes(of_axes, 8)},
        {{.command = 285}, 0, dwords({0}) + for_all_axes(all_of_axes, 16)},
        {{.command = 286}, 0, dwords({0, 10, 11, 12}) + pairs({{20, 21}, {30, 31}, {0, 0}})},
    });
}

TEST(OperatorCommands, DriveTheScreens)
{
    Connected<> machine;
    machine.controller.answer_unknown({});
    const Bytes head = text("PCLD", 8);
    machine.expect({
        {{.command = 230, .a1 = 0xFFFE}, 0, {}, "2142(-2)"},
        {{.command = 681, .data = head + text("MLN=1", 9)},
         0,
         {},
         "226C(type 4) 50 43 4C 44 00 00 00 00 4D 4C 4E 3D 31 00"},
        {{.command = 681, .data = head + text("M")}, 0, {}, "226C(type 4) 50 43 4C 44 00 00 00 00 4D 00"},
        {{.command = 681, .data = head}, 0, {}, "226C(type 4) PCLD[9]"},
        {{.command = 681, .data = text("PCLD")}, RC_LENGTH, {}, ""},
        {{.command = 923, .data = words({1, 2, 3, 4})}, 0, {}, "113D() 01 00 02 00 03 00 04 00"},
        {{.command = 924, .a1 = 0xFFFE}, 0, {}, "113E(-2)"},
    });
}
