#include "cnc/servo/wave_data.h"

#include "support/busy.h"
#include "wave_machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::WaveMachine;

namespace
{

constexpr u16 SAMPLES = 0x10A6, TIME = 0x1049;

// Samples count up with their numbers.
Answer count_up(KernelQueueEntry& entry)
{
    std::vector<u32> samples;
    for (u32 i = 0; i < entry.arg3; ++i) samples.push_back(0xABC0000 + entry.arg2 + i);
    return answer_of(samples);
}

Answer time_of(KernelQueueEntry& entry)
{
    return answer_of<u32>({2031 + entry.arg1, 12, 24, 18, 30, 59});
}

// Room for a record with more samples than its one.
template <typename Data>
struct Room {
    Data data{};
    u16 samples[300]{};

    u16 sample(u32 i) const { return (&data.samples[0])[i]; }
};

} // namespace

TEST(WaveData, IsSampledBetweenStartAndStop)
{
    WaveMachine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x203F, {});
    machine.controller.answer(0x0050, answer_of<u16>({3, 4}));
    machine.controller.answer(0x10A5, answer_of<u32>({70000}));
    i16 state = 0;
    i32 count = 0;
    machine.expect(cnc_wavestart(h), "203F(1)");
    machine.expect(cnc_wavestat(h, &state), "0050()");
    EXPECT_EQ(state, 3);
    machine.expect(cnc_wavestop(h), "203F()");
    machine.expect(cnc_rdwavecount(h, 131, &count), "10A5(131)");
    EXPECT_EQ(count, 70000);
    for (const i16 wrong : {-1, 48, 63, 96, 127, 132})
        machine.expect(cnc_rdwavecount(h, wrong, &count), "", RC_NUMBER);

    machine.controller.answer(0x0050, refused(RC_REJECTED));
    EXPECT_EQ(cnc_wavestat(h, &state), RC_REJECTED);
    EXPECT_EQ(state, 3);
}

TEST(WaveData, ComesByTheControllersChannels)
{
    WaveMachine machine;
    machine.controller.on(SAMPLES, count_up);
    machine.controller.on(TIME, time_of);
    Room<WaveData2> read;
    i32 count = 300;
    machine.expect(cnc_rdwavedata2(machine.handle(), 130, 5, &count, &read.data),
                   "1049(); 1049(1); 10A6(130, 5, 128); 10A6(130, 133, 128); 10A6(130, 261, 44)");
    EXPECT_EQ(count, 300);
    EXPECT_EQ(read.data.channel, 130);
    for (const u8 i : {0, 1}) {
        const WaveTime& time = read.data.times[i];
        EXPECT_EQ(time.year, 31 + i);
        EXPECT_EQ(time.month, 12);
        EXPECT_EQ(time.day, 24);
        EXPECT_EQ(time.hour, 18);
        EXPECT_EQ(time.minute, 30);
        EXPECT_EQ(time.second, 59);
    }
    for (u32 i = 0; i < 300; ++i) ASSERT_EQ(read.sample(i), 5 + i);
}

TEST(WaveData, ComesByTheChannelsOfTheSettings)
{
    WaveMachine machine;
    const u16 h = machine.handle();
    machine.condition.wave_channel_word = 6;
    machine.condition.signal_channel_word = 8;
    machine.channels[2] = {{}, 8, 3};
    machine.channels[9].signal = {'G', 100, 7, 0x102};
    machine.controller.answer(SAMPLES, answer_of<u32>({2, 1, 3, 0x102}));
    machine.controller.on(TIME, time_of);

    Room<WaveData3> read;
    i32 count = 4;
    machine.expect(cnc_rdwavedata3(h, 2, 0, &count, &read.data),
                   "1040(); 1049(); 1041(2, 2); 10A6(130, 0, 4)");
    EXPECT_EQ(read.data.channel, 2);
    EXPECT_EQ(read.data.kind, 9);
    EXPECT_EQ(read.data.source, 3);
    EXPECT_EQ(read.data.letter, 0);
    EXPECT_EQ(read.data.time.year, 31);
    EXPECT_EQ(read.data.channel_word, 6);
    EXPECT_EQ(read.sample(3), 0x102);

    machine.condition.mode = 2; // has the other time
    machine.expect(cnc_rdwavedata3(h, 9, 1, &count, &read.data),
                   "1040(); 1049(1); 1041(9, 9); 10A6(65, 1, 4)");
    EXPECT_EQ(read.data.kind, WAVE_KIND_SIGNAL);
    EXPECT_EQ(read.data.source, 2);
    EXPECT_EQ(read.data.letter, 'G');
    EXPECT_EQ(read.data.bit, 7);
    EXPECT_EQ(read.data.address, 100);
    EXPECT_EQ(read.data.time.year, 32);
    EXPECT_EQ(read.data.channel_word, 8);
    const u16 bits[] = {1, 0, 1, 1};
    for (u32 i = 0; i < 4; ++i) EXPECT_EQ(read.sample(i), bits[i]);

    for (const i16 wrong : {-1, 4, 5, 7, 40})
        machine.expect(cnc_rdwavedata3(h, wrong, 0, &count, &read.data), "", RC_NUMBER);
}

// A read ends where nothing more has been sampled, and that is a failure only when there was nothing at all.
TEST(WaveData, EndsWithWhatWasSampled)
{
    WaveMachine machine;
    HandleRecord& record = machine.record();
    const auto samples = [](u32 count, u16 status = 0) {
        Answer answer = answer_of(std::vector<u32>(count, 7));
        answer.status = status;
        return answer;
    };
    const struct {
        Answer first, second;
        i16 result;
        u32 count;
    } cases[] = {
        {samples(50), {}, RC_OK, 50},
        {samples(0), {}, RC_NOT_READY, 0},
        {samples(50, 5), {}, RC_OK, 50},
        {samples(0, 5), {}, RC_DATA, 0},
        {samples(50, 6), {}, RC_OK, 50},
        {samples(0, 6), {}, RC_NOT_READY, 0},
        {samples(128, 6), {}, RC_OK, 128},
        {samples(128), samples(0, 5), RC_OK, 128},
        {samples(128), samples(2, 6), RC_OK, 130},
        {samples(200), samples(200), RC_OK, 200}, // more than asked for
        {refused(RC_REJECTED), {}, RC_REJECTED, 0},
        {samples(128), {.silent = true}, RC_BUSY, 128},
    };
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    for (const auto& [first, second, result, expected] : cases) {
        machine.controller.on(SAMPLES, [&](KernelQueueEntry& entry) { return entry.arg2 ? second : first; });
        u16 read[201]{};
        u32 count = 200;
        EXPECT_EQ(read_wave_samples(record, 0, 0, &count, read), result) << &first - &cases[0].first;
        EXPECT_EQ(count, expected);
        EXPECT_EQ(read[expected], 0);
        EXPECT_EQ(expected ? read[expected - 1] : 7, 7);
    }

    machine.controller.on(SAMPLES, [&](KernelQueueEntry& entry) { return samples(entry.arg3); });
    machine.controller.disturb(test::busy_at(2));
    u16 whole[200];
    u32 all = 200;
    EXPECT_EQ(read_wave_samples(record, 0, 0, &all, whole), RC_OK);
    EXPECT_EQ(all, 200u);

    u16 read;
    u32 count = 1;
    {
        const test::TakenQueue taken(record, 1, 0);
        EXPECT_EQ(read_wave_samples(record, 0, 0, &count, &read), RC_BUSY);
    }
    count = 0;
    EXPECT_EQ(read_wave_samples(record, 0, 0, &count, &read), RC_LENGTH);
}

TEST(WaveData, ChecksItsRange)
{
    WaveMachine machine;
    const u16 h = machine.handle();
    Room<WaveData3> read;
    Room<WaveData2> read2;
    i32 count = 1, none = 0;
    machine.expect(cnc_rdwavedata(h, 0, 0, -1, &count, &read), "", RC_DATA);
    machine.expect(cnc_rdwavedata(h, 0, 0, 0, &none, &read), "", RC_LENGTH);
    machine.expect(cnc_rdwavedata(h, 0, 0, 0, &count, &read), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_rdwavedata2(h, 48, -1, &none, &read2.data), "", RC_NUMBER);
    machine.expect(cnc_rdwavedata2(h, 47, -1, &none, &read2.data), "", RC_DATA);
    machine.expect(cnc_rdwavedata2(h, 47, 0, &none, &read2.data), "", RC_LENGTH);
    machine.expect(cnc_rdwavedata3(h, 5, -1, &none, &read.data), "", RC_DATA);
    machine.expect(cnc_rdwavedata3(h, 5, 0, &none, &read.data), "", RC_LENGTH);
}
