// The word variables of P-code macros: an array in the kernel's memory, or, where there is none, an area
// through which the kernel hands them over.
#pragma once

#include "core/tables/pmacro_tables.h"

namespace kalep
{

// All of them, or a failure: those of core/link/symbols.h, NOT_CONSISTENT for an area that is taken or a
// kernel that stops answering, RC_SIMULATOR_GONE.
i32 read_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<i16> words);
i32 write_pmacro_words_direct(HandleRecord& record, u32 path, u32 index, std::span<const i16> words);

u32 pmacro_words_at_once(HandleRecord& record, u32 path); // that are best handed over together

// Gives back the areas that the record holds: a call can end without its destructors.
void release_word_transfers(HandleRecord& record);

} // namespace kalep
