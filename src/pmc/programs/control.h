// The running sequence program.
#pragma once

#include "core/handle_record.h"

#include <kalep/pmc_programs.h>

namespace kalep
{

i16 pmc_read_seq_program_status_impl(HandleRecord& record, u8* status);
i16 pmc_read_seq_program_and_memory_type_impl(HandleRecord& record, PmcProgramAndMemoryType* type);

} // namespace kalep
