// The current data of SOC, and its waves.
#pragma once

#include <kalep/waves.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdsoc_curdat_impl(HandleRecord& record, i16 group, SocCurrentData* data);

// A wave is an upload (cnc/programs/transfer/segments.h): its queue stays taken until the end.
i16 cnc_rdsoc_wave_start2_impl(HandleRecord& record, i16 value, const u32* params); // four
i16 cnc_rdsoc_wave_impl(HandleRecord& record, u32* count, u16* words); // 0 words after a failure without any
i16 cnc_rdsoc_wave_end_impl(HandleRecord& record);

} // namespace kalep
