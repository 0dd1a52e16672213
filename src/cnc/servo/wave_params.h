// What the waveform diagnosis samples: a condition, and a channel for each kind of data. The controller and
// callers number kinds and letters of signals differently.
#pragma once

#include <span>

#include <kalep/waves.h>

#include "core/handle_record.h"
#include "core/link/ask.h"

namespace kalep
{

// ---- Settings as remote clients have them --------------------------------------------------------------

inline constexpr u32 WAVE_CHANNELS = 40;
inline constexpr u32 WAVEFORM_CHANNELS = 4; // of axes; 8 to 11 are the signals beside them
inline constexpr u32 FIRST_SIDE_SIGNAL = 8, FIRST_SIGNAL = 12;

struct WaveParamEntry {
    u16 signal_word;
    u16 kind;
    u8 letter; // by its code
    u8 bit;
    u16 reserved;
    u32 address;
    u32 axis_mask;
};

struct WaveParamRecord {
    u16 condition;
    u16 reserved;
    u16 condition_word;
    u8 signal_letter; // by its code
    u8 signal_bit;
    u32 signal_address;
    u16 condition_number, condition_word2, condition_word3;
    u16 reserved2;
    u32 condition_value1, condition_value2;
    u16 wave_channel_word, signal_channel_word;
    u32 entry_count;
    WaveParamEntry entries[WAVE_CHANNELS];
};
static_assert(sizeof(WaveParamRecord) == 676);

i16 cnc_rdwaveprm3_impl(HandleRecord& record, WaveParamRecord* settings);
i16 cnc_wrwaveprm3_impl(HandleRecord& record, const WaveParamRecord* settings);

// ---- Settings as the controller has them ---------------------------------------------------------------

struct WaveCondition {
    u32 mode, number, sub_type;
    u32 reserved;
    u32 letter, address, bit; // of its signal
    u32 word, value2, value1;
    u32 reserved2[2];
    u32 condition_number, word2, word3;
    u32 reserved3;
    u32 wave_channel_word, signal_channel_word;
    u32 reserved4[2];
};

struct WaveSignal {
    u32 letter, address, bit, word;
};
struct WaveChannelRecord {
    WaveSignal signal;
    u32 kind; // of a waveform channel, as the axis
    u32 axis; // from 1 on
    u32 reserved[2];
};

Reply wave_read_condition(HandleRecord& record, WaveCondition& condition);
Reply wave_read_channels(HandleRecord& record, u32 first, u32 last, Output channels);

// ---- Numbers -------------------------------------------------------------------------------------------

u16 wave_kind_to_api(u32 kind);    // WAVE_KIND_NONE for kinds that callers don't know
i32 wave_kind_to_kernel(u16 kind); // -1: can't be sampled

u8 wave_letter_code(u32 letter); // of the controller's letter
u8 wave_letter_char(u8 code);    // the controller's letter
char wave_letter_to_api(u8 code);
u8 wave_letter_from_api(char letter);

} // namespace kalep
