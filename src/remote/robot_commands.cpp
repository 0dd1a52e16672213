// Remote commands for the link to a robot.
#include "cnc/machine/robot_link.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients may ask for no signals, and name none.

i16 read_signals(HandleRecord& record, u8 selector, i8 kind, u16 start, u16* count, RoboSignalRecord* signals)
{
    if (*count == 0) return RC_OK;
    return cnc_robo_rdsignals_impl(record, selector, kind, start, count, signals);
}

i16 name_signals(HandleRecord& record, i8 kind, u16 start, u16* count, const RoboSignalName* names)
{
    if (*count == 0) return RC_OK;
    return cnc_robo_wrsignalname_impl(record, kind, start, count, names);
}

constexpr Command COMMANDS[] = {
    {560, run<name_signals, A1B, A2W, COUNT16, data_list<BYTES, A3W>>},
    {561, run<cnc_robo_wralmmsg_impl, A1W, COUNT16, data_list<BYTES, A2W>>},
    {562, run<cnc_robo_wrcomsetting_impl, A1W, data<"3*(2*x8 u16) 4*x8 2*u16 4*x8">>},
    {690, run<cnc_robo_wrsignals2_impl, A1B, A2W, A3W, data_list<"2*x8 u16 76*x8", A3W>>},
    {691, run<cnc_robo_clrsignals_impl>},
    {877, run<cnc_robo_rdalmmsg_impl, A1W, COUNT, list<BYTES, A2W>>},
    {878, run<cnc_robo_rdselectedsignals_impl, A1W, COUNT, list<"2*x8 u16", A2W>>},
    {879, run<read_signals, A1B, A2B, A3W, COUNT, list<"2*x8 u16 76*x8", A4W>>},
};

} // namespace

std::span<const Command> robot_commands()
{
    return COMMANDS;
}

} // namespace kalep
