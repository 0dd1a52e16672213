// What the C executor keeps without power, and what it tells about itself.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_cexesramsize_impl(HandleRecord& record, i32* size);

// `count` is the bytes wanted, then those that there are.
i16 read_cexe_sram(HandleRecord& record, i32 offset, void* buffer, i32* count);
i16 write_cexe_sram(HandleRecord& record, i32 offset, const void* data, i32* count);

// A block of data for operator panels, which the C executor gets ready when it is asked. The same.
i16 cexe_hmi_read(HandleRecord& record, u32 offset, u32* count, std::byte* buffer);

} // namespace kalep
