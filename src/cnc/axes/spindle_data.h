// Loads, speeds and gears of spindles.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

enum SpindleKind : i16 {
    SPINDLE_LOAD = 0,
    SPINDLE_MAX_SPEED = 1,
    SPINDLE_GEAR = 2,
    SPINDLE_ACTUAL_SPEED = 3, // the others have no names: 12 is the last
};
inline constexpr i16 ACTIVE_SPINDLE = 0, ALL_SPINDLES = -1;

// Of one spindle, from 1 on, of all, or of the path's active one. `count` becomes 1 or the node's maximum,
// for which there must be room; spindles that the path does not have are 0. Some kinds have a word for each
// spindle, too.
i16 read_spindle_data(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values,
                      std::span<u16> words, u32& count);
i16 read_spindle_values(HandleRecord& record, i16 kind, i16 spindle, std::span<ValuePair> values, u32& count);

// The path's active spindle and the path that it belongs to, both from 0. RC_CNC_CODE_9 when none is
// active.
i16 cnc_rdactspdl_impl(HandleRecord& record, u16* spindle, u16* path);

} // namespace kalep
