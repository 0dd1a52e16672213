// Reading data that the kernel may be changing:
//
//     read_consistently(path_seq_byte(record, path, 3), [&] { kread(record, address, values, count); })
//
// The first argument is what tells: it gives nothing while the kernel writes, and another value when the
// kernel has written. Where there is no such byte, the data themselves tell: they are read until they stay
// the same.
#pragma once

#include <atomic>
#include <optional>

#include "core/link/symbols.h"
#include "platform/platform.h"

namespace kalep
{

// A byte whose bit 0 is set while the kernel writes, and that differs after each change.
struct BusyByte {
    HandleRecord& record;
    CncAddress address; // 0: the kernel has none

    std::optional<u8> operator()() const
    {
        const u8 byte = address ? kread<u8>(record, address) : 0;
        return byte & 1 ? std::nullopt : std::optional(byte);
    }
};

// The bytes that a path has for the data of its own.
inline BusyByte path_seq_byte(HandleRecord& record, u32 path, u32 number)
{
    const CncAddress address = kernel_symbol_address(record, 148);
    return {record, address ? address + 32 * path + number : 0};
}

struct Tries {
    int polls = 1000;  // milliseconds to wait while the kernel writes
    int passes = 1000; // to read anew when it has written
};
inline constexpr Tries ONCE{0, 1};

// 0, or NOT_CONSISTENT when the kernel keeps writing: what `read` wrote is worth nothing then.
template <typename Mark, typename Read>
i32 read_consistently(Mark mark, Read read, Tries tries = {})
{
    for (; tries.passes > 0; --tries.passes) {
        auto before = mark();
        for (; !before && tries.polls > 0; --tries.polls) {
            platform::sleep(1);
            before = mark();
        }
        if (!before) return NOT_CONSISTENT;
        std::atomic_thread_fence(std::memory_order_acquire);
        read();
        std::atomic_thread_fence(std::memory_order_acquire);
        if (mark() == before) return 0;
    }
    return NOT_CONSISTENT;
}

} // namespace kalep
