// Uploads and downloads of programs and of the controller's other data. What is moved is told by a data type.
#pragma once

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

// Data types with a meaning here; the others are known to the controller only.
enum DataSetType : i16 {
    PROGRAMS = 0,
    PARAMETERS = 2, // protected while the parameters are
    LATHE_DATA = 51,
    PROGRAMS_ON_HELD_PATH = 57, // held_paths.h
    NAMED_DATA = 85,
    PROGRAM_VERIFY = 0x8000 - 0x10000,
    SRAM_BACKUP = 0x8003 - 0x10000,
    PROGRAM_VERIFY_BY_NAME = 0x8006 - 0x10000,
    PATH_TABLE = 0x8008 - 0x10000,
    VERSION_DATA = 0x800B - 0x10000,
};

// The starts. Segments and ends are those of segments.h.

// Programs from number `start` to `end`; all of them when `start` is -9999 or -99999999.
i16 upload_start(HandleRecord& record, i16 type, i32 start = 0, i32 end = 0);
i16 download_start(HandleRecord& record, i16 type);

// Programs, the verify and data type 85 may have a name; the others are started without it.
i16 upload_start_named(HandleRecord& record, i16 type, Text name);
i16 download_start_named(HandleRecord& record, i16 type, Text name);

// Opens the stream of such a download, and does nothing else.
i16 open_named_download(HandleRecord& record, i16 type, Text name);

// For a program whose number is known; NO_PROGRAM: for any. The start deletes the controller's main program
// of that number, which it would not overwrite, where a parameter allows it. The end selects the program if
// `mode` is 1.
i16 download_start_number(HandleRecord& record, i16 type, u32 number);
i16 download_end_search(HandleRecord& record, u16 mode);

} // namespace kalep
