// The stored places at which programs can go on, as remote clients need them, too. Points count from 0.
#pragma once

#include "cnc/axes/commanded_values.h"
#include "core/handle_record.h"

#include <kalep/restart.h>

namespace kalep
{

i16 cnc_rstrt_getpntcnt_impl(HandleRecord& record, u16* count);
i16 cnc_rstrt_rdpntlist_impl(HandleRecord& record, i16 start, i16* count, RestartListEntry* list);
i16 cnc_rstrt_rdpntlist2_impl(HandleRecord& record, i16 start, i16* count, RestartListEntry2* list);
i16 cnc_rstrt_rdpnt_impl(HandleRecord& record, i16 point, RestartPointRecord* data);
i16 cnc_rstrt_rdpnt2_impl(HandleRecord& record, i16 point, RestartPointRecord2* data);
i16 cnc_rstrt_wrpnt_impl(HandleRecord& record, i16 point, const RestartPointRecord* data);
i16 cnc_rstrt_wrpnt2_impl(HandleRecord& record, i16 point, const RestartPointRecord2* data);

// What is in force at a point.
struct RestartModalData {
    u32 gcode_count, value_count; // wanted, then read
    GCodeNumberItem gcodes[37];
    CommandRecord values[13];
};
i16 cnc_rstrt_rdmodal_impl(HandleRecord& record, i16 point, RestartModalData& data);

i16 cnc_rstrt_createpnt_impl(HandleRecord& record);
i16 cnc_rstrt_selectpnt_impl(HandleRecord& record, i16 point);
i16 cnc_rstrt_search_impl(HandleRecord& record, i16 value);
i16 cnc_rstrt_setsuppress_impl(HandleRecord& record, i16 axis, i16 on);
i16 cnc_rstrt_getdncprg_impl(HandleRecord& record, i16 point, char* text); // 100 characters
i16 cnc_rstrt_rdaddinfo_impl(HandleRecord& record, i16 point, const i16* items, i16 count, i32* values);
i16 cnc_rstrt_lpslctblk_impl(HandleRecord& record, const RestartBlockSelection* selection);

} // namespace kalep
