// High-precision contour control.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_hpccatset_impl(HandleRecord& record);
i16 cnc_hpccattune_impl(HandleRecord& record, u16 select, u16* value); // 0, whatever becomes of it
i16 cnc_hpccselfine_impl(HandleRecord& record, u16 select);
i16 cnc_hpccactfine_impl(HandleRecord& record, u16* value);

} // namespace kalep
