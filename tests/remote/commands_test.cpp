#include <gtest/gtest.h>

#include <string_view>

#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using test::append;
using test::Bytes;
using test::Client;
using test::Machine;
using test::Request;
using test::Response;

namespace
{

// Bytes as a client sees them: numbers of a size, or texts.
Bytes words(std::initializer_list<u32> values)
{
    Bytes bytes;
    for (u32 value : values) append(bytes, value, 2);
    return bytes;
}
Bytes dwords(std::initializer_list<u32> values)
{
    Bytes bytes;
    for (u32 value : values) append(bytes, value, 4);
    return bytes;
}
Bytes text(std::string_view characters)
{
    return {characters.begin(), characters.end()};
}
Bytes operator+(Bytes first, const Bytes& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

constexpr u32 MAX_AXES_HERE = 32; // those that a node of this kind could have

Bytes filled(Bytes bytes, u32 size)
{
    bytes.resize(size);
    return bytes;
}

} // namespace

TEST(RemoteCommands, AnswerAsTheirFunctionsDo)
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
    controller.set<u8>(350, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9);
    const CncAddress memory = controller.table(350);
    const u32 area = address_area(memory), offset = address_offset(memory);
    Client client;
    ASSERT_GT(client.open(), 0);

    const Bytes names = text({"X\0\0\0Y\0\0\0Z\0\0\0", 12}), names2 = text({"X\0\0\0Z2\0\0", 8});
    const u32 ALL = 0xFFFFFFFF;
    struct Case {
        Request request;
        i16 result;
        Bytes data;
    };
    const Case cases[] = {
        // What the controller is
        {{.command = 24}, 0, words({0x42, 32}) + text("K3TMKA10010003")},
        {{.command = 345}, 0, words({3, 0})},
        {{.command = 440, .a1 = 1, .a2 = 40}, 0, words({1, 0x1234, 0x0201}) + text({"KERNEL\0\0\0\0", 10})},
        {{.command = 787, .path = 2}, 0, words({0x0102, 0x0304})},
        {{.command = 788}, 0, {4, 5}},
        // Status and clock
        {{.command = 25}, 0, words({0, 1, 0, 0, 0, 0, 2})},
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
        // What doesn't exist
        {{.command = 0}, RC_NOT_AVAILABLE, {}},
        {{.command = 14}, RC_NOT_AVAILABLE, {}},
        {{.command = 962}, RC_NOT_AVAILABLE, {}},
        {{.command = 24, .path = 3}, RC_PATH, {}},
        {{.command = 24, .request_class = 2}, RC_NOT_AVAILABLE, {}},
    };
    for (const auto& [request, result, data] : cases)
        EXPECT_EQ(client.ask(request), (Response{request.command, result, data})) << request.command;
}

// Whatever a client sends, a command reads no more of it than there is, and writes nothing but its answer.
TEST(RemoteCommands, TouchNothingButTheirAnswer)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const struct {
        u32 a1, others;
    } arguments[] = {{0, 0},          {1, 1},           {1, 0x7FFF},    {3, 0x10000},
                     {0, 0xFFFFFFFF}, {32, 0x80000000}, {0xFFFF, 0xFF}, {0xFFFFFFFF, 0xFFFFFFFF}};
    constexpr u32 GUARD = 64, ROOM = 4950;
    const Bytes untouched(GUARD + ROOM + GUARD, 0xA5);
    for (u16 command = 0; command <= 1000; ++command)
        for (const auto& [a1, others] : arguments)
            for (const u32 size : {0, 5, 4972})
                for (const u32 taken : {0, 4900}) { // by the answer before
                    const Bytes packet = test::packet_of(
                        {{.command = 39, .a1 = 32, .a2 = 0x40000, .a4 = taken},
                         {command, a1, others, others, others, Bytes(size, static_cast<u8>(others))}});
                    Bytes sent = packet, answer = untouched;
                    const i32 written = eth_remotecontrol(client.area(), sent.data(), &answer[GUARD], 0,
                                                          nullptr, nullptr, nullptr);
                    ASSERT_LE(written, static_cast<i32>(ROOM)) << command;
                    const u32 end = GUARD + (written < 0 ? ROOM : written);
                    const bool kept = std::equal(answer.begin(), answer.begin() + GUARD, untouched.begin()) &&
                                      std::equal(answer.begin() + end, answer.end(), untouched.begin() + end);
                    ASSERT_TRUE(kept) << command;
                    ASSERT_EQ(sent, packet) << command;
                }
    EXPECT_EQ(client.ask({.command = 24}).result, RC_OK);
}
