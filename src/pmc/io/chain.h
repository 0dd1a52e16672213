#pragma once

#include "core/handle_record.h"

namespace kalep
{

// The title of the I/O chain (kalep/pmc_io.h).
i16 pmc_read_iochain_title(HandleRecord& record, u32 object, i32 size, char* text);

} // namespace kalep
