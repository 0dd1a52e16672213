// Remote commands for the controller itself and for functions around the machine.
#include "cnc/machine/conditions.h"
#include "cnc/machine/contour_control.h"
#include "cnc/machine/controller.h"
#include "cnc/machine/mcode_groups.h"
#include "cnc/machine/safety.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients only learn whether the check can be made.
i16 make_cross_check(HandleRecord& record, i16 check)
{
    CrossCheck unsent;
    return cnc_get_crosschk_alarm_impl(record, check, unsent);
}

constexpr Command COMMANDS[] = {
    // M-code groups and contour control
    {119, run<cnc_rdmgrpdata_impl, A1, COUNT, list<38, A2>>},
    {120, run<cnc_wrmgrpdata_impl, A1, COUNT, data_list<U32>>},
    {291, run<cnc_hpccatset_impl>},
    {292, run<cnc_hpccattune_impl, A1W, answer<U16>>},
    {293, run<cnc_hpccactfine_impl, answer<U16>>},
    {294, run<cnc_hpccselfine_impl, A1W>},

    // Conditions and safety functions
    {302, run<cnc_allowcnd_impl, A1W, list<U16>, COUNT>},
    {713, run<cnc_get_mccteststs_impl, A1W, answer<U32>, list<25, A1W>>},
    {714, run<cnc_get_flowmonitor_impl, A1W, COUNT, list<8, A2W>>},
    {715, run<make_cross_check, A1W>},
    {716, run<cnc_get_safetysts_impl, A1W, A2W, A3W, list<F64, A3W, 2>>},
    {717, run<cnc_get_safetysts2_impl, A1W, A2W, A3W, list<148, A3W>>},

    // The controller
    {232, run<cnc_rdcncid_impl, answer<U32, 4>>},
    {233, run<cnc_sramstat_impl, A1W, COUNT, list<81, A2>>},
    {234, run<cnc_validate_opt_impl, A1W>},
    {303, run<cnc_workzero_impl, A1W, data_list<VALUES>, AllAxes::of_path>},
};

} // namespace

std::span<const Command> machine_commands()
{
    return COMMANDS;
}

} // namespace kalep
