// Copies chosen fields of a record to the places that another one has for them:
//
//     constexpr LayoutItem STATUS[] = {copied<f64>(0, 4), copied<u16>(32, 7), moved<u8>(46, 88)};
#pragma once

#include <span>

#include "core/link/symbols.h"

namespace kalep
{

struct LayoutItem {
    u16 to, from; // offsets
    u8 size;      // of one item
    u8 apart;     // bytes from one item of the source to the next
    u16 count;
};

template <typename T>
constexpr LayoutItem gathered(u16 to, u16 from, u8 apart, u16 count)
{
    return {to, from, sizeof(T), apart, count};
}

template <typename T>
constexpr LayoutItem moved(u16 to, u16 from, u16 count = 1)
{
    return gathered<T>(to, from, sizeof(T), count);
}

template <typename T>
constexpr LayoutItem copied(u16 offset, u16 count = 1)
{
    return moved<T>(offset, offset, count);
}

// Bytes that become 0: no source is as long as that.
constexpr LayoutItem cleared(u16 offset, u16 count = 1)
{
    return moved<u8>(offset, 0xFFFF, count);
}

// Items beyond the end of the source become zeros, items beyond the end of the destination are left out.
void copy_by_layout(std::span<const LayoutItem> layout, std::span<const std::byte> source,
                    std::span<std::byte> destination);

// The same from the kernel's memory.
void copy_by_layout(HandleRecord& record, std::span<const LayoutItem> layout, CncAddress source,
                    u32 source_size, std::span<std::byte> destination);

} // namespace kalep
