// Work zero offsets: where the origins of the work coordinate systems lie (numbered_offsets.h). Numbers count
// from 0; from 10000 on they stand for the alternative offsets.
#pragma once

#include "cnc/offsets/numbered_offsets.h"

namespace kalep
{

i16 read_zofs(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
              std::span<ValuePair> values, u32& count);
i16 read_zofs_bg(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                 std::span<ValuePair> values, u32& count);
i16 read_zofs64(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                std::span<DoublePosition> values, u32& count);

i16 write_zofs(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
               std::span<const ValuePair> values);
i16 write_zofs64(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                 std::span<const DoublePosition> values);

i16 cnc_rdzofsinfo_impl(HandleRecord& record, u32* count);
i16 cnc_zofs_rnge_impl(HandleRecord& record, i32 number, i16 axis, ValuePair* first, ValuePair* second,
                       u32* attributes);
i16 cnc_zofs_rnge64_impl(HandleRecord& record, i32 number, i16 axis, DoublePosition* first,
                         DoublePosition* second, u32* attributes);

} // namespace kalep
