#include "core/tables/pitch_tables.h"

#include <algorithm>
#include <utility>

namespace kalep
{

i32 read_pitch_range_table(HandleRecord& record, u16 symbol, std::span<PitchRange> ranges, u32& count)
{
    const CncAddress address = kernel_symbol_address(record, symbol);
    if (!address) return TABLE_ABSENT;
    if (ranges.empty()) return BAD_ARGUMENT;
    const u32 entries = kread<u32>(record, address);
    u32 found = 0;
    for (u32 i = 0; i < entries; ++i) {
        const PitchEntry entry = kread<PitchEntry>(record, address + 4 + i * sizeof(PitchEntry));
        if (found > 0 && entry.start == ranges[found - 1].end + 1)
            ranges[found - 1].end = entry.end;
        else if (found < ranges.size())
            ranges[found++] = {entry.start, entry.end, entry.attribute};
        else
            break;
    }
    count = found;
    return 0;
}

namespace
{

template <typename Value>
void read_as(HandleRecord& record, CncAddress address, u32 count, i16* values)
{
    for (u32 i = 0; i < count; ++i) values[i] = kread<Value>(record, address + i * sizeof(Value));
}

} // namespace

i32 read_pitch_values(HandleRecord& record, u16 symbol, u32 first, u32& count, i16* values)
{
    const CncAddress address = kernel_symbol_address(record, symbol);
    const u32 entries = address ? kread<u32>(record, address) : 0;
    if (entries == 0) return TABLE_ABSENT;
    const u32 wanted = std::exchange(count, 0);
    const bool words = symbol == PITCH_WORDS;
    const u32 size = words ? sizeof(i16) : sizeof(i8);
    const auto read = words ? read_as<i16> : read_as<i8>;
    for (u32 i = 0; i < entries && count < wanted; ++i) {
        const PitchEntry entry = kread<PitchEntry>(record, address + 4 + i * sizeof(PitchEntry));
        const u32 point = first + count;
        if (point < entry.start || point > entry.end) {
            if (count > 0) break;
            continue;
        }
        const u32 here = std::min(wanted - count, entry.end - point + 1);
        read(record, entry.values + (point - entry.start) * size, here, values + count);
        count += here;
    }
    return count > 0 ? 0 : NOT_FOUND;
}

} // namespace kalep
