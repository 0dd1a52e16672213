// The data behind the controller's guidance, and the monitor that records them.
#pragma once

#include "core/handle_record.h"

#include <kalep/guidance.h>

namespace kalep
{

i16 cnc_mdg_monistat_impl(HandleRecord& record, u16* state);
i16 cnc_mdg_moniclear_impl(HandleRecord& record);

} // namespace kalep
