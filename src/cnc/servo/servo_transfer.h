// Servo data on their way from and to the controller. A handle has one transfer in segments at a time,
// whatever it moves (cnc/programs/transfer/segments.h).
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// `size` is the bytes wanted or offered, then those that were moved.
i16 cnc_svdtstartrd_impl(HandleRecord& record, i16 number);
i16 cnc_svdtrddata_impl(HandleRecord& record, u16* status, u32* size, void* buffer);
i16 cnc_svdtendrd_impl(HandleRecord& record);

i16 cnc_svdtstartwr_impl(HandleRecord& record, i16 number);
i16 cnc_svdtwrdata_impl(HandleRecord& record, u16* status, u32* size, const void* buffer);
i16 cnc_svdtendwr_impl(HandleRecord& record); // twice

i16 cnc_svdtstopexec_impl(HandleRecord& record);

} // namespace kalep
