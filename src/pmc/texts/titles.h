// The title of a sequence program, as the PMC keeps it.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

using RawPmcTitle = std::array<char, 256>;

// Of the program that an object holds; 0 for the selected one.
i16 pmc_read_raw_title(HandleRecord& record, u32 object, RawPmcTitle& title);

} // namespace kalep
