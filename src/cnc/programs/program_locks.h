// Programs that are locked, so that other users of the controller can't edit them.
#pragma once

#include "cnc/programs/program.h"

namespace kalep
{

// A lock whose call gives up is owed: the controller may still set it.
i16 pglock_set(HandleRecord& record, Program program);
i16 pglock_set_exec(HandleRecord& record, Program program); // also keeps it from being executed
i16 pglock_reset(HandleRecord& record, Program program);
// Resets a lock that the library has set for itself. What the controller doesn't see now is owed.
i16 pglock_give_back(HandleRecord& record, Program program);
void pglock_owe(HandleRecord& record, Program program); // the same, but asks nobody now

// The paths of the locked programs. The controller tells at most 12.
using LockedProgram = char[256];
i16 cnc_rdpdf_pglockstat_impl(HandleRecord& record, u32* count, LockedProgram* programs);

} // namespace kalep
