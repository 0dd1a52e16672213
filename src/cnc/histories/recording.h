// Stops, starts and clears the controller's histories, and counts their records. They are read while the
// handle has stopped them, within the counts of that moment.
#pragma once

#include "core/handle_record.h"
#include "core/link/ask.h"

namespace kalep
{

i16 history_stop(HandleRecord& record);
i16 history_start(HandleRecord& record);
i16 history_clear(HandleRecord& record, i16 kind);

// A remote session closes, and starts them again if it was the last to stop them. Else they are somebody
// else's by now, maybe its client's in a new session.
void history_leave(HandleRecord& record);

// Before the histories are read: RC_NOT_AVAILABLE unless this handle has stopped them. When it has changed
// its path since, the records are counted anew.
i16 check_stopped(HandleRecord& record);

// Counts all records anew. A history that the controller refuses to count has none: the reply is the first
// such refusal, unless the controller just doesn't know the history. A question that was never answered ends
// it. When the controller has called all of them busy, none counts as answered.
Reply refresh_history_counts(HandleRecord& record);

// Whether alarms are also read while they are recorded.
bool alarm_history_live(HandleRecord& record);

// Whether cnc_rdophistry4 numbers operations in a way of its own, with a count of its own.
bool has_extended_numbers(const HandleRecord& record);

// RC_NOT_AVAILABLE while the history runs.
i16 cnc_rdophisno_impl(HandleRecord& record, u32* count);
i16 cnc_rdophisno3_impl(HandleRecord& record, u32* count);
i16 cnc_rdalmhisno_impl(HandleRecord& record, u32* count); // while alarms are live, the count of this moment
i16 cnc_rdalmhisno3_impl(HandleRecord& record, u32* count);
i16 cnc_rdomhisno_impl(HandleRecord& record, u32* count);

} // namespace kalep
