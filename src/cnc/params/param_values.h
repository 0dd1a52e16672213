// Parameters in the records of callers and remote clients.
#pragma once

#include "cnc/params/param_source.h"

namespace kalep
{

u8 type_code(const ParamSource& source, ParamType type);
// How many values callers have for all elements of a number.
u32 count_shown_elements(HandleRecord& record, bool spindles);

// `length` is the room in bytes, then what was used; `start` and `end` become the first and the last number
// read.
i16 read_range(HandleRecord& record, const ParamSource& source, i16* start, i16 axis, i16* end, i16* length,
               void* buffer);

} // namespace kalep
