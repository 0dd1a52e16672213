// The stand-in samples the drives while time passes, and sends the samples as they come. Each sample tells
// its channel and its place, so that none can be missed:
//
//     controller.sampler().pauses = true; // nothing comes for now
#pragma once

#include <optional>
#include <vector>

#include "simulator/answer.h"

namespace kalep::simulator
{

class Controller;

class Sampler
{
public:
    static constexpr u32 RECORD_TIME = 8; // milliseconds

    explicit Sampler(Controller& controller) : controller_(controller) {}

    bool pauses = false;

    static constexpr u16 sample(u32 channel, u32 place) { return channel << 12 | (place & 0xFFF); }

    void furnish(); // answers the requests about samplings

private:
    struct Channel {
        u32 number;
        i32 signal; // negative: no axis
        u32 total, flags, data;

        bool is_used() const { return flags & 0x0400; }
    };

    u32 words_of(const Channel& channel) const; // in a record
    Answer declare(const KernelQueueEntry& entry, u32 most);
    std::optional<Answer> send(KernelQueueEntry& entry, u32 head);
    bool add_record(u32 head); // false: that was the last one

    Controller& controller_;
    std::vector<Channel> channels_;
    std::vector<u16> unsent_;
    u32 sent_bytes_ = 0; // of the unsent words
    u32 records_ = 0;
    u32 sampled_at_ = 0; // ticks
    bool over_ = false;
};

} // namespace kalep::simulator
