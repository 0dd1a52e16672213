#include "cnc/programs/files/cnc_memory.h"

#include <algorithm>
#include <cstring>

#include <kalep/memory.h>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/link/views.h"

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

// `form` has the command and its flags.
i16 read_items(HandleRecord& record, const Question& form, i16 type, u32 address, u32 count, void* items)
{
    if (i16 wrong = check_items(type, address, count)) return wrong;
    if (count == 0) return RC_OK;
    std::byte* next = static_cast<std::byte*>(items);
    u32 read = count;
    const i16 result =
        in_pieces(&read, {.of = ITEMS_IN_REQUEST, .until_empty = true}, [&](u32 done, u32 n) -> Piece {
            u32 answer[ITEMS_IN_REQUEST];
            const Reply reply = ask(record,
                                    {.command = form.command,
                                     .arg1 = address + (done << type),
                                     .arg2 = n,
                                     .arg3 = type,
                                     .flags = form.flags},
                                    answer);
            if (reply != RC_OK) return {reply, 0};
            const u32 answered = std::min<u32>(reply.bytes / sizeof(u32), n);
            for (u32 i = 0; i < answered; ++i, next += 1 << type) std::memcpy(next, &answer[i], 1 << type);
            return {RC_OK, answered};
        });
    return result == RC_OK && read < count ? i16{RC_SYSTEM} : result;
}

i16 write_items(HandleRecord& record, const Question& form, i16 type, u32 address, u32 count,
                const void* items)
{
    if (i16 wrong = check_items(type, address, count)) return wrong;
    if (count == 0) return RC_OK;
    const std::byte* next = static_cast<const std::byte*>(items);
    return in_pieces(&count, {.of = ITEMS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        u32 sent[ITEMS_IN_REQUEST] = {};
        for (u32 i = 0; i < n; ++i, next += 1 << type) std::memcpy(&sent[i], next, 1 << type);
        const i16 result = ask(record, {.command = form.command,
                                        .arg1 = address + (done << type),
                                        .arg2 = n,
                                        .arg3 = type,
                                        .data = std::span(sent, n),
                                        .flags = form.flags});
        return {result, n};
    });
}

// What is wrong with the type or the mode.
i16 check_mode(HandleRecord& record, i16 type, i16 mode)
{
    if (type < 0 || type > 2) return refuse(record, RC_ATTRIBUTE, 1);
    return mode < 0 || mode > 1 ? refuse(record, RC_ATTRIBUTE, 2) : i16{RC_OK};
}

constexpr u8 mode_flags(i16 mode)
{
    return mode == 1 ? 0x10 : 0;
}

} // namespace

i16 cnc_rdcncmem_impl(HandleRecord& record, i16 type, u32 address, u32 count, void* items)
{
    return read_items(record, {.command = 0x100A}, type, address, count, items);
}

i16 cnc_wrcncmem_impl(HandleRecord& record, i16 type, u32 address, u32 count, const void* items)
{
    return write_items(record, {.command = 0x100B}, type, address, count, items);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Where items of a mapped area stand.
i16 find_items(i16 type, u32 area, i32 offset, i32 count, std::byte*& items)
{
    if (count < 0) return RC_LENGTH;
    if (offset < 0) return RC_NUMBER;
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    const u16 number = static_cast<u16>(std::min<u32>(area, 0xFFFF));
    if (!view_address(number, offset, 0)) return RC_NUMBER;
    items = view_address(number, offset, static_cast<std::uint64_t>(count) << type);
    return items ? RC_OK : RC_LENGTH;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdfbusmem(u16 handle, i16 type, u32 area, i32 offset, i32 count, void* items)
{
    return framed(handle, {items}, [&](HandleRecord&) -> i16 {
        std::byte* shared;
        if (i16 wrong = find_items(type, area, offset, count, shared)) return wrong;
        copy_shared(shared, static_cast<std::byte*>(items), static_cast<u32>(count) << type);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfbusmem(u16 handle, i16 type, u32 area, i32 offset, i32 count,
                                          const void* items)
{
    return framed(handle, {items}, [&](HandleRecord&) -> i16 {
        std::byte* shared;
        if (i16 wrong = find_items(type, area, offset, count, shared)) return wrong;
        copy_shared(static_cast<const std::byte*>(items), shared, static_cast<u32>(count) << type);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcncmem(u16 handle, i16 type, u32 address, u32 count, void* items)
{
    return framed<cnc_rdcncmem_impl>(handle, type, address, count, items);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcncmem(u16 handle, i16 type, u32 address, u32 count, const void* items)
{
    return framed<cnc_wrcncmem_impl>(handle, type, address, count, items);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcncmem2(u16 handle, i16 type, u32 address, u32 count, void* items, i16 mode)
{
    return framed<Gate::capability>(handle, {items}, [&](HandleRecord& record) -> i16 {
        if (i16 wrong = check_mode(record, type, mode)) return wrong;
        return read_items(record, {.command = 0x10D4, .flags = mode_flags(mode)}, type, address, count,
                          items);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcncmem2(u16 handle, i16 type, u32 address, u32 count, const void* items,
                                          i16 mode)
{
    return framed<Gate::capability>(handle, {items}, [&](HandleRecord& record) -> i16 {
        if (i16 wrong = check_mode(record, type, mode)) return wrong;
        return write_items(record, {.command = 0x10D5, .flags = mode_flags(mode)}, type, address, count,
                           items);
    });
}
