// The lock of remote sessions. A controller whose owner has set an unlock code (parameter 10344) answers them
// only after they have sent it.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 remote_lock_check(HandleRecord& record); // RC_OK, or RC_PROTECTED while the session is locked

// The code arrives mixed with the challenge that the session was given. RC_OK opens the session; RC_PROTECTED
// for a wrong code, after a second; RC_DATA where none is set, RC_NOT_AVAILABLE when the parameter cannot be
// read.
i16 remote_unlock(HandleRecord& record, const u8 (&code)[8]);

} // namespace kalep
