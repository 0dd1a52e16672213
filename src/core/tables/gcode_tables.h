// Modal G codes.
#pragma once

#include "core/link/symbols.h"

namespace kalep
{

// An element of a table of G-code numbers.
struct GCodePlace {
    CncAddress table;
    u32 first; // element of the group's code 0
    u32 group; // number of the modal group
    u32 code;  // as the path reports it, counted within the group
    u32 path_kind;
    bool variant; // of the path's G codes
    bool six_in_group13;
};

// The G-code number, and 1 in `decimals` when its last digit stands after the point (G50.1). 1 when the table
// has no such code.
i32 read_gcode_group(HandleRecord& record, const GCodePlace& place, u32& number, u32& decimals);

} // namespace kalep
