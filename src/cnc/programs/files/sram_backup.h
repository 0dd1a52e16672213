#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Bytes of the controller's SRAM; RC_NOT_AVAILABLE when it doesn't tell.
i16 read_sram_size(HandleRecord& record, u32& size);

// An upload (cnc/programs/transfer/segments.h).
i16 sram_get_start(HandleRecord& record, u8 flag);                 // 0, or 1 for the second form
i16 sram_get_data(HandleRecord& record, u32* count, void* buffer); // RC_REJECTED when nothing comes at all
i16 sram_get_end(HandleRecord& record); // RC_DATA with detail 1 when not all was read

} // namespace kalep
