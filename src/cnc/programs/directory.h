// What the controller tells about its programs.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// The running and the main program. Both are written, or none.
i16 cnc_rdprgnumo8_impl(HandleRecord& record, u32* running, u32* main);
i16 cnc_rdseqnum_impl(HandleRecord& record, u32* number);

} // namespace kalep
