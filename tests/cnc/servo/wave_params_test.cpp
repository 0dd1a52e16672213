#include "cnc/servo/wave_params.h"

#include "wave_machine.h"

using namespace kalep;
using test::Machine;
using test::WaveMachine;

namespace
{

constexpr u32 NO_SIGNAL = -1;

WaveParam3 nothing_sampled()
{
    WaveParam3 settings{};
    for (WaveChannel3& channel : settings.channels) channel.kind = WAVE_KIND_NONE;
    return settings;
}

WaveChannel3 axis_channel(u16 kind, i32 axis_mask)
{
    WaveChannel3 channel{.kind = kind};
    channel.source.axis_mask = axis_mask;
    return channel;
}

WaveChannel3 signal_channel(char letter, u16 address, u8 bit, u16 word)
{
    WaveChannel3 channel{.kind = WAVE_KIND_SIGNAL};
    channel.source.signal = {.signal_word = word, .letter = letter, .bit = bit, .address = address};
    return channel;
}

} // namespace

TEST(WaveParams, ReadByNumbersOfCallers)
{
    WaveMachine machine;
    machine.condition = {.letter = 'Y',
                         .address = 5,
                         .bit = 6,
                         .word = 7,
                         .value2 = 80000,
                         .value1 = 90000,
                         .condition_number = 10,
                         .word2 = 11,
                         .word3 = 12,
                         .wave_channel_word = 14,
                         .signal_channel_word = 16};
    machine.channels[0] = {{'X', 100, 3, 9}, 8, 17};
    machine.channels[1] = {{}, 12, 2}; // a kind that has no number
    for (u32 i = FIRST_SIGNAL; i < WAVE_CHANNELS; ++i) machine.channels[i].signal.address = NO_SIGNAL;
    machine.channels[39].signal = {'F', 200, 7, 1};

    WaveParam3 settings;
    machine.expect(cnc_rdwaveprm3(machine.handle(), &settings), "1040(); 1041(0, 3); 1041(12, 39)");
    EXPECT_EQ(settings.condition_word, 7);
    EXPECT_EQ(settings.signal_letter, 'Y');
    EXPECT_EQ(settings.signal_bit, 6);
    EXPECT_EQ(settings.signal_address, 5);
    EXPECT_EQ(settings.condition_number, 10);
    EXPECT_EQ(settings.condition_word2, 11);
    EXPECT_EQ(settings.condition_word3, 12);
    EXPECT_EQ(settings.condition_value1, 90000);
    EXPECT_EQ(settings.condition_value2, 80000);
    EXPECT_EQ(settings.wave_channel_word, 14);
    EXPECT_EQ(settings.signal_channel_word, 16);

    EXPECT_EQ(settings.channels[0].kind, 9);
    EXPECT_EQ(settings.channels[0].source.axis_mask, 0x10000);
    for (const u32 signal : {8, 39}) {
        const auto& [word, letter, bit, address, reserved] = settings.channels[signal].source.signal;
        EXPECT_EQ(settings.channels[signal].kind, WAVE_KIND_SIGNAL);
        EXPECT_EQ(word, signal == 8 ? 9 : 1);
        EXPECT_EQ(letter, signal == 8 ? 'X' : 'F');
        EXPECT_EQ(bit, signal == 8 ? 3 : 7);
        EXPECT_EQ(address, signal == 8 ? 100 : 200);
    }
    for (u32 i = 1; i < 39; ++i)
        EXPECT_EQ(settings.channels[i].kind, i == 8 ? WAVE_KIND_SIGNAL : WAVE_KIND_NONE) << i;
    EXPECT_EQ(settings.channels[20].source.axis_mask, 0);
}

// What is read and written back leaves the controller as it was.
TEST(WaveParams, ComeBackAsTheyWere)
{
    constexpr struct {
        u16 code;
        u32 mode, number, sub_type;
    } conditions[] = {{0, 1, 0, 0},   {1, 2, 0, 2},   {2, 2, 0, 3},   {3, 2, 0, 4},   {10, 2, 8, 1},
                      {11, 2, 8, 5},  {12, 2, 8, 6},  {13, 2, 8, 7},  {20, 2, 0, 0},  {100, 3, 8, 1},
                      {101, 3, 8, 5}, {102, 3, 8, 6}, {103, 3, 8, 7}, {111, 3, 0, 2}, {112, 3, 0, 3},
                      {113, 3, 0, 4}, {120, 3, 0, 0}};
    WaveMachine machine;
    const u32 axes[] = {1, 17, 32, 40}; // the last one has no bit in the mask
    for (u32 i = 0; i < 4; ++i) machine.channels[i] = {{'G', i, i, 300 + i}, 1 + i, axes[i], {77, 88}};
    machine.channels[1].signal = {};
    for (u32 i = FIRST_SIGNAL; i < WAVE_CHANNELS; ++i)
        machine.channels[i].signal.address = i % 2 ? i : NO_SIGNAL;
    machine.channels[0].signal.letter = machine.channels[13].signal.letter = 0xFF; // of other signals
    for (const auto& [code, mode, number, sub_type] : conditions) {
        machine.condition = {.mode = mode,
                             .number = number,
                             .sub_type = sub_type,
                             .value2 = 0xFFFF0000,
                             .value1 = 0x12345678,
                             .condition_number = 8,
                             .wave_channel_word = 6};
        const WaveCondition condition = machine.condition;
        const std::vector channels(std::begin(machine.channels), std::end(machine.channels));
        WaveParam3 settings;
        EXPECT_EQ(cnc_rdwaveprm3(machine.handle(), &settings), RC_OK);
        EXPECT_EQ(settings.condition, code);
        EXPECT_EQ(cnc_wrwaveprm3(machine.handle(), &settings), RC_OK);
        EXPECT_EQ(std::memcmp(&condition, &machine.condition, sizeof condition), 0) << code;
        EXPECT_EQ(std::memcmp(channels.data(), machine.channels, sizeof machine.channels), 0) << code;
    }
}

TEST(WaveParams, ReadAlsoConditionsThatNobodyWrites)
{
    constexpr struct {
        u32 mode, number, sub_type;
        u16 code;
    } conditions[] = {{0, 0, 0, 0},   {4, 1, 1, 0},   {2, 1, 0, 10}, {2, 1, 3, 13},
                      {3, 1, 4, 104}, {3, 1, 2, 102}, {3, 0, 8, 109}};
    WaveMachine machine;
    for (const auto& [mode, number, sub_type, code] : conditions) {
        machine.condition = {.mode = mode, .number = number, .sub_type = sub_type};
        WaveParam3 settings;
        EXPECT_EQ(cnc_rdwaveprm3(machine.handle(), &settings), RC_OK);
        EXPECT_EQ(settings.condition, code);
    }
}

TEST(WaveParams, SendWhatIsSampled)
{
    WaveMachine machine;
    const u16 h = machine.handle();
    WaveParam3 settings = nothing_sampled();
    settings.condition = 10;
    settings.condition_word = 4;
    settings.signal_letter = 'g';
    settings.signal_bit = 3;
    settings.signal_address = 12;
    settings.condition_number = 7;
    settings.condition_word2 = 8;
    settings.condition_word3 = 9;
    settings.condition_value1 = 70000;
    settings.condition_value2 = -5;
    settings.wave_channel_word = 7;
    settings.signal_channel_word = 9;
    machine.expect(cnc_wrwaveprm3(h, &settings),
                   "203D(type 6) 2 7 1 0 71 12 3 4 -5 70000 0 0 7 8 9 0 6 8 0 0");

    settings = nothing_sampled();
    machine.channels[2] = {{'X', 1, 2, 3}, 4, 5, {77, 88}};
    settings.channels[2] = axis_channel(9, 0xC);
    settings.channels[11] = signal_channel('y', 100, 1, 2); // beside channel 3, which stays
    machine.channels[3] = {{}, 4, 5};
    settings.channels[20] = signal_channel('m', 0xFFFF, 1, 2);
    machine.expect(cnc_wrwaveprm3(h, &settings), "203D(type 6) 1 0*19; "
                                                 "1041(2, 2); 203E(2, 2, type 6) 0 0 0 0 8 3 77 88; "
                                                 "1041(3, 3); 203E(3, 3, type 6) 89 100 1 2 4 5 0 0; "
                                                 "203E(20, 20, type 6) 255 -1 1 2 0 0 0 0");

    settings = nothing_sampled();
    settings.channels[2] = axis_channel(9, 0); // off
    EXPECT_EQ(cnc_wrwaveprm3(h, &settings), RC_OK);
    EXPECT_EQ(machine.channels[2].kind, 0u);
    EXPECT_EQ(machine.channels[2].axis, 3u);
}

TEST(WaveParams, TellWhatIsWrong)
{
    WaveMachine machine;
    const u16 h = machine.handle();
    const auto expect_details = [&](u16 first, u16 second) {
        EXPECT_EQ(machine.record().detail_error, first);
        EXPECT_EQ(machine.record().detail_error2, second);
    };
    WaveParam3 settings = nothing_sampled();
    settings.condition = 4;
    machine.expect(cnc_wrwaveprm3(h, &settings), "", RC_DATA);
    expect_details(1, 0xFFFF);

    settings = nothing_sampled();
    settings.channels[0] = axis_channel(0, 1);
    settings.channels[1] = axis_channel(3, 1);
    settings.channels[2] = axis_channel(0, 1);
    machine.expect(cnc_wrwaveprm3(h, &settings),
                   "203D(type 6) 1 0*19; 1041(); 203E(type 6) 0 0 0 0 1 1 0 0; 1041(1, 1)", RC_DATA);
    expect_details(7, 1);

    settings = nothing_sampled();
    settings.channels[9] = axis_channel(0, 1);
    machine.expect(cnc_wrwaveprm3(h, &settings), "203D(type 6) 1 0*19; 1041(1, 1)", RC_DATA);
    expect_details(7, 9);

    for (const u16 command : {0x1040, 0x1041}) {
        machine.controller.answer(command, simulator::refused(RC_REJECTED));
        settings.condition = 4711;
        EXPECT_EQ(cnc_rdwaveprm3(h, &settings), RC_REJECTED);
        EXPECT_EQ(settings.condition, 4711);
    }
}

TEST(WaveParams, OfRemoteClientsHaveAtMost40Channels)
{
    WaveMachine machine;
    struct {
        WaveParamRecord settings;
        WaveParamEntry behind[2]; // signals
    } sent{};
    for (WaveParamEntry& entry : sent.settings.entries) entry.kind = WAVE_KIND_NONE;
    sent.settings.entry_count = 1000;
    HandleRecord& record = machine.record();
    machine.expect(cnc_wrwaveprm3_impl(record, &sent.settings), "203D(type 6) 1 0*19");
}

TEST(WaveParams, AreNotServedInTheirOldForms)
{
    Machine machine;
    u32 settings[200]{};
    const u16 h = machine.handle();
    machine.expect(cnc_rdwaveprm(h, settings), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_rdwaveprm2(h, settings), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_wrwaveprm(h, settings), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_wrwaveprm2(h, settings), "", RC_NOT_AVAILABLE);
}
