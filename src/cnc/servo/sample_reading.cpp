#include <algorithm>

#include "cnc/servo/sampling.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/stream.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

struct Form {
    Question stream;
    u32 head;       // words before the samples of a record; the second one is its status
    bool tells_dry; // else a reader waits until something comes
};
constexpr Form FIRST{SAMPLES, 0, true};
constexpr Form SECOND{SAMPLES2, 2, false};

// How a sampling goes on, as callers read it.
enum Course : u16 { OVER = 0, RUNS = 1, DRY = 0xFFFF };

// Those of the handle, whatever others have declared since.
struct Channels {
    const SampledChannels& rows;
    u16 width;                     // of a record
    u32 count = SAMPLING_CHANNELS; // up to the last one in use

    explicit Channels(const HandleRecord& record) : rows(record.sampled_channels), width(record_width(rows))
    {
        while (count > 0 && rows[count - 1].words == 0) --count;
    }
};

struct SampleRecord {
    u16 status;
    struct {
        std::span<const u16> samples; // fewer than the channel's words where the last record is cut off
        u32 wanted;                   // of them, until the channel has its total
    } channels[SAMPLING_CHANNELS];
};

constexpr u32 WITHOUT_END = 0xFFFFFFFF; // as a channel's total

// The last record, cut off, holds what is left over of each channel's total.
u32 samples_in_last(const SampledChannel& channel, u32 delivered)
{
    const u32 rest = channel.total % channel.words;
    return rest == 0 && delivered < channel.total ? channel.words : rest;
}

SampleRecord split_record(std::span<const u16> samples, const Channels& channels, bool cut, u32* delivered)
{
    SampleRecord split{};
    for (u32 i = 0; i < channels.count; ++i) {
        const SampledChannel& row = channels.rows[i];
        if (row.words == 0) continue;
        const std::size_t there = cut ? samples_in_last(row, delivered[i]) : row.words;
        auto& channel = split.channels[i];
        channel.samples = samples.first(std::min(there, samples.size()));
        samples = samples.subspan(channel.samples.size());
        const u32 left = row.total - std::min(row.total, delivered[i]);
        channel.wanted = std::min<u32>(left, channel.samples.size());
        if (row.total != WITHOUT_END) delivered[i] += channel.wanted;
    }
    return split;
}

StreamRecord wait_for_record(HandleRecord& record, const Form& form, std::span<std::byte> room)
{
    StreamRecord read;
    const i16 in_vain = wait_for_answer(Patience::endless(record), [&] {
        read = read_stream_record(record, form.stream, room);
        const bool dry = read.result == RC_OK && read.end == STREAM_DRAINED && read.bytes == 0;
        return read.result != RC_NOT_READY && (form.tells_dry || !dry);
    });
    if (in_vain) read.result = in_vain;
    return read;
}

// Hands over up to so many records. An end that comes behind some is left to the next call, as far as the
// stream tells it again.
i16 read_records(HandleRecord& record, const Form& form, const Channels& channels, u32 wanted, Course& course,
                 FunctionRef<void(const SampleRecord&)> take)
{
    const PathVisit first_path(record, 0);
    if (!stream_session_owned(record, form.stream)) return refuse(record, RC_REJECTED, 1);
    course = RUNS;
    u16 words[2 + WIDEST_SAMPLES];
    const std::span whole(words, form.head + channels.width);
    for (u32 taken = 0; taken < wanted; ++taken) {
        const StreamRecord read = wait_for_record(record, form, std::as_writable_bytes(whole));
        if (read.result == RC_SIMULATOR_GONE) return read.result;
        if (read.result == RC_NOT_AVAILABLE && read.end == STREAM_OPEN) // somebody else has ended it
            return refuse(record, RC_REJECTED, 1);
        const bool cut = read.bytes < whole.size_bytes();
        const u32 came = read.bytes / sizeof words[0];
        const bool over = read.end == STREAM_ENDED || read.end == STREAM_FINISHED;
        if (cut && (came <= form.head || !over)) {
            const bool goes_on = read.result == RC_OK && read.end != STREAM_ENDED;
            if (!goes_on)
                course = OVER;
            else if (taken == 0 && read.end == STREAM_FINISHED)
                return RC_NOT_READY;
            else if (taken == 0)
                course = DRY;
            return RC_OK;
        }
        SampleRecord split =
            split_record(whole.subspan(form.head, came - form.head), channels, cut, record.delivered_samples);
        split.status = form.head ? words[1] : 0;
        take(split);
        if (read.end == STREAM_ENDED) course = OVER;
        if (course == OVER || split.status != 0) break;
    }
    return RC_OK;
}

// Each record behind its width, with zeros where a channel has no samples left.
i16 copy_records(HandleRecord& record, const Form& form, Course& course, u16* status, u32& words,
                 u16& records, std::span<u16> room)
{
    const Channels channels(record);
    if (channels.count == 0) return RC_DATA;
    const u32 fitting = room.size() / (1 + channels.width);
    if (words > 0 && fitting == 0) return RC_LENGTH;
    records = 0;
    u16* next = room.data();
    const auto copy = [&](const SampleRecord& read) {
        *next++ = channels.width;
        for (u32 i = 0; i < channels.count; ++i) {
            const auto& samples = read.channels[i].samples;
            u16* const end = next + channels.rows[i].words;
            std::fill(std::ranges::copy(samples, next).out, end, 0);
            next = end;
        }
        ++records;
        if (status) *status = read.status;
    };
    const i16 result = read_records(record, form, channels, std::min(words, fitting), course, copy);
    if (result == RC_OK && course != DRY) words = next - room.data();
    return result;
}

i16 fill_buffers(HandleRecord& record, const Form& form, i32 wanted, const SdReadBuffer* buffers,
                 Course& course, u16& status)
{
    const Channels channels(record);
    if (channels.count == 0) return RC_DATA;
    for (u32 i = 0; i < channels.count; ++i)
        if (channels.rows[i].words > 0 && !(buffers[i].samples && buffers[i].count)) return RC_DATA;
    for (const SdReadBuffer& buffer : std::span(buffers, channels.count))
        if (buffer.count) *buffer.count = 0;
    if (wanted <= 0) return RC_OK;
    return read_records(record, form, channels, wanted, course, [&](const SampleRecord& read) {
        for (u32 i = 0; i < channels.count; ++i) {
            const auto& [samples, fresh] = read.channels[i];
            if (fresh == 0) continue;
            std::copy_n(samples.data(), fresh, buffers[i].samples + *buffers[i].count);
            *buffers[i].count += fresh;
        }
        status = read.status;
    });
}

} // namespace

i16 cnc_sdreadsmpl_impl(HandleRecord& record, u16& status, u32& words, u16& records, std::span<u16> room)
{
    Course course = RUNS;
    const i16 result = copy_records(record, FIRST, course, nullptr, words, records, room);
    status = course;
    return result;
}

i16 cnc_sdreadsmpl2_impl(HandleRecord& record, u16& running, u16& status, u32& words, u16& records,
                         std::span<u16> room)
{
    Course course = RUNS;
    status = 0;
    const i16 result = copy_records(record, SECOND, course, &status, words, records, room);
    running = course;
    return result;
}

i16 read_samples(HandleRecord& record, u16* status, i32 count, const SdReadBuffer* buffers)
{
    Course course;
    u16 unused;
    const i16 result = fill_buffers(record, FIRST, count, buffers, course, unused);
    if (result != RC_OK || count <= 0) return result;
    if (course == DRY) platform::sleep(1); // callers ask again at once
    *status = course;
    return RC_OK;
}

i16 read_samples2(HandleRecord& record, u16* status, i32 count, const SdReadBuffer* buffers)
{
    constexpr u16 THAT_WAS_ALL = 0x8000;
    if (record_width(record.sampled_channels) == 0) return RC_NOT_AVAILABLE;
    Course course;
    u16 last = 0;
    const i16 result = fill_buffers(record, SECOND, count, buffers, course, last);
    if (result == RC_OK && count > 0) *status = last | (course == OVER ? THAT_WAS_ALL : 0);
    return result;
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdreadsmpl(u16 handle, u16* status, i32 count, const SdReadBuffer* buffers)
{
    return framed<read_samples, Gate::capability>(handle, status, count, buffers);
}

KALEP_EXPORT i16 KALEP_CALL cnc_sdreadsmpl2(u16 handle, u16* status, i32 count, const SdReadBuffer* buffers)
{
    return framed<read_samples2, Gate::capability>(handle, status, count, buffers);
}

} // namespace kalep
