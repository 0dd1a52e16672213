// The shift of the work coordinates, which lathes have. Sets 0 and 1 have a value for each axis; bodies take
// and give them as those of one number (numbered_offsets.h).
#pragma once

#include "cnc/offsets/numbered_offsets.h"

namespace kalep
{

i16 read_wkcdshft_values(HandleRecord& record, u16 set, i16 axis, u32 per_number, std::span<ValuePair> values,
                         u32& count);
i16 read_wkcdsfms_values(HandleRecord& record, u16 set, i16 axis, u32 per_number, std::span<ValuePair> values,
                         u32& count);

i16 write_wkcdshft_values(HandleRecord& record, u16 set, i16 axis, u32 per_number,
                          std::span<const ValuePair> values);
i16 write_wkcdsfms_values(HandleRecord& record, u16 set, i16 axis, u32 per_number,
                          std::span<const ValuePair> values);

i16 cnc_wksft_rnge_impl(HandleRecord& record, i16 axis, ValuePair* first, ValuePair* second, u32* attributes);
i16 cnc_wksft_rnge64_impl(HandleRecord& record, i16 axis, DoublePosition* first, DoublePosition* second,
                          u32* attributes);

} // namespace kalep
