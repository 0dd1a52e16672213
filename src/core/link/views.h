// The simulator's shared memory, mapped once per process: up to 64 areas, reached by area and offset.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstring>
#include <string>
#include <string_view>

#include "core/types.h"

namespace kalep
{

// An address of controller memory: the area in bits 26 to 31, the offset in bits 0 to 25.
using CncAddress = u32;

constexpr u16 address_area(CncAddress address)
{
    return static_cast<u16>(address >> 26);
}
constexpr u32 address_offset(CncAddress address)
{
    return address & 0x3FFFFFF;
}
constexpr CncAddress cnc_address(u32 area, u32 offset)
{
    return (area << 26) + (offset & 0x3FFFFFF);
}

inline constexpr u16 COMMON_AREA = 32; // the common memory of the simulated controller

// ---- Attachment --------------------------------------------------------------------------------------
// Every open record holds one attachment. The first maps the areas of its node's simulator and watches the
// simulator's process from then on; the last unmaps them. Under the library lock.

// RC_OK, or RC_NO_SHARED_MEMORY. When the watched simulator has ended, maps the areas anew (no call may run
// then); RC_SIMULATOR_GONE while none took its place.
i16 attach_views(u16 node);
void detach_views();

u16 attached_node();
bool attached_simulator_ended(); // areas are mapped, and their simulator has ended
bool simulator_lives(u16 node);  // the areas are this node's, and their simulator runs
u32 attached_simulator();        // its process id

// The name under which the simulator of a node shares an object.
std::string format_object_name(std::string_view base, u16 node);

// ---- Access ------------------------------------------------------------------------------------------

// A length. What 32 bits can't hold is longer than any area.
struct ByteCount {
    u32 bytes;
    constexpr ByteCount(std::uint64_t bytes) : bytes(std::min<std::uint64_t>(bytes, 0xFFFFFFFF)) {}
};

// Where bytes of an area stand in this process; null unless all of them lie within a mapped area.
std::byte* view_address(u16 area, u32 offset, ByteCount length);
inline std::byte* view_address(CncAddress address, ByteCount length)
{
    return view_address(address_area(address), address_offset(address), length);
}
u32 view_bytes_from(const std::byte* place); // to the end of its area; 0 for a place in none

// Copies memory that others may be using: one machine access moves each value that lies at a multiple of its
// width among the bytes. These may begin at any address, which std::atomic_ref would not allow.
inline void copy_shared(const std::byte* from, std::byte* to, u32 bytes)
{
    using Whole = std::uint64_t;
    static_assert(std::atomic_ref<Whole>::is_always_lock_free);
    for (; bytes >= sizeof(Whole); bytes -= sizeof(Whole), from += sizeof(Whole), to += sizeof(Whole))
        __atomic_store_n(reinterpret_cast<Whole*>(to),
                         __atomic_load_n(reinterpret_cast<const Whole*>(from), __ATOMIC_RELAXED),
                         __ATOMIC_RELAXED);
    const auto copy_rest = [&](auto value) {
        if (!(bytes & sizeof value)) return;
        std::memcpy(&value, from, sizeof value);
        std::memcpy(to, &value, sizeof value);
        from += sizeof value;
        to += sizeof value;
    };
    copy_rest(u32{});
    copy_rest(u16{});
    copy_rest(u8{});
}

// Copies the items that stand at `source`; without one they become zeros, and the answer is false.
template <typename T>
bool copy_items(const std::byte* source, T* items, u32 count)
{
    std::byte* const target = reinterpret_cast<std::byte*>(items);
    if (source)
        copy_shared(source, target, sizeof(T) * count);
    else
        std::fill_n(target, sizeof(T) * count, std::byte{});
    return source != nullptr;
}

// False outside the mapped areas: the items are zeros then.
template <typename T>
bool view_read(u16 area, u32 offset, T* items, u32 count)
{
    return copy_items(view_address(area, offset, sizeof(T) * std::uint64_t{count}), items, count);
}

// False outside the mapped areas: nothing is written then.
template <typename T>
bool view_write(u16 area, u32 offset, const T* items, u32 count)
{
    std::byte* const target = view_address(area, offset, sizeof(T) * std::uint64_t{count});
    if (target) copy_shared(reinterpret_cast<const std::byte*>(items), target, sizeof(T) * count);
    return target != nullptr;
}

template <typename T>
T view_get(u16 area, u32 offset)
{
    T value;
    view_read(area, offset, &value, 1);
    return value;
}

template <typename T>
void view_put(u16 area, u32 offset, T value)
{
    view_write(area, offset, &value, 1);
}

// ---- Handshakes --------------------------------------------------------------------------------------
// The other side watches some fields: what was written before them is seen before them.

template <typename T>
T watched(const T& field)
{
    return std::atomic_ref(const_cast<T&>(field)).load(std::memory_order_acquire);
}

template <typename T>
void publish(T& field, T value)
{
    std::atomic_ref(field).store(value, std::memory_order_release);
}

} // namespace kalep
