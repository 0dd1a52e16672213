// Custom macro variables in the kernel's memory, where most of them can be read without a request.
#pragma once

#include <bit>

#include "core/tables/table.h"

namespace kalep
{

// How the kernel marks a variable without a value; it is not a number.
inline constexpr f64 EMPTY_VARIABLE = std::bit_cast<f64>(std::uint64_t{0xFFFF'FFFF'FFFF'FFFE});

enum class MacroArea {
    variables,
    other_locals,  // #1 to #33 come from the path's second set of local variables
    pmacro_locals, // and here from the P-code macros'
};

// Reads variables that follow each other; `count` is those wanted, then those read. NOT_FOUND where the
// kernel has no such number in memory.
i32 read_macro_values_direct(HandleRecord& record, u32 path, MacroArea area, u32 start, u32& count,
                             f64* values);

// ---- Local variables of a call level -----------------------------------------------------------------

i32 read_macro_level(HandleRecord& record, u32 path, u8& level); // the current one
i32 read_macro_level_values(HandleRecord& record, u32 path, u32 level, u32 start, u32 count, f64* values);

// ---- Names of #500 to #549 ---------------------------------------------------------------------------

inline constexpr u32 FIRST_NAMED = 500, LAST_NAMED = 549;

struct MacroNames {
    u16 size; // of short names; 0: the path has long ones
    CncAddress address;
};
i32 read_macro_names(HandleRecord& record, u32 path, MacroNames& names); // TABLE_ABSENT without macros

} // namespace kalep
