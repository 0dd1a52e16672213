#include "core/tables/layout.h"

#include <algorithm>
#include <cstring>

namespace kalep
{

void copy_by_layout(HandleRecord& record, std::span<const LayoutItem> layout, CncAddress source,
                    u32 source_size, std::span<std::byte> destination)
{
    for (const LayoutItem& item : layout) {
        const auto fitting = [&](u32 size, u32 offset) {
            return size > offset ? std::min<u32>((size - offset) / item.size, item.count) : 0;
        };
        const u32 room = item.size * fitting(destination.size(), item.to);
        const u32 available = std::min(room, item.size * fitting(source_size, item.from));
        if (room == 0) continue;
        std::byte* target = destination.data() + item.to;
        std::memset(target, 0, room);
        if (const std::byte* found = kernel_memory(record, source + item.from, available))
            std::memcpy(target, found, available);
    }
}

} // namespace kalep
