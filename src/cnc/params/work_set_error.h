// The table of work setting errors.
#pragma once

#include "core/handle_record.h"

#include <kalep/memory.h>

namespace kalep
{

i16 cnc_rdwseterror_impl(HandleRecord& record, i16 a, i16 b, i16 c, WorkSetErrorRecord* error);
i16 cnc_wrwseterror_impl(HandleRecord& record, i16 a, i16 b, i16 c, const WorkSetErrorRecord* error);

} // namespace kalep
