#include <numeric>

#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::Answer;
using simulator::answer_of;

namespace
{

constexpr u32 MAX_AXES_HERE = 32; // those that a node of this kind could have

Bytes filled(Bytes bytes, u32 size)
{
    bytes.resize(size);
    return bytes;
}

Bytes times(u32 count, const Bytes& bytes)
{
    return count ? times(count - 1, bytes) + bytes : Bytes{};
}

} // namespace

TEST(ToolSizeCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    std::vector<u32> table(143);
    std::iota(table.begin(), table.end(), 1);
    controller.answer(0x107E, answer_of<u32>({0x04030201, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}));
    controller.answer(0x0063, answer_of<u8>({3}));
    controller.answer(0x0064, answer_of<u8>({4}));
    controller.answer(0x107F, answer_of<u32>({7, 8}, DATA_PAIRS));
    controller.answer(0x107D, answer_of<u32>({5, 6}));
    controller.answer(0x1080, answer_of<u32>({11, 12, 13, 14, 15, 16}));
    controller.answer(0x2128, answer_of(table));
    std::vector<u32> jog(3 * MAX_AXES_HERE + 16);
    std::ranges::copy(std::to_array<u32>({'X', 1, 2, 'Y', 3, 4}), jog.begin());
    std::ranges::copy(std::to_array<u32>({11, 12, 13, 14, 15, 16, 0x04030201, 0x00070605}), jog.end() - 8);
    controller.answer(0x1081, answer_of(jog, DATA_BYTES));
    for (const u16 command : {0x2097, 0x2129, 0x20E7, 0x108F, 0x1090, 0x209A, 0x209B})
        controller.answer(command, {});
    controller.set<u16>(101, 0, 1999);
    controller.set<u16>(102, 0, 54);
    controller.set<u32>(128, 8, 21, 22); // of the second path
    // One tool less than was asked for or sent:
    for (const auto& [command, size] : {std::pair{0x10CE, 20}, {0x10CF, 28}, {0x1102, 52}})
        controller.on(command, [size = size](const KernelQueueEntry& entry) {
            return answer_of(std::vector<u32>((entry.data_length - size) / 4, 9), DATA_BYTES);
        });
    for (const auto& [command, size] : {std::pair{0x2187, 28}, {0x21FC, 52}})
        controller.on(command, [size = size](const KernelQueueEntry& entry) -> Answer {
            return {.type = DATA_BYTES, .length = static_cast<i16>(entry.data_length - size)};
        });
    Client client;
    ASSERT_GT(client.open(), 0);
    controller.posted.clear();

    const Bytes nine = dwords({9}), raw_nine = {9, 0, 0, 0};
    const Bytes size = dwords({9, 9, 9, 9}) + times(3, raw_nine);
    const Bytes size2 = times(10, nine) + times(3, raw_nine);
    Bytes error; // a word, then pairs of a double word and a word with its filler
    for (u32 i = 0; i < 15; ++i) append(error, i + 1, 4);
    for (u32 i = 15; i < 143; i += 2) error = error + dwords({i + 1}) + words({i + 2, 0});

    constexpr u8 jog_bytes[] = {1, 2, 3, 4, 5, 7};
    Bytes jog_answer;
    for (u8 i = 0; i < 6; ++i) jog_answer = jog_answer + Bytes{jog_bytes[i], 0, 0, 0} + dwords({11u + i});
    jog_answer =
        filled(jog_answer, 80) + Bytes{'X', 0, 0, 0} + dwords({1, 2}) + Bytes{'Y', 0, 0, 0} + dwords({3, 4});

    client.expect({
        {{.command = 397}, 0, Bytes{1, 2, 3, 4} + dwords({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12})},
        {{.command = 398}, 0, {3}},
        {{.command = 399}, 0, {4}},
        {{.command = 400, .a1 = 1, .a2 = 2, .a3 = 3}, 0, dwords({7, 8})},
        {{.command = 401}, 0, dwords({5, 6})},
        {{.command = 402, .a1 = 1, .a2 = 2, .a3 = 3}, 0, {}},
        {{.command = 403}, 0, dwords({11, 12, 13, 14, 15, 16})},
        {{.command = 636, .a1 = 1, .a2 = 2, .a3 = 3}, 0, error},
        {{.command = 637, .a1 = 1, .a2 = 2, .a3 = 3, .data = error}, 0, {}},
        {{.command = 665, .a1 = 9, .a2 = 4, .data = dwords({12, 3})}, 0, {}},
        {{.command = 752}, 0, dwords({1999})},
        {{.command = 805, .a1 = 5}, 0, {}},
        {{.command = 856, .a1 = 1}, RC_DATA, {}},
        {{.command = 856, .a1 = 54}, 0, {}},
        {{.command = 857}, 0, words({54})},
        {{.command = 490, .a1 = 1, .a2 = 2, .a3 = 3, .a4 = 3, .data = times(3, size)}, 0, {0, 0}},
        {{.command = 491, .a1 = 1, .a2 = 2, .a3 = 3}, 0, times(2, size)},
        {{.command = 789, .path = 2}, 0, dwords({21, 22})},
        {{.command = 797, .a1 = 1, .a2 = 2, .a3 = 3}, 0, dwords({2}) + times(2, size2)},
        {{.command = 816, .a1 = 1, .a2 = 2, .a3 = 3, .a4 = 3, .data = times(3, size2)}, 0, dwords({2})},
        {{.command = 910, .a1 = 1, .a2 = 2, .a3 = 2},
         0,
         dwords({9, 9}) + Bytes{9, 0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0}},
        {{.command = 407}, 0, filled(jog_answer, 1232) + dwords({2})},
        {{.command = 408, .data = text("G01")}, 0, {}},
        {{.command = 409}, 0, {}},
    });
    EXPECT_EQ(client.ask({.command = 816, .a1 = 1, .a2 = 2, .a3 = 3, .a4 = 3, .data = size2}).command, 0);
}
