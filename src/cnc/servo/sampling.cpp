#include "cnc/servo/sampling.h"

#include <algorithm>
#include <atomic>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/sessions.h"
#include "core/link/taking.h"

namespace kalep
{

namespace
{

// From the second form of a start to the next end, the controllers have no current values. Of all nodes.
constinit std::atomic<bool> without_current_values = false;

u8 request_flags(const HandleRecord& record)
{
    return record.options[OPTION_SAMPLING_FLAG] ? 4 : 0;
}

Sampling& sampling_of(const HandleRecord& record)
{
    return record.node_work_area->sampling;
}

// ---- Channels ----------------------------------------------------------------------------------------

enum Signal : i16 { GROUPED = -127, SINGLE_A = -126, SINGLE_B = -125, SINGLE_C = -128 };

enum class Form { first, second };

// Samples of a channel in each record.
u16 words_of(const ChannelToSample& channel, u8 basic, Form form)
{
    constexpr i16 AS_FAST_AS_AXES[] = {-127, -126, -125, -120, -119, -118};
    const i16 signal = channel.signal;
    if (signal <= -51 && (form == Form::first || signal >= -88)) return 1;
    const bool fast = signal >= 0 || std::ranges::find(AS_FAST_AS_AXES, signal) != std::end(AS_FAST_AS_AXES);
    const u16 rate = channel.flags & SD_CHANNEL_RATE;
    return rate <= (fast ? 4 : 2) ? basic << rate : basic;
}

i16 find_words(HandleRecord& record, std::span<const ChannelToSample> channels, Form form,
               SampledChannels& found)
{
    u8 basic;
    if (read_param_axis_bytes(record, BASIC_RATE, {&basic, 1}) != RC_OK) return RC_UNKNOWN;
    SampledChannels sampled{};
    for (u32 i = 0; i < channels.size(); ++i) {
        if (!(channels[i].flags & SD_CHANNEL_USED)) continue;
        const u16 words = words_of(channels[i], basic, form);
        if (words == 0) return RC_UNKNOWN;
        sampled[i] = {channels[i].samples, words, channels[i].signal, channels[i].data};
    }
    found = sampled;
    return RC_OK;
}

// What the controller has accepted counts, also when nobody knows how fast it samples: there are none then.
i16 declare(HandleRecord& record, const Question& question, std::span<const ChannelToSample> channels,
            Form form)
{
    const int lane = request_lane(record, request_of(question));
    const Channel one_by_one(record, lane, question.queue, record.lock_wait);
    if (one_by_one.result() != RC_OK) return one_by_one.result();
    SampledChannels declared{};
    const i16 found = find_words(record, channels, form, declared);
    Sampling& sampling = sampling_of(record);
    sampling.next_channels = declared;
    const auto [result, late] = take(record, [&]() -> i16 { return ask(record, question); });
    if (result != RC_OK) {
        sampling.next_channels = late ? SampledChannels{} : sampling.channels;
        return result;
    }
    sampling.channels = sampling.next_channels = record.sampled_channels = declared;
    return found;
}

// With which a start of the handle samples: its own, unless another handle has declared different ones, or is
// about to.
SampledChannels channels_to_start(const HandleRecord& record)
{
    const SampledChannels& own = record.sampled_channels;
    const Sampling sampling = sampling_of(record); // others may be changing it
    const bool replaced = record_width(own) > 0 && own != sampling.channels;
    return replaced || sampling.channels != sampling.next_channels ? SampledChannels{} : sampling.channels;
}

u32* add_words(u32* next, const ChannelToSample& channel)
{
    *next++ = channel.number;
    *next++ = channel.signal;
    *next++ = channel.samples;
    *next++ = channel.flags;
    *next++ = channel.data;
    return next;
}

u32* add_words(u32* next, const SdChannelPart& part)
{
    *next++ = static_cast<i16>(part.first);
    *next++ = static_cast<i8>(part.second);
    *next++ = part.third;
    *next++ = part.fourth;
    return next;
}

// ---- Parts -------------------------------------------------------------------------------------------

constexpr u32 BEHIND_SINGLE = 8; // where the parts of the grouped signal begin when there are single ones

// Which sorts of signals with parts are among the channels.
struct Parted {
    bool grouped, single;

    bool any() const { return grouped || single; }
    bool both() const { return grouped && single; }
};

i16 find_parted(HandleRecord& record, std::span<const ChannelToSample> channels, Parted& parted)
{
    const auto count = [&](i16 signal) {
        return std::ranges::count(channels, signal, &ChannelToSample::signal);
    };
    if (count(GROUPED) > 1) return refuse(record, RC_DATA, 26);
    parted = {count(GROUPED) > 0, count(SINGLE_A) + count(SINGLE_B) > 0};
    return RC_OK;
}

} // namespace

u32 record_width(const SampledChannels& channels)
{
    u32 width = 0;
    for (const SampledChannel& channel : channels) width += channel.words;
    return width;
}

i16 cnc_sdsetchnl_impl(HandleRecord& record, u16 count, const ChannelToSample* channels)
{
    if (!is_channel_count(count)) return RC_NUMBER;
    const std::span declared(channels, count);
    u32 words[5 * SAMPLING_CHANNELS];
    u32* end = words;
    for (const ChannelToSample& channel : declared) end = add_words(end, channel);
    const Question question = {.command = 0x2092,
                               .arg1 = sampling_of(record).key,
                               .data = std::span(words, end),
                               .flags = request_flags(record)};
    return declare(record, question, declared, Form::first);
}

i16 cnc_sdsetchnl2_impl(HandleRecord& record, u16 count, const ChannelToSample* channels,
                        const SdChannelPart* parts)
{
    if (!is_channel_count(count)) return RC_NUMBER;
    const std::span declared(channels, count);
    Parted parted;
    if (i16 refused = find_parted(record, declared, parted)) return refused;
    if (parted.any() && parts[0].first == 0) return RC_UNKNOWN;
    if (parted.both() && (parts[BEHIND_SINGLE - 1].first != 0 || parts[BEHIND_SINGLE].first == 0))
        return RC_UNKNOWN;
    const u32 there = std::ranges::find(parts, parts + SAMPLED_PARTS, 0, &SdChannelPart::first) - parts;
    const u32 sent = parted.both() ? SAMPLED_PARTS : parted.any() ? there : 0;

    u32 words[5 * SAMPLING_CHANNELS + 4 * SAMPLED_PARTS];
    u32* end = words;
    for (const ChannelToSample& channel : declared) end = add_words(end, channel);
    for (const SdChannelPart& part : std::span(parts, sent)) end = add_words(end, part);
    const Question question = {.command = 0x21A9,
                               .arg1 = count,
                               .arg2 = sent,
                               .arg3 = sampling_of(record).key,
                               .data = std::span(words, end),
                               .flags = request_flags(record)};
    return declare(record, question, declared, Form::second);
}

i16 declare_with_parts(HandleRecord& record, std::span<const ChannelToSample> channels,
                       const SdChannelPart* const* parts)
{
    SdChannelPart gathered[SAMPLED_PARTS] = {};
    Parted parted;
    if (i16 refused = find_parted(record, channels, parted)) return refused;
    u32 grouped = parted.single ? BEHIND_SINGLE : 0, single = 0;
    for (u32 i = 0; parted.any() && i < channels.size(); ++i) {
        switch (channels[i].signal) {
        case GROUPED:
            for (const SdChannelPart& part : std::span(parts[i], SAMPLED_PARTS)) {
                if (part.first == 0) break;
                if (grouped == SAMPLED_PARTS) return refuse(record, RC_DATA, 24);
                gathered[grouped++] = part;
            }
            break;
        case SINGLE_A:
        case SINGLE_B:
        case SINGLE_C:
            // Beside a grouped signal there are at most seven. A SINGLE_C alone has no place there.
            if (parted.single) gathered[single++] = parts[i][0];
        }
    }
    return cnc_sdsetchnl2_impl(record, channels.size(), channels.data(), gathered);
}

i16 cnc_sdclrchnl_impl(HandleRecord& record)
{
    Sampling& sampling = sampling_of(record);
    const i16 result = ask(record, {.command = 0x2093, .arg1 = sampling.key, .flags = request_flags(record)});
    if (result != RC_REJECTED) sampling.channels = sampling.next_channels = {};
    return result;
}

// ---- Samplings ---------------------------------------------------------------------------------------

namespace
{

// `start` is one of the streams with its arguments; `without_channels`, what it answers then.
i16 start_sampling(HandleRecord& record, i32 path, Question start, std::span<const u32> words,
                   SdChannelInfo* channels, i16 without_channels)
{
    const SampledChannels sampled = channels_to_start(record);
    if (record_width(sampled) == 0) return without_channels;
    if (path > record.node_work_area->system.path_count) return RC_PATH;
    start.data = words;
    start.flags = request_flags(record);
    const PathVisit first_path(record, 0);
    if (i16 failed = stream_session_start(record, start)) return failed;
    if (channels_to_start(record) != sampled) { // another handle has declared some while this one waited
        stream_session_end(record, start, Ending::cancel);
        return without_channels;
    }
    std::ranges::fill(record.delivered_samples, 0);
    for (const SampledChannel& channel : sampled)
        *channels++ = {static_cast<i32>(channel.total), channel.words};
    return RC_OK;
}

i16 cancel_sampling(HandleRecord& record, const Question& stream)
{
    const PathVisit first_path(record, 0);
    if (!stream_session_owned(record, stream)) return RC_REJECTED;
    stream_session_end(record, stream, Ending::cancel);
    return RC_OK;
}

} // namespace

i16 cnc_sdstartsmpl_impl(HandleRecord& record, i32 path, i32 value, SdChannelInfo* channels)
{
    Question start = SAMPLES;
    start.arg1 = sampling_of(record).key;
    const u32 words[] = {static_cast<u32>(path), static_cast<u32>(value)};
    return start_sampling(record, path, start, words, channels, RC_DATA);
}

i16 cnc_sdstartsmpl2_impl(HandleRecord& record, i16 path, i16 second, const SdStart2Params* params,
                          SdChannelInfo* channels)
{
    Question start = SAMPLES2;
    start.arg1 = path;
    start.arg2 = second;
    start.arg3 = sampling_of(record).key;
    const auto& [a, b, c, d, e] = *params;
    const u32 words[] = {static_cast<u32>(a), static_cast<u32>(b), static_cast<u32>(c), d, e};
    return start_sampling(record, path, start, words, channels, RC_NOT_AVAILABLE);
}

i16 cnc_sdstartsmplb_impl(HandleRecord& record, i32 path, const u32* words, SdChannelInfo* channels)
{
    without_current_values = true;
    Question start = SAMPLES;
    start.arg1 = words[0];
    start.arg2 = words[1];
    start.arg3 = words[2];
    const u32 sent[] = {static_cast<u32>(path), words[3], sampling_of(record).key};
    return start_sampling(record, path, start, sent, channels, RC_DATA);
}

i16 cnc_sdendsmpl_impl(HandleRecord& record)
{
    without_current_values = false;
    const PathVisit first_path(record, 0);
    stream_session_end(record, SAMPLES, Ending::finish);
    return stream_session_owned(record, SAMPLES) ? RC_REJECTED : RC_OK; // it stays while samples are left
}

i16 cnc_sdendsmpl2_impl(HandleRecord& record)
{
    return cancel_sampling(record, SAMPLES2);
}

i16 cnc_sdcancelsmpl_impl(HandleRecord& record)
{
    without_current_values = false;
    return cancel_sampling(record, SAMPLES);
}

// ---- Others ------------------------------------------------------------------------------------------

i16 cnc_sdread1shot_impl(HandleRecord& record, u16* values)
{
    if (without_current_values) return RC_REJECTED;
    u32 words[SAMPLING_CHANNELS];
    Reply reply = ask_patiently(
        record, {.command = 0x10D1, .arg1 = sampling_of(record).key, .flags = request_flags(record)}, words);
    if (reply == RC_NOT_AVAILABLE) reply = ask(record, {.command = 0x209C}, words);
    if (reply == RC_OK) std::copy_n(words, reply.bytes / sizeof words[0], values);
    return reply;
}

i16 cnc_sdstartocp_impl(HandleRecord& record, u32 value)
{
    u32 key = 0;
    const i16 result = ask(record, {.command = 0x229E, .arg1 = value}, key);
    if (result == RC_OK && key != 0) sampling_of(record).key = key;
    return result;
}

i16 cnc_sdendocp_impl(HandleRecord& record)
{
    u32& key = sampling_of(record).key;
    const i16 result = ask(record, {.command = 0x229F, .arg1 = key});
    if (result == RC_OK) key = 0;
    return result;
}

i16 cnc_sdclrocp_impl(HandleRecord& record)
{
    without_current_values = false;
    const i16 result = ask(record, {.command = 0x22A0});
    if (result == RC_OK) sampling_of(record).key = 0;
    drop_stream(record, SAMPLES);
    return result;
}

i16 cnc_sdtiroinfo_impl(HandleRecord& record, i32* count, SdTiroInfo* records)
{
    if (*count < 1) return RC_NUMBER;
    u32 amplifiers[8][5];
    const Reply reply =
        ask(record, {.command = 0x2174, .arg1 = *count, .flags = request_flags(record)}, amplifiers);
    *count = std::min<i32>(*count, reply.bytes / sizeof amplifiers[0]);
    for (i32 i = 0; i < *count; ++i) {
        const auto& [a, b, c, d, e] = amplifiers[i];
        records[i].first = a;
        records[i].second = b;
        records[i].third = c;
        records[i].fourth = d;
        records[i].fifth = e;
    }
    return reply;
}

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_sdsetchnl(u16 handle, i16 count, const SdChannel* channels)
{
    return framed<Gate::capability>(handle, {channels}, [&](HandleRecord& record) -> i16 {
        if (!is_channel_count(count)) return RC_NUMBER;
        ChannelToSample declared[SAMPLING_CHANNELS];
        std::transform(channels, channels + count, declared, [](const SdChannel& channel) {
            return ChannelToSample{static_cast<u16>(channel.number), channel.signal, channel.samples,
                                   channel.flags, channel.data};
        });
        return cnc_sdsetchnl_impl(record, count, declared);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdsetchnl2(u16 handle, i16 count, const SdChannel2* channels)
{
    return framed<Gate::capability>(handle, {channels}, [&](HandleRecord& record) -> i16 {
        if (!is_channel_count(count)) return RC_NUMBER;
        ChannelToSample declared[SAMPLING_CHANNELS];
        const SdChannelPart* parts[SAMPLING_CHANNELS];
        for (i16 i = 0; i < count; ++i) {
            const SdChannel2& channel = channels[i];
            declared[i] = {channel.number, channel.signal, channel.samples, channel.flags, channel.data};
            parts[i] = channel.parts;
        }
        return declare_with_parts(record, std::span(declared).first(count), parts);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdclrchnl(u16 handle)
{
    return framed<cnc_sdclrchnl_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdstartsmpl(u16 handle, i16 path, i32 value, i16* words)
{
    return framed<Gate::capability>(handle, {words}, [&](HandleRecord& record) -> i16 {
        SdChannelInfo channels[SAMPLING_CHANNELS];
        if (i16 failed = cnc_sdstartsmpl_impl(record, path, value, channels)) return failed;
        std::ranges::transform(channels, words, &SdChannelInfo::words);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdstartsmpl2(u16 handle, i16 path, i16 second, const SdStart2Params* params)
{
    return framed<Gate::capability>(handle, {params}, [&](HandleRecord& record) -> i16 {
        SdChannelInfo channels[SAMPLING_CHANNELS];
        const i16 result = cnc_sdstartsmpl2_impl(record, path, second, params, channels);
        const bool has_channels = record_width(channels_to_start(record)) > 0;
        return result == RC_NOT_AVAILABLE && !has_channels ? i16{RC_REJECTED} : result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdstartsmplb(u16 handle, i16 a, i32 b, i16 c, i16 path, u32 d)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        const u32 words[] = {static_cast<u32>(a), static_cast<u32>(b), static_cast<u32>(c), d};
        SdChannelInfo channels[SAMPLING_CHANNELS];
        return cnc_sdstartsmplb_impl(record, path, words, channels);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdendsmpl(u16 handle)
{
    return framed<cnc_sdendsmpl_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdendsmpl2(u16 handle)
{
    return framed<cnc_sdendsmpl2_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdcancelsmpl(u16 handle)
{
    return framed<cnc_sdcancelsmpl_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdread1shot(u16 handle, u16* values)
{
    return framed<cnc_sdread1shot_impl, Gate::capability>(handle, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdstartocp(u16 handle, u32 value)
{
    return framed<cnc_sdstartocp_impl, Gate::capability>(handle, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdendocp(u16 handle)
{
    return framed<cnc_sdendocp_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdclrocp(u16 handle)
{
    return framed<cnc_sdclrocp_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdtiroinfo(u16 handle, i16* count, SdTiroInfo* records)
{
    return framed<Gate::capability>(handle, {count, records}, [&](HandleRecord& record) -> i16 {
        i32 there = *count;
        const i16 result = cnc_sdtiroinfo_impl(record, &there, records);
        if (result == RC_OK) *count = there;
        return result;
    });
}

} // namespace kalep
