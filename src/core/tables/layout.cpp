#include "core/tables/layout.h"

#include <algorithm>
#include <cstring>

namespace kalep
{

namespace
{

// `find(offset, bytes)`: a part of the source; null when there is no such memory.
template <typename Find>
void copy_items(std::span<const LayoutItem> layout, u32 source_size, std::span<std::byte> destination,
                Find find)
{
    for (const LayoutItem& item : layout) {
        const auto fitting = [&](u32 size, u32 offset, u32 apart) -> u32 {
            const u32 first_end = offset + item.size;
            return size >= first_end ? std::min<u32>((size - first_end) / apart + 1, item.count) : 0;
        };
        const u32 room = fitting(destination.size(), item.to, item.size);
        const u32 available = std::min(room, fitting(source_size, item.from, item.apart));
        if (room == 0) continue;
        std::byte* target = destination.data() + item.to;
        std::memset(target, 0, room * item.size);
        if (available == 0) continue;
        const std::byte* found = find(item.from, (available - 1) * item.apart + item.size);
        if (!found) continue;
        if (item.apart == item.size)
            copy_shared(found, target, available * item.size);
        else
            for (u32 i = 0; i < available; ++i)
                copy_shared(found + i * item.apart, target + i * item.size, item.size);
    }
}

} // namespace

void copy_by_layout(std::span<const LayoutItem> layout, std::span<const std::byte> source,
                    std::span<std::byte> destination)
{
    copy_items(layout, source.size(), destination, [&](u32 offset, u32) { return source.data() + offset; });
}

void copy_by_layout(HandleRecord& record, std::span<const LayoutItem> layout, CncAddress source,
                    u32 source_size, std::span<std::byte> destination)
{
    copy_items(layout, source_size, destination,
               [&](u32 offset, u32 bytes) { return kernel_memory(record, source + offset, bytes); });
}

} // namespace kalep
