#include "core/tables/pitch_tables.h"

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

} // namespace kalep
