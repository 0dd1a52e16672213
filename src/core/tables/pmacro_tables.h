// Variables of P-code macros.
#pragma once

#include "core/tables/table.h"

namespace kalep
{

// Where a path's word variables are.
struct PmacroWordTable {
    u32 unused;
    CncAddress transfer_area; // 0: the path has no word variables
    u32 unused2;
    CncAddress words; // 0: reached through the transfer area only
    u32 count;
    u16 attr;
    u8 flag;
    u8 transfer_size; // a code
};
inline constexpr PathField<PmacroWordTable> read_pmacro_word_table{{.symbol = 168, .row = 24}};
static_assert(sizeof(PmacroWordTable) == 24);

} // namespace kalep
