// The simulator's shared memory, and small tables of the path.
#pragma once

#include "core/handle_record.h"
#include "core/tables/program_tables.h"

namespace kalep
{

// Where bytes of a mapped area stand. RC_NUMBER for an area or offset that isn't there, RC_LENGTH when the
// area ends before they do.
i16 find_memory(u32 area, u32 offset, std::uint64_t bytes, std::byte*& memory);

i16 cnc_resetcntr_impl(HandleRecord& record, ResetCounter* counter);

} // namespace kalep
