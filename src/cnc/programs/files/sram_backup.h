#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Bytes of the controller's SRAM; RC_NOT_AVAILABLE when it doesn't tell.
i16 read_sram_size(HandleRecord& record, u32& size);

} // namespace kalep
