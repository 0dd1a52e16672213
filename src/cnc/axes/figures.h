// How many digits and decimal places the values of the current path have.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/axes.h>

namespace kalep
{

enum FigureKind : i16 {
    FIGURES_OF_AXES = 0, // -1, -2 ...: of that axis alone
    FIGURES_OF_OFFSETS = 1,
    FIGURES_OF_MACROS = 2,
    FIGURES_OF_AXES_SHOWN = 3, // parameter 3104 may give machine positions the places of the others
    FIGURES_OF_REFERENCE_AXIS = 4,
    FIGURES_OF_AXES2 = 5,
    FIGURES_OF_FEED = 6,
};

// The kinds of all axes write one element for each axis that the path has and there is room for, the others
// one element. Positions of the machine have decimal places of their own; offsets, macros and the feed have
// not, and leave them alone.
i16 read_figure_data(HandleRecord& record, i16 kind, u16& digits, std::span<u16> decimals,
                     std::span<u16> machine_decimals);

} // namespace kalep
