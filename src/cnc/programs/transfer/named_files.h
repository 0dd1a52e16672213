// Files that the controller sends and takes by a short name. Their segments are those of segments.h, and so
// are the ends: upload_end, and end_download_stream.
#pragma once

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

i16 file_read_start(HandleRecord& record, i16 type, Text name);             // type 0 only
i16 file_write_start(HandleRecord& record, i16 type, Text name, i16 value); // the same

} // namespace kalep
