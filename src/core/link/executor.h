// The C executor: a module of the machine's builder, which the simulator runs.
#pragma once

#include <span>

#include "core/types.h"

namespace kalep
{

// The memory that it keeps without power. It is found once, and holds until the simulator's areas are
// unmapped (views.h). RC_NOT_AVAILABLE when the simulator runs no such module, RC_SYSTEM when its file can't
// be opened.
i16 find_executor_sram(u16 node, std::span<std::byte>& sram);
void forget_executor();

} // namespace kalep
