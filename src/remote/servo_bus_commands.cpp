// Remote commands for the first generation's servo bus. What clients write, and some rows that they read, are
// in the host's byte order on the wire, too.
#include "cnc/servo/bus_settings.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr Command COMMANDS[] = {
    {417, run<cnc_rdvlnk_amp_impl, A1, A2, COUNT32, list<BYTES, A3>>},
    {418, run<cnc_wrvlnk_axis_num_impl, A1, A2, A3, data_list<BYTES, A3>>},
    {419, run<cnc_rdvlnk_plsmod_impl, A1, A2, COUNT32, list<"2*u16 56*x8", A3>>},
    {420, run<cnc_rdvlnk_axis_impl, A1, COUNT32, list<"u16 14*x8 7*u16 2*x8", A2>>},
    {421, run<cnc_wrvlnk_axis_impl, A1, A2W, A3, data_list<BYTES, A3>>},
    {422, run<cnc_rdvlnk_mainte_impl, A1, COUNT32, list<BYTES, A2>>},
    {423, run<cnc_rdvlnk_info_impl, answer<U32>, answer<U32, 8>, answer<U32, 8>>},
    {424, run<cnc_vlnk_autoset_impl, A1W>},
};

} // namespace

std::span<const Command> servo_bus_commands()
{
    return COMMANDS;
}

} // namespace kalep
