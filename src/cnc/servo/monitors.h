// What servos and spindles do at the moment.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

// Lists have a value for every axis or spindle that the node can have: there must be room for them, and
// `count` becomes their number. Those that the path does not have are 0.

enum ServoMonitor : i16 {
    SERVO_LOOP_GAIN = 0,
    SERVO_CURRENT = 1, // without decimals
    SERVO_SPEED = 2,
    SERVO_VALUE2 = 3, // with two decimals
    SERVO_TSA = 4,
    SERVO_TORQUE_COMMAND = 5,
};
i16 servo_monitor_by_kind(HandleRecord& record, i16 kind, std::span<ValuePair> values, u32& count);

i16 cnc_rdopmode_impl(HandleRecord& record, std::span<u16> modes, u32& count);
i16 cnc_rdspdlalm_impl(HandleRecord& record, std::span<u16> alarms, u32& count);

enum SpindleSignals : i16 { SPINDLE_INPUTS = 0, SPINDLE_OUTPUTS = 1 };
// Four bytes a spindle, the first one in the lowest bits.
i16 spindle_ctrldio_by_kind(HandleRecord& record, i16 kind, std::span<u32> signals, u32& count);

enum PositionErrors : i16 {
    POSITION_ERRORS = 0,         // the only list
    POSITION_ERROR_MASTER = 1,   // of two synchronised spindles
    POSITION_ERROR_SLAVE = 2,    //
    POSITION_ERROR_SELECTED = 3, // of the path's selected spindle
};
i16 spindle_poserr_by_kind(HandleRecord& record, i16 kind, std::span<i32> errors, u32& count);

enum SyncErrors : i16 { SYNC_ERROR_OF_PAIR = 0, SYNC_ERROR_SELECTED = 1 };
i16 spindle_synerr_by_kind(HandleRecord& record, i16 kind, i32* error);

} // namespace kalep
