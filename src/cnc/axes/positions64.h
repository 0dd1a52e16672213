// Positions as doubles, on controllers that keep them so; RC_NO_OPTION on the others.
#pragma once

#include "cnc/axes/positions.h"

namespace kalep
{

// As read_positions: RC_NUMBER for kinds that have no doubles. RC_CNC_CODE_9 for an axis that the path
// does not have.
i16 read_positions64(HandleRecord& record, i16 kind, i16 axis, std::span<DoublePosition> positions,
                     u32& count);

} // namespace kalep
