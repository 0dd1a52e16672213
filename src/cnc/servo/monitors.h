// What servos do at the moment.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

enum ServoMonitor : i16 {
    SERVO_LOOP_GAIN = 0,
    SERVO_CURRENT = 1, // without decimals
    SERVO_SPEED = 2,
    SERVO_VALUE2 = 3, // with two decimals
    SERVO_TSA = 4,
    SERVO_TORQUE_COMMAND = 5,
};

// Of every axis that the node can have: there must be room for them, and `count` becomes their number. Axes
// that the path does not have are 0.
i16 servo_monitor_by_kind(HandleRecord& record, i16 kind, std::span<ValuePair> values, u32& count);

} // namespace kalep
