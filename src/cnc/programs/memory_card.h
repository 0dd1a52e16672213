// Programs on the memory card. A library of the machine's own software keeps them.
#pragma once

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

inline constexpr std::string_view MEMORY_CARD = "//MEMCARD/"; // how their paths begin

// Whoever changes a program asks first: RC_REJECTED while the library has it in use, else RC_OK.
i16 memcard_check_path(HandleRecord& record, Text path, u32 kind = 1);

} // namespace kalep
