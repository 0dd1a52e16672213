// The permissions that the PMC gives for its objects. The handles of this process share one where they can:
// each holds a reference, and the PMC knows the highest operation that any of them wants.
//
// Results are those of callers (kalep/pmc_permissions.h), with the reason in the PMC's detail words.
#pragma once

#include "core/pmc/mailbox.h"
#include "core/pmc/objects.h"
#include "core/text/text.h"

namespace kalep
{

using PmcObject = u32; // the number of a reference; 0: none

// ---- References --------------------------------------------------------------------------------------
// `code` tells what an object is wanted for.

i16 pmc_request_object(HandleRecord& record, u32 kind, u32 code, Text password, PmcObject* object);
i16 pmc_check_object(HandleRecord& record, u32 kind, u32 code, Text password, PmcObject object);
i16 pmc_return_object(HandleRecord& record, PmcObject object);
i16 pmc_change_object(HandleRecord& record, u32 code, Text password, PmcObject object);

// A new reference to which up to 8 others are bound. They end with the first 0.
using PmcBoundObjects = std::span<const PmcObject, 8>;
i16 pmc_exchange_objects(HandleRecord& record, u32 kind, u32 code, PmcBoundObjects objects,
                         PmcObject* object);

i16 pmc_refresh_object(HandleRecord& record, PmcObject object); // takes the object as it is now
i16 pmc_release_object(HandleRecord& record, u32 kind);         // by force, whoever holds it

// What a closing handle holds is left over. It goes back to the PMC when something may be sent: at once, or
// when the next call that needs the PMC begins.
void pmc_leave_objects(const HandleRecord& record);
void pmc_return_left_objects(HandleRecord& record);
void pmc_forget_objects(); // those of a simulator that has ended

// The PMC gives a permission a new number when another handle wants more of it, or no longer as much; 0 when
// somebody has released it by force. Any handle may ask, with the lock of the objects.
u32 pmc_permission_number(PmcObject object);

// ---- What a reference allows -------------------------------------------------------------------------

enum class PmcAccess : u8 { any, unchanged, read, write, task };

// Some references are to an object that may not change. Nobody could look when others kept the lock.
enum class PmcVerdict : u8 { good, not_held, gone, changing, changed, busy };

struct PmcHeld {
    PmcVerdict verdict;
    PmcScope scope = 0;
    u32 permission = 0; // the number that the PMC gave it
    u32 kind = 0;
};
PmcHeld pmc_check_held(HandleRecord& record, PmcObject object, PmcAccess access);
// Also sees that it is for this kind of object, in this scope.
PmcHeld pmc_check_held(HandleRecord& record, PmcObject object, PmcAccess access, u32 kind, PmcScope scope);

// RC_REJECTED for what changes, RC_BUSY when nobody could look, else RC_PMC_CODE_19.
i16 pmc_object_check_result(PmcVerdict verdict);

} // namespace kalep
