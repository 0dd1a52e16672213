// The memory of machines that erode: 128 KB.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// Bytes, words or two-words (`type` 0 to 2) from byte `start` on. `count` becomes the items that were
// transferred. RC_LENGTH also when these are less, since the memory ends.
i16 cnc_rdedmcram_impl(HandleRecord& record, u32 start, i16 type, i32* count, std::byte* items);
i16 cnc_wredmcram_impl(HandleRecord& record, u32 start, i16 type, i32* count, const std::byte* items);

} // namespace kalep
