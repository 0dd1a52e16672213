#include "cnc/servo/wave_data.h"

#include <algorithm>

#include "cnc/servo/wave_params.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"

namespace kalep
{

namespace
{

constexpr i16 FIRST_SIGNALS = 64, FIRST_WAVEFORM = 128; // of the controller's channels

bool is_signal_channel(i16 channel)
{
    return channel >= FIRST_SIGNALS && channel <= 95;
}

bool is_sample_channel(i16 channel)
{
    return (channel >= 0 && channel <= 47) || is_signal_channel(channel) ||
           (channel >= FIRST_WAVEFORM && channel <= 131);
}

i16 switch_sampling(HandleRecord& record, bool on)
{
    return ask(record, {.command = 0x203F, .arg1 = on, .type = DATA_WORDS});
}

// The controller has two.
i16 read_time(HandleRecord& record, u32 which, std::span<u16, 6> time)
{
    u32 answer[6];
    if (i16 failed = ask(record, {.command = 0x1049, .arg1 = which}, answer)) return failed;
    std::ranges::transform(answer, time.begin(), [](u32 value) { return static_cast<u16>(value); });
    return RC_OK;
}

WaveTime caller_time(std::span<const u16, 6> time)
{
    const auto byte = [&](int i) { return static_cast<u8>(time[i]); };
    return {static_cast<u8>(time[0] % 100), byte(1), byte(2), byte(3), byte(4), byte(5)};
}

// The controller refuses where nothing more has been sampled. What came before that, or with it, counts.
Piece read_samples(HandleRecord& record, i16 channel, u32 start, std::span<u32> samples, bool first)
{
    enum : u16 { OUT_OF_RANGE = 5, NOT_SAMPLED_YET = 6 }; // statuses
    Output room = samples;
    room.also_with[0] = RC_SYSTEM; // what the two become
    const u32 wanted = samples.size();
    const Reply reply =
        ask_patiently(record, {.command = 0x10A6, .arg1 = channel, .arg2 = start, .arg3 = wanted}, room);
    if (reply.is_unanswered()) return {reply};
    const u32 count = reply.bytes / sizeof(u32);
    const bool over = count < wanted || reply.status == OUT_OF_RANGE || reply.status == NOT_SAMPLED_YET;
    if (!over) return {reply, count};
    if (count > 0 || !first) return {RC_OK, count, true};
    if (reply.status == OUT_OF_RANGE) return {RC_DATA, 0};
    const bool failed = reply != RC_OK && reply.status != NOT_SAMPLED_YET;
    return {failed ? reply.result : i16{RC_NOT_READY}, 0};
}

} // namespace

i16 cnc_wavestart_impl(HandleRecord& record)
{
    return switch_sampling(record, true);
}

i16 cnc_wavestop_impl(HandleRecord& record)
{
    return switch_sampling(record, false);
}

i16 cnc_wavestat_impl(HandleRecord& record, u16* state)
{
    return ask(record, {.command = 0x0050}, *state);
}

i16 read_wave_channel_info(HandleRecord& record, u16 channel, WaveChannelInfo* info)
{
    const bool of_axis = channel < WAVEFORM_CHANNELS;
    if (!of_axis && (channel < FIRST_SIDE_SIGNAL || channel >= WAVE_CHANNELS)) return RC_NUMBER;
    *info = {};
    WaveCondition condition;
    if (i16 failed = wave_read_condition(record, condition)) return failed;
    info->channel_word =
        static_cast<u16>(of_axis ? condition.wave_channel_word : condition.signal_channel_word);
    if (i16 failed = read_time(record, condition.mode >= 2, info->time)) return failed;

    WaveChannelRecord read;
    if (i16 failed = wave_read_channels(record, channel, channel, read)) return failed;
    if (of_axis) {
        info->kind = wave_kind_to_api(read.kind);
        info->axis = static_cast<i16>(read.axis);
        return RC_OK;
    }
    info->kind = WAVE_KIND_SIGNAL;
    info->signal_word = static_cast<u8>(read.signal.word);
    info->letter = wave_letter_code(read.signal.letter);
    info->bit = static_cast<u8>(read.signal.bit);
    info->address = read.signal.address;
    return RC_OK;
}

i16 read_wave_samples(HandleRecord& record, i16 channel, u32 start, u32* count, u16* samples)
{
    constexpr u32 IN_REQUEST = 128;
    if (!is_sample_channel(channel)) return RC_NUMBER;
    return in_pieces(count, {.of = IN_REQUEST}, [&](u32 done, u32 n) {
        u32 read[IN_REQUEST];
        const Piece piece = read_samples(record, channel, start + done, std::span(read, n), done == 0);
        std::transform(read, read + piece.count, samples + done, [&](u32 value) {
            return static_cast<u16>(is_signal_channel(channel) ? value >> (channel - FIRST_SIGNALS) & 1
                                                               : value);
        });
        return piece;
    });
}

namespace
{

i16 check_samples(i32 start, i32 count)
{
    if (start < 0) return RC_DATA;
    return count <= 0 ? i16{RC_LENGTH} : i16{RC_OK};
}

i16 read_for_caller(HandleRecord& record, i16 channel, i32 start, i32* count, u16* samples)
{
    u32 read = *count;
    const i16 result = read_wave_samples(record, channel, start, &read, samples);
    *count = static_cast<i32>(read);
    return result;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_wavestart(u16 handle)
{
    return framed<cnc_wavestart_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wavestop(u16 handle)
{
    return framed<cnc_wavestop_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wavestat(u16 handle, i16* state)
{
    return framed<cnc_wavestat_impl, Gate::capability>(handle, reinterpret_cast<u16*>(state));
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwavecount(u16 handle, i16 channel, i32* count)
{
    return framed<Gate::capability>(handle, {count}, [&](HandleRecord& record) -> i16 {
        if (!is_sample_channel(channel)) return RC_NUMBER;
        return ask(record, {.command = 0x10A5, .arg1 = channel}, *count);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwavedata3(u16 handle, i16 channel, i32 start, i32* count, WaveData3* data)
{
    return framed<Gate::capability>(handle, {count, data}, [&](HandleRecord& record) -> i16 {
        if (i16 wrong = check_samples(start, *count)) return wrong;
        WaveChannelInfo info;
        if (i16 failed = read_wave_channel_info(record, channel, &info)) return failed;
        const bool is_signal = info.kind == WAVE_KIND_SIGNAL;
        data->channel = channel;
        data->kind = info.kind;
        data->source = is_signal ? info.signal_word : static_cast<u16>(info.axis);
        data->letter = wave_letter_to_api(info.letter);
        data->bit = info.bit;
        data->address = static_cast<u16>(info.address);
        data->reserved = 0;
        data->time = caller_time(info.time);
        data->channel_word = static_cast<u16>(info.channel_word);
        const i16 sampled = is_signal ? FIRST_SIGNALS - FIRST_SIDE_SIGNAL : FIRST_WAVEFORM;
        return read_for_caller(record, channel + sampled, start, count, data->samples);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwavedata2(u16 handle, i16 channel, i32 start, i32* count, WaveData2* data)
{
    return framed<Gate::capability>(handle, {count, data}, [&](HandleRecord& record) -> i16 {
        if (!is_sample_channel(channel)) return RC_NUMBER;
        if (i16 wrong = check_samples(start, *count)) return wrong;
        u16 times[2][6];
        for (u32 i = 0; i < 2; ++i)
            if (i16 failed = read_time(record, i, times[i])) return failed;
        data->channel = channel;
        std::ranges::fill(data->reserved, 0);
        for (u32 i = 0; i < 2; ++i) data->times[i] = caller_time(times[i]);
        std::ranges::fill(data->reserved2, 0);
        return read_for_caller(record, channel, start, count, data->samples);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwavedata(u16 handle, i16, i16, i32 start, i32* count, void* data)
{
    return framed<Gate::capability>(handle, {count, data}, [&](HandleRecord&) -> i16 {
        const i16 wrong = check_samples(start, *count);
        return wrong ? wrong : i16{RC_NOT_AVAILABLE};
    });
}
