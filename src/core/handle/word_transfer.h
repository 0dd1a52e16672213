// The word variables of P-code macros: an array in the kernel's memory, or, where there is none, an area
// through which the kernel hands them over.
#pragma once

#include "core/tables/pmacro_tables.h"

namespace kalep
{

// RC_OK: all of them. RC_NOT_AVAILABLE where the table can't be used; RC_BUSY when others keep the area;
// RC_SYSTEM, also for a kernel that stops answering; RC_TIMEOUT; RC_SIMULATOR_GONE.
i16 read_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<i16> words);
i16 write_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<const i16> words);

u32 pmacro_words_at_once(HandleRecord& record, u32 path); // that are best handed over together

// The area. One side puts words into the ring and counts them, the other one takes them and counts, too. Both
// counts at the same place of the ring mean that it is empty, so one place stays free.
struct WordTransferArea {
    enum : u32 { READ = 0, WRITE = 1, IDLE = 0xFFFFFFFF };

    u32 control;
    u32 path;
    u32 first, last; // words
    u32 taken, put;
    u32 unused;
    i16 ring[1]; // or as many as there are
};

} // namespace kalep
