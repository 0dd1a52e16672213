// How fast the path feeds and its spindle turns. RC_UNKNOWN where the controller doesn't tell.
#pragma once

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

i16 get_actual_feed(HandleRecord& record, ValuePair& feed);
i16 get_actual_spindle_speed(HandleRecord& record, ValuePair& speed); // of the selected one; 0 without one

// Further speeds that cnc_rdaxisdata shows, by their types there. `axis` counts from 1, and 0 is the first
// one, too.
i16 rdaxisdata_speed_item2(HandleRecord& record, i16 axis, ValuePair& speed, u16* word);
i16 rdaxisdata_speed_item3(HandleRecord& record, ValuePair& speed);
i16 rdaxisdata_speed_item4(HandleRecord& record, ValuePair& speed);
i16 rdaxisdata_speed_item5(HandleRecord& record, ValuePair& speed, u8* flag);

i16 cnc_rdspcss_impl(HandleRecord& record, i32* values); // three

} // namespace kalep
