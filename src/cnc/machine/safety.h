// What the controller tells about its safety functions: axes, spindles and signals that are checked twice.
#pragma once

#include "core/handle_record.h"

#include <kalep/machine.h>

namespace kalep
{

i16 cnc_get_mccteststs_impl(HandleRecord& record, i16 count, u32* status, MccTestItemRecord* items);
i16 cnc_get_flowmonitor_impl(HandleRecord& record, i16 select, u16* count, FlowMonitorRecord* records);

// What one of the two cross-checks found: 1 is the first, 9 the second.
struct CrossCheck {
    struct Signal {
        u8 state, value; // of the first signal only
        u8 bits;
        char letter;
        i32 number;
    } signals[2];
};
i16 cnc_get_crosschk_alarm_impl(HandleRecord& record, i16 check, CrossCheck& answer);

// Of the servo axes or spindles of the path, from the first one on.
enum SafetyType : i16 { SAFETY_OF_SERVOS = 1, SAFETY_OF_SPINDLES = 2 };
i16 cnc_get_safetysts_impl(HandleRecord& record, i16 kind, i16 type, i16 count, f64* values); // two of each
i16 cnc_get_safetysts2_impl(HandleRecord& record, i16 kind, i16 type, i16 count, SafetySts2Record* values);

} // namespace kalep
