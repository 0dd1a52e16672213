#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Whether the PMC works with real numbers. When it doesn't say, it does not.
bool pmc_has_real_numbers(HandleRecord& record);

} // namespace kalep
