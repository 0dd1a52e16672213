// Positions with more digits than whole numbers hold, on controllers that keep them.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/positions.h>

namespace kalep
{

// Of the path's axes: POS_ABSOLUTE2, POS_MACHINE, POS_RELATIVE2 or POS_DISTANCE. `count` becomes how many the
// path has, at most as many as there is room for.
i16 read_positions_exdgt(HandleRecord& record, i16 kind, std::span<ExDigitPositionRecord> positions,
                         u32& count);

// Positions of the machine, a kind of MACHINE_TYPES. The axis, `positions` and `count` are those of
// read_positions.
i16 read_machine4_positions(HandleRecord& record, i16 kind, i16 axis,
                            std::span<ExDigitPositionRecord> positions, u32& count, u8& status);

} // namespace kalep
