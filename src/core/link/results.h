// What the controller's answer means for the caller.
#pragma once

#include "core/link/queues.h"

namespace kalep
{

struct HandleRecord;

// The result of an answered request. Many commands also leave the reason in the record's detail words.
i16 request_status_to_result(HandleRecord& record, const KernelRequest& request);

// The same for a request that was to open a stream.
i16 stream_status_to_result(HandleRecord& record, const KernelRequest& request);

} // namespace kalep
