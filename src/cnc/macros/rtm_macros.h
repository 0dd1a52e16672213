// The two sets of real-time macro variables of the current path. `count` is the room or the values given,
// then those that were read or written.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_getrtmrvars_impl(HandleRecord& record, u32* count);
i16 cnc_rdrtmrvars_impl(HandleRecord& record, u32 start, u32* count, f64* values);
i16 cnc_wrrtmrvars_impl(HandleRecord& record, u32 start, u32* count, const f64* values);

i16 cnc_getrtmrvar_impl(HandleRecord& record, u32* count);
i16 cnc_rdrtmrvar_impl(HandleRecord& record, u32 start, u32* count, f64* values);
i16 cnc_wrrtmrvar_impl(HandleRecord& record, u32 start, u32* count, const f64* values);

} // namespace kalep
