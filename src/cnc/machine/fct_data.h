// What the controller knows of its FCT function.
#pragma once

#include <kalep/machine.h>

#include "core/handle_record.h"

namespace kalep
{

// The first word stays as it is unless the controller has to be asked.
i16 cnc_rdfctfssinfo_impl(HandleRecord& record, FctFssInfoRecord* info);

} // namespace kalep
