#include <gtest/gtest.h>

#include <cstring>

#include "remote/client.h"
#include "support/busy.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using test::append;
using test::BUSY;
using test::Bytes;
using test::Client;
using test::Machine;
using test::packet_of;
using test::Request;
using test::Response;

namespace
{

constexpr u32 BUDGET = 4948, HEAD = 16;

// Reads so many bytes of the controller's memory.
Request read_bytes(u32 count)
{
    return {.command = 39, .a1 = 32, .a2 = 0x40000, .a4 = count};
}

struct Failure {
    i16 error;
    u16 detail;
    bool operator==(const Failure&) const = default;
};
Failure failure_of(Client& client, const Bytes& packet)
{
    EXPECT_TRUE(client.send(packet).empty());
    EXPECT_EQ(client.detail2, 0);
    return {client.error, client.detail};
}

const Failure NO_ROOM{RC_REMOTE_FAILED, 1}, NO_DATA{RC_REMOTE_FAILED, 2};

} // namespace

TEST(RemotePacket, AnswersBlockAfterBlock)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    EXPECT_EQ(client.send({0, 0}), (Bytes{0, 0}));
    EXPECT_EQ(
        client.send(packet_of({{.command = 164, .path = 2}, {.command = 164, .path = 9}, {.command = 164}})),
        (Bytes{0, 3,                                                          //
               0, 18, 0, 1, 0, 2, 0, 164, 0, 0,       0, 0, 0, 0, 0, 2, 0, 2, //
               0, 16, 0, 1, 0, 9, 0, 164, 0, RC_PATH, 0, 0, 0, 0, 0, 0,       //
               0, 18, 0, 1, 0, 1, 0, 164, 0, 0,       0, 0, 0, 0, 0, 2, 0, 3}));
    EXPECT_EQ(client.error, RC_OK);

    Bytes answer(2, 7);
    client.error = 7;
    EXPECT_EQ(eth_remotecontrol(client.area(), nullptr, answer.data(), 36, &client.error, nullptr, nullptr),
              2);
    EXPECT_EQ(answer, (Bytes{0, 0}));
    EXPECT_EQ(client.error, 7);
    EXPECT_EQ(eth_remotecontrol(client.area(), nullptr, answer.data(), 0, &client.error, nullptr, nullptr),
              -1);
    EXPECT_EQ(client.error, RC_DATA);
}

TEST(RemotePacket, WaitsForABusyControllerWithEachRequest)
{
    Machine machine;
    machine.controller.raise_alarm(0, {3, 300, "AXIS LIMIT", 0});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Request alarms{.command = 781, .a1 = 0xFFFF, .a2 = 1};
    const Response told = client.ask(alarms);

    machine.controller.disturb([tries = 0](const KernelQueueEntry&) mutable -> std::optional<Answer> {
        if (++tries % 200 == 0) return std::nullopt;
        return Answer{.status = BUSY};
    });
    const std::vector<Response> expected(10, told);
    EXPECT_EQ(client.ask_all(std::vector<Request>(10, alarms)), expected);

    // Some controllers call every request busy that they don't know. They are waited for once.
    machine.controller.disturb([](const KernelQueueEntry&) { return Answer{.status = BUSY}; });
    const u32 begun = platform::ticks();
    client.ask_all(std::vector<Request>(10, alarms));
    EXPECT_LT(platform::ticks() - begun, 4000u);
}

TEST(RemotePacket, MayLieAtAnyAddress)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes packet = packet_of({{.command = 788}, {.command = 69, .a1 = 0xFFFF}, {.command = 24}});
    const Bytes expected = client.send(packet);
    ASSERT_EQ(expected.size(), 2 + 16 + 28 + 34u);
    for (u32 shift = 0; shift < 8; ++shift) {
        Bytes moved(shift + packet.size()), answer(shift + BUDGET + 2);
        std::ranges::copy(packet, moved.begin() + shift);
        ASSERT_EQ(
            eth_remotecontrol(client.area(), &moved[shift], &answer[shift], 0, nullptr, nullptr, nullptr),
            static_cast<i32>(expected.size()));
        EXPECT_EQ(std::memcmp(&answer[shift], expected.data(), expected.size()), 0) << shift;
    }
}

TEST(RemotePacket, FailsAtABlockThatIsMalformed)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);

    // The sanitizer sees whether more is read than there is.
    for (const Bytes& packet : {Bytes{0, 1, 0, 0}, {0, 1, 0, 27}, {0, 1, 0x13, 0x89}, {0, 1, 0xFF, 0xFF}})
        EXPECT_EQ(failure_of(client, packet), NO_DATA);
    Bytes packet = packet_of({{.command = 164}, {.command = 278, .data = {1, 2, 3, 4}}});
    packet.back() = 5;
    packet[2 + 28 + 27] = 5; // data beyond the block
    EXPECT_EQ(failure_of(client, packet), NO_DATA);
    EXPECT_EQ(failure_of(client, packet_of({{.command = 278, .data = {1, 2, 3}}})), NO_DATA);
    EXPECT_EQ(failure_of(client, packet_of({{.command = 425}})), (Failure{RC_REMOTE_FAILED, 40}));

    // What comes before the block is done, what follows is not.
    machine.controller.posted.clear();
    EXPECT_EQ(failure_of(client, packet_of({{.command = 2}, {.command = 425}, {.command = 1}})),
              (Failure{RC_REMOTE_FAILED, 40}));
    EXPECT_EQ(machine.controller.count(0x0057), 1);
    EXPECT_EQ(machine.controller.count(0x104C), 0);
}

TEST(RemotePacket, HoldsItsAnswersToTheRoomThatThereIs)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const auto fits = [&](std::vector<Request> before, u32 room) {
        before.push_back(read_bytes(room));
        EXPECT_EQ(client.ask_all(before).size(), before.size());
        before.back() = read_bytes(room + 1);
        EXPECT_EQ(failure_of(client, packet_of(before)), NO_ROOM);
    };
    fits({}, BUDGET - HEAD);
    fits({read_bytes(1000)}, BUDGET - 1000 - 2 * HEAD);
    fits({read_bytes(BUDGET - 2 * HEAD)}, 0);
    for (u16 large : {141, 144, 147, 240}) // only the first one leaves less room
        fits({{.command = large, .data = Bytes(256)}, {.command = 141}}, BUDGET - 2040 - 3 * HEAD);
    EXPECT_EQ(failure_of(client, packet_of({read_bytes(BUDGET - HEAD), {.command = 1}})), NO_ROOM);

    const u32 five_names = BUDGET - 2 * HEAD - 20; // leaves room for them
    EXPECT_EQ(client.ask_all({read_bytes(five_names), {.command = 394}}).back().data.size(), 20u);
    EXPECT_EQ(failure_of(client, packet_of({read_bytes(five_names + 1), {.command = 394}})), NO_ROOM);

    EXPECT_EQ(failure_of(client, packet_of({read_bytes(0xFFFFFFF0)})), NO_ROOM);
    EXPECT_EQ(failure_of(client, packet_of({{.command = 39, .a3 = 2, .a4 = 0x40000001}})), NO_ROOM);
}

// ---- The lock ----------------------------------------------------------------------------------------

namespace
{

// What a client sends for the code 00012345 in the first second of 2024.
const Bytes CODE = {'3', '1' ^ 0x21, '0', '4' ^ 0x58, '0' ^ 0x58, '5', '2' ^ 0x21, '0'};

} // namespace

TEST(RemotePacket, IsAnsweredOnlyAfterTheUnlockCode)
{
    using namespace simulator;
    Machine machine;
    machine.controller.set_parameters({{10344, TWO_WORD | PER_PATH, {12345, 0}}}); // none for the second path
    Client client;
    ASSERT_GT(client.open(), 0);
    const Request unlock{.command = 833, .data = CODE, .path = 2};
    const auto result = [&](const Request& request) { return client.ask(request).result; };

    const std::vector<Request> locked = {{.command = 24},
                                         {.command = 1, .path = 2},
                                         {.command = 40, .data = {1}},
                                         {.command = 14},
                                         {.command = 833, .request_class = 2},
                                         {.command = 833, .data = Bytes(8, '0')}};
    const std::vector<Response> responses = client.ask_all(locked);
    ASSERT_EQ(responses.size(), locked.size());
    for (const Response& response : responses) {
        EXPECT_EQ(response.result, RC_PROTECTED);
        EXPECT_TRUE(response.data.empty());
    }
    EXPECT_EQ(result({.command = 24, .path = 9}), RC_PATH);

    // A packet that fails opens nothing.
    EXPECT_EQ(failure_of(client, packet_of({{.command = 833, .data = Bytes(7, '0')}})), NO_DATA);

    const Response opened = client.ask(unlock);
    EXPECT_EQ(opened.result, RC_OK);
    EXPECT_EQ(opened.data, client.ask({.command = 24, .path = 2}).data);
    EXPECT_EQ(opened.data.size(), 18u);
    EXPECT_EQ(result({.command = 24}), RC_OK);
    EXPECT_EQ(result({.command = 833, .request_class = 2}), RC_NOT_AVAILABLE);
}
