// Remote commands for what an operator does and sees: restarting programs, overstore, the software operator
// panel, screens, and the compensations that are in effect.
#include <bit>

#include "cnc/compensation/active_compensation.h"
#include "cnc/screens/current_screen.h"
#include "cnc/screens/ladder_screen.h"
#include "cnc/screens/panel_screens.h"
#include "cnc/status/panel.h"
#include "cnc/status/restart.h"
#include "core/handle/path.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

i16 read_overstore(HandleRecord& record, u8 a, u8 b, u8 c, u8 d, OverstoreRecord& overstore)
{
    const u8 codes[] = {a, b, c, d};
    for (int i = 0; i < 4; ++i) overstore.entries[i].code = codes[i];
    return cnc_rdoverstore_impl(record, &overstore);
}

// ---- Names of the panel's switches -------------------------------------------------------------------

i16 read_switch_names(Call& call)
{
    const u32 switches = path_block(call.record).opnl_switch_count;
    const std::span names = call.list<BYTES, SwitchName>(switches);
    return read_opnl_switch_names(call.record, A1W.get<u16>(call), names);
}

// The client sends them up to the last one that is written.
i16 write_switch_names(Call& call)
{
    const u16 mask = A1W.get<u16>(call);
    const u32 switches = std::min<u32>(std::bit_width(mask), path_block(call.record).opnl_switch_count);
    return write_opnl_switch_names(call.record, mask, call.data_list<BYTES, SwitchName>(switches));
}

constexpr Command COMMANDS[] = {
    // Program restart
    {67, run<read_restart_block_info, A1W, list<U32>, COUNT>},
    {68, run<cnc_rstrseqsrch2_impl, data<U32>, data<U32>, data<U32>, A1W, A2W>},
    {746, run<cnc_clrrstraxis_impl>},
    {804, run<cnc_setrstraxis_impl, A1W>},
    {838, run<cnc_resetcntr_impl, answer<U16, 2>>},
    {912, run<cnc_rstrdstatus_impl, answer<U16>>},

    // Overstore
    {743, run<cnc_chgoverstore_impl>},
    {745, run<cnc_clroverstore_impl>},
    {790, run<read_overstore, A1B, A2B, A3B, A4B, answer<"4*(4*x8 u32)">>},
    {791, run<cnc_rdoverstoremode_impl, answer<U32>>},
    {812, run<cnc_wroverstore_impl, data<"4*(4*x8 u32)">>},

    // The operator panel. Clients exchange 16 signals.
    {92, run<read_opnl_config, answer<"2*u16">>},
    {93, run<cnc_rdopnlsgnl_impl, A1W, answer<"16*u16">>},
    {94, run<cnc_wropnlsgnl_impl, A1W, data<"16*u16">>},
    {95, run<read_opnl_general_switches, A1W, answer<U16>>},
    {96, run<write_opnl_general_switches, A1W, data<U16>>},
    {97, read_switch_names},
    {98, write_switch_names},

    // Screens
    {230, run<set_current_screen, A1W>},
    {681, run<send_pmclad_command, data_list<BYTES>>},
    {923, run<cnc_panx_setcurscrninfo_impl, data<U16, 4>>},
    {924, run<cnc_panx_stopgetofsnumfromvdf_impl, A1W>},

    // Compensations
    {279, run<cnc_rdradofs_impl, answer<U32, 3>, answer<VALUES, 2>>},
    {280, run<cnc_rdlenofs_impl, answer<U32>, list<VALUES, AXES>>},
    {281, run<cnc_rdfixcycle_impl, answer<U32, 6>, answer<VALUES, 6>>},
    {282, run<cnc_rdcdrotate_impl, answer<U32, 3>, answer<VALUES, 3>>},
    {283, run<cnc_rd3dcdcnv_impl, answer<U32, 5>, answer<VALUES, 14>>},
    {284, run<cnc_rdmirimage_impl, answer<U32>, answer<U32>, list<VALUES, AXES>>},
    {285, run<cnc_rdscaling_impl, answer<U32>, list<VALUES, AXES, 2>>},
    {286, run<cnc_rd3dtofs_impl, answer<U32, 4>, answer<VALUES, 3>>},
};

} // namespace

std::span<const Command> operator_commands()
{
    return COMMANDS;
}

} // namespace kalep
