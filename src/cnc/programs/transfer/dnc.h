// DNC operation: a path runs a program whose text comes while it runs, through a ring of slots in shared
// memory.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

inline constexpr u16 DNC_OPERATION = 0x106; // lock code

i16 dnc_start(HandleRecord& record, char* program); // a path of 64 bytes
// `count` is the bytes offered, then the bytes taken; a failure leaves it.
i16 dnc_write(HandleRecord& record, u32* count, const void* text);
inline constexpr i16 DNC_COMPLETE = -1, DNC_ABORTED = -0x8000; // codes of ends, besides others
i16 dnc_end(HandleRecord& record, i16 code);

struct DncDiagnosis {
    u16 state, abort_state;
    char program[64];
    u32 read_index, write_index;
    u32 times_empty;
    u32 bytes_written;
};
i16 read_dnc_diagnosis(HandleRecord& record, DncDiagnosis* diagnosis);

// ---- The controller's common memory ------------------------------------------------------------------

inline constexpr i16 DNC_ENDED = 0, DNC_WAITS = 1; // states; all others are the codes of ends

struct [[gnu::packed]] DncHeader {
    i16 state;
    i16 abort_state;   // negative: the controller has aborted the operation
    char program[64];  // whose text the controller wants
    u16 times_empty;   // how often the ring had run empty
    u32 bytes_written; // 0 after each end: a start that finds some meets an operation whose feeder is gone
};
static_assert(sizeof(DncHeader) == 74);

// Slots that the controller reads next, and that the library writes next. One is always free.
struct DncIndices {
    u16 read, write;
};

struct DncSlot {
    u16 bytes;
    u16 reserved;
    u32 text; // offset
};

} // namespace kalep
