// Variables of P-code macros of the current path. `count` is the room or the values given, then those that
// were read or written. They may be fewer than wanted: a range ends where the path has no more variables.
#pragma once

#include "cnc/macros/requests.h"

namespace kalep
{

// Of the first kind of P-code macros that the path has.
i16 cnc_rdpmacror_impl(HandleRecord& record, u32 first, u32 last, u32* count, MacroValue* values);
// For callers that don't learn the count: RC_NUMBER where the controller takes only some of the values.
i16 write_all_pmacros(HandleRecord& record, u32 first, u32 last, u32* count, const MacroValue* values);

i16 cnc_rdpmacror2_impl(HandleRecord& record, u32 start, u16 kind, u32* count, f64* values);
i16 cnc_wrpmacror2_impl(HandleRecord& record, u32 start, u16 kind, u32* count, const f64* values);

i16 cnc_rdpmacror_bg_impl(HandleRecord& record, u32 start, u32* count, f64* values);
i16 cnc_wrpmacror_bg_impl(HandleRecord& record, u32 start, u32* count, const f64* values);

// ---- Word variables ----------------------------------------------------------------------------------
// RC_NOT_AVAILABLE where their table can't be used: then they are asked for as all other variables.

i16 read_pmacro_words(HandleRecord& record, u32 first, u32 last, u32* count, i16* words);
i16 write_pmacro_words(HandleRecord& record, u32 first, u32 last, u32* count, const i16* words);

// ---- What there is -----------------------------------------------------------------------------------

enum PmacroType : u16 { PMACRO_DOUBLES = 0, PMACRO_INTEGERS = 1, PMACRO_WORDS = 2 };

struct PmacroInfo {
    u32 locals, commons_100, commons_500;
    u32 from_10000, from_20000;
    u16 type_10000, type_20000;
};
i16 read_pmacro_info(HandleRecord& record, PmacroInfo* info);

struct PmacroInfo2 {
    u32 locals, commons_100, commons_500;
    u32 from_10000, from_20000, words;
    u16 type_10000, type_20000, type_words;
    u16 unused;
};
i16 read_pmacro_info2(HandleRecord& record, PmacroInfo2* info);

} // namespace kalep
