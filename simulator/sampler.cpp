#include "simulator/sampler.h"

#include <algorithm>

#include "simulator/controller.h"
#include "simulator/stream.h"

namespace kalep::simulator
{

namespace
{

// What a stream of samples tells in its word B.
constexpr u32 ALL_SAMPLED = 0x10;
constexpr u32 STILL_SAMPLING = 0x20;

constexpr Answer NO_CHANNELS{.status = 3};

} // namespace

void Sampler::furnish()
{
    controller_.on(0x2092, [this](const KernelQueueEntry& entry) { return declare(entry, 8); });
    controller_.on(0x21A9, [this](const KernelQueueEntry& entry) { return declare(entry, entry.arg1); });
    controller_.answer(0x22A0, {}); // frees the samplings of others: there are none
    controller_.on(0x2093, [this](const KernelQueueEntry&) {
        channels_.clear();
        return Answer{};
    });
    controller_.on(0x10D1, [this](const KernelQueueEntry&) { // the present values
        std::vector<u32> values;
        for (const Channel& channel : channels_) values.push_back(sample(channel.number, 0));
        return values.empty() ? NO_CHANNELS : answer_of(values);
    });
    controller_.on(0x005C, [this](KernelQueueEntry& entry) { return send(entry, 0); });
    controller_.on(0x0073, [this](KernelQueueEntry& entry) { return send(entry, 2); });
}

Answer Sampler::declare(const KernelQueueEntry& entry, u32 most)
{
    const u32 there = std::max<i16>(entry.data_length, 0) * 4 / sizeof(Channel);
    channels_.resize(std::min(most, there));
    std::memcpy(channels_.data(), entry.data, channels_.size() * sizeof(Channel));
    std::erase_if(channels_, [](const Channel& channel) { return !channel.is_used(); });
    return {};
}

// Each rate doubles those of the one before, up to rate 4 for axes and 2 for spindles.
u32 Sampler::words_of(const Channel& channel) const
{
    const u32 basic = controller_.read<u8>(controller_.parameter(9800)), rate = channel.flags & 0xF;
    return rate <= (channel.signal >= 0 ? 4 : 2) ? basic << rate : basic;
}

// The last record is cut off behind what is left of each channel.
bool Sampler::add_record(u32 head)
{
    const auto left = [&](const Channel& channel) {
        return channel.total - std::min(channel.total, records_ * words_of(channel));
    };
    const bool last = std::ranges::all_of(
        channels_, [&](const Channel& channel) { return left(channel) <= words_of(channel); });
    unsent_.insert(unsent_.end(), head, 0);
    for (const Channel& channel : channels_) {
        const u32 words = words_of(channel);
        for (u32 i = 0; i < (last ? left(channel) : words); ++i)
            unsent_.push_back(sample(channel.number, records_ * words + i));
    }
    ++records_;
    return !last;
}

std::optional<Answer> Sampler::send(KernelQueueEntry& entry, u32 head)
{
    const u32 now = platform::ticks();
    if (stream_state(entry) == StreamState::not_yet) {
        if (channels_.empty()) return NO_CHANNELS;
        unsent_.clear();
        sent_bytes_ = records_ = 0;
        sampled_at_ = now;
        over_ = false;
        entry.stream_word_b = STILL_SAMPLING;
        open_stream(entry);
    }
    for (; now - sampled_at_ >= RECORD_TIME; sampled_at_ += RECORD_TIME)
        if (!pauses && !over_) over_ = !add_record(head);

    const auto unsent = std::as_bytes(std::span(unsent_)).subspan(sent_bytes_);
    sent_bytes_ += stream_ring_write(entry, unsent);
    if (sent_bytes_ < unsent_.size() * sizeof unsent_[0]) return {};
    unsent_.clear();
    sent_bytes_ = 0;
    // The library reads this word before it looks for samples.
    publish(entry.stream_word_b, over_ ? ALL_SAMPLED : pauses ? 0 : STILL_SAMPLING);
    if (!over_) return {};
    stream_mark_end(entry);
    return stream_pending(entry) == 0 ? std::optional(Answer{}) : std::nullopt;
}

} // namespace kalep::simulator
