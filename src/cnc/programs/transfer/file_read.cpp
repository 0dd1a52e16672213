// Files that the controller sends by a short name.
#include <kalep/programs.h>

#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_fileread_start(u16 handle, i16 type, const char* name)
{
    constexpr u32 LONGEST_FILE_NAME = 12;
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        const Text file(name);
        if (type != 0) return RC_ATTRIBUTE;
        if (file.size() > LONGEST_FILE_NAME) return refuse(record, RC_DATA, 1);
        return start_transfer(record, {.command = 0x3082, .kind = transfer_kind(record)}, file);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_fileread(u16 handle, u32* count, void* buffer)
{
    return cnc_upload3(handle, count, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fileread_end(u16 handle)
{
    return cnc_upend3(handle);
}
