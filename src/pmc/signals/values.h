// Single values of the PMC (kalep/pmc_signals.h), read and written where the simulator shares them.
#pragma once

#include <atomic>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "pmc/signals/addresses.h"

namespace kalep
{

// How an address finds its bytes: pmc_resolve_pmc_address or pmc_resolve_vio_address.
using PmcResolve = i16 (*)(const HandleRecord& record, PmcAddress address, u32 width, std::byte*& place);

inline i16 pmc_find_value(HandleRecord& record, PmcResolve resolve, PmcAddress address, u32 width,
                          std::byte*& place)
{
    return pmc_enter_memory(record) ? resolve(record, address, width, place) : i16{RC_NOT_AVAILABLE};
}

// ---- Values ------------------------------------------------------------------------------------------
// u8, u16, u32 or double. One access moves them, as the PMC works on meanwhile.

template <typename T>
i16 pmc_read_value(HandleRecord& record, PmcResolve resolve, PmcAddress address, T* value)
{
    std::byte* place;
    if (i16 failed = pmc_find_value(record, resolve, address, sizeof(T), place)) return failed;
    copy_items(place, value, 1);
    return RC_OK;
}

template <typename T>
i16 pmc_write_value(HandleRecord& record, PmcResolve resolve, PmcAddress address, T value)
{
    std::byte* place;
    if (i16 failed = pmc_find_value(record, resolve, address, sizeof(T), place)) return failed;
    copy_shared(reinterpret_cast<const std::byte*>(&value), place, sizeof value);
    return RC_OK;
}

// ---- Bits --------------------------------------------------------------------------------------------

// Changes a byte whose other bits others may change at the same time. Returns the new byte.
template <typename Change>
u8 pmc_change_byte(std::byte* place, Change change)
{
    const std::atomic_ref byte(*reinterpret_cast<u8*>(place));
    u8 old = byte.load(), changed;
    do changed = change(old);
    while (!byte.compare_exchange_weak(old, changed));
    return changed;
}

// The bits of the mask get those of the value.
inline void pmc_set_bits(std::byte* place, u8 mask, u8 value)
{
    pmc_change_byte(place, [=](u8 byte) { return static_cast<u8>((byte & ~mask) | (value & mask)); });
}

// `bit` is 0 or 1; whatever is not 0 sets it.
i16 pmc_read_bit(HandleRecord& record, PmcResolve resolve, PmcAddress address, u8* bit);
i16 pmc_write_bit(HandleRecord& record, PmcResolve resolve, PmcAddress address, u8 bit);

// Operation: std::bit_or<u8>, std::bit_and<u8> or std::bit_xor<u8>.
template <typename Operation>
i16 pmc_combine_byte(HandleRecord& record, PmcResolve resolve, PmcAddress address, u8 mask, u8* value)
{
    std::byte* place;
    if (i16 failed = pmc_find_value(record, resolve, address, 1, place)) return failed;
    *value = pmc_change_byte(place, [=](u8 byte) { return Operation()(byte, mask); });
    return RC_OK;
}

// ---- Reals -------------------------------------------------------------------------------------------
// Floats of the PMC, by their bits. What is not a number keeps them on its way to a double and back.

f64 pmc_real32_to_double(u32 bits);
u32 pmc_double_to_real32(f64 value); // infinite beyond the largest float

} // namespace kalep
