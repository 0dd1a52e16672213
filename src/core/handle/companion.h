// Some downloads have a companion: a request that goes before them, and again after them. The handle that
// sent the first one owes the second, whatever becomes of the download.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 download_companion_request(HandleRecord& record, u32 argument); // 0: before the download, 1: after it

// The same for a download on the current path, with what is owed kept in mind.
void begin_companion(HandleRecord& record);
i16 end_companion(HandleRecord& record); // RC_OK when nothing is owed

// What the record still owes on any path, before it is closed.
void end_all_companions(HandleRecord& record);

} // namespace kalep
