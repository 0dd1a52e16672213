// A request that goes before some transfers, and again after them: it holds a path, and releases it. A
// release that the controller doesn't see is owed (core/link/taking.h), and a new hold of the path takes it
// over.
#pragma once

#include "core/handle_record.h"
#include "core/link/taking.h"

namespace kalep
{

// The path that the call works on. `late`: it may be held although the call gave up.
Taking hold_path(HandleRecord& record);
i16 release_path(HandleRecord& record);
// Later: with the next call, or when the controller has done with a job that still needs the path.
void owe_release(HandleRecord& record, const Question* after = nullptr);

// The same for a download, with the path kept in mind.
void begin_companion(HandleRecord& record);
i16 end_companion(HandleRecord& record); // RC_OK when nothing is held

// What the record still holds on any path, before it is closed.
void end_all_companions(HandleRecord& record);

} // namespace kalep
