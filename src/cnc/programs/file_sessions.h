// Jobs with files that outlive a call: copying, moving and loading (core/link/sessions.h).
#pragma once

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

enum FileJob : u16 { // its command
    COPY_IN_FOLDERS = 0x307B,
    COPY_FILES = 0x3080,
    LOAD_FROM_USB = 0x308F,
};

i16 start_file_copy_session(HandleRecord& record, FileJob job, u16 operation, Text source, Text destination,
                            u16 mode, u16 options = 0);
i16 cnc_file_cpmv_start_impl(HandleRecord& record, u16 operation, Text source, Text destination, u16 options);
i16 poll_file_copy_session(HandleRecord& record, FileJob job, i16* state, char* name);
// Without a name, nothing can be restarted by its name: selector 6.
i16 restart_file_copy_session(HandleRecord& record, FileJob job, u16 selector, const char* name = nullptr);
i16 end_file_session(HandleRecord& record, FileJob job);

} // namespace kalep
