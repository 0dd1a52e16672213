// Pitch error compensation.
#pragma once

#include <span>

#include "core/node_work_area.h"

namespace kalep
{

inline constexpr u16 PITCH_BYTES = 92;
inline constexpr u16 PITCH_WORDS = 233; // on controllers with high resolution

// An entry of these tables; they begin with the count of entries.
struct PitchEntry {
    u32 start, end; // points
    u32 unused;
    CncAddress values;
    u16 attribute;
    u16 unused2;
};

// The ranges of points that exist, as many as there is room for; ranges that follow each other are one.
// -4 without room.
i32 read_pitch_range_table(HandleRecord& record, u16 symbol, std::span<PitchRange> ranges, u32& count);

inline i32 read_pitch_ranges(HandleRecord& record, std::span<PitchRange> ranges, u32& count)
{
    return read_pitch_range_table(record, PITCH_BYTES, ranges, count);
}
inline i32 read_pitch_ranges_ext(HandleRecord& record, std::span<PitchRange> ranges, u32& count)
{
    return read_pitch_range_table(record, PITCH_WORDS, ranges, count);
}

// As many values as there are from a point on, without a gap; `count`: the room, then those that were read.
// -3 when there is no such point.
i32 read_pitch_values(HandleRecord& record, u16 symbol, u32 first, u32& count, i16* values);

} // namespace kalep
