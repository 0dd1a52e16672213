// Counts the resets of the path.
#pragma once

#include "core/handle_record.h"
#include "core/tables/program_tables.h"

namespace kalep
{

i16 cnc_resetcntr_impl(HandleRecord& record, ResetCounter* counter);

} // namespace kalep
