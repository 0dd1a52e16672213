// Path table operation, as remote clients reach it, too.
#pragma once

#include <kalep/path_tables.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_startptcnv_impl(HandleRecord& record, u16* paths);
i16 cnc_rdptcnvinfo_impl(HandleRecord& record, u16* words1, u32* values, u16* words2);
i16 cnc_rdptcnvalm_impl(HandleRecord& record, u32* alarm, char* text1, char* text2);
i16 cnc_rdptexedistalm_impl(HandleRecord& record, u32* alarm);

i16 cnc_clrptdata_impl(HandleRecord& record);
i16 cnc_ptlink_impl(HandleRecord& record, i16 value);
i16 cnc_rdptstoptime_impl(HandleRecord& record, f64* time);
i16 cnc_wrptstoptime_impl(HandleRecord& record, f64 time);

i16 cnc_rdptaxitablestatus_impl(HandleRecord& record, u16 kind, i16 axis, PtAxisStatus* status);
i16 cnc_rdptsptablestatus_impl(HandleRecord& record, u16 kind, i16 spindle, PtSpindleStatus* status);
i16 cnc_rdptaxfunctablestatus_impl(HandleRecord& record, u16 kind, PtFunctionStatus* status);

} // namespace kalep
