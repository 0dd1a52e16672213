// Pitch error compensation, by the numbers of its points. The last point of a range becomes that of the
// table's range when it lies behind it.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Only for controllers without high resolution. `count` is the room or the values given, then those that were
// read.
i16 read_pitch_comp(HandleRecord& record, u32 first, u32* last, u32* count, i16* values);
i16 write_pitch_comp(HandleRecord& record, u32 first, u32 last, u32 count, const i16* values);

// For all. The count is that of the values written.
i16 cnc_rdpitchr2_impl(HandleRecord& record, u32 first, u32* last, u32* count, i16* values);
i16 cnc_wrpitchr2_impl(HandleRecord& record, u32 first, u32* last, u32* count, const i16* values);

i16 cnc_rdpitchinfo_impl(HandleRecord& record, u32* points);

} // namespace kalep
