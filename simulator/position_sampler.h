// The stand-in samples the positions of all its axes while time passes: into a stream, and into tables that
// hold the last sample. Each record tells the number of its sample and its axis, so that none can be missed
// or mixed up.
#pragma once

#include <optional>
#include <vector>

#include <kalep/positions.h>

#include "simulator/answer.h"

namespace kalep::simulator
{

class Controller;

class PositionSampler
{
public:
    static constexpr u32 CYCLE = 8; // milliseconds

    explicit PositionSampler(Controller& controller) : controller_(controller) {}

    void furnish(u32 axes); // answers the requests that start and stop it
    void serve();           // called by the controller's

private:
    std::vector<GrpPosRecord> sample(u32 number) const;
    std::optional<Answer> send(KernelQueueEntry& entry);
    void write_long(const std::vector<GrpPosRecord>& sample);
    void write_short(const std::vector<GrpPosRecord>& sample);

    Controller& controller_;
    u32 axes_ = 0;
    bool fills_long_ = false, fills_short_ = false; // tables
    u32 filled_ = 0, filled_at_ = 0;                // samples; ticks
    std::vector<std::byte> unsent_;
    u32 streamed_ = 0, streamed_at_ = 0;
};

} // namespace kalep::simulator
