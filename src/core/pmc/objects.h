// The objects that the PMC guards: sequence programs, symbols, messages and others. Who works on one holds a
// permission of the PMC for it (permissions.h); who only reads sees that it doesn't change meanwhile.
#pragma once

#include <kalep/pmc_permissions.h>

#include "core/pmc/work_areas.h"

namespace kalep
{

// ---- Where they lie ----------------------------------------------------------------------------------

// The program in the upper half, the path in the lower one.
using PmcScope = u32;

constexpr PmcScope pmc_scope(u32 path, u32 program)
{
    return program << 16 | path;
}
PmcScope pmc_current_scope(const HandleRecord& record);
PmcScope pmc_scope_on(const HandleRecord& record, u32 path); // the first program, if the path isn't selected
bool pmc_scope_valid(const HandleRecord& record, PmcScope scope);

bool pmc_is_global(u32 kind);                 // one for the whole PMC
bool pmc_is_of_program(u32 kind);             // one for each program; the others have one for each path
PmcScope pmc_scope_of(u32 kind, PmcScope in); // what of a scope counts for the kind

// ---- Whether they change -----------------------------------------------------------------------------

enum class PmcState : u8 { good, gone, changing, unknown };

// Kinds that the PMC doesn't watch are always good, with counter 0.
PmcState pmc_object_state(const HandleRecord& record, PmcScope scope, u32 kind, u16& counter);

// The same as a result: RC_DATA when it is gone, RC_REJECTED while it is being changed, RC_UNKNOWN.
i16 pmc_read_object_status(const HandleRecord& record, PmcScope scope, u32 kind, u16& counter);

} // namespace kalep
