// Memory of the PMC that no letter names.
#include <kalep/pmc_signals.h>

#include "pmc/guarded.h"
#include "pmc/parts.h"

using namespace kalep;

constexpr u32 IN_COMMAND = 256; // bytes

KALEP_EXPORT i16 KALEP_CALL pmc_read_raw_memory(u16 handle, u32 address, u32 length, void* bytes)
{
    return framed(handle, {bytes}, [&](HandleRecord& record) {
        const std::span wanted(static_cast<std::byte*>(bytes), length);
        return pmc_in_parts(record, wanted, IN_COMMAND, [&](u32 path, u32 done, std::span<std::byte> part) {
            const PmcReply reply =
                pmc_ask_up_to(record, {.code = 0x7C, .params = {path, address + done, part.size()}}, part);
            if (reply == RC_OK) std::ranges::fill(part.subspan(reply.length), std::byte{});
            return reply.result;
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_raw_memory(u16 handle, u32 address, u32 length, const void* bytes)
{
    return framed(handle, {bytes}, [&](HandleRecord& record) {
        const std::span written(static_cast<const std::byte*>(bytes), length);
        return pmc_in_parts(
            record, written, IN_COMMAND, [&](u32 path, u32 done, std::span<const std::byte> part) {
                return pmc_ask(record,
                               {.code = 0x7D, .params = {path, address + done, part.size()}, .data = part});
            });
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_allocate_work_memory(u16 handle, u32 size, u32* memory)
{
    return pmc_framed(handle, {.code = 0xAB, .params = {PATH, size}, .answer = memory});
}
