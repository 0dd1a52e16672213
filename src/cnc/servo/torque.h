// The load torque of axes and spindles.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

enum TorqueType : i16 { TORQUE_OF_AXES = 0, TORQUE_OF_SPINDLES = 1 };

// Of one axis or spindle, from 1, or with -1 of every one that the node can have: there must be room for
// them, and those that the path does not have are 0.
i16 cnc_loadtorq_impl(HandleRecord& record, i16 type, i16 number, std::span<i32> torques, u32& count);

} // namespace kalep
