// Copies chosen fields of a kernel record into a caller's structure:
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
    u8 count;
};

template <typename T>
constexpr LayoutItem moved(u16 to, u16 from, u8 count = 1)
{
    return {to, from, sizeof(T), count};
}

template <typename T>
constexpr LayoutItem copied(u16 offset, u8 count = 1)
{
    return moved<T>(offset, offset, count);
}

// Items beyond the end of the source become zeros, items beyond the end of the destination are left out.
void copy_by_layout(HandleRecord& record, std::span<const LayoutItem> layout, CncAddress source,
                    u32 source_size, std::span<std::byte> destination);

} // namespace kalep
