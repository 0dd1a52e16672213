#include "cnc/servo/monitors.h"

#include <algorithm>

#include <kalep/servo.h>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/spindle_tables.h"

namespace kalep
{

// ---- Servos ------------------------------------------------------------------------------------------

namespace
{

// Fewer places drop digits.
ValuePair with_decimals(ValuePair value, i32 decimals)
{
    for (; value.value != 0 && value.decimals > decimals; --value.decimals) value.value /= 10;
    for (; value.value != 0 && value.decimals < decimals; ++value.decimals)
        value.value = static_cast<i32>(u32(value.value) * 10);
    return {value.value, decimals};
}

i32 read_monitor(HandleRecord& record, i16 kind, i32 axis, ValuePair& monitor)
{
    const u32 path = record.path_index;
    const AxisNumbering numbering = axis_numbering(record);
    u16 half = 0;
    i32 missing;
    switch (kind) {
    case SERVO_LOOP_GAIN:
        return read_axis_loop_gain(record, path, axis, monitor.value);
    case SERVO_CURRENT:
        missing = read_axis_current(record, path, axis, numbering, monitor);
        if (monitor.decimals > 0) monitor = with_decimals(monitor, 0);
        return missing;
    case SERVO_SPEED:
        return read_axis_servo_speed(record, path, axis, monitor.value);
    case SERVO_VALUE2:
        missing = read_axis_pair28b(record, path, axis, numbering, monitor);
        if (!missing) monitor = with_decimals(monitor, 2);
        return missing;
    case SERVO_TSA:
        missing = read_axis_tsa(record, path, axis, AxisNumbering::standard, half);
        break;
    default:
        missing = read_axis_torque_command(record, path, axis, half);
    }
    monitor.value = static_cast<i16>(half);
    return missing;
}

} // namespace

i16 servo_monitor_by_kind(HandleRecord& record, i16 kind, std::span<ValuePair> values, u32& count)
{
    const u32 axes = record.node_work_area->system.max_axes;
    if (values.size() < axes) return RC_LENGTH;
    if (kind < SERVO_LOOP_GAIN || kind > SERVO_TORQUE_COMMAND) return RC_ATTRIBUTE;
    count = axes;
    std::ranges::fill(values.first(axes), ValuePair{});
    const i32 there =
        read_existing(axes, [&](i32 axis) { return read_monitor(record, kind, axis, values[axis]); });
    return there < 0 ? RC_UNKNOWN : RC_OK;
}

// ---- Spindles ----------------------------------------------------------------------------------------

namespace
{

constexpr i32 SELECTED_SPINDLE = -1;

template <typename Value, typename Read>
i16 read_spindles(HandleRecord& record, std::span<Value> values, u32& count, const Read& read)
{
    const u32 spindles = record.node_work_area->system.max_spindles;
    if (values.size() < spindles) return RC_LENGTH;
    count = spindles;
    std::ranges::fill(values.first(spindles), Value{});
    const i32 there = read_existing(spindles, [&](i32 spindle) { return read(spindle, values[spindle]); });
    return there < 0 ? RC_NO_OPTION : RC_OK;
}

i16 read_words(HandleRecord& record, const SpindleField<u32>& read_word, std::span<u16> words, u32& count)
{
    return read_spindles(record, words, count, [&](i32 spindle, u16& value) {
        u32 word = 0;
        const i32 missing = read_word(record, record.path_index, spindle, word);
        value = static_cast<u16>(word);
        return missing;
    });
}

} // namespace

i16 cnc_rdopmode_impl(HandleRecord& record, std::span<u16> modes, u32& count)
{
    return read_words(record, read_spindle_opmode, modes, count);
}

i16 cnc_rdspdlalm_impl(HandleRecord& record, std::span<u16> alarms, u32& count)
{
    return read_words(record, read_spindle_alarm, alarms, count);
}

i16 spindle_ctrldio_by_kind(HandleRecord& record, i16 kind, std::span<u32> signals, u32& count)
{
    if (signals.size() < record.node_work_area->system.max_spindles) return RC_LENGTH;
    if (kind != SPINDLE_INPUTS && kind != SPINDLE_OUTPUTS) return RC_ATTRIBUTE;
    const auto& read_bytes = kind == SPINDLE_INPUTS ? read_spindle_control_di : read_spindle_control_do;
    return read_spindles(record, signals, count, [&](i32 spindle, u32& word) {
        u8 bytes[4] = {};
        const i32 missing = read_bytes(record, record.path_index, spindle, bytes);
        word = bytes[0] | bytes[1] << 8 | bytes[2] << 16 | u32{bytes[3]} << 24;
        return missing;
    });
}

i16 spindle_poserr_by_kind(HandleRecord& record, i16 kind, std::span<i32> errors, u32& count)
{
    const u32 path = record.path_index;
    if (kind == POSITION_ERRORS)
        return read_spindles(record, errors, count, [&](i32 spindle, i32& error) {
            return read_spindle_position_error(record, path, spindle, error);
        });
    if (errors.empty()) return RC_LENGTH;

    SpindleSyncErrors pair{};
    i32 error = 0, missing;
    switch (kind) {
    case POSITION_ERROR_MASTER:
    case POSITION_ERROR_SLAVE:
        missing = read_spindle_sync_errors(record, path, pair);
        error = static_cast<i32>(kind == POSITION_ERROR_MASTER ? pair.master : pair.slave);
        break;
    case POSITION_ERROR_SELECTED:
        missing = read_spindle_position_error2(record, path, SELECTED_SPINDLE, error);
        break;
    default:
        return RC_ATTRIBUTE;
    }
    if (missing) return RC_NO_OPTION;
    count = 1;
    errors[0] = error;
    return RC_OK;
}

i16 spindle_synerr_by_kind(HandleRecord& record, i16 kind, i32* error)
{
    const u32 path = record.path_index;
    if (kind == SYNC_ERROR_SELECTED)
        return read_spindle_sync_error(record, path, SELECTED_SPINDLE, *error) ? RC_NO_OPTION : RC_OK;
    if (kind != SYNC_ERROR_OF_PAIR) return RC_ATTRIBUTE;
    SpindleSyncErrors pair;
    if (read_spindle_sync_errors(record, path, pair) != 0) return RC_NO_OPTION;
    *error = static_cast<i32>(pair.third);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// ---- Lists of what callers see -----------------------------------------------------------------------

template <typename Value>
i16 show_servos(HandleRecord& record, ServoMonitor kind, Value* values)
{
    ValuePair read[MAX_AXES];
    u32 count;
    if (i16 failed = servo_monitor_by_kind(record, kind, read, count)) return failed;
    const i32 shown = std::min<i32>(count, shown_servo_count(record));
    for (i32 i = 0; i < shown; ++i) values[i] = static_cast<Value>(read[i].value);
    return RC_OK;
}

// Of `count` spindles, those that callers see.
i32 shown_spindles(HandleRecord& record, u32 count)
{
    return std::min<i32>(count, shown_spindle_count(record));
}

template <auto read, typename Value>
i16 show_words(HandleRecord& record, Value* values)
{
    u16 words[MAX_SPINDLES];
    u32 count;
    if (i16 failed = read(record, std::span(words), count)) return failed;
    const i32 shown = shown_spindles(record, count);
    for (i32 i = 0; i < shown; ++i) values[i] = static_cast<Value>(words[i]);
    return RC_OK;
}

i16 show_signals(HandleRecord& record, SpindleSignals kind, u8* signals)
{
    u32 words[MAX_SPINDLES], count;
    if (i16 failed = spindle_ctrldio_by_kind(record, kind, words, count)) return failed;
    const i32 bytes = 4 * shown_spindles(record, count);
    for (i32 i = 0; i < bytes; ++i) signals[i] = static_cast<u8>(words[i / 4] >> 8 * (i % 4));
    return RC_OK;
}

i16 show_position_errors(HandleRecord& record, i32* errors)
{
    i32 read[MAX_SPINDLES];
    u32 count;
    if (i16 failed = spindle_poserr_by_kind(record, POSITION_ERRORS, read, count)) return failed;
    std::copy_n(read, shown_spindles(record, count), errors);
    return RC_OK;
}

i16 read_position_error(HandleRecord& record, PositionErrors kind, i32* error)
{
    u32 count;
    return spindle_poserr_by_kind(record, kind, std::span(error, 1), count);
}

i16 read_sync_position_errors(HandleRecord& record, SyncPositionErrors* errors)
{
    if (i16 failed = read_position_error(record, POSITION_ERROR_MASTER, &errors->master)) return failed;
    return read_position_error(record, POSITION_ERROR_SLAVE, &errors->slave);
}

i16 count_spindles(HandleRecord& record, i16* spindles)
{
    u16 count;
    if (i16 failed = read_axis_count(record, COUNT_SPINDLES, &count)) return failed;
    *spindles = static_cast<i16>(count);
    return RC_OK;
}

// ---- One value of one or all -------------------------------------------------------------------------

enum MonitorType : i16 { MONITOR_SPEED = 0, MONITOR_LOAD = 1, MONITOR_TORQUE = 2 };

i32 read_servo_value(HandleRecord& record, i16 type, i32 axis, i32& value)
{
    constexpr ServoField<i16> read_load{read_axis_load_meter.table};
    constexpr ServoField<i32> read_torque{read_axis_load_torque.table};
    const u32 path = record.path_index;
    if (type == MONITOR_SPEED) return read_axis_servo_speed(record, path, axis, value);
    if (type == MONITOR_TORQUE) return read_torque(record, path, axis, value);
    i16 load = 0;
    const i32 missing = read_load(record, path, axis, load);
    value = load;
    return missing;
}

i32 read_spindle_value(HandleRecord& record, i16 type, i32 spindle, i32& value)
{
    constexpr SpindleField<i32> read_speed{read_spindle_actual_speed.table};
    constexpr SpindleField<i32> read_load{read_spindle_monitor_row.table};
    const u32 path = record.path_index;
    if (type == MONITOR_SPEED) return read_speed(record, path, spindle, value);
    if (type == MONITOR_LOAD) return read_load(record, path, spindle, value);
    return read_spindle_load_torque(record, path, spindle, value);
}

// `most`: the node's axes or spindles.
template <auto read>
i16 read_monitors(HandleRecord& record, u16 SystemWords::* most, i16 type, i16 number, i16* count,
                  i32* values)
{
    constexpr i16 ALL = -1;
    const i32 bound = record.node_work_area->system.*most;
    if (*count < 1) return RC_LENGTH;
    if (number != ALL && (number < 1 || number > bound)) return RC_ATTRIBUTE;
    if (type < MONITOR_SPEED || type > MONITOR_TORQUE) return RC_NUMBER;

    const i32 first = number == ALL ? 0 : number - 1;
    const i32 wanted = number == ALL ? std::min<i32>({bound, MAX_AXES, *count}) : 1;
    i32 monitors[MAX_AXES];
    const i32 there =
        read_existing(wanted, [&](i32 i) { return read(record, type, first + i, monitors[i]); });
    if (there < 0) return RC_NO_OPTION;
    *count = static_cast<i16>(there);
    std::copy_n(monitors, there, values);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdloopgain(u16 handle, i32* gains)
{
    return framed<show_servos<i32>>(handle, SERVO_LOOP_GAIN, gains);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcurrent(u16 handle, i16* currents)
{
    return framed<show_servos<i16>>(handle, SERVO_CURRENT, currents);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsrvspeed(u16 handle, i32* speeds)
{
    return framed<show_servos<i32>>(handle, SERVO_SPEED, speeds);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsrvtsa(u16 handle, i16* values)
{
    return framed<show_servos<i16>>(handle, SERVO_TSA, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsrvtcmd(u16 handle, i16* torques)
{
    return framed<show_servos<i16>>(handle, SERVO_TORQUE_COMMAND, torques);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsvmonitor(u16 handle, i16 type, i16 axis, i16* count, i32* values)
{
    return framed<read_monitors<read_servo_value>>(handle, &SystemWords::max_axes, type, axis, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspmonitor(u16 handle, i16 type, i16 spindle, i16* count, i32* values)
{
    return framed<read_monitors<read_spindle_value>>(handle, &SystemWords::max_spindles, type, spindle, count,
                                                     values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdnspdl(u16 handle, i16* spindles)
{
    return framed<count_spindles>(handle, spindles);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopmode(u16 handle, i16* modes)
{
    return framed<show_words<cnc_rdopmode_impl, i16>>(handle, modes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspdlalm(u16 handle, u8* alarms)
{
    return framed<show_words<cnc_rdspdlalm_impl, u8>>(handle, alarms);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdctrldi(u16 handle, u8* inputs)
{
    return framed<show_signals>(handle, SPINDLE_INPUTS, inputs);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdctrldo(u16 handle, u8* outputs)
{
    return framed<show_signals>(handle, SPINDLE_OUTPUTS, outputs);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdposerrs(u16 handle, i32* errors)
{
    return framed<show_position_errors>(handle, errors);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdposerrs2(u16 handle, SyncPositionErrors* errors)
{
    return framed<read_sync_position_errors>(handle, errors);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdposerrz(u16 handle, i32* error)
{
    return framed<read_position_error>(handle, POSITION_ERROR_SELECTED, error);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsynerrsy(u16 handle, i32* error)
{
    return framed<spindle_synerr_by_kind>(handle, SYNC_ERROR_OF_PAIR, error);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsynerrrg(u16 handle, i32* error)
{
    return framed<spindle_synerr_by_kind>(handle, SYNC_ERROR_SELECTED, error);
}
