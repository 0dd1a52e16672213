#include <set>

#include "remote/client.h"
#include "remote/commands.h"
#include "support/boards.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(RemoteCommands, HaveOneNumberEach)
{
    std::set<u16> numbers;
    for (const auto& family : COMMAND_FAMILIES)
        for (const Command& command : family())
            EXPECT_TRUE(numbers.insert(command.number.value).second) << command.number.value << " has two";
}

TEST(RemoteCommands, AnswerOnlyWhatExists)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 0}, RC_NOT_AVAILABLE, {}},
        {{.command = 14}, RC_NOT_AVAILABLE, {}},
        {{.command = Command::LAST + 1}, RC_NOT_AVAILABLE, {}},
        {{.command = 24, .path = 3}, RC_PATH, {}},
        {{.command = 24, .request_class = 2}, RC_NOT_AVAILABLE, {}},
    });
}

TEST(RemoteCommands, TellWhyTheyAreRefused)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.controller.answer_unknown(simulator::refused(RC_MODE));
    const std::map<u16, i16> results = {
        {154, RC_NOT_AVAILABLE}, {268, RC_NOT_AVAILABLE}, {269, RC_NOT_AVAILABLE}, {397, RC_MODE},
        {407, RC_MODE},          {631, RC_NOT_AVAILABLE}, {899, RC_MODE},          {931, RC_MODE}};
    for (const auto& [command, result] : results)
        EXPECT_EQ(client.ask({.command = command, .a1 = 1, .a2 = 1}).result, result) << command;
}

// ---- Senseless requests ------------------------------------------------------------------------------

namespace
{

// A block after an answer that took `taken` bytes.
struct Senseless {
    u32 a1, others, data, taken;
};

// Sends it, and sees that nothing is written but the answer.
void send(Client& client, const Request& to, const Senseless& block)
{
    const u16 command = to.command;
    const auto& [a1, others, size, taken] = block;
    const Bytes packet = packet_of({{.command = 39, .a1 = 32, .a2 = 0x40000, .a4 = taken},
                                    {command, a1, others, others, others,
                                     Bytes(size, static_cast<u8>(others)), to.path, to.request_class}});
    constexpr u32 GUARD = 64, ROOM = 4950;
    static const Bytes untouched(GUARD + ROOM + GUARD, 0xA5);
    Bytes sent = packet, answer = untouched;
    const i32 written =
        eth_remotecontrol(client.area(), sent.data(), &answer[GUARD], 0, nullptr, nullptr, nullptr);
    ASSERT_LE(written, static_cast<i32>(ROOM)) << command;
    const u32 end = GUARD + (written < 0 ? ROOM : written);
    const bool kept = std::equal(answer.begin(), answer.begin() + GUARD, untouched.begin()) &&
                      std::equal(answer.begin() + end, answer.end(), untouched.begin() + end);
    ASSERT_TRUE(kept) << command;
    ASSERT_EQ(sent, packet) << command;
}

class RemoteFamily : public testing::TestWithParam<u32>
{
};

} // namespace

// Whatever a client sends and the controller answers, a command reads no more than there is. The sanitizer
// watches.
TEST_P(RemoteFamily, TouchesNothingButItsAnswers)
{
    Machine machine;
    Boards boards;
    Client client;
    ASSERT_GT(client.open(), 0);
    const auto page = [](u8 byte, u32 size = QUEUE_DATA_BYTES) {
        return simulator::answer_of(Bytes(size, byte));
    };
    constexpr u32 ALL = 0xFFFFFFFF, DATA = 4972;
    const bool for_pmc = GetParam() == std::size(COMMAND_FAMILIES);
    std::vector<Request> commands;
    if (for_pmc)
        for (const CommandToPmc& command : pmc_commands())
            commands.push_back({.command = command.number.value, .path = 0x100, .request_class = 2});
    else
        for (const Command& command : COMMAND_FAMILIES[GetParam()]())
            commands.push_back({.command = command.number.value});
    for (const Request& to : commands) {
        for (const auto& [a1, others] : {std::pair(0u, 0u),
                                         {1u, 1u},
                                         {1u, 0x7FFFu},
                                         {3u, 0x10000u},
                                         {0u, ALL},
                                         {32u, 0x80000000u},
                                         {0x10001u, 2u},
                                         {0xFFFFu, 0xFFu},
                                         {ALL, ALL}}) {
            machine.controller.answer_unknown({.status = 3});
            send(client, to, {a1, others, 0, 0});
            send(client, to, {a1, others, 5, 0});
            send(client, to, {a1, others, DATA, 4900});
            for (const u8 byte : {0, 0xFF}) {
                machine.controller.answer_unknown(page(byte));
                machine.controller.pmc().answer_unknown(page(byte, 1000));
                boards.answer = board_answer(Bytes(BOARD_DATA_BYTES, byte));
                send(client, to, {a1, others, DATA, 0});
            }
            boards.posted.clear();
        }
    }
    EXPECT_EQ(client.ask({.command = 24}).result, RC_OK);
}

INSTANTIATE_TEST_SUITE_P(All, RemoteFamily, testing::Range(0u, u32{std::size(COMMAND_FAMILIES) + 1}));
