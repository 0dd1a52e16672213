// Offsets of the fixtures 1 to 8 (numbered_offsets.h), and the one that is active.
#pragma once

#include "cnc/offsets/numbered_offsets.h"

namespace kalep
{

i16 cnc_rdactfixofs_impl(HandleRecord& record, i16 axis, u32 per_number, u32* number,
                         std::span<ValuePair> values, u32& count);
i16 cnc_rdfixofs_impl(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                      std::span<ValuePair> values, u32& count);
i16 cnc_wrfixofs_impl(HandleRecord& record, u32 first, i16 axis, u32 last, u32 per_number,
                      std::span<const ValuePair> values);

} // namespace kalep
