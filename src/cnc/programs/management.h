// Programs as a whole: selected, deleted and so on, by their numbers.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_searcho8_impl(HandleRecord& record, u32 number); // selects the program
i16 cnc_deleteo8_impl(HandleRecord& record, u32 number);

} // namespace kalep
