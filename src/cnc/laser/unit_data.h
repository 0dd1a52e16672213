// What the path's laser unit does and has recorded, from the kernel's tables. The controller isn't asked.
#pragma once

#include <kalep/laser.h>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

i16 cnc_rdlcmddat_impl(HandleRecord& record, LaserCmdRecord* data);
i16 cnc_rdlpwrdat_impl(HandleRecord& record, LaserPowerRecord* data);
i16 cnc_rdlactnum_impl(HandleRecord& record, LaserActNumRecord* numbers);
i16 cnc_rdlcmmt_impl(HandleRecord& record, char* comment); // 25 bytes

i16 cnc_rdlhsstate_impl(HandleRecord& record, LaserHsStateRecord* state);
i16 cnc_rdlpoweroffset_impl(HandleRecord& record, LaserPowerOffsetRecord* offset);
i16 cnc_rdlerrz_impl(HandleRecord& record, u16* error);
i16 cnc_rdlagingmode_impl(HandleRecord& record, u16* mode);
i16 cnc_rdlagingtime_impl(HandleRecord& record, u16* time);

// As read_positions (cnc/axes/positions.h) reads those of axes.
i16 cnc_rdlnzlmcn_impl(HandleRecord& record, i16 axis, std::span<ValuePair> positions, u32& count);

// A failure leaves a count of 0.
i16 cnc_rdpwofsthis_impl(HandleRecord& record, u32 first, i32* count, PowerOffsetHistoryEntry* entries);
i16 cnc_rdmngtime_impl(HandleRecord& record, u32 first, i32* count, ManagementTimeEntry* entries);
i16 cnc_rddischrgalm_impl(HandleRecord& record, u32 first, i32* count, DischargeAlarmEntry* entries);
i16 cnc_rddischarge_impl(HandleRecord& record, DischargeRecord* discharge);

} // namespace kalep
