// Library options: numbered switches of a handle that change how bodies build requests, count axes, number
// paths or convert text. A body reads them as record.options[LIBOPT_ALT_AXIS_MODE].
#pragma once

#include "core/function_ref.h"
#include "core/types.h"

#include <kalep/handles.h>

namespace kalep
{

struct HandleRecord;

// Options 0 to 69 keep their number as their place; 128, 256 ... 4096 follow.
inline constexpr int OPTION_PLACES = 76;

constexpr int option_place(i32 number)
{
    if (number >= 0 && number < 70) return number;
    for (int bit = 0; bit < 6; ++bit)
        if (number == 128 << bit) return 70 + bit;
    return -1;
}

struct LibraryOptions {
    i32 values[OPTION_PLACES]; // as a caller reads them

    i32 operator[](i32 number) const { return values[option_place(number)]; }
    i32& operator[](i32 number) { return values[option_place(number)]; }

    u8 write_flags() const { return (*this)[2048] == 1 ? 0x40 : 0; } // of the requests that write data
};

void reset_options(LibraryOptions& options);
void read_libopt_registry(HandleRecord& record); // the user's settings, for a new handle

// Sets an option for one exported call. It is 0 afterwards, also when the call was aborted.
i16 with_option(u16 handle, i32 option, u32 value, FunctionRef<i16()> call);

// Any option, as the exported functions take them.
i16 get_option(HandleRecord& record, i32 option, u32* value, u32* size);
i16 set_option(HandleRecord& record, i32 option, const u32* value, u32 size);

// Those that a remote session may use.
i16 cnc_getlibopt_impl(HandleRecord& record, i32 option, u32* value, u32* size);
i16 cnc_setlibopt_impl(HandleRecord& record, i32 option, const u32* value, u32 size);

} // namespace kalep
