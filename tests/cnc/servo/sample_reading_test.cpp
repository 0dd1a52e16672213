#include <atomic>
#include <thread>

#include "cnc/servo/position_sampling.h"
#include "cnc/servo/sampling.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u16 USED = SD_CHANNEL_USED;
constexpr u32 STILL_SAMPLING = 0x20, ALL_SAMPLED = 0x10; // word B

struct SampledMachine : Machine {
    simulator::Sampler& sampler = controller.sampler();

    SampledMachine(u8 rate = 4) { controller.set_parameters({{9800, simulator::BYTE, {double(rate)}}}); }
    void declare(u16 h, std::vector<SdChannel> channels)
    {
        ASSERT_EQ(cnc_sdsetchnl(h, channels.size(), channels.data()), RC_OK);
    }
    void start(u16 h)
    {
        i16 words[8];
        ASSERT_EQ(cnc_sdstartsmpl(h, 1, 0, words), RC_OK);
    }
    void start2(u16 h)
    {
        const SdStart2Params params{};
        ASSERT_EQ(cnc_sdstartsmpl2(h, 1, 0, &params), RC_OK);
    }
    // A stream with these words, and what its word B says then. State -1: the controller ends it at once.
    void send(u16 command, const std::vector<u16>& words, u32 word_b, i16 state = 1)
    {
        controller.on(command, [=](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
            if (stream_state(entry) == StreamState::ended) return simulator::Answer{};
            if (stream_state(entry) == StreamState::ready) return {};
            entry.ring_read = entry.ring_write = 0;
            stream_ring_write(entry, std::as_bytes(std::span(words)));
            entry.stream_word_b = word_b;
            entry.stream_state = state;
            return {};
        });
    }
};

// The caller's side, as large as told: the sanitizers see what is written behind.
struct Buffers {
    std::vector<u16> samples[8];
    u32 counts[8] = {};
    std::vector<SdReadBuffer> list;

    explicit Buffers(u32 channels, u32 room = 1000)
    {
        for (u32 i = 0; i < channels; ++i) {
            samples[i].resize(room);
            list.push_back({samples[i].data(), &counts[i]});
        }
    }
    std::vector<u16> read(u32 channel) const
    {
        return {samples[channel].begin(), samples[channel].begin() + counts[channel]};
    }
};

std::vector<u16> samples_of(u32 channel, u32 count)
{
    std::vector<u16> samples;
    for (u32 i = 0; i < count; ++i) samples.push_back(simulator::Sampler::sample(channel, i));
    return samples;
}

// Two channels of different rates, whose last samples end within a record.
constexpr u32 TOTALS[] = {8 * 50 + 6, 4 * 50 + 3};
const std::vector<SdChannel> TWO_RATES = {{1, 1, {}, TOTALS[0], USED | 1, 5}, {3, 2, {}, TOTALS[1], USED, 5}};

// Reads to the end, while the stream fills its ring and runs dry in between.
template <typename Read>
void read_by_turns(SampledMachine& machine, Read read)
{
    for (int turn = 0; turn < 300; ++turn) {
        machine.sampler.pauses = turn % 3 == 1;
        platform::sleep(turn % 5 * 40);
        if (!read()) return;
    }
    ADD_FAILURE() << "it does not end";
}

} // namespace

TEST(SampleReading, GetsEverySampleOnceAndInOrder)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    machine.declare(h, TWO_RATES);
    for (int times = 0; times < 2; ++times) {
        machine.start(h);
        std::vector<u16> read[2];
        int dry = 0;
        read_by_turns(machine, [&] {
            Buffers buffers(2, 7 * 8);
            u16 status = 77;
            EXPECT_EQ(cnc_sdreadsmpl(h, &status, 7, buffers.list.data()), RC_OK);
            for (u32 i = 0; i < 2; ++i)
                read[i].insert(read[i].end(), buffers.samples[i].begin(),
                               buffers.samples[i].begin() + buffers.counts[i]);
            dry += status == 0xFFFF;
            return status != 0;
        });
        EXPECT_EQ(read[0], samples_of(1, TOTALS[0]));
        EXPECT_EQ(read[1], samples_of(3, TOTALS[1]));
        EXPECT_GT(dry, 0);
        Buffers buffers(2);
        u16 status;
        EXPECT_EQ(cnc_sdreadsmpl(h, &status, 7, buffers.list.data()), RC_NOT_READY);
        EXPECT_EQ(cnc_sdendsmpl(h), RC_OK);
    }
}

TEST(SampleReading, GivesRemoteClientsTheSame)
{
    SampledMachine machine;
    machine.declare(machine.handle(), TWO_RATES);
    machine.start(machine.handle());
    std::vector<u16> read[2];
    read_by_turns(machine, [&] {
        std::vector<u16> room(7 * 13 - 1); // takes six records
        u16 status, records;
        u32 words = 7;
        EXPECT_EQ(cnc_sdreadsmpl_impl(machine.record(), status, words, records, room), RC_OK);
        if (status == 0xFFFF) return true;
        EXPECT_EQ(words, 13u * records);
        for (const u16* at = room.data(); at < room.data() + words; at += 13) {
            EXPECT_EQ(*at, 12);
            read[0].insert(read[0].end(), at + 1, at + 9);
            read[1].insert(read[1].end(), at + 9, at + 13);
        }
        return status != 0;
    });
    for (const u32 i : {0, 1}) { // the last record is filled with zeros
        EXPECT_EQ(read[i].size(), i ? 204u : 408u);
        EXPECT_EQ(read[i].back(), 0);
        read[i].resize(TOTALS[i]);
        EXPECT_EQ(read[i], samples_of(i ? 3 : 1, TOTALS[i]));
    }
    std::vector<u16> room(12);
    u16 status, records;
    u32 words = 1;
    EXPECT_EQ(cnc_sdreadsmpl_impl(machine.record(), status, words, records, room), RC_LENGTH);
    EXPECT_EQ(cnc_sdendsmpl(machine.handle()), RC_OK);
    room.resize(13);
    EXPECT_EQ(cnc_sdreadsmpl_impl(machine.record(), status, words, records, room), RC_REJECTED);
    EXPECT_EQ(machine.record().detail_error, 1);
}

TEST(SampleReading, OfTheSecondFormWaitsUntilSomethingComes)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    machine.declare(h, TWO_RATES);
    machine.start2(h);
    machine.sampler.pauses = true;
    machine.controller.serve();
    machine.at_next_sleep([&] { machine.at_next_sleep([&] { machine.sampler.pauses = false; }); });
    Buffers buffers(2);
    u16 status = 77;
    EXPECT_EQ(cnc_sdreadsmpl2(h, &status, 5, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(buffers.read(0), samples_of(1, 40));
    EXPECT_EQ(cnc_sdreadsmpl2(h, &status, 1000, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 0x8000);
    EXPECT_EQ(buffers.counts[0], TOTALS[0] - 40);
    EXPECT_EQ(buffers.counts[1], TOTALS[1] - 20);
    EXPECT_EQ(buffers.samples[1][0], simulator::Sampler::sample(3, 20));
    EXPECT_EQ(cnc_sdendsmpl2(h), RC_OK);
}

// Those are longer than what a request or a stream holds at a time.
TEST(SampleReading, GetsTheWidestRecords)
{
    constexpr u32 WORDS = 255 << 4, CHANNELS = 8;
    SampledMachine machine(255);
    const u16 h = machine.handle();
    std::vector<SdChannel> channels;
    for (i8 number = 1; number <= i8{CHANNELS}; ++number)
        channels.push_back({number, 1, {}, 2 * WORDS, USED | 4, 5});
    machine.declare(h, channels);
    machine.start(h);
    for (u32 record = 0; record < 2; ++record) {
        Buffers buffers(CHANNELS, WORDS);
        u16 status = 77;
        ASSERT_EQ(cnc_sdreadsmpl(h, &status, 1, buffers.list.data()), RC_OK);
        for (u32 i = 0; i < CHANNELS; ++i) {
            ASSERT_EQ(buffers.counts[i], WORDS);
            EXPECT_EQ(buffers.samples[i][0], simulator::Sampler::sample(i + 1, record * WORDS));
            EXPECT_EQ(buffers.samples[i].back(), simulator::Sampler::sample(i + 1, (record + 1) * WORDS - 1));
        }
    }
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
}

TEST(SampleReading, TellsAnEndOnlyWhenNothingCameBeforeIt)
{
    SampledMachine machine(1);
    const u16 h = machine.handle();
    const struct {
        std::vector<u16> words; // two to a record
        u32 word_b;
        i16 state;
        std::vector<u16> first, second; // of the first call
        u16 status;
        i16 next_result; // of the next call
        u16 next_status;
    } cases[] = {
        {{1, 2, 3, 4}, ALL_SAMPLED, 1, {1, 3}, {2, 4}, 1, RC_NOT_READY, 77},
        {{1, 2, 3, 4}, 0, 1, {1, 3}, {2, 4}, 1, RC_OK, 0xFFFF},
        {{1, 2, 3, 4}, STILL_SAMPLING, -1, {1, 3}, {2, 4}, 0, RC_OK, 0},
        {{1, 2, 3}, ALL_SAMPLED, 1, {1, 3}, {2}, 1, RC_NOT_READY, 77},
        {{1, 2, 3}, 0, -1, {1, 3}, {2}, 0, RC_OK, 0},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        machine.declare(h, {{1, 1, {}, 9, USED, 5}, {2, 2, {}, 9, USED, 5}});
        machine.send(0x005C, expected.words, expected.word_b, expected.state);
        machine.start(h);
        machine.controller.serve();
        EXPECT_EQ(cnc_sdendsmpl(h), RC_REJECTED) << "nothing has been read yet";
        Buffers buffers(2, 5);
        u16 status = 77;
        EXPECT_EQ(cnc_sdreadsmpl(h, &status, 5, buffers.list.data()), RC_OK);
        EXPECT_EQ(status, expected.status);
        EXPECT_EQ(buffers.read(0), expected.first);
        EXPECT_EQ(buffers.read(1), expected.second);
        status = 77;
        EXPECT_EQ(cnc_sdreadsmpl(h, &status, 5, buffers.list.data()), expected.next_result);
        EXPECT_EQ(status, expected.next_status);
        EXPECT_EQ(buffers.counts[0], 0u);
        EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
    }
}

TEST(SampleReading, IsOverWhenTheControllerBreaksOff)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x005C, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (stream_state(entry) == StreamState::ready) return simulator::Answer{.status = 3};
        entry.ring_read = entry.ring_write = 0;
        entry.stream_state = 1;
        return {};
    });
    machine.declare(h, {{1, 1, {}, 9, USED, 5}});
    machine.start(h);
    machine.controller.serve();
    Buffers buffers(1);
    u16 status = 77;
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
}

TEST(SampleReading, StopsAtAWordOfTheController)
{
    SampledMachine machine(1);
    const u16 h = machine.handle();
    machine.declare(h, {{1, 1, {}, 9, USED, 5}});
    machine.send(0x0073, {9, 0, 1, 9, 5, 2, 9, 0, 3}, ALL_SAMPLED);
    machine.start2(h);
    Buffers buffers(1);
    u16 status = 77;
    EXPECT_EQ(cnc_sdreadsmpl2(h, &status, 0, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 77);
    EXPECT_EQ(cnc_sdreadsmpl2(h, &status, 9, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 5);
    EXPECT_EQ(buffers.read(0), (std::vector<u16>{1, 2}));
    u16 running, room[9], records;
    u32 words = 4;
    EXPECT_EQ(cnc_sdreadsmpl2_impl(machine.record(), running, status, words, records, room), RC_OK);
    EXPECT_EQ(running, 1);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(words, 2u);
    EXPECT_EQ(records, 1);
    EXPECT_EQ(room[1], 3);
    EXPECT_EQ(cnc_sdreadsmpl2(h, &status, 9, buffers.list.data()), RC_NOT_READY);
    EXPECT_EQ(cnc_sdendsmpl2(h), RC_OK);
}

TEST(SampleReading, TouchesOnlyTheBuffersOfTheHandlesChannels)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    const SdChannel used{1, 1, {}, 1000, USED, 5}, unused{1, 1, {}, 1000, 0, 5};
    u16 status = 77;

    machine.declare(h, {used, used, used});
    machine.declare(h, {used});
    machine.start(h);
    Buffers one(1);
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 2, one.list.data()), RC_OK);
    EXPECT_EQ(one.counts[0], 8u);

    machine.declare(h, {unused});
    one.counts[0] = 5;
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 2, one.list.data()), RC_DATA) << "none is in use";
    EXPECT_EQ(one.counts[0], 5u);

    machine.declare(h, {unused, used});
    Buffers two(2);
    two.list[0] = {};
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, two.list.data()), RC_OK) << "nothing goes to an unused channel";
    two.list[1].samples = nullptr;
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, two.list.data()), RC_DATA);

    // Fewer samples than have come.
    machine.declare(h, {used});
    machine.record().sampled_channels[0].total = 3;
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, one.list.data()), RC_OK);
    EXPECT_EQ(one.counts[0], 0u);
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);

    // The last record is cut off.
    const SdChannel brief{1, 1, {}, 6, USED, 5};
    machine.declare(h, {brief, unused, brief});
    machine.start(h);
    Buffers three(3);
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 2, three.list.data()), RC_OK);
    EXPECT_EQ(three.counts[1], 0u);
    EXPECT_EQ(three.counts[2], 6u);
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
}

TEST(SampleReading, GoesOnWhenAnotherHandleDeclaresChannels)
{
    SampledMachine machine(2);
    const u16 h = machine.handle(), other = machine.open();
    const SdChannel slow{1, 1, {}, 1000, USED, 5}, fast{1, 1, {}, 1000, USED | 4, 5};
    machine.declare(h, {slow, slow});
    machine.send(0x005C, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, STILL_SAMPLING);
    machine.start(h);
    const std::vector<SdChannel> others[] = {{slow}, {fast, fast, fast}};
    for (u16 first = 1; const std::vector<SdChannel>& channels : others) {
        machine.declare(other, channels);
        Buffers buffers(2, 2);
        u16 status;
        ASSERT_EQ(cnc_sdreadsmpl(h, &status, 1, buffers.list.data()), RC_OK);
        EXPECT_EQ(buffers.samples[0], (std::vector<u16>{first, u16(first + 1)}));
        EXPECT_EQ(buffers.samples[1], (std::vector<u16>{u16(first + 2), u16(first + 3)}));
        first += 4;
    }
    EXPECT_EQ(cnc_sdclrchnl(other), RC_OK);
    u16 status, records;
    u32 words = 1;
    std::vector<u16> room(5);
    EXPECT_EQ(cnc_sdreadsmpl_impl(machine.record(), status, words, records, room), RC_OK);
    EXPECT_EQ(room, (std::vector<u16>{4, 9, 10, 11, 12}));
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
}

// For weeks, until more have come than a total can count.
TEST(SampleReading, WithoutAnEndGoesOn)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    const u32 totals[] = {0xFFFFFFFF, 0xFFFFFFFE};
    machine.declare(h, {{1, 1, {}, totals[0], USED, 5}, {2, 2, {}, totals[1], USED, 5}});
    machine.start(h);
    for (u32 i = 0; i < 2; ++i) machine.record().delivered_samples[i] = totals[i] - 6;
    Buffers buffers(2);
    u16 status = 77;
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 3, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 1);
    EXPECT_EQ(buffers.read(0), samples_of(1, 12));
    EXPECT_EQ(buffers.read(1), samples_of(2, 6)) << "this one has an end";
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
}

TEST(SampleReading, LeavesTheProcessorToOthersWhileNothingComes)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    machine.declare(h, {{1, 1, {}, 1000, USED, 5}});
    machine.send(0x005C, samples_of(1, 4), 0);
    machine.start(h);
    Buffers buffers(1);
    u16 status;
    u32 begun = platform::ticks();
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, buffers.list.data()), RC_OK);
    EXPECT_EQ(buffers.counts[0], 4u);
    EXPECT_EQ(platform::ticks(), begun) << "these are there";
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, buffers.list.data()), RC_OK);
    EXPECT_EQ(status, 0xFFFF);
    EXPECT_EQ(platform::ticks(), begun + 1);

    // The server of remote clients serves others meanwhile.
    begun = platform::ticks();
    u16 records, room[5];
    u32 words = 1;
    EXPECT_EQ(cnc_sdreadsmpl_impl(machine.record(), status, words, records, room), RC_OK);
    EXPECT_EQ(status, 0xFFFF);
    EXPECT_EQ(platform::ticks(), begun);
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
}

// ---- Positions ---------------------------------------------------------------------------------------

TEST(PositionSampling, DeliversWhatHasCome)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    const auto allow = [&](std::vector<u16> numbers, u8 value) {
        std::vector<simulator::Parameter> parameters;
        for (const u16 number : numbers) parameters.push_back({number, simulator::BYTE, {double(value)}});
        machine.controller.set_parameters(parameters);
    };
    const u8 items[] = {4, 5, 6, 7, 8, 9, 10};
    PosSample samples[9];
    i32 count = 9;
    EXPECT_EQ(cnc_rdpossmpl(h, &count, samples), RC_UNKNOWN);
    allow({9936, 9915, 9968}, 0xFE);
    EXPECT_EQ(cnc_rdpossmpl(h, &count, samples), RC_NO_OPTION);
    allow({9936, 9915, 9968}, 0xFF);
    EXPECT_EQ(cnc_rdpossmpl(h, &count, samples), RC_NOT_AVAILABLE);
    EXPECT_EQ(machine.record().detail_error, 1);

    ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
    machine.controller.answer(0x2105, {});
    machine.controller.answer(0x2106, {});
    const struct {
        u32 word_b;
        i16 state, next;
    } ends[] = {{0, 1, RC_OK},
                {STILL_SAMPLING, 1, RC_OK},
                {STILL_SAMPLING, -1, RC_OK},
                {ALL_SAMPLED, 1, RC_NOT_READY}};
    for (const auto& [word_b, state, next] : ends) {
        machine.send(0x006C, {1, 2, 11, 12, 13, 3, 4, 21, 22, 23}, word_b, state);
        machine.posted();
        machine.expect(cnc_stpossmpl(h, 3, items), "2105(path 2, type 4) 04 05 06; 006C(queue 2)");
        std::ranges::fill(samples, PosSample{{}, {7, 7, 7, 7, 7, 7}});
        count = 9;
        EXPECT_EQ(cnc_rdpossmpl(h, &count, samples), RC_OK);
        EXPECT_EQ(count, 2);
        EXPECT_EQ(samples[1].head[1], 4);
        EXPECT_EQ(std::vector(samples[1].values, samples[1].values + 6),
                  (std::vector<u16>{21, 22, 23, 7, 7, 7}));
        count = 9;
        EXPECT_EQ(cnc_rdkeldasmpl(h, &count, samples), next);
        EXPECT_EQ(count, 0);
        EXPECT_EQ(cnc_endpossmpl(h), RC_OK);
    }

    machine.send(0x006C, {1, 2, 11, 12, 13, 14, 15, 16, 17, 3, 4, 21}, STILL_SAMPLING);
    ASSERT_EQ(cnc_stkeldasmpl(h, 7, items), RC_OK);
    count = 1;
    EXPECT_EQ(cnc_rdpossmpl(h, &count, samples), RC_OK);
    EXPECT_EQ(samples[0].values[5], 16);
    EXPECT_EQ(cnc_edkeldasmpl(h), RC_OK);
}

TEST(PositionSampling, ThatIsRefusedForgetsItsItems)
{
    SampledMachine machine;
    const u16 h = machine.handle();
    const std::vector<u8> items(2000);
    machine.expect(cnc_stpossmpl(h, 2000, items.data()), "", RC_NUMBER);
    machine.controller.answer(0x2105, simulator::refused(RC_DATA, 3));
    machine.expect(cnc_stpossmpl(h, 5, items.data()), "2105(type 4) 00*5", RC_DATA);
    EXPECT_EQ(machine.record().detail_error2, 3);

    machine.controller.answer(0x2105, {});
    machine.controller.answer(0x006C, simulator::refused(RC_REJECTED));
    for (const i16 forgotten : {RC_OK, RC_PROTECTED}) {
        machine.controller.answer(0x2106, simulator::refused(forgotten));
        machine.expect(cnc_stpossmpl(h, 5, items.data()), "2105(type 4) 00*5; 006C(queue 2); 2106()",
                       forgotten ? forgotten : i16{RC_REJECTED});
        machine.expect(cnc_endpossmpl(h), "2106()", forgotten);
    }
}

TEST(PositionSampling, IsLeftAloneByOtherHandles)
{
    SampledMachine machine;
    const u16 h = machine.handle(), other = machine.open();
    const u8 items[] = {4, 5, 6};
    machine.controller.answer(0x2105, {});
    machine.controller.answer(0x2106, {});
    machine.send(0x006C, {}, STILL_SAMPLING);
    ASSERT_EQ(cnc_stpossmpl(h, 3, items), RC_OK);
    machine.posted();
    for (const u16 handle : {h, other}) machine.expect(cnc_stpossmpl(handle, 1, items), "", RC_BUSY);
    machine.expect(cnc_endpossmpl(other), "");
    EXPECT_EQ(machine.record().node_work_area->sampling.position_items, 3);

    // One that waits for its turn declares its items when those of the last one are forgotten.
    std::atomic<bool> waits = false;
    std::thread next([&] {
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
        waits = true;
        EXPECT_EQ(cnc_stpossmpl(handle, 1, items), RC_OK);
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    });
    while (!waits) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    HandleRecord& record = machine.record();
    machine.controller.on(0x2106, [&](const KernelQueueEntry&) {
        EXPECT_TRUE(stream_session_owned(record, {.command = 0x006C, .queue = 2})) << "the next one declares";
        return simulator::Answer{};
    });
    EXPECT_EQ(cnc_endpossmpl(h), RC_OK);
    next.join();
    EXPECT_EQ(machine.posted(), "2106(); 2105(type 4) 04; 006C(queue 2)");
}
