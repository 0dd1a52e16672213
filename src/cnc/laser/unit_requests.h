// What a path's laser unit is told or asked by a request.
#pragma once

#include <kalep/laser.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_wrlagingmode_impl(HandleRecord& record, i16 mode);
i16 cnc_wrmngtime_impl(HandleRecord& record, u32 number, const ManagementTimeEntry* entry);
i16 cnc_wrlswork_impl(HandleRecord& record, const u16* words);
i16 cnc_rdlfiberdata_impl(HandleRecord& record, i16 kind, i16 number, i16* count, i32* data);
i16 cnc_rdlcstmname_impl(HandleRecord& record, u16 selector1, u16 selector2, char* name1, char* name2);

} // namespace kalep
