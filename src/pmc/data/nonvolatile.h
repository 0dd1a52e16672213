// Blocks of the PMC's nonvolatile memory, by their identifiers.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

i16 read_nonvolatile(HandleRecord& record, u32 block, u32 offset, std::span<std::byte> bytes);
i16 write_nonvolatile(HandleRecord& record, u32 block, u32 offset, std::span<const std::byte> bytes);

} // namespace kalep
