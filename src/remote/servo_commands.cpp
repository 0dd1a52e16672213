// Remote commands for what servos and spindles do, and for what their drives are.
#include "cnc/servo/identification.h"
#include "cnc/servo/monitors.h"
#include "cnc/servo/torque.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Errors, which clients get as decimal numbers ----------------------------------------------------

i16 read_position_errors(HandleRecord& record, i16 kind, std::span<ValuePair> values, u32& count)
{
    i32 errors[REMOTE_ANSWER_BUDGET / sizeof(ValuePair)];
    if (i16 failed = spindle_poserr_by_kind(record, kind, errors, count)) return failed;
    for (u32 i = 0; i < count; ++i) values[i] = {errors[i], 0};
    return RC_OK;
}

i16 read_sync_error(HandleRecord& record, i16 kind, ValuePair& error)
{
    return spindle_synerr_by_kind(record, kind, &error.value);
}

constexpr Command COMMANDS[] = {
    // What servos and spindles do
    {86, run<servo_monitor_by_kind, A1W, list<VALUES>, COUNT>},
    {87, run<cnc_rdopmode_impl, list<U16>, COUNT>},
    {88, run<read_position_errors, A1W, list<VALUES>, COUNT>},
    {89, run<read_sync_error, A1W, answer<VALUES>>},
    {90, run<cnc_rdspdlalm_impl, list<U16>, COUNT>},
    {91, run<spindle_ctrldio_by_kind, A1W, list<U32>, COUNT>},
    {253, run<cnc_loadtorq_impl, A1W, A2W, list<U32>, COUNT>},

    // What their drives are
    {658, run<cnc_rdservoid2_impl, A1W, A2W, answer<BYTES, 209>>},
    {659, run<cnc_rdspindleid2_impl, A1W, A2W, answer<BYTES, 137>>},
    {660, run<cnc_rdfromservoid2_impl, A1W, answer<BYTES, 209>>},
    {661, run<cnc_rdfromspindleid2_impl, A1W, answer<BYTES, 137>>},
};

} // namespace

std::span<const Command> servo_commands()
{
    return COMMANDS;
}

} // namespace kalep
