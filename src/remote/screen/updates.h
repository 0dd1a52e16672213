// Records that tell a client what has changed: their length, an address in the screen, and what stands there
// from now on, all in big-endian words.
#pragma once

#include "remote/screen/memory.h"

namespace kalep
{

class Updates
{
public:
    explicit Updates(std::span<std::byte> room) : room_(room) {}

    u32 bytes() const { return used_; }
    u16 records() const { return records_; }
    bool has_room(u32 bytes) const { return bytes <= room_.size() - used_; }

    // Records that go together: false when they found no room, and none of them is there.
    template <typename Write>
    bool together(Write write)
    {
        const Updates before = *this;
        write();
        if (!full_) return true;
        *this = before;
        return false;
    }

    void word(u32 address, u16 value) { data(address, std::as_bytes(std::span(&value, 1))); }
    void data(u32 address, std::span<const std::byte> words)
    {
        const u32 length = HEAD + words.size();
        full_ |= !has_room(length);
        if (full_) return;
        for (const u32 word : {length, address >> 16, address}) append(static_cast<u16>(word));
        for (u32 i = 0; i < words.size(); i += sizeof(u16)) append(load_u16(&words[i]));
        ++records_;
    }
    // What stands in the screen, in whole words.
    void part(const ScreenMemory& memory, u32 address, u32 bytes)
    {
        const u32 begin = address & ~1u, end = (address + bytes + 1) & ~1u;
        if (const std::span there = memory.part(begin, end - begin); !there.empty()) data(begin, there);
    }

private:
    static constexpr u32 HEAD = 6;

    void append(u16 word)
    {
        store_u16(&room_[used_], bswap16(word));
        used_ += sizeof word;
    }

    std::span<std::byte> room_;
    u32 used_ = 0;
    u16 records_ = 0;
    bool full_ = false;
};

} // namespace kalep
