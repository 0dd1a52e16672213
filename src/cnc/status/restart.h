// Program restart, overstore and the count of resets, as remote clients need them, too.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/program_tables.h"

#include <kalep/restart.h>

namespace kalep
{

// What the controller knows about the stopped program: type 0 is its block count, types 1 to 4 have up to 35,
// 2, 1 and 1 values. RC_LENGTH when they find no room.
i16 read_restart_block_info(HandleRecord& record, i16 type, std::span<u32> values, u32& count);

i16 cnc_rstrseqsrch2_impl(HandleRecord& record, i32 option, u32 first, u32 second, u16 type, u16 mode);
i16 cnc_rstrdstatus_impl(HandleRecord& record, u16* state);
i16 cnc_setrstraxis_impl(HandleRecord& record, i16 axis); // from 1 on
i16 cnc_clrrstraxis_impl(HandleRecord& record);

i16 cnc_resetcntr_impl(HandleRecord& record, ResetCounter* counter); // of the path

i16 cnc_rdoverstore_impl(HandleRecord& record, OverstoreRecord* overstore);
i16 cnc_wroverstore_impl(HandleRecord& record, const OverstoreRecord* overstore);
i16 cnc_clroverstore_impl(HandleRecord& record);
i16 cnc_chgoverstore_impl(HandleRecord& record);
i16 cnc_rdoverstoremode_impl(HandleRecord& record, u32* mode);

} // namespace kalep
