// The JOG-MDI buffer.
#pragma once

#include <kalep/offsets.h>

#include "core/handle_record.h"

namespace kalep
{

// With room for all entries that any controller can have.
i16 cnc_rdjogmdi_impl(HandleRecord& record, JogMdiRecord* jog);
i16 cnc_wrjogmdi_impl(HandleRecord& record, const char* text);
i16 cnc_wrjogmdiclr_impl(HandleRecord& record);

} // namespace kalep
