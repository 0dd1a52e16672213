// A punch press with tools, multi-tools and zones on path 1. Its kernel has all tables of them.
#pragma once

#include "simulator/punch_tools.h"
#include "support/machine.h"

namespace kalep::test
{

// Parameters, by their bits.
constexpr u8 TOOL_DATA = 0x01, ZONES = 0x04, MULTI_TOOL_DATA = 0x10; // of 9957
constexpr u8 BOTH_KINDS = 0x20;                                      // of 16282

constexpr u32 PUNCH_PRESS = 11, LASER = 10, MILL = 2;

class PunchPress : public Machine
{
public:
    explicit PunchPress(std::vector<simulator::Parameter> parameters = {}, u8 functions = TOOL_DATA | ZONES,
                        u32 kind = PUNCH_PRESS)
    {
        parameters.push_back({9957, simulator::BYTE, {static_cast<double>(functions)}});
        controller.set_parameters(std::move(parameters));
        controller.set<u32>(236, 0, kind);
    }

    // Of the table that tells about the units and axes of the path.
    void set_axis_word(u32 word, i32 value) { controller.set<i32>(197, 4 * word, value); }
    // Of the stored item of a tool, by its bit; 0: the controller lacks it.
    void set_size(u32 bit, i16 size)
    {
        controller.write<i16>(controller.get<u32>(198, 4) + 6 + 2 * bit, size);
    }
};

} // namespace kalep::test
