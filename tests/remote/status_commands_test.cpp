#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

constexpr u32 MAX_AXES_HERE = 32; // those that a node of this kind could have
constexpr u32 ALL = 0xFFFFFFFF;

Bytes filled(Bytes bytes, u32 size)
{
    bytes.resize(size);
    return bytes;
}

} // namespace

TEST(StatusCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_clock(std::chrono::sys_days{std::chrono::year{2031} / 4 / 5} + std::chrono::seconds{3723});
    controller.set<i32>(1, 12, 0, 7, 0, 1);        // MDI, an edit code
    controller.set<i32>(10, 0, -1234, 3, 5678, 2); // servo delays of X and Y
    controller.set<u32>(44, 16 * 4, 2);            // the last axis has a longer name, and is cut
    controller.set_text(44, 16 * 4 + 8, "Z2");
    controller.set<u8>(279, 4 * 4, 1);
    controller.set<u32>(2, 4, 0x11);                      // Y turns
    controller.set<u32>(50, 0, 11, 1000, 22, 0xFFFFFFFF); // two values of each spindle
    controller.set<u8>(99, 0, 4, 5);
    controller.set<u16>(213, 4, 0x0102, 0x0304); // of the second path
    controller.answer(0x1089,
                      simulator::answer_of<u8>({0x34, 0x12, 1, 2, 'K', 'E', 'R', 'N', 'E', 'L', 0, 0, 0, 0}));
    controller.answer(0x10A3, simulator::answer_of<u32>({1, 2, 0x40003, 0x60005, 0x80007}));
    std::vector<u8> soft(2 + 28), hard(2 + 56);
    soft[0] = hard[0] = 7;
    soft[2] = hard[2] = 8;
    soft[4] = hard[4] = 'K';
    hard[2 + 16] = 9;
    controller.answer(0x21C0, simulator::answer_of(soft));
    controller.answer(0x21C1, simulator::answer_of(hard));
    controller.set<u32>(250, 0, 0x20); // a capability
    controller.set<i32>(110, 12, 3, 0, 1, 1);
    controller.set<u16>(164, 0, 1, 2, 0, 0, 0, 0);
    controller.set<u16>(172, 0, 0x0102);
    controller.set<u8>(350, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9);
    const CncAddress memory = controller.table(350);
    const u32 area = address_area(memory), offset = address_offset(memory);
    Client client;
    ASSERT_GT(client.open(), 0);

    const Bytes names = text({"X\0\0\0Y\0\0\0Z\0\0\0", 12}), names2 = text({"X\0\0\0Z2\0\0", 8});
    client.expect({
        // What the controller is
        {{.command = 24}, 0, words({0x42, 32}) + text("K3TMKA10010003")},
        {{.command = 345}, 0, words({3, 0})},
        {{.command = 440, .a1 = 1, .a2 = 40}, 0, words({1, 0x1234, 0x0201}) + text({"KERNEL\0\0\0\0", 10})},
        {{.command = 441, .a1 = 1, .a2 = 2}, 0, dwords({1, 1, 2}) + words({3, 4, 5, 6, 7, 8})},
        {{.command = 558, .a1 = 1, .a2 = 2}, 0, words({1, 7, 8}) + text("K", 26)},
        {{.command = 559, .a1 = 1, .a2 = 2}, 0, words({1, 7, 8}) + text("K", 14) + words({9}) + Bytes(38)},
        {{.command = 247}, 0, dwords({0x20})},
        {{.command = 787, .path = 2}, 0, words({0x0102, 0x0304})},
        {{.command = 788}, 0, {4, 5}},
        // Status and clock
        {{.command = 25}, 0, words({0, 1, 0, 0, 0, 0, 2})},
        {{.command = 226}, 0, words({0, 1, 0, 0, 0, 0, 2, 1, 0, 0x0102, 1})},
        {{.command = 807}, 0, words({0, 0, 3, 2, 0, 0, 0, 0, 2})},
        {{.command = 69, .a1 = ALL}, 0, words({2031, 4, 5, 1, 2, 3})},
        {{.command = 69, .a1 = 2}, RC_NUMBER, {}},
        {{.command = 70, .a1 = 1, .data = words({0, 0, 0, 4, 5, 6})}, 0, {}},
        {{.command = 69, .a1 = 1}, 0, words({0, 0, 0, 4, 5, 6})},
        {{.command = 278, .a1 = 0xFFFF, .data = dwords({0x8001})}, 0, {}},
        {{.command = 277}, 0, dwords({0x8001})},
        {{.command = 289, .a1 = 2, .data = {1, 2, 3, 4, 5, 6, 7, 8}}, 0, {}},
        {{.command = 288, .a1 = 2}, 0, {1, 2, 3, 4, 5, 6, 7, 8}},
        // Axes and spindles
        {{.command = 27}, 0, filled(dwords({9}) + words({3, 3, 3, 3, 3, 3}), 4 + 4 * MAX_AXES_HERE)},
        {{.command = 27, .a1 = 0xFFFF}, 0, dwords({9}) + words({3, 3})},
        {{.command = 64, .a1 = 7, .a2 = 1}, 0, dwords({1000}) + words({10, 0})},
        {{.command = 136, .a1 = 1}, 0, filled(words({0, 0, 2, 2}), 4 * MAX_AXES_HERE)},
        {{.command = 136, .a1 = 5}, RC_ATTRIBUTE, {}},
        {{.command = 137}, 0, names},
        {{.command = 138}, 0, text({"S1\0\0", 4})},
        {{.command = 164}, 0, words({3})},
        {{.command = 394}, 0, names + names2},
        {{.command = 669, .a1 = 1, .a2 = ALL, .a3 = 5}, 0, words({1, 1, 1, 2, 1, 3, 2, 1, 2, 2})},
        {{.command = 669, .a1 = 1, .a2 = ALL, .a3 = 4}, RC_LENGTH, {}},
        {{.command = 670, .a1 = 1, .a2 = 2, .a3 = ALL, .a4 = 9}, 0, words({4, 5})},
        {{.command = 832, .a1 = 5, .a2 = 1}, 0, dwords({11}) + words({10, 0, 0, 0})},
        {{.command = 920, .path = 2}, 0, text({"X\0\0\0Z\0\0\0", 8})},
        // Positions
        {{.command = 38, .a1 = 9, .a2 = 1}, 0, dwords({0xFFFFFB2E}) + words({10, 3})},
        // The library
        {{.command = 731, .a1 = 53, .data = dwords({777})}, 0, {}},
        {{.command = 730, .a1 = 53}, 0, dwords({777})},
        {{.command = 410}, 0, {}},
        // The controller's memory, in bytes, words and double words
        {{.command = 40, .a1 = area, .a2 = offset, .a3 = 2, .data = {1, 2, 3, 4, 5, 6, 7, 8, 9}}, 0, {}},
        {{.command = 39, .a1 = area, .a2 = offset, .a3 = 0, .a4 = 9}, 0, {4, 3, 2, 1, 8, 7, 6, 5, 9}},
        {{.command = 39, .a1 = area, .a2 = offset, .a3 = 1, .a4 = 2}, 0, {3, 4, 1, 2}},
        {{.command = 39, .a1 = area, .a2 = offset, .a3 = 3, .a4 = 2}, 0, {}},
        {{.command = 39, .a1 = 64, .a4 = 1}, RC_ATTRIBUTE, {}},
        {{.command = 40, .a1 = 63, .data = {1}}, RC_ATTRIBUTE, {}},
        {{.command = 39, .a1 = 32, .a2 = 0x3FFFFFF, .a4 = 1}, RC_NUMBER, {}},
        {{.command = 40, .a1 = 32, .a2 = ALL, .data = {1, 2}}, RC_NUMBER, {}},
    });
}

TEST(StatusCommands, ReadAxesAndSpindles)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(65, 4, 1u << 22); // a scale word
    controller.set<u8>(279, 0, 0);
    controller.set<i32>(105, 0, 5, 3, -6, 3);
    controller.set<u32>(178, 0, 0); // which scales none of these
    controller.set<u16>(164, 4, 1);
    controller.set<u16>(286, 16, 3, 12); // decimals and digits of Y
    controller.set<f64>(286, 16 + 8, -0.5);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes x(16), y = dwords({0xBFE00000, 0, 3, 12});
    Bytes background = dwords({5}) + words({10, 3}) + dwords({u32(-6)}) + words({10, 3});
    while (background.size() < 8 * MAX_AXES_HERE) background = background + dwords({0}) + words({10, 0});
    client.expect({
        {{.command = 163, .a1 = 0, .a2 = 2}, 0, dwords({1u << 26 | 7})},
        {{.command = 163, .a1 = 0, .a2 = ALL}, 0, filled(dwords({7, 1u << 26 | 7, 7}), 4 * MAX_AXES_HERE)},
        {{.command = 163, .a1 = 1, .a2 = 1}, 0, dwords({3})},
        {{.command = 395}, 0, text({"S1\0\0S1\0\0", 8})},
        {{.command = 718}, 0, filled(x + y, 16 * MAX_AXES_HERE)},
        {{.command = 718, .a1 = 3}, RC_NUMBER, {}},
        {{.command = 742, .a1 = 19, .a2 = ALL}, 0, background},
        {{.command = 742, .a1 = 18, .a2 = 1}, RC_NUMBER, {}},
        {{.command = 921}, 0, text({"X\0\0\0Y\0\0\0Z\0\0\0X\0\0\0Z\0\0\0", 20})},
    });
}

TEST(StatusCommands, ReadAndWriteWhatOnlyClientsKnow)
{
    using namespace simulator;
    Machine machine;
    Controller& controller = machine.controller;
    controller.answer(0x1133, answer_of<u32>({40})); // items of each path's table
    controller.on(0x1134, [](const KernelQueueEntry& entry) {
        std::vector<u32> items;
        for (u32 item = entry.arg1; item <= entry.arg2; ++item) items.push_back(3 * item);
        return answer_of(items);
    });
    controller.answer(0x227F, {.length = -2}); // takes two of them
    controller.answer(0x2293, answer_of<u8>({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}));
    controller.on(0x3085, [](const KernelQueueEntry& entry) { // records 8 and 9 are the last
        EXPECT_EQ(entry.data[0], std::byte{8});
        std::vector<u8> page(6 + 2 * 78);
        page[0] = 9;
        page[2] = 2;
        page[4] = 1;
        page[6 + 23] = 'a';
        page[6 + 24] = 1;
        page[6 + 78 + 76] = 2;
        return answer_of(page);
    });
    Client client;
    ASSERT_GT(client.open(), 0);

    client.expect({
        {{.command = 724, .a1 = 4, .a2 = 2}, 0, dwords({12, 15})},
        {{.command = 724, .a1 = 39, .a2 = 5}, 0, dwords({117})},
        {{.command = 724, .a1 = 40, .a2 = 1}, RC_NUMBER, {}},
        {{.command = 725, .a1 = 4, .a2 = 3, .data = dwords({12, 15, 18})}, 0, dwords({2})},
        {{.command = 732}, 0, words({0x0201, 0x0403}) + Bytes{5, 6, 7, 8, 9, 10, 11, 12}},
        {{.command = 733, .a1 = 7, .a2 = 3},
         0,
         filled(filled(words({8}), 2 + 23) + text("a") + words({1}), 2 + 78 + 76) + words({2})},
    });
    EXPECT_EQ(controller.posted.back().entry.command, 0x3085);
}

TEST(StatusCommands, ActOnTheController)
{
    Connected<> machine;
    for (const u16 command : {0x0057, 0x0065, 0x104C, 0x20C3}) machine.controller.answer(command, {});
    machine.controller.set<u32>(1, 28, 1u << 13);
    machine.expect({
        {{.command = 1}, 0, {}, "104C()"},
        {{.command = 2}, 0, {}, "0057()"},
        {{.command = 709}, 0, {}, "0065()"},
        {{.command = 244, .a1 = 4}, 0, {}, "20C3(4)"},
        {{.command = 225}, 0, words({3}), ""},
        {{.command = 411}, 0, {}, ""},
    });
}

// A blank before the W would look as if the machine had but one letter.
TEST(StatusCommands, TellMachinesOfTypeWByTwoLetters)
{
    Machine machine;
    machine.controller.set<u32>(236, 0, 12);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes info = client.ask({.command = 24}).data;
    ASSERT_EQ(info.size(), 18u);
    EXPECT_EQ(std::string(info.begin() + 6, info.begin() + 8), "_W");
}
