#include "pmc/data/nonvolatile.h"

#include <kalep/pmc_data.h>

#include "pmc/guarded.h"
#include "pmc/parts.h"

namespace kalep
{

i16 read_nonvolatile(HandleRecord& record, u32 block, u32 offset, std::span<std::byte> bytes)
{
    return pmc_in_parts(record, bytes, PMC_SCRATCH_SIZE, [&](u32 path, u32 done, std::span<std::byte> part) {
        return pmc_ask(record, {.code = 0x09, .params = {path, block, offset + done, part.size()}}, part);
    });
}

i16 write_nonvolatile(HandleRecord& record, u32 block, u32 offset, std::span<const std::byte> bytes)
{
    return pmc_in_parts(
        record, bytes, PMC_SCRATCH_SIZE, [&](u32 path, u32 done, std::span<const std::byte> part) {
            return pmc_ask(record,
                           {.code = 0x0A, .params = {path, block, offset + done, part.size()}, .data = part});
        });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_reserve_nonvolatile_memory(u16 handle, u32 block, u32 value, u32 mode,
                                                           u32 data)
{
    return pmc_framed(handle, {.code = 0x07,
                               .params = {PATH, block, value, mode & 0xFF},
                               .data = Input(data),
                               .wrong = mode & 0xFF ? i16{RC_OK} : i16{RC_DATA}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_nonvolatile_memory_status(u16 handle, u32 block, u32* value, u8* state)
{
    return framed(handle, {value, state}, [&](HandleRecord& record) -> i16 {
        struct {
            u8 unused[2], state, unused2;
            u32 value;
        } status;
        if (i16 failed = pmc_run(record, {.code = 0x08, .params = {PATH, block}, .answer = &status}))
            return failed;
        *value = status.value;
        *state = status.state;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_nonvolatile_memory(u16 handle, u32 block, u32 length, u32 offset,
                                                        void* bytes)
{
    return framed(handle, {bytes}, [&](HandleRecord& record) {
        return read_nonvolatile(record, block, offset, std::span(static_cast<std::byte*>(bytes), length));
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_nonvolatile_memory(u16 handle, u32 block, u32 length, u32 offset,
                                                         const void* bytes)
{
    return framed(handle, {bytes}, [&](HandleRecord& record) {
        return write_nonvolatile(record, block, offset,
                                 std::span(static_cast<const std::byte*>(bytes), length));
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_initialize_nonvolatile_memory(u16 handle, u32 block)
{
    return pmc_framed(handle, {.code = 0x0B, .params = {PATH, block}});
}
