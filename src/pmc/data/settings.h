#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Whether the PMC works with real numbers. When it refuses to say, it does not; fails when it was not asked.
i16 pmc_find_real_numbers(HandleRecord& record, bool& has_them);

} // namespace kalep
