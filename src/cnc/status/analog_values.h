// Analog inputs, and the loads of axes and spindles.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

enum AnalogKind : u32 {
    ANALOG_INPUTS = 0,
    AXIS_LOADS = 1,
    SPINDLE_LOADS = 2,
    SPECIAL_SPINDLE_LOAD = 3, // of the first spindle of kind 2, whatever the number
};

// One value by its number from 1 on, or all with number -1. `values` is the room, RC_LENGTH when it is too
// small. `count` becomes the values that a controller of this kind can have; those that it lacks are 0.
i16 cnc_adcnv_impl(HandleRecord& record, u16 kind, i16 number, std::span<ValuePair> values, u32& count);

} // namespace kalep
