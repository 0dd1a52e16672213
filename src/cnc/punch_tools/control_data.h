// How a path with the punch function controls its tools: a handful of parameters.
#pragma once

#include <kalep/punch_tools.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdtlctldata_impl(HandleRecord& record, ToolCtlData* data);
i16 cnc_wrtlctldata_impl(HandleRecord& record, const ToolCtlData* data);

} // namespace kalep
