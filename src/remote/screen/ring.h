// Rings of bytes in the screen: a read position, a write position, and the data. Both positions come from
// others, and hold only if they lie within the ring.
#pragma once

#include "remote/screen/updates.h"

namespace kalep
{

struct ScreenRing {
    u32 at;
    u32 size; // of the data

    u32 read_position() const { return at; }
    u32 write_position() const { return at + 2; }
    u32 data() const { return at + 4; }
    u32 bytes_between(u32 from, u32 to) const { return (to + size - from) % size; }

    // In one record, or in two when they go on at the start.
    void tell(const ScreenMemory& memory, u32 from, u32 bytes, Updates& updates) const
    {
        const u32 before_end = std::min(bytes, size - from);
        updates.part(memory, data() + from, before_end);
        if (bytes > before_end) updates.part(memory, data(), bytes - before_end);
    }
};

} // namespace kalep
