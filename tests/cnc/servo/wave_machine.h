// A controller that keeps the settings of its waveform diagnosis.
#pragma once

#include "cnc/servo/wave_params.h"
#include "support/machine.h"

namespace kalep::test
{

struct WaveMachine : Machine {
    WaveCondition condition{};
    WaveChannelRecord channels[WAVE_CHANNELS]{};

    WaveMachine()
    {
        using simulator::Answer, simulator::answer_of;
        controller.on(
            0x1040, [this](KernelQueueEntry&) { return answer_of<WaveCondition>({condition}, DATA_QUADS); });
        controller.on(0x1041, [this](KernelQueueEntry& entry) {
            if (entry.arg1 < WAVEFORM_CHANNELS)
                return answer_of(std::vector(channels + entry.arg1, channels + entry.arg2 + 1), DATA_QUADS);
            std::vector<WaveSignal> signals;
            for (u32 i = entry.arg1; i <= entry.arg2; ++i) signals.push_back(channels[i].signal);
            return answer_of(signals, DATA_QUADS);
        });
        controller.on(0x203D, [this](KernelQueueEntry& entry) {
            std::memcpy(&condition, entry.data, sizeof condition);
            return Answer{};
        });
        controller.on(0x203E, [this](KernelQueueEntry& entry) {
            const u32 bytes = entry.arg1 < WAVEFORM_CHANNELS ? sizeof(WaveChannelRecord) : sizeof(WaveSignal);
            std::memcpy(&channels[entry.arg1], entry.data, bytes);
            return Answer{};
        });
    }
};

} // namespace kalep::test
