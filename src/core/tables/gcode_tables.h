// The G codes of a path's blocks. Each group of codes that replace one another has one in force.
#pragma once

#include <span>

#include "core/tables/modal_blocks.h"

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

struct GCodeItem {
    u32 group;
    u32 code;   // counted within the group
    u32 number; // as programs write it; NO_GCODE when the tables don't name it
    u32 decimals;
    u32 flags; // of the kernel (0x80), and MODAL_MARK
};
inline constexpr u32 NO_GCODE = 0xFFFFFFFF;
inline constexpr u32 MAX_GCODE_GROUPS = 50;
inline constexpr u32 ONE_SHOT_GROUPS = 4;

// The codes of one group, or with -1 of as many groups as there is room for: those that the path doesn't have
// are left out. -2 for a wrong block, -3 for a group that isn't there, -4 without room.
i32 read_gcode_table(HandleRecord& record, ModalSet set, u32 path, i32 block, i32 group,
                     std::span<GCodeItem> items, u32& count);

// The same for codes that hold in their own block only; their groups count from 0, too.
i32 read_gcode_ext_table(HandleRecord& record, ModalSet set, u32 path, i32 block, i32 group,
                         std::span<GCodeItem> items, u32& count);

} // namespace kalep
