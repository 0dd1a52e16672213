#include <set>

#include "remote/client.h"
#include "remote/commands.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(RemoteCommands, HaveOneNumberEach)
{
    std::set<u16> numbers;
    for (const auto& family : COMMAND_FAMILIES)
        for (const Command& command : family()) {
            EXPECT_GE(command.number, 1);
            EXPECT_LE(command.number, LAST_COMMAND);
            EXPECT_TRUE(numbers.insert(command.number).second) << command.number << " has two";
        }
}

TEST(RemoteCommands, AnswerOnlyWhatExists)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 0}, RC_NOT_AVAILABLE, {}},
        {{.command = 14}, RC_NOT_AVAILABLE, {}},
        {{.command = 962}, RC_NOT_AVAILABLE, {}},
        {{.command = 24, .path = 3}, RC_PATH, {}},
        {{.command = 24, .request_class = 2}, RC_NOT_AVAILABLE, {}},
    });
}

// Whatever a client sends and the controller answers, a command reads no more than there is, and writes
// nothing but its answer.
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
    const auto sweep = [&](u16 command) {
        for (const auto& [a1, others] : arguments)
            for (const u32 size : {0, 5, 4972})
                for (const u32 taken : {0, 4900}) { // by the answer before
                    const Bytes packet = packet_of(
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
    };
    const auto page = [](u8 byte) { return simulator::answer_of(Bytes(QUEUE_DATA_BYTES, byte)); };
    for (const simulator::Answer& answer : {simulator::Answer{.status = 3}, page(0), page(0xFF)}) {
        machine.controller.answer_unknown(answer);
        for (const auto& family : COMMAND_FAMILIES)
            for (const Command& command : family()) sweep(command.number);
    }
    EXPECT_EQ(client.ask({.command = 24}).result, RC_OK);
}
