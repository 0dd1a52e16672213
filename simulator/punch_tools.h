// Tools of a punch press, for the stand-in controller.
#pragma once

#include "simulator/controller.h"

namespace kalep::simulator
{

// The items in the order of their bits, as they are stored; 0 for those that are missing.
using PunchTool = std::vector<double>;

// Lays out the tools of path 1, numbered from 1 on. Two of their items are also those of the multi-tools with
// the same numbers.
void set_punch_tools(Controller& controller, const std::vector<PunchTool>& tools,
                     const std::vector<PunchTool>& multi_tools = {});

} // namespace kalep::simulator
