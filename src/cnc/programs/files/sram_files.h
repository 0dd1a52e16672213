// The controller's files in SRAM, by their numbers. They are read and written in shared memory, at most 960
// bytes at a time.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdfsraminfo_impl(HandleRecord& record, u32 file, u32* size);
i16 cnc_rdfile_sram_impl(HandleRecord& record, u32 file, u32 offset, i32 length, void* buffer);
i16 cnc_wrfile_sram_impl(HandleRecord& record, u32 file, u32 offset, i32 length, const void* data);

} // namespace kalep
