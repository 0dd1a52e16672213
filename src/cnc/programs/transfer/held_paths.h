// Paths that the controller holds while something is transferred:
//
//     i16 result = hold_path(record, held); // the path that the call works on
//     if (result == RC_OK) result = read();
//     release_path(record, held); // also after a failed hold: the controller may carry it out late
//
// A release that the controller doesn't see is owed (core/link/taking.h), and a new hold of the path takes it
// over.
#pragma once

#include "core/handle_record.h"
#include "core/link/ask.h"

namespace kalep
{

using HeldPaths = bool[MAX_PATHS];

i16 hold_path(HandleRecord& record, HeldPaths& held);
i16 release_path(HandleRecord& record, HeldPaths& held); // RC_OK when it is not held
// Later, when the controller has done with a job that still needs the path.
void owe_path(HandleRecord& record, HeldPaths& held, const Question& job);

// All of them. Those whose release the controller doesn't see now wait for such a job, too.
i16 release_paths(HandleRecord& record, HeldPaths& held, const Question* job = nullptr);

} // namespace kalep
