// Rings of bytes in shared memory: what is written goes on at the start when it has come to the end.
#pragma once

#include <algorithm>

#include "core/types.h"

namespace kalep
{

// Copies the bytes from a position on. Returns the position behind them.
inline u32 copy_from_ring(std::span<const std::byte> ring, u32 position, std::span<std::byte> target)
{
    const std::size_t before_end = std::min(target.size(), ring.size() - position);
    std::ranges::copy(ring.subspan(position, before_end), target.begin());
    std::ranges::copy(ring.first(target.size() - before_end), target.begin() + before_end);
    return (position + target.size()) % ring.size();
}

inline u32 copy_to_ring(std::span<std::byte> ring, u32 position, std::span<const std::byte> source)
{
    const std::size_t before_end = std::min(source.size(), ring.size() - position);
    std::ranges::copy(source.first(before_end), ring.begin() + position);
    std::ranges::copy(source.subspan(before_end), ring.begin());
    return (position + source.size()) % ring.size();
}

} // namespace kalep
