// The screen that shows ladder programs, and the texts that command it.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// A head of 8 bytes and a text, which ends with its terminator or with the data.
i16 send_pmclad_command(HandleRecord& record, std::span<const char> command);

} // namespace kalep
