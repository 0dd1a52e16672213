// The controller's screen in shared memory: 16-bit words that its screen program and remote clients write.
// Nothing in it can be trusted. Whatever address is found there, nothing outside of the screen is touched:
// zeros are read there, and writing does nothing.
#pragma once

#include <algorithm>
#include <atomic>
#include <span>

#include "remote/byte_order.h"

namespace kalep
{

struct ScreenMemory {
    static constexpr u32 SIZE = 102'656;

    std::byte* start; // null: there is no screen

    // Empty unless all of it lies within the screen.
    std::span<std::byte> part(u32 address, u32 bytes) const
    {
        const bool within = start && bytes <= SIZE && address <= SIZE - bytes;
        return within ? std::span(start + address, bytes) : std::span<std::byte>();
    }

    u16 word(u32 address) const
    {
        const std::span place = part(address, sizeof(u16));
        const u16 value = place.empty() ? u16{} : load_u16(place.data());
        std::atomic_thread_fence(std::memory_order_acquire); // positions and marks are read before their data
        return value;
    }
    void put(u32 address, u16 value) const
    {
        std::atomic_thread_fence(std::memory_order_release);
        if (const std::span place = part(address, sizeof(u16)); !place.empty())
            store_u16(place.data(), value);
    }

    // Numbers of 32 bits have their high half first.
    u32 long_word(u32 address) const { return word(address) << 16 | word(address + 2); }
    void put_long(u32 address, u32 value) const
    {
        put(address, static_cast<u16>(value >> 16));
        put(address + 2, static_cast<u16>(value));
    }

    void clear(u32 address, u32 bytes) const { std::ranges::fill(part(address, bytes), std::byte{}); }
};

} // namespace kalep
