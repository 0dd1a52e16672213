// Files in the controller's flash ROM (kalep/files.h). A handle reads or writes one at a time.
#pragma once

#include "core/handle_record.h"
#include "core/link/queues.h"
#include "core/text/text.h"

namespace kalep
{

inline constexpr u32 FROM_FILES = 128; // at most

struct FromDirectory {
    char device[16];
    struct Entry {
        char name[16];
        u32 size;
        u32 kind; // 1: protected
        u32 attribute;
    } entries[FROM_FILES];
};

// `count`: files wanted from number `first` on, from 1; then those that there are.
i16 cnc_getfrominfo_impl(HandleRecord& record, i32 device, u32 first, u32* count, FromDirectory& directory);
i16 cnc_fromremove_impl(HandleRecord& record, i32 device, Text name);
i16 cnc_atbk_rdtime_impl(HandleRecord& record, Text name, u16 (&time)[6]);

// ---- One file, in segments ---------------------------------------------------------------------------

// The commands by which the window moves blocks.
struct FromForm;
extern const FromForm FROM_FORM, FROM_FORM2;

i16 from_get_start(HandleRecord& record, i16 device, Text name); // then its size is in the record
// `count` is the bytes wanted, then those that came; the last ones come with RC_END_OF_DATA.
i16 from_get_data(HandleRecord& record, const FromForm& form, char* buffer, u32* count);
i16 from_get_end(HandleRecord& record);

i16 from_put_start(HandleRecord& record, i16 device);
i16 from_put_data(HandleRecord& record, const FromForm& form, const char* data, u32* count);
i16 from_put_end(HandleRecord& record); // goes on in the form of the data

// When the handle loses its channels in the middle. Without a drain, nobody is asked.
void leave_from_files(HandleRecord& record, Drain drain);

} // namespace kalep
