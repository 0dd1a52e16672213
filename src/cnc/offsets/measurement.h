// What the controller knows while offsets are measured.
#pragma once

#include <kalep/offsets.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdtamrix_impl(HandleRecord& record, TamrixRecord* tamrix);
i16 cnc_rdenblinfo_impl(HandleRecord& record, u8* info);
i16 cnc_rdcenblinfo_impl(HandleRecord& record, u8* info);
// Neither output is written when the question fails.
i16 cnc_rdzofsmes_impl(HandleRecord& record, u32 a, u32 b, u32 c, u32* out1, u32* out2);
// Hands over the answer as it comes.
i16 cnc_rdtldata_impl(HandleRecord& record, ToolDataPair* data);
i16 cnc_wrtldata_impl(HandleRecord& record, u32 a, u32 b, u32 c);
// On success all six are written, so none may be null, even if the caller wants just one.
i16 cnc_rdcenter_impl(HandleRecord& record, u32* value1, u32* value2, u32* value3, u32* value4, u32* value5,
                      u32* value6);

} // namespace kalep
