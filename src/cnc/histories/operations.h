// Reads the operation history: what was done at the machine and what happened there. Records count from 1.
#pragma once

#include "cnc/histories/operation_records.h"

namespace kalep
{

// Reads records `start` to `last`, which is lowered to the last one that there is. `count`: the room in
// `records`, then the records that were read.
i16 read_ophis3_records(HandleRecord& record, u32 start, u32* last, u32* count, OphisWorkRecord* records);

// The same from the history that was kept with a sample of the machine's state; it needs no stop.
i16 read_msr_ophis_records(HandleRecord& record, i16 sample, u32 start, u32* last, u32* count,
                           OphisWorkRecord* records);

// Fills `work` with the records from `start` on that find room, `last` at most: where the controller is
// older, one. `size`: the room in bytes, then the bytes filled. operation_type tells the size of each record.
i16 read_ophis4_records(HandleRecord& record, u32 start, u32* last, u32* size, std::byte* work);

} // namespace kalep
