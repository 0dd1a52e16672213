#include "cnc/laser/feedback_machine.h"
#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using namespace kalep::simulator;

namespace
{

struct LaserWithSettings : LaserMachine {
    LaserWithSettings()
        : LaserMachine({{15093, WORD, {1}},
                        {15092, WORD, {2}},
                        {15040, WORD, {3}},
                        {15041, WORD, {4}},
                        {15042, WORD, {5}},
                        {15080, WORD, {6}},
                        {15081, WORD, {7}},
                        {15083, WORD, {8}},
                        {15087, TWO_WORD, {70000}},
                        {15100, WORD, {9}},
                        {15136, WORD, {10}},
                        {15135, WORD, {11}},
                        {15002, BIT, {0}},
                        {15000, BIT, {0}},
                        {15530, REAL, {1.5e9}},
                        {15531, REAL, {-2e9}},
                        {15532, REAL, {12e9}},
                        {15160, BIT, {2}}})
    {
    }
};

} // namespace

TEST(LaserSettingCommands, ReadAndWriteSettings)
{
    Connected<LaserWithSettings> machine;
    const Bytes duty = words({2, 0, 2, 0, 0, 0, 0, 0, 0}), gas = words({13, 9, 0, 10, 11, 0, 0, 0, 0}),
                edges = words({7, 3, 4, 5, 0, 0, 0, 0, 0}),
                piercing = words({15, 6, 7, 8}) + dwords({70000, 0, 0}),
                displacement = words({3, 0}) + dwords({1500}) + words({3, 0xFF00}) + dwords({0, 0});
    machine.client.expect({
        {{.command = 585}, 0, duty},
        {{.command = 587}, 0, gas},
        {{.command = 589}, 0, edges},
        {{.command = 591}, 0, piercing},
        {{.command = 593}, 0, displacement},
        {{.command = 595}, 0, words({0})},
        {{.command = 597}, 0, words({0})},
    });

    // Each write changes one thing, which the next read shows.
    const Bytes new_duty = words({2, 0, 99, 0, 0, 0, 0, 0, 0}), new_gas = words({13, 1, 0, 2, 3, 0, 0, 0, 0}),
                new_edges = words({7, 1, 2, 3, 0, 0, 0, 0, 0}),
                new_piercing = words({15, 4, 5, 6}) + dwords({70001, 0, 0}),
                new_displacement =
                    words({3, 0}) + dwords({static_cast<u32>(-1999)}) + words({3, 0xFF00}) + dwords({0, 0});
    machine.client.expect({
        {{.command = 586, .data = new_duty}, 0, {}},
        {{.command = 588, .data = new_gas}, 0, {}},
        {{.command = 590, .data = new_edges}, 0, {}},
        {{.command = 592, .data = new_piercing}, 0, {}},
        {{.command = 594, .data = new_displacement}, 0, {}},
        {{.command = 596, .a1 = 1}, 0, {}},
        {{.command = 598, .a1 = 1}, 0, {}},
        {{.command = 585}, 0, new_duty},
        {{.command = 587}, 0, new_gas},
        {{.command = 589}, 0, new_edges},
        {{.command = 591}, 0, new_piercing},
        {{.command = 593}, 0, new_displacement},
        {{.command = 595}, 0, words({1})},
        {{.command = 597}, 0, words({1})},
        {{.command = 596, .a1 = 2}, RC_DATA, {}},
        {{.command = 588, .data = words({2, 0, 0, 0, 0, 0, 0, 0, 0})}, RC_DATA, {}},
    });
    machine.posted();
    machine.expect_failure({.command = 592, .data = new_duty}, PacketError::no_data);
}

TEST(LaserSettingCommands, TellTheUnit)
{
    Connected<LaserWithSettings> machine;
    path_block(machine.record()).laser_bits_29900 = 3;
    for (const u16 command : {0x21BD, 0x21C3, 0x2224}) machine.controller.answer(command, {});
    machine.controller.answer(0x228A, answer_of<i16>({1, -1}));
    machine.controller.answer(0x228D, answer_of<char>({'A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 0, 0, 0, 0}));
    machine.expect(
        {
            {{.command = 350, .a1 = 29, .data = dwords({70000, 8})}, 0, {}, "21C3(29) 70000 8"},
            {{.command = 350, .a1 = 0xFFFFFFFF, .data = dwords({70000, 8})}, RC_NUMBER, {}, ""},
            {{.command = 602, .a1 = 3}, 0, {}, "21BD() 3 0 0 0"},
            {{.command = 726, .a1 = 2, .a2 = 5, .a3 = 3}, 0, dwords({1, 0xFFFFFFFF}), "228A(5, 3, 1)"},
            {{.command = 726, .a1 = 7, .a2 = 5, .a3 = 3}, RC_ATTRIBUTE, {}, ""},
            {{.command = 903, .a1 = 1, .a2 = 2}, 0, text("ABCDEF", 7) + text("GH", 7), "228D(1, 2)"},
            {{.command = 905, .data = words({1, 2})}, 0, {}, "2224() 1 2 0*14"},
        },
        "16*i16"_record);
    machine.expect_failure({.command = 726, .a1 = 2, .a3 = 0xFFFF}, PacketError::no_room);
    machine.expect_failure({.command = 905, .data = words({1})}, PacketError::no_data);
}

TEST(LaserSettingCommands, ReadPowerFeedback)
{
    Connected<PowerFeedbackMachine> machine;
    const auto ask = [](std::initializer_list<u32> selector) {
        return Request{.command = 254, .data = words(selector)};
    };
    constexpr u32 OPEN = 0xFFFF;
    machine.client.expect({
        {ask({6, 15, 1, 2, 8, 9, 2}), 0,
         words({6, 15, 1, 2, 8, 9, 2}) + words({6000, 7000}) + words({6101, 6102, 7101, 7102}) +
             words({6208, 6209, 7208, 7209}) + words({6381, 6382, 6391, 6392, 7381, 7382, 7391, 7392})},
        // Tables that aren't selected are 0, and so are bits without a table.
        {ask({3, 0x14, 0, 0, 5, 5, 1}), 0, words({3, 4, 0, 0, 5, 5, 1}) + words({0, 0, 3205, 0})},
        {ask({8, 15, 0, 0, 0, 0, 1}), RC_NUMBER, {}},
        {ask({6, 15, 0, 0, 0, 0, 3}), RC_LENGTH, {}},
        {ask({0, 1, 10, 10, 0, 0, 1}), RC_NUMBER, {}},
        {ask({0, 1, 0, 10, 0, 0, 1}), RC_NUMBER, {}},
        {ask({0, 1, 0, 0, 0xFFFE, 0, 1}), RC_NUMBER, {}},
        {ask({0, 1, 0, 0, 5, 4, 1}), RC_NUMBER, {}},
    });
    const Bytes all = machine.client.ask(ask({0, 15, OPEN, 77, OPEN, 77, 8})).data;
    ASSERT_EQ(all.size(), 14u + 2 * 8 * 11 * 11);
    EXPECT_EQ(word_at(all, 6), 9);
    EXPECT_EQ(word_at(all, all.size() - 2), 7399);
}

TEST(LaserSettingCommands, WritePowerFeedback)
{
    Connected<PowerFeedbackMachine> machine;
    machine.controller.answer(0x21C4, {});
    Bytes entry; // counts its words, from 1
    for (u32 i = 1; i <= 121; ++i) append(entry, i, 2);
    const auto write = [&](std::initializer_list<u32> selector) {
        return machine.client.ask({.command = 255, .a1 = 5, .data = words(selector) + entry}).result;
    };
    EXPECT_EQ(write({15, 2, 3, 0xFFFF, 0}), RC_OK);
    const std::vector<u16> sent = machine.controller.posted.back().data<u16>();
    ASSERT_EQ(sent.size(), 128u);
    EXPECT_EQ(std::vector(sent.begin(), sent.begin() + 12),
              (std::vector<u16>{5, 15, 2, 3, 0, 9, 1, 0, 0, 0, 4, 5}));
    EXPECT_EQ(sent[18], 12) << "the first row";
    EXPECT_EQ(sent[28 + 93], 22 + 93) << "the last row, column 3";
    EXPECT_EQ(sent[28 + 94], 0);

    machine.posted();
    for (const auto& wrong : {words({1, 10, 10, 0, 0}), words({1, 0, 0, 0, 10}), words({16, 0, 0, 0, 0})})
        machine.expect({{{.command = 255, .a1 = 5, .data = wrong + entry}, RC_NUMBER, {}, ""}});
    machine.expect({{{.command = 255, .a1 = 8, .data = words({1, 0, 0, 0, 0}) + entry}, RC_NUMBER, {}, ""}});
}
