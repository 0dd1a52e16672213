#include "cnc/programs/transfer/named_files.h"

#include <kalep/programs.h>

#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

i16 start_file(HandleRecord& record, Transfer::Way way, i16 type, Text name, const Question& start)
{
    constexpr u32 LONGEST_FILE_NAME = 12;
    if (type != 0) return RC_ATTRIBUTE;
    if (name.size() > LONGEST_FILE_NAME) return refuse(record, RC_DATA, 1);
    return start_transfer(record, way, start, name);
}

} // namespace

i16 file_read_start(HandleRecord& record, i16 type, Text name)
{
    return start_file(record, Transfer::upload, type, name,
                      {.command = 0x3082, .queue = transfer_queue(record)});
}

i16 file_write_start(HandleRecord& record, i16 type, Text name, i16 value)
{
    return start_file(record, Transfer::download, type, name,
                      {.command = 0x3083, .queue = transfer_queue(record), .arg2 = value});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_fileread_start(u16 handle, i16 type, const char* name)
{
    return framed(handle, {}, [&](HandleRecord& record) { return file_read_start(record, type, name); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_fileread(u16 handle, u32* count, void* buffer)
{
    return cnc_upload3(handle, count, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fileread_end(u16 handle)
{
    return cnc_upend3(handle);
}
