// Where the kernel keeps the tools and zones of a path with the punch function, and in which units.
#pragma once

#include "core/tables/table.h"

namespace kalep
{

struct PunchPlaces {
    u32 unused;
    CncAddress info;
    u32 unused2;
    CncAddress tools;
    u32 unused3;
    CncAddress active_zone;
    u32 unused4;
    CncAddress safety_zones;
    u32 unused5;
    CncAddress tool_zones;
};
inline constexpr PathField<PunchPlaces> read_punch_places{{.symbol = 198, .row = sizeof(PunchPlaces)}};

// Axes by their numbers in the whole controller; negative ones are missing.
struct PunchAxes {
    i32 unused[2];
    i32 tool_control;
    i32 unused2[2];
    i32 units[5]; // of the first three values with units of their own; the last one holds for all others
    i32 no_more_decimals[5]; // on paths whose values have one more, by units
};
inline constexpr PathField<PunchAxes> read_punch_axis_row{{.symbol = 197, .row = sizeof(PunchAxes)}};
static_assert(sizeof(PunchPlaces) == 40 && sizeof(PunchAxes) == 60);

// Where the items of tools begin, from the start of the tools on.
inline constexpr PathField<u32[20]> read_punch_tool_row{{.symbol = 199, .row = 80}};

} // namespace kalep
