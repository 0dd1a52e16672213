// The simulator's shared memory, and small tables of the path.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Where bytes of a mapped area stand. RC_NUMBER for an area or offset that isn't there, RC_LENGTH when the
// area ends before they do.
i16 find_memory(u32 area, u32 offset, std::uint64_t bytes, std::byte*& memory);

struct ResetCounterRecord {
    u16 counters[2];
};
i16 cnc_resetcntr_impl(HandleRecord& record, ResetCounterRecord* counters);

} // namespace kalep
