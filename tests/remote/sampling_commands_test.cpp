#include <kalep/sampling.h>

#include <thread>

#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;
using simulator::Sampler;

namespace
{

constexpr u16 USED = SD_CHANNEL_USED;
constexpr u8 RATE = 4;

struct SamplingMachine : Machine {
    SamplingMachine()
    {
        controller.set_parameters({{9800, simulator::BYTE, {double(RATE)}},
                                   {9936, simulator::BYTE, {0xFF}},
                                   {9915, simulator::BYTE, {0xFF}},
                                   {9968, simulator::BYTE, {0xFF}}});
    }
};

struct SamplingCommands : testing::Test {
    Connected<SamplingMachine> machine;
    simulator::Controller& controller = machine.controller;
    Client& client = machine.client;
};

Bytes channel(u16 number, u16 signal, u32 samples, u16 flags)
{
    return words({number, signal}) + dwords({samples}) + words({flags, 5});
}

// What a start answers of the eight channels.
Bytes started(u32 samples, u32 words)
{
    return dwords({samples, words}) + Bytes(56);
}

// Two channels of different rates, whose last samples end within a record.
constexpr u32 TOTALS[] = {8 * 50 + 6, 4 * 50 + 3};
constexpr u32 WIDTH = 8 + 4;
const Bytes TWO_RATES = channel(1, 1, TOTALS[0], USED | 1) + channel(3, 2, TOTALS[1], USED);

// Takes the samples out of an answer.
void take(const Bytes& data, std::vector<u16> (&read)[2])
{
    const u32 records = word_at(data, 2);
    ASSERT_EQ(data.size(), 4 + 2 * records * (1 + WIDTH));
    for (u32 at = 4; at < data.size();) {
        EXPECT_EQ(word_at(data, at), WIDTH);
        at += 2;
        for (u32 i = 0; i < WIDTH; ++i, at += 2) read[i < 8 ? 0 : 1].push_back(word_at(data, at));
    }
}

// The last record is filled with zeros.
void expect_all(std::vector<u16> (&read)[2])
{
    for (const u32 i : {0, 1}) {
        ASSERT_EQ(read[i].size(), i ? 204u : 408u);
        for (u32 place = 0; place < read[i].size(); ++place)
            EXPECT_EQ(read[i][place], place < TOTALS[i] ? Sampler::sample(i ? 3 : 1, place) : 0);
    }
}

} // namespace

TEST_F(SamplingCommands, DeliverEverySampleOnceAndInOrder)
{
    const Bytes channels = dwords({TOTALS[0], 8, TOTALS[1], 4}) + Bytes(48);
    client.expect({
        {{.command = 311, .a1 = 7}, RC_DATA, {}}, // no channels
        {{.command = 307, .a1 = 2, .data = TWO_RATES}, 0, {}},
        {{.command = 309, .a1 = 1}, 0, channels},
    });
    std::vector<u16> read[2];
    int dry = 0, turn = 0;
    for (u16 status = 1; status != 0 && turn < 300; ++turn) {
        controller.sampler().pauses = turn % 3 == 1;
        platform::sleep(turn % 5 * 40);
        const Response response = client.ask({.command = 311, .a1 = 7});
        ASSERT_EQ(response.result, 0);
        status = word_at(response.data, 0);
        if (status == 0xFFFF) {
            ++dry;
            EXPECT_EQ(response.data, words({0xFFFF, 0}) + Bytes(14));
        } else
            take(response.data, read);
    }
    expect_all(read);
    EXPECT_GT(dry, 0);
    client.expect({{{.command = 311, .a1 = 7}, RC_NOT_READY, {}}, {{.command = 312}, 0, {}}});
}

// The second form waits for the records, and more are wanted than an answer takes.
TEST_F(SamplingCommands, DeliverAsManyRecordsAsFindRoom)
{
    const Bytes long_sampling = channel(1, 1, 8 * 400, USED | 1);
    const Bytes start = dwords({1}) + words({2}) + Bytes{3, 4} + words({5}) + Bytes(2);
    client.expect({
        {{.command = 248, .a1 = 1, .data = long_sampling + Bytes(84 + 96)}, 0, {}},
        {{.command = 249, .a1 = 1, .data = start}, 0, started(8 * 400, 8)},
    });
    u32 records = 0;
    for (u16 status = 0; status == 0 && records < 400;) {
        const Response response = client.ask({.command = 250, .a1 = 1000});
        ASSERT_EQ(response.result, 0);
        status = word_at(response.data, 0);
        const u32 came = word_at(response.data, 2);
        ASSERT_EQ(response.data.size(), 4 + 18 * came);
        EXPECT_EQ(came, std::min(400 - records, 273u)); // of 9 words, in 4,928 bytes
        for (u32 i = 0; i < came; ++i)
            EXPECT_EQ(word_at(response.data, 4 + 18 * i + 2), Sampler::sample(1, 8 * (records + i)));
        records += came;
        EXPECT_EQ(status, records == 400 ? 0x8000 : 0);
    }
    EXPECT_EQ(records, 400u);
    client.expect({{{.command = 251}, 0, {}}, {{.command = 251}, RC_REJECTED, {}}});
}

TEST_F(SamplingCommands, LeaveTheQueueToOthersOnceTheirThreadHasEnded)
{
    controller.answer(0x22A0, {});
    client.expect({{{.command = 307, .a1 = 1, .data = channel(1, 1, 1000, USED)}, 0, {}}});
    std::thread([&] { EXPECT_EQ(client.ask({.command = 309, .a1 = 1}).result, 0); }).join();
    EXPECT_EQ(cnc_sdclrocp(machine.handle()), RC_OK);
    EXPECT_TRUE(works_on_request(*queue_entry(machine.record(), 0, 0, 2))) << "another program's, by now";
}

TEST_F(SamplingCommands, SendTheirArguments)
{
    for (const u16 command : {0x2093, 0x229F, 0x22A0}) controller.answer(command, {});
    controller.answer(0x2174, answer_of<u32>({1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
    controller.answer(0x10D1, answer_of<u32>({1, 2, 3}));
    controller.answer(0x229E, answer_of<u32>({0}));
    const Bytes parted = words({1, 0xFF81}) + dwords({100}) + words({USED, 5});
    const Bytes part = words({0xFFFE}) + Bytes{0xFE, 0xFD} + words({0xFFFC});
    machine.expect({
        {{.command = 248, .a1 = 1, .data = parted + Bytes(84) + part + Bytes(90)},
         0,
         {},
         "21A9(1, 1) 1 -127 100 1024 5 -2 -2 253 65532"},
        {{.command = 307, .a1 = 1, .data = channel(1, 1, 100, USED)}, 0, {}, "2092() 1 1 100 1024 5"},
        {{.command = 307, .a1 = 9, .data = Bytes(9 * 12)}, RC_NUMBER, {}, ""},
        {{.command = 309, .a1 = 1, .a2 = 70000}, 0, started(100, 4), "005C(queue 2) 1 70000"},
        {{.command = 310}, 0, {}, ""},
        {{.command = 229, .a1 = 1, .data = Bytes{1, 0, 0, 0} + dwords({2}) + Bytes{3, 0, 0, 0} + dwords({4})},
         0,
         started(100, 4),
         "005C(1, 2, 3, queue 2) 1 4 0"},
        {{.command = 314}, RC_REJECTED, {}, ""},
        {{.command = 310}, 0, {}, ""},
        {{.command = 314}, 0, words({1, 2, 3, 0, 0, 0, 0, 0}), "10D1()"},
        {{.command = 308}, 0, {}, "2093()"},
        {{.command = 228, .a1 = 3},
         0,
         words({1, 2, 3}) + Bytes{4, 5} + Bytes(6) + words({6, 7, 8}) + Bytes{9, 10} + Bytes(6),
         "2174(3)"},
        {{.command = 834, .a1 = 70000}, 0, {}, "229E(70000)"},
        {{.command = 835}, 0, {}, "229F()"},
        {{.command = 836}, 0, {}, "22A0()"},
    });
    EXPECT_EQ(client.ask({.command = 307, .a1 = 2, .data = Bytes(23)}).command, 0);
    EXPECT_EQ(client.ask({.command = 248, .a1 = 1, .data = Bytes(191)}).command, 0);
    EXPECT_EQ(client.ask({.command = 228, .a1 = 353}).command, 0);
}

TEST_F(SamplingCommands, SamplePositions)
{
    controller.answer(0x2105, {});
    controller.answer(0x2106, {});
    controller.on(0x006C, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (stream_state(entry) != StreamState::not_yet) return {};
        const u16 samples[] = {1, 2, 11, 12, 13, 3, 4, 21, 22, 23};
        entry.ring_read = entry.ring_write = 0;
        stream_ring_write(entry, std::as_bytes(std::span(samples)));
        entry.stream_word_b = 0;
        entry.stream_state = 1;
        return {};
    });
    machine.expect({
        {{.command = 662, .a1 = 3, .data = {4, 5, 6}}, 0, {}, "2105(type 4) 04 05 06; 006C(queue 2)"},
        {{.command = 663, .a1 = 9}, 0, words({1, 2, 11, 12, 13, 0, 0, 0, 3, 4, 21, 22, 23, 0, 0, 0}), ""},
        {{.command = 664}, 0, {}, "2106()"},
        {{.command = 663, .a1 = 9}, RC_NOT_AVAILABLE, {}, ""},
    });
    EXPECT_EQ(client.ask({.command = 662, .a1 = 3, .data = {4, 5}}).command, 0);
}
