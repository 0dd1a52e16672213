// Samplings of servo data: the node's channels, and the streams that bring their samples.
//
// A stream is that of the first path, whatever path the handle has. It holds records: for each channel in use
// as many words as the channel has in one, those of a second form behind a head. The last record is cut off
// where the sampling ends, and then has only the samples that were left.
#pragma once

#include <kalep/sampling.h>

#include "core/handle_record.h"
#include "core/link/ask.h"
#include "core/node_work_area.h"

namespace kalep
{

inline constexpr u32 WIDEST_SAMPLES = SAMPLING_CHANNELS * (255 << 4); // words of a record

inline constexpr Question SAMPLES = {.command = 0x005C, .queue = 2};
inline constexpr Question SAMPLES2 = {.command = 0x0073, .queue = 2};

// ---- Channels ----------------------------------------------------------------------------------------

inline constexpr u16 BASIC_RATE = 9800; // parameter: samples in a record, of a channel with rate 0

constexpr bool is_channel_count(i32 count)
{
    return count >= 1 && count <= static_cast<i32>(SAMPLING_CHANNELS);
}

u32 record_width(const SampledChannels& channels); // in words; 0: none is in use

struct ChannelToSample {
    u16 number;
    i16 signal;
    u32 samples;
    u16 flags;
    i16 data;
};
static_assert(sizeof(ChannelToSample) == 12);

inline constexpr u32 SAMPLED_PARTS = 16; // of all channels together

i16 cnc_sdsetchnl_impl(HandleRecord& record, u16 count, const ChannelToSample* channels);
i16 cnc_sdsetchnl2_impl(HandleRecord& record, u16 count, const ChannelToSample* channels,
                        const SdChannelPart* parts); // SAMPLED_PARTS, in their places
i16 cnc_sdclrchnl_impl(HandleRecord& record);

// cnc_sdsetchnl2 with the parts where its caller has them: 16 for each channel.
i16 declare_with_parts(HandleRecord& record, std::span<const ChannelToSample> channels,
                       const SdChannelPart* const* parts);

// ---- Samplings ---------------------------------------------------------------------------------------

struct SdChannelInfo {
    i32 samples; // in all
    i32 words;   // in each record
};

// They fill SAMPLING_CHANNELS channels.
i16 cnc_sdstartsmpl_impl(HandleRecord& record, i32 path, i32 value, SdChannelInfo* channels);
i16 cnc_sdstartsmpl2_impl(HandleRecord& record, i16 path, i16 second, const SdStart2Params* params,
                          SdChannelInfo* channels);
i16 cnc_sdstartsmplb_impl(HandleRecord& record, i32 path, const u32* words, SdChannelInfo* channels); // four

i16 cnc_sdendsmpl_impl(HandleRecord& record);
i16 cnc_sdendsmpl2_impl(HandleRecord& record);
i16 cnc_sdcancelsmpl_impl(HandleRecord& record);

i16 cnc_sdread1shot_impl(HandleRecord& record, u16* values); // 8
i16 cnc_sdstartocp_impl(HandleRecord& record, u32 value);
i16 cnc_sdendocp_impl(HandleRecord& record);
i16 cnc_sdclrocp_impl(HandleRecord& record);
i16 cnc_sdtiroinfo_impl(HandleRecord& record, i32* count, SdTiroInfo* records);

// ---- Reading -----------------------------------------------------------------------------------------

// As the exported functions read.
i16 read_samples(HandleRecord& record, u16* status, i32 count, const SdReadBuffer* buffers);
i16 read_samples2(HandleRecord& record, u16* status, i32 count, const SdReadBuffer* buffers);

// Whole records, each behind a word that tells its width. `words` is the records wanted, then the words
// written; it stays when nothing was there yet (`status` 0xFFFF). RC_LENGTH when `room` takes no record.
i16 cnc_sdreadsmpl_impl(HandleRecord& record, u16& status, u32& words, u16& records, std::span<u16> room);
i16 cnc_sdreadsmpl2_impl(HandleRecord& record, u16& running, u16& status, u32& words, u16& records,
                         std::span<u16> room);

} // namespace kalep
