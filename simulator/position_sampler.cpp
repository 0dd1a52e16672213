#include "simulator/position_sampler.h"

#include "simulator/controller.h"
#include "simulator/stream.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 POSITIONS[] = {6, 5, 4, 7}; // tables: of the machine, absolute, relative, and what is left

constexpr u32 CHANGES = 148; // its bytes are odd while what they stand for is written

} // namespace

void PositionSampler::furnish(u32 axes)
{
    axes_ = axes;
    controller_.table(CHANGES);
    controller_.on(0x005E, [this](KernelQueueEntry& entry) { return send(entry); });
    const auto switches = [this](u16 command, bool& fills, bool on) {
        controller_.on(command, [&fills, on](const KernelQueueEntry&) {
            fills = on;
            return Answer{};
        });
    };
    switches(0x0075, fills_long_, true);
    switches(0x007A, fills_long_, false);
    switches(0x0078, fills_short_, true);
    switches(0x0079, fills_short_, false);
}

std::vector<GrpPosRecord> PositionSampler::sample(u32 number) const
{
    std::vector<GrpPosRecord> records(axes_);
    for (u32 axis = 0; axis < axes_; ++axis) {
        GrpPosRecord& record = records[axis];
        for (u32 i = 0; i < std::size(POSITIONS); ++i)
            record.values[i] = controller_.get<u32>(POSITIONS[i], 8 * axis);
        record.word = static_cast<u16>(number);
        record.byte = static_cast<u8>(axis);
    }
    return records;
}

// ---- The stream --------------------------------------------------------------------------------------

std::optional<Answer> PositionSampler::send(KernelQueueEntry& entry)
{
    const u32 now = platform::ticks();
    if (stream_state(entry) == StreamState::not_yet) {
        unsent_.clear();
        streamed_ = 0;
        streamed_at_ = now;
        open_stream(entry);
    }
    for (; now - streamed_at_ >= CYCLE; streamed_at_ += CYCLE) {
        const auto records = sample(streamed_++);
        const auto bytes = std::as_bytes(std::span(records));
        unsent_.insert(unsent_.end(), bytes.begin(), bytes.end());
    }
    unsent_.erase(unsent_.begin(), unsent_.begin() + stream_ring_write(entry, unsent_));
    return {};
}

// ---- The tables --------------------------------------------------------------------------------------
// They have room for four samples, of which the stand-in uses the first.

void PositionSampler::serve()
{
    if (platform::ticks() - filled_at_ < CYCLE || !(fills_long_ || fills_short_)) return;
    filled_at_ = platform::ticks();
    const auto records = sample(filled_++);
    if (fills_long_) write_long(records);
    if (fills_short_) write_short(records);
}

void PositionSampler::write_long(const std::vector<GrpPosRecord>& sample)
{
    constexpr u32 TABLE = 192, FULL = 3456, RECORD = 36;
    controller_.change_under<u8>(CHANGES, 20, [&] {
        for (u32 axis = 0; axis < sample.size(); ++axis) {
            const auto& [values, word, byte, unused] = sample[axis];
            controller_.set<u32>(TABLE, RECORD * axis, values[0], values[1], values[2], values[3], //
                                 values[0], values[1], values[2], values[3], word | byte << 16);
        }
        controller_.set<u8>(TABLE, FULL, 1);
    });
}

void PositionSampler::write_short(const std::vector<GrpPosRecord>& sample)
{
    constexpr u32 TABLE = 302, FULL = 0, RECORDS = 4;
    controller_.change_under<u8>(CHANGES, 13, [&] {
        for (u32 axis = 0; axis < sample.size(); ++axis)
            controller_.set<GrpPosRecord>(TABLE, RECORDS + sizeof(GrpPosRecord) * axis, sample[axis]);
        controller_.set<u8>(TABLE, FULL, 1);
    });
}

} // namespace kalep::simulator
