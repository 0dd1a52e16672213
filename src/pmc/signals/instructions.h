// Timers and other instructions of the PMC's programs (kalep/pmc_signals.h).
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 pmc_set_timer_type_impl(HandleRecord& record, u16 first, u16 last, const u16* types);
i16 pmc_get_timer_type_impl(HandleRecord& record, u16 first, u16 last, u16* types);

// Three numbers each. Of the answer only those are written that the PMC has.
i16 pmc_read_instruction_monitor_status_impl(HandleRecord& record, u32 item, const u32* question,
                                             u32* answer);

} // namespace kalep
