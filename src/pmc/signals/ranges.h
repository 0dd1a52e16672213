// Ranges of PMC bytes (kalep/pmc_signals.h), read and written where the simulator shares them:
//
//     u8 signals[4];
//     const PmcRange range{PMC_X, PMC_BYTES, 0, 3};
//     return pmc_rdpmcrng_impl(record, range, std::as_writable_bytes(std::span(signals)));
#pragma once

#include "core/handle_record.h"
#include "pmc/signals/addresses.h"

namespace kalep
{

struct PmcRange {
    u16 area; // PMC_X ...
    u16 type;
    i32 first, last;
};

// Whole values of the range, as many as it has. RC_LENGTH when the data have less room than the range.
i16 pmc_rdpmcrng_impl(HandleRecord& record, const PmcRange& range, std::span<std::byte> data);

// Who may write to protected areas.
enum class PmcWriteClass {
    usual,    // pmc_wrpmcrng
    extended, // pmc_wrpmcrng2
    any,
};
i16 pmc_wrpmcrng_impl(HandleRecord& record, const PmcRange& range, std::span<const std::byte> data,
                      PmcWriteClass write_class);

i16 pmc_rdpmcinfo_impl(HandleRecord& record, u16 area, PmcAreaList& list);
i16 pmc_get_number_of_address_entries_impl(HandleRecord& record, u32* count);
i16 pmc_get_address_entry_impl(HandleRecord& record, i32 first, i32 count, PmcAddressEntryRecord* entries);

i16 pmc_read_cnc_dido_impl(HandleRecord& record, u16 path, u16 direction, i32 first, i32 length, u8* signals);
i16 pmc_write_cnc_dido_impl(HandleRecord& record, u16 path, u16 direction, i32 first, i32 length,
                            const u8* signals);

} // namespace kalep
