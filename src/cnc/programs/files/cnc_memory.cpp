#include "cnc/programs/files/cnc_memory.h"

#include <cstring>

#include "core/link/pieces.h"

namespace kalep
{

namespace
{

constexpr u32 ITEMS_IN_REQUEST = 128; // each in a double word

i16 check_items(i16 type, u32 address, u32 count)
{
    constexpr std::uint64_t END = std::uint64_t{1} << 32;
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    if (address + (std::uint64_t{1} << type) > END) return RC_NUMBER;
    return address + (std::uint64_t{count} << type) > END ? RC_LENGTH : RC_OK;
}

} // namespace

i16 cnc_rdcncmem_impl(HandleRecord& record, i16 type, u32 address, u32 count, void* items)
{
    if (i16 wrong = check_items(type, address, count)) return wrong;
    if (count == 0) return RC_OK;
    std::byte* next = static_cast<std::byte*>(items);
    return in_pieces(&count, {.of = ITEMS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        u32 answer[ITEMS_IN_REQUEST];
        const Reply reply = ask(
            record, {.command = 0x100A, .arg1 = address + (done << type), .arg2 = n, .arg3 = type}, answer);
        if (reply != RC_OK) return {reply, 0};
        const u32 answered = std::min<u32>(reply.bytes / sizeof(u32), n);
        for (u32 i = 0; i < answered; ++i, next += 1 << type) std::memcpy(next, &answer[i], 1 << type);
        return {RC_OK, answered};
    });
}

i16 cnc_wrcncmem_impl(HandleRecord& record, i16 type, u32 address, u32 count, const void* items)
{
    if (i16 wrong = check_items(type, address, count)) return wrong;
    if (count == 0) return RC_OK;
    const std::byte* next = static_cast<const std::byte*>(items);
    return in_pieces(&count, {.of = ITEMS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        u32 sent[ITEMS_IN_REQUEST] = {};
        for (u32 i = 0; i < n; ++i, next += 1 << type) std::memcpy(&sent[i], next, 1 << type);
        const i16 result = ask(record, {.command = 0x100B,
                                        .arg1 = address + (done << type),
                                        .arg2 = n,
                                        .arg3 = type,
                                        .data = std::span(sent, n)});
        return {result, n};
    });
}

} // namespace kalep
