// Programs as a whole, and the way through the running one. What is done to one program by its number is done
// as by its path (program_folders.h).
#pragma once

#include "core/handle_record.h"
#include "core/link/ask.h"
#include "core/text/text.h"

namespace kalep
{

Reply cnc_searcho8_impl(HandleRecord& record, u32 number); // selects the program
i16 cnc_deleteo8_impl(HandleRecord& record, u32 number);
i16 cnc_delall_impl(HandleRecord& record);
i16 cnc_pdf_delall_impl(HandleRecord& record, u16 kind, Text folder);
i16 cnc_condense_impl(HandleRecord& record, i16 type, u32 number);

i16 cnc_seqsrch_impl(HandleRecord& record, i32 number);
i16 cnc_rewind_impl(HandleRecord& record);
i16 cnc_confirm_restart_impl(HandleRecord& record, i16 type);

// Saves the programs. `outcome` is written when the controller has ended, RC_BUSY until then.
i16 cnc_saveprog_start_impl(HandleRecord& record);
i16 cnc_saveprog_end_impl(HandleRecord& record, i16* outcome);

} // namespace kalep
