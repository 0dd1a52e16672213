// Screens of the operator panel.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_panx_setcurscrninfo_impl(HandleRecord& record, const void* info); // 8 bytes
i16 cnc_panx_stopgetofsnumfromvdf_impl(HandleRecord& record, i16 value);

} // namespace kalep
