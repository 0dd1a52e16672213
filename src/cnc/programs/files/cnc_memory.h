// The controller's memory by its own addresses, in items of 1, 2 and 4 bytes: types 0, 1 and 2.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdcncmem_impl(HandleRecord& record, i16 type, u32 address, u32 count, void* items);
i16 cnc_wrcncmem_impl(HandleRecord& record, i16 type, u32 address, u32 count, const void* items);

} // namespace kalep
