// The table of M codes in groups. Entries count from 0.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

struct McodeGroup {
    u32 group, mcode;
    u32 name_length;
    char name[20];
};

i16 cnc_rdmgrpdata_impl(HandleRecord& record, u32 first, u32* count, McodeGroup* groups);
i16 cnc_wrmgrpdata_impl(HandleRecord& record, u32 first, u32 count, const u32* groups);

} // namespace kalep
