// Data that the controller collects to assist its operator.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_vassist_start_impl(HandleRecord& record);
i16 cnc_vassist_stop_impl(HandleRecord& record);

// `size`: the room in bytes, then those written. `tries`: how often to ask a busy controller again, then how
// often that was done. A failure leaves both.
i16 cnc_vassist_getdata_impl(HandleRecord& record, u16* size, u16* tries, void* data);

} // namespace kalep
