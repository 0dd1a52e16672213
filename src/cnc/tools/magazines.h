// The magazines of the tool management, and their pots.
#pragma once

#include <kalep/tools.h>

#include "core/handle_record.h"
#include "core/types.h"

namespace kalep
{

// Entries of the magazine table have their fields in 32 bits.
struct MagazineEntryApi {
    u32 fields[3];
};
struct MagazineDelEntryApi {
    u32 fields[2];
};

// `count`: the entries wanted, then those that were registered, deleted or read, also after a failure.
i16 cnc_regmagazine_impl(HandleRecord& record, u32* count, const MagazineEntryApi* entries);
i16 cnc_delmagazine_impl(HandleRecord& record, u32* count, const MagazineDelEntryApi* entries);
i16 cnc_rdmagazine_impl(HandleRecord& record, u32* count, MagazineEntryApi* entries);
i16 cnc_wrmagazine_impl(HandleRecord& record, u32 field1, u32 field2, u32 field3);

// `count`: 1 to 8, or -1 for all 8.
i16 cnc_rdmag_property_impl(HandleRecord& record, i16* count, MagPropertyEntry* entries);
i16 cnc_wrmag_property_impl(HandleRecord& record, i16* count, const MagPropertyEntry* entries);
i16 cnc_delmag_property_impl(HandleRecord& record, i16* count, const MagazineNumber* magazines);

i16 cnc_rdpot_property_impl(HandleRecord& record, i16 selector, i16 first, i16* count,
                            PotPropertyEntry* pots);
i16 cnc_wrpot_property_impl(HandleRecord& record, i16 selector, i16 first, i16* count,
                            const PotPropertyEntry* pots);
i16 cnc_delpot_property_impl(HandleRecord& record, i16 selector, i16 first, i16* count);

} // namespace kalep
