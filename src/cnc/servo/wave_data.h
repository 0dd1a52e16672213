// What the waveform diagnosis has sampled.
#pragma once

#include <kalep/waves.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_wavestart_impl(HandleRecord& record);
i16 cnc_wavestop_impl(HandleRecord& record);
i16 cnc_wavestat_impl(HandleRecord& record, u16* state);

// A channel of the settings (wave_params.h), and the time of its samples.
struct WaveChannelInfo {
    u16 kind;
    u16 reserved;
    u16 signal_word;
    u8 letter; // by its code
    u8 bit;
    u32 address;
    i32 axis;
    u32 channel_word;
    u32 reserved2;
    u16 time[6]; // year, month, day, hour, minute, second
};
static_assert(sizeof(WaveChannelInfo) == 36);
i16 read_wave_channel_info(HandleRecord& record, u16 channel, WaveChannelInfo* info);

// By the controller's own channels. `count`: the samples wanted, for which there must be room, then those
// that were read, also before a failure.
i16 read_wave_samples(HandleRecord& record, i16 channel, u32 start, u32* count, u16* samples);

} // namespace kalep
