// Custom macro variables of the current path.
#pragma once

#include "cnc/macros/requests.h"

namespace kalep
{

// `count` is the room or the values given, then those that were read or written. They may be fewer than
// wanted: a range ends where the path has no more variables.
i16 cnc_rdmacror_impl(HandleRecord& record, u32 first, u32 last, u32* count, MacroValue* values);
i16 cnc_wrmacror_impl(HandleRecord& record, u32 first, u32 last, u32* count, const MacroValue* values);

i16 cnc_rdmacror2_impl(HandleRecord& record, u32 start, u32* count, f64* values);
i16 cnc_wrmacror2_impl(HandleRecord& record, u32 start, u32* count, const f64* values);

// Names are as long as their field, or end with a NUL. Empty where the controller has none.
struct MacroName32 {
    char text[32];
};
struct MacroName64 {
    char text[64];
};
i16 read_macro_with_names(HandleRecord& record, u32 start, u32* count, MacroName32* names, f64* values);
i16 read_macro_with_names64(HandleRecord& record, u32 start, u32* count, MacroName64* names, f64* values);

i16 cnc_rdmacronum_impl(HandleRecord& record, const char* name, u32 index, u32* number, u16* attribute);

struct MacroInfo {
    u32 locals;
    u32 commons; // a code
};
i16 cnc_rdmacroinfo_impl(HandleRecord& record, MacroInfo* info);

} // namespace kalep
