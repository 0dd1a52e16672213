#include "cnc/machine/edm_cram.h"

#include <utility>

#include <kalep/machine.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/table.h"

namespace kalep
{

namespace
{

i16 find_cram(HandleRecord& record, u32& address)
{
    constexpr NodeField<u32> read_address{{.symbol = 204}};
    if (read_address(record, address) != 0) return RC_UNKNOWN;
    return address ? RC_OK : RC_NOT_AVAILABLE;
}

// Calls transfer(address, bytes).
template <typename Transfer>
i16 reach_cram(HandleRecord& record, u32 start, i16 type, i32* count, Transfer transfer)
{
    constexpr u32 SIZE = 0x20000;
    const i32 wanted = std::exchange(*count, 0);
    if (!path_block(record).has_edm_cram) return RC_NO_OPTION;
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    if (start > SIZE - (1 << type)) return RC_NUMBER;
    if (wanted < 1) return RC_LENGTH;

    const i32 there = (SIZE - start) >> type;
    const i32 items = std::min(wanted, there);
    u32 address;
    if (i16 missing = find_cram(record, address)) return missing;
    transfer(address + start, items << type);
    if (i16 gone = find_cram(record, address)) return gone; // meanwhile
    *count = items;
    return wanted > there ? RC_LENGTH : RC_OK;
}

} // namespace

i16 cnc_rdedmcram_impl(HandleRecord& record, u32 start, i16 type, i32* count, std::byte* items)
{
    return reach_cram(record, start, type, count,
                      [&](u32 address, u32 bytes) { kread_packed(address, items, bytes); });
}

i16 cnc_wredmcram_impl(HandleRecord& record, u32 start, i16 type, i32* count, const std::byte* items)
{
    return reach_cram(record, start, type, count,
                      [&](u32 address, u32 bytes) { kwrite_packed(address, items, bytes); });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdedmcram(u16 handle, u32 start, i16 type, i32* count, void* items)
{
    return framed<cnc_rdedmcram_impl, Gate::capability>(handle, start, type, count,
                                                        static_cast<std::byte*>(items));
}

KALEP_EXPORT i16 KALEP_CALL cnc_wredmcram(u16 handle, u32 start, i16 type, i32* count, const void* items)
{
    return framed<cnc_wredmcram_impl, Gate::capability>(handle, start, type, count,
                                                        static_cast<const std::byte*>(items));
}
