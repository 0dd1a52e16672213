// Library options: numbered switches of a handle that change how bodies build requests, count axes, number
// paths or convert text. A body reads them as record.options[LIBOPT_ALT_AXIS_MODE].
#pragma once

#include "core/function_ref.h"
#include "core/types.h"

#include <kalep/handles.h>

namespace kalep
{

struct HandleRecord;

// Those without a name in kalep/handles.h, which tells what they do. A flag or an argument goes along with
// requests: the controller knows what it changes.
enum : i32 {
    OPTION_LINES_FLAG = 1,
    OPTION_UPLOAD_FLAG = 3,
    OPTION_CONVERT_TEXT = 4, // without a PC code page: by the language alone; 0: not at all
    OPTION_UNSCALED_POSITIONS = 5,
    OPTION_LANGUAGE = 6,
    OPTION_FOLDER_READ_FLAG = 7,
    OPTION_TRANSFER_FLAG = 8,
    OPTION_SEARCH_FLAG = 9,
    OPTION_PADDED_NAMES = 10,
    OPTION_ALL_FIGURES = 11,
    OPTION_CHECK_AS_MACHINE = 12,
    OPTION_KEEP_WORK_ZEROS = 13,
    OPTION_OTHER_EXECUTOR_SIZE = 14,
    OPTION_EDIT_STATE_45 = 15,
    OPTION_TOOL_LIFE_FLAG = 16,
    OPTION_FILES_ARGUMENT = 18,
    OPTION_DELETE_ARGUMENT = 19,
    OPTION_HIDE_MARKED_AXES = 24,
    OPTION_LOCK_ONCE = 25,
    OPTION_UPLOAD_FLAG2 = 26,
    OPTION_CONDENSE_WAY = 31,
    OPTION_EMPTY_POINTER = 33,
    OPTION_ALARMS_IN_TURN = 35,
    OPTION_MESSAGES_AS_ALARMS = 37,
    OPTION_HOST_FILES = 41,
    OPTION_LOCK_ARGUMENT2 = 42,
    OPTION_LOCK_ARGUMENT4 = 43,
    OPTION_OTHER_ABSOLUTES = 46,
    OPTION_FOLDERS_FLAG = 47,
    OPTION_DOWNLOAD_FLAG = 49,
    OPTION_SEARCH_KIND_100 = 54,
    OPTION_DATA_SEARCH_KIND_200 = 55,
    OPTION_DATA_SEARCH_KIND_400 = 56,
    OPTION_MAIN_PROGRAM_FLAG = 57,
    OPTION_CARD_FAULTS = 58,
    OPTION_POINTER_FLAG = 61,
    OPTION_CHECK_PMACROS = 63,
    OPTION_LOCK_FLAG = 64,
    OPTION_SAMPLING_FLAG = 67,
    OPTION_POSITIONS_AT_ONCE = 68,
    OPTION_MARKED_BLOCKS = 256,
    OPTION_OTHER_MACHINE_POSITIONS = 1024,
    OPTION_WRITE_FLAG = 2048,
    OPTION_SECOND_NAMES = 4096,
};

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

    // Of the requests that write data.
    u8 write_flags() const { return (*this)[OPTION_WRITE_FLAG] == 1 ? 0x40 : 0; }
};

void reset_options(LibraryOptions& options);
void read_libopt_registry(HandleRecord& record); // the user's settings, for a new handle

// Sets an option for one exported call. It is 0 afterwards, also when the call was aborted or left.
i16 with_option(u16 handle, i32 option, u32 value, FunctionRef<i16()> call);

// Any option, as the exported functions take them.
i16 get_option(HandleRecord& record, i32 option, u32* value, u32* size);
i16 set_option(HandleRecord& record, i32 option, const u32* value, u32 size);

// Those that a remote session may use.
i16 cnc_getlibopt_impl(HandleRecord& record, i32 option, u32* value, u32* size);
i16 cnc_setlibopt_impl(HandleRecord& record, i32 option, const u32* value, u32 size);

} // namespace kalep
