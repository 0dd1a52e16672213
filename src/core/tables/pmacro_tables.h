// Variables of P-code macros.
#pragma once

#include "core/tables/table.h"

namespace kalep
{

// ---- Extended variables ------------------------------------------------------------------------------

// Variables from #10000 or #20000 on, side by side.
struct PmacroBlock {
    u32 present;
    CncAddress address;
    u32 count;
    u16 size; // bytes of a variable; 2: an i16, else a double
    u16 unused;
};
struct PmacroBlocks {
    PmacroBlock from_10000, from_20000;
};
inline constexpr PathField<PmacroBlocks> read_pmacro_blocks{{.symbol = 82, .row = 40}};

enum class PmacroSet { foreground, background };

constexpr bool is_pmacro_double(u32 number) // among 8000 doubles that every path has
{
    return number >= 90'000 && number <= 97'999;
}

// From #10000 to #97999; `count` is the variables wanted, then those read or written. NOT_FOUND where the
// kernel has no such number in memory.
i32 read_pmacro_values_direct(HandleRecord& record, u32 path, PmacroSet set, u32 start, u32& count,
                              f64* values);
i32 write_pmacro_doubles(HandleRecord& record, u32 path, PmacroSet set, u32 start, u32& count,
                         const f64* values); // from #90000 on

// ---- Word variables ----------------------------------------------------------------------------------

// Where a path's word variables are.
struct PmacroWordTable {
    u32 unused;
    CncAddress transfer_area; // 0: the path has no word variables
    u32 unused2;
    CncAddress words; // 0: reached through the transfer area only
    u32 count;
    u16 attr;
    u8 flag;
    u8 transfer_size; // a code: 1 for 2048 words, 2 for 8192
};
inline constexpr PathField<PmacroWordTable> read_pmacro_word_table{{.symbol = 168, .row = 24}};
static_assert(sizeof(PmacroWordTable) == 24);

} // namespace kalep
