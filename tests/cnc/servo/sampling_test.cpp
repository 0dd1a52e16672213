#include "cnc/servo/sampling.h"

#include <atomic>
#include <thread>

#include "core/link/sessions.h"
#include "support/channels.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u16 USED = SD_CHANNEL_USED;

struct Sampled : Machine {
    Sampled(u8 rate = 4) { set_rate(rate); }

    void set_rate(u8 rate)
    {
        controller.set_parameters({{9800, simulator::BYTE, {double(rate)}},
                                   {1023, simulator::BYTE | simulator::PER_AXIS, {1, 2, 3, -4, 5}}});
    }
    const SampledChannels& channels() { return record().node_work_area->sampling.channels; }
    u32 width() { return record_width(channels()); }
    std::vector<u16> words() // of each channel
    {
        std::vector<u16> words;
        for (const SampledChannel& channel : channels()) words.push_back(channel.words);
        return words;
    }
    // What the last handle needs to start.
    i16 declare(u16 h, std::vector<SdChannel> channels)
    {
        return cnc_sdsetchnl(h, channels.size(), channels.data());
    }
    i16 start(u16 h)
    {
        i16 words[8];
        return cnc_sdstartsmpl(h, 1, 0, words);
    }
};

// Whether another thread could take the channel of the samplings.
bool channel_is_free()
{
    bool is_free = false;
    std::thread([&] {
        const auto channel = platform::NamedMutex::create("ZavorKRAXLibMutex_0_0_2");
        is_free = channel.lock(0) == platform::Lock::obtained;
        if (is_free) channel.release();
    }).join();
    return is_free;
}

// What another thread does with a handle of its own.
void in_another_thread(const std::function<void(u16 h)>& work)
{
    std::thread([&] {
        u16 h;
        ASSERT_EQ(cnc_allclibhndl2(0, &h), RC_OK);
        work(h);
        EXPECT_EQ(cnc_freelibhndl(h), RC_OK);
    }).join();
}

} // namespace

// ---- Channels ----------------------------------------------------------------------------------------

TEST(SampledChannels, AreAsFastAsTheirSignalAllows)
{
    Sampled machine(10);
    const u16 h = machine.handle();
    const struct {
        i16 signal;
        u16 rate, first, second;
    } cases[] = {
        {1, 0, 10, 10},   {1, 2, 40, 40},    {1, 4, 160, 160}, {1, 5, 10, 10},
        {0, 1, 20, 20},   {-1, 2, 40, 40},   {-50, 3, 10, 10}, {-51, 2, 1, 1},
        {-88, 2, 1, 1},   {-89, 0, 1, 10},   {-89, 2, 1, 40},  {-89, 3, 1, 10},
        {-120, 3, 1, 80}, {-118, 4, 1, 160}, {-117, 3, 1, 10}, {-121, 2, 1, 40},
    };
    for (const auto& [signal, rate, first, second] : cases) {
        const u16 flags = USED | rate;
        EXPECT_EQ(machine.declare(h, {{1, static_cast<i8>(signal), {}, 1000, flags, 5}}), RC_OK);
        EXPECT_EQ(machine.width(), first) << signal << ", rate " << rate;
        const SdChannel2 channel{1, signal, 1000, flags, 5, {}};
        EXPECT_EQ(cnc_sdsetchnl2(h, 1, &channel), RC_OK);
        EXPECT_EQ(machine.width(), second) << signal << ", rate " << rate;
    }
}

TEST(SampledChannels, CountOnceTheControllerHasThem)
{
    Sampled machine;
    const u16 h = machine.handle();
    const std::vector<SdChannel> three = {
        {1, 1, {}, 1000, USED | 1, 5}, {2, -1, {}, 20, 0, -6}, {8, 2, {}, 30, USED, 7}};
    machine.expect(machine.declare(h, three), "2092() 1 1 1000 1025 5 2 -1 20 0 -6 8 2 30 1024 7");
    EXPECT_EQ(machine.words(), (std::vector<u16>{8, 0, 4, 0, 0, 0, 0, 0}));
    EXPECT_EQ(machine.width(), 12);

    for (const i16 count : {0, 9, -1}) machine.expect(cnc_sdsetchnl(h, count, three.data()), "", RC_NUMBER);
    const ChannelToSample channels[9] = {};
    EXPECT_EQ(cnc_sdsetchnl_impl(machine.record(), 9, channels), RC_NUMBER);
    EXPECT_EQ(cnc_sdsetchnl2_impl(machine.record(), 9, channels, nullptr), RC_NUMBER);
    machine.controller.answer(0x2092, simulator::refused(RC_DATA));
    EXPECT_EQ(machine.declare(h, {three[0]}), RC_DATA);
    EXPECT_EQ(machine.width(), 12);
    EXPECT_EQ(machine.record().sampled_channels, machine.channels());

    machine.controller.answer(0x2092, {});
    EXPECT_EQ(machine.declare(h, {three[1], three[2]}), RC_OK);
    EXPECT_EQ(machine.words(), (std::vector<u16>{0, 4, 0, 0, 0, 0, 0, 0}));

    // Signals that don't need the rate come before the one that has none.
    machine.set_rate(0);
    EXPECT_EQ(machine.declare(h, {{1, -60, {}, 9, USED, 5}, three[0]}), RC_UNKNOWN);
    EXPECT_EQ(machine.words(), std::vector<u16>(8));
    EXPECT_EQ(machine.width(), 0);
    machine.controller.set_parameters({});
    EXPECT_EQ(machine.declare(h, three), RC_UNKNOWN);
    EXPECT_EQ(machine.start(h), RC_DATA);
}

TEST(SampledChannels, MayHaveParts)
{
    Sampled machine;
    const u16 h = machine.handle();
    const auto channel = [](i16 signal, u32 parts) {
        SdChannel2 channel{1, signal, 100, USED, 5, {}};
        for (u32 i = 0; i < parts; ++i) channel.parts[i] = {static_cast<u16>(0xFFFF - i), 0xFE, 0xFD, 0xFFFC};
        return channel;
    };
    const auto declare = [&](std::vector<SdChannel2> channels) {
        return cnc_sdsetchnl2(h, channels.size(), channels.data());
    };
    machine.expect(declare({channel(1, 3)}), "21A9(1) 1 1 100 1024 5");
    machine.expect(declare({channel(-127, 2)}),
                   "21A9(1, 2) 1 -127 100 1024 5 -1 -2 253 65532 -2 -2 253 65532");
    machine.expect(declare({channel(-128, 1), channel(-125, 2)}),
                   "21A9(2, 2) 1 -128 100 1024 5 1 -125 100 1024 5 -1 -2 253 65532 -1 -2 253 65532");
    machine.expect(
        declare({channel(-127, 1), channel(-126, 1)}),
        "21A9(2, 16) 1 -127 100 1024 5 1 -126 100 1024 5 -1 -2 253 65532 0*28 -1 -2 253 65532 0*28");

    SdChannel2 without_place = channel(-128, 1);
    without_place.parts[0].first = 7;
    machine.expect(declare({channel(-127, 1), without_place}),
                   "21A9(2, 1) 1 -127 100 1024 5 1 -128 100 1024 5 -1 -2 253 65532");

    const auto refused = [&](std::vector<SdChannel2> channels, i16 result, u16 detail) {
        machine.record().detail_error = 0;
        machine.expect(declare(channels), "", result);
        EXPECT_EQ(machine.record().detail_error, detail);
    };
    refused({channel(-127, 1), channel(-127, 1)}, RC_DATA, 26);
    refused({channel(-127, 9), channel(-126, 1)}, RC_DATA, 24);
    refused({channel(-127, 0)}, RC_UNKNOWN, 0);
    refused({channel(-127, 0), channel(-126, 1)}, RC_UNKNOWN, 0);
}

TEST(SampledChannels, AreClearedUnlessTheControllerKeepsThem)
{
    Sampled machine;
    const u16 h = machine.handle();
    const struct {
        i16 result;
        u16 width;
    } cases[] = {{RC_REJECTED, 4}, {RC_PROTECTED, 0}, {RC_OK, 0}};
    for (const auto& [result, width] : cases) {
        ASSERT_EQ(machine.declare(h, {{1, 1, {}, 10, USED, 5}}), RC_OK);
        machine.controller.answer(0x2093, simulator::refused(result));
        EXPECT_EQ(cnc_sdclrchnl(h), result);
        EXPECT_EQ(machine.width(), width);
    }
}

// ... or others have replaced them by different ones.
TEST(SampledChannels, OfAHandleAreStartedWhileTheControllerHasThem)
{
    Sampled machine;
    const u16 h = machine.handle(), other = machine.open(), third = machine.open();
    const SdChannel slow{1, 1, {}, 1000, USED, 5}, fast{1, 1, {}, 1000, USED | 3, 5};
    const SdStart2Params params{};
    const auto expect_none = [&](std::string_view posted = {}) {
        machine.posted();
        machine.expect(machine.start(h), posted, RC_DATA);
        machine.expect(cnc_sdstartsmplb(h, 0, 0, 0, 1, 0), "", RC_DATA);
        machine.expect(cnc_sdstartsmpl2(h, 1, 0, &params), "", RC_REJECTED);
    };
    const auto expect_start = [&](u16 handle) {
        EXPECT_EQ(machine.start(handle), RC_OK);
        EXPECT_EQ(cnc_sdcancelsmpl(handle), RC_OK);
    };

    ASSERT_EQ(machine.declare(h, {slow}), RC_OK);
    const SdChannel other_axis{1, 2, {}, 1000, USED, 5}, other_data{1, 1, {}, 1000, USED, 6};
    for (const std::vector<SdChannel>& others :
         {std::vector{fast}, {slow, slow}, {fast, slow}, {other_axis}, {other_data}}) {
        ASSERT_EQ(machine.declare(other, others), RC_OK);
        expect_none();
        expect_start(other);
        expect_start(third); // has declared none
    }
    ASSERT_EQ(machine.declare(other, {slow}), RC_OK);
    expect_start(h);

    // Others declare them while the start waits, or have begun to.
    const auto replace = [&] { EXPECT_EQ(machine.declare(other, {fast}), RC_OK); };
    machine.at_next_sleep(replace);
    expect_none("2092() 1 1 1000 1027 5; 005C(queue 2) 1 0");
    ASSERT_EQ(machine.declare(h, {slow}), RC_OK);
    machine.at_next_sleep([&] { EXPECT_EQ(machine.start(h), RC_DATA); });
    replace();
    machine.at_next_sleep([&] { expect_start(other); });
    replace(); // by the same ones

    // The controller may still take what the call has given up.
    ASSERT_EQ(machine.declare(h, {slow}), RC_OK);
    machine.controller.answer(0x2092, simulator::refused(RC_BUSY));
    EXPECT_EQ(machine.declare(other, {fast}), RC_BUSY);
    expect_start(h);
    machine.controller.answer(0x2092, {.silent = true});
    get_handle_record(other)->options[LIBOPT_REQUEST_TIMING] = 1;
    EXPECT_EQ(machine.declare(other, {fast}), RC_BUSY);
    expect_none();
}

// ---- Samplings ---------------------------------------------------------------------------------------

TEST(Samplings, StartWithTheirArgumentsAndTheKey)
{
    Sampled machine;
    const u16 h = machine.handle();
    const SdStart2Params params{-1, -2, -3, 0xFC, 0xFFFB};
    i16 words[8];
    machine.expect(cnc_sdstartsmpl(h, 1, 0, words), "", RC_DATA);
    machine.expect(cnc_sdstartsmpl2(h, 1, 0, &params), "", RC_REJECTED);
    SdChannelInfo channels[8];
    machine.expect(cnc_sdstartsmpl2_impl(machine.record(), 1, 0, &params, channels), "", RC_NOT_AVAILABLE);

    machine.controller.answer(0x229E, simulator::answer_of<u32>({77}));
    machine.expect(cnc_sdstartocp(h, 5), "229E(5)");
    const u32 on = 1;
    ASSERT_EQ(cnc_setlibopt(h, OPTION_SAMPLING_FLAG, &on, 4), RC_OK);
    ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
    machine.expect(machine.declare(h, {{1, 1, {}, 10, USED, 5}}), "2092(77, path 2) 1 1 10 1024 5");
    machine.expect(cnc_sdstartsmpl(h, 3, 9, words), "", RC_PATH);
    machine.expect(cnc_sdstartsmpl(h, -1, 9, words), "005C(77, queue 2, flags 04) -1 9");
    EXPECT_EQ(std::vector(words, words + 8), (std::vector<i16>{4, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(cnc_sdendsmpl(h), RC_REJECTED) << "it still samples";
    EXPECT_EQ(cnc_sdendsmpl2(h), RC_REJECTED) << "it is another form";
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_REJECTED);
    EXPECT_EQ(cnc_sdendsmpl(h), RC_OK);
    machine.expect(cnc_sdstartsmpl2(h, 2, -1, &params),
                   "0073(2, -1, 77, queue 2, flags 04) -1 -2 -3 252 65531");
    EXPECT_EQ(cnc_sdendsmpl2(h), RC_OK);
    machine.expect(cnc_sdstartsmplb(h, -1, 2, -3, 1, 4), "005C(-1, 2, -3, queue 2, flags 04) 1 4 77");
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
    machine.controller.answer(0x229F, {});
    machine.expect(cnc_sdendocp(h), "229F(77, path 2)");
    machine.expect(cnc_sdclrchnl(h), "2093(path 2)");
}

TEST(Samplings, AreNotNeededForCurrentValues)
{
    Sampled machine;
    const u16 h = machine.handle();
    cnc_sdendsmpl(h); // a start that failed counts for all handles of the process
    u16 values[9] = {7, 7, 7, 7, 7, 7, 7, 7, 7};
    machine.controller.answer(0x10D1, simulator::answer_of<u32>({}));
    machine.expect(cnc_sdread1shot(h, values), "10D1()");
    EXPECT_EQ(values[0], 7);
    machine.controller.answer(0x10D1, simulator::answer_of<u32>({0x10001, 2, 3, 4, 5, 6, 7, 8, 9}));
    machine.expect(cnc_sdread1shot(h, values), "10D1()");
    EXPECT_EQ(std::vector(values, values + 9), (std::vector<u16>{1, 2, 3, 4, 5, 6, 7, 8, 7}));
    machine.controller.answer(0x10D1, simulator::refused(RC_NOT_AVAILABLE));
    machine.controller.answer(0x209C, simulator::answer_of<u32>({11}));
    machine.expect(cnc_sdread1shot(h, values), "10D1(); 209C()");
    EXPECT_EQ(values[0], 11);

    const auto ends = {cnc_sdendsmpl, cnc_sdcancelsmpl, cnc_sdclrocp};
    for (const auto end : ends) {
        EXPECT_EQ(cnc_sdstartsmplb(h, 0, 0, 0, 1, 0), RC_DATA);
        cnc_sdendsmpl2(h);
        machine.posted();
        machine.expect(cnc_sdread1shot(h, values), "", RC_REJECTED);
        end(h);
        EXPECT_EQ(cnc_sdread1shot(h, values), RC_OK);
    }
}

TEST(Samplings, TellOfTheAmplifiers)
{
    Machine machine;
    const u16 h = machine.handle();
    SdTiroInfo records[8] = {};
    std::vector<u32> words(60);
    for (u32 i = 0; i < words.size(); ++i) words[i] = 0x10100 + i;
    const auto expect = [&](i16 wanted, u32 answered, i16 there) {
        machine.controller.answer(0x2174,
                                  simulator::answer_of(std::vector(words.begin(), words.begin() + answered)));
        i16 count = wanted;
        machine.expect(cnc_sdtiroinfo(h, &count, records), "2174(" + std::to_string(wanted) + ")");
        EXPECT_EQ(count, there);
    };
    expect(8, 12, 2);
    EXPECT_EQ(records[1].third, 0x107);
    EXPECT_EQ(records[1].fifth, 9);
    EXPECT_EQ(records[2].first, 0);
    expect(3, 60, 3);
    EXPECT_EQ(records[3].first, 0);
    expect(100, 60, 8);
    i16 count = 0;
    machine.expect(cnc_sdtiroinfo(h, &count, records), "", RC_NUMBER);
    count = 5;
    machine.controller.answer(0x2174, simulator::refused(RC_NO_OPTION));
    EXPECT_EQ(cnc_sdtiroinfo(h, &count, records), RC_NO_OPTION);
    EXPECT_EQ(count, 5);
}

// ---- Dropped samplings -------------------------------------------------------------------------------

TEST(DroppedSamplings, MakeRoomForTheNext)
{
    Sampled machine;
    const u16 h = machine.handle(), other = machine.open();
    machine.controller.answer(0x22A0, simulator::refused(RC_NO_OPTION)); // it is dropped all the same
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);
    ASSERT_EQ(machine.start(h), RC_OK);
    EXPECT_EQ(machine.start(other), RC_BUSY);
    EXPECT_EQ(cnc_sdclrocp(other), RC_NO_OPTION);
    EXPECT_TRUE(channel_is_free());
    EXPECT_EQ(machine.start(other), RC_OK);
    u16 status, samples[9];
    u32 count;
    const SdReadBuffer buffer{samples, &count};
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 1, &buffer), RC_REJECTED);
    EXPECT_EQ(cnc_sdcancelsmpl(other), RC_OK);
}

TEST(DroppedSamplings, OfAnotherThreadKeepTheirChannelUntilTheirHolderActs)
{
    Sampled machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22A0, {});
    const auto drop = [] { in_another_thread([](u16 h) { EXPECT_EQ(cnc_sdclrocp(h), RC_OK); }); };
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);

    const struct {
        i16(KALEP_CALL* end)(u16 h);
        i16 result;
    } ends[] = {{cnc_sdcancelsmpl, RC_REJECTED}, {cnc_sdendsmpl, RC_OK}, {cnc_sdendsmpl2, RC_REJECTED}};
    for (const auto& [end, result] : ends) {
        for (int times = 0; times < 2; ++times) {
            ASSERT_EQ(machine.start(h), RC_OK);
            drop();
            EXPECT_FALSE(channel_is_free());
        }
        EXPECT_EQ(end(h), result);
        EXPECT_TRUE(channel_is_free());
    }
    in_another_thread([&](u16 h) {
        EXPECT_EQ(machine.start(h), RC_OK);
        EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
    });

    u16 closed;
    ASSERT_EQ(cnc_allclibhndl2(0, &closed), RC_OK);
    ASSERT_EQ(machine.start(closed), RC_OK);
    drop();
    EXPECT_EQ(cnc_freelibhndl(closed), RC_OK);
    EXPECT_TRUE(channel_is_free());
}

TEST(DroppedSamplings, LeaveTheChannelToTheHandleThatStreamsNow)
{
    Sampled machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22A0, {});
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);
    u16 dropped;
    ASSERT_EQ(cnc_allclibhndl2(0, &dropped), RC_OK);
    ASSERT_EQ(machine.start(dropped), RC_OK);
    in_another_thread([](u16 h) { EXPECT_EQ(cnc_sdclrocp(h), RC_OK); });

    ASSERT_EQ(machine.start(h), RC_OK);
    EXPECT_EQ(cnc_sdcancelsmpl(dropped), RC_REJECTED);
    EXPECT_FALSE(channel_is_free());
    EXPECT_EQ(cnc_freelibhndl(dropped), RC_OK);
    EXPECT_FALSE(channel_is_free());
    u16 status, samples[100];
    u32 count;
    const SdReadBuffer buffer{samples, &count};
    EXPECT_EQ(cnc_sdreadsmpl(h, &status, 2, &buffer), RC_OK);
    EXPECT_EQ(count, 8u);
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
    EXPECT_TRUE(channel_is_free());
}

TEST(DroppedSamplings, AreLeftAloneByTheirOwnersEnd)
{
    Sampled machine;
    const u16 h = machine.handle();
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);
    ASSERT_EQ(machine.start(h), RC_OK);
    std::atomic<bool> drops = false, has_ended = false;
    machine.controller.on(0x22A0, [&](const KernelQueueEntry&) {
        machine.at_next_sleep([&] { // while the controller has yet to give the sampling up
            drops = true;
            while (!has_ended) std::this_thread::yield();
        });
        return simulator::Answer{};
    });
    std::thread other([] {
        u16 h;
        ASSERT_EQ(cnc_allclibhndl2(0, &h), RC_OK);
        EXPECT_EQ(cnc_sdclrocp(h), RC_OK);
        EXPECT_EQ(cnc_freelibhndl(h), RC_OK);
    });
    while (!drops) std::this_thread::yield();
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_REJECTED);
    machine.controller.serve();
    EXPECT_EQ(machine.start(h), RC_OK);
    has_ended = true;
    other.join();
    EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK) << "the next one goes on";
}

TEST(DroppedSamplings, AreNoEndForTheirReaders)
{
    Sampled machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22A0, {});
    machine.controller.on(0x0073, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        entry.stream_state = 1; // nothing is sampled yet
        return {};
    });
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);
    const SdStart2Params params{};
    ASSERT_EQ(cnc_sdstartsmpl2(h, 1, 0, &params), RC_OK);
    machine.at_next_sleep([] { in_another_thread([](u16 h) { EXPECT_EQ(cnc_sdclrocp(h), RC_OK); }); });
    u16 status, samples[9];
    u32 count;
    const SdReadBuffer buffer{samples, &count};
    EXPECT_EQ(cnc_sdreadsmpl2(h, &status, 1, &buffer), RC_REJECTED);
}

TEST(DroppedSamplings, LetOthersStartAlsoWhenTheirEndMeetsIt)
{
    Sampled machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22A0, {});
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);
    ASSERT_EQ(machine.start(h), RC_OK);
    machine.at_next_sleep([] { in_another_thread([](u16 h) { EXPECT_EQ(cnc_sdclrocp(h), RC_OK); }); });
    cnc_sdcancelsmpl(h);
    EXPECT_EQ(test::taken_channels(), "");
}

TEST(DroppedSamplings, LetThoseStartWhoWaitForTheirTurn)
{
    Sampled machine;
    const u16 h = machine.handle();
    ASSERT_EQ(machine.declare(h, {{1, 1, {}, 1000, USED, 5}}), RC_OK);
    ASSERT_EQ(machine.start(h), RC_OK);
    std::atomic<bool> waits = false, has_started = false;
    std::thread other([&] {
        in_another_thread([&](u16 h) {
            waits = true;
            EXPECT_EQ(machine.start(h), RC_OK);
            has_started = true;
            EXPECT_EQ(cnc_sdcancelsmpl(h), RC_OK);
        });
    });
    while (!waits) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    machine.controller.on(0x22A0, [&](const KernelQueueEntry&) {
        machine.at_next_sleep([&] { // the controller takes its time to give the sampling up
            for (int i = 0; i < 20 && !has_started; ++i)
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
        });
        return simulator::Answer{};
    });
    EXPECT_EQ(cnc_sdclrocp(h), RC_OK);
    other.join();
}
