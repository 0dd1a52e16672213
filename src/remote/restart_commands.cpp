// Remote commands for the stored places at which programs can go on.
#include "cnc/status/restart_points.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Both counts stand before the lists.
i16 read_modal_data(Call& call)
{
    RestartModalData data{A2W.value(call), A3W.value(call)};
    auto& counts = call.answer<U16, u16[2]>();
    const u32 wanted = data.gcode_count * sizeof *data.gcodes + data.value_count * sizeof *data.values;
    if (wanted > call.room()) throw PacketError::no_room;
    if (i16 failed = cnc_rstrt_rdmodal_impl(call.record, A1W.get<i16>(call), data)) return failed;
    counts[0] = data.gcode_count;
    counts[1] = data.value_count;
    std::copy_n(data.gcodes, data.gcode_count, call.list<42, GCodeNumberItem>(data.gcode_count).begin());
    std::copy_n(data.values, data.value_count, call.list<43, CommandRecord>(data.value_count).begin());
    return RC_OK;
}

constexpr Command COMMANDS[] = {
    {881, run<cnc_rstrt_getpntcnt_impl, answer<U16>>},
    {882, run<cnc_rstrt_rdpntlist_impl, A1W, COUNT, list<193, A2W>>},
    {883, run<cnc_rstrt_rdpnt_impl, A1W, answer<194>>},
    {884, read_modal_data},
    {885, run<cnc_rstrt_selectpnt_impl, A1W>},
    {886, run<cnc_rstrt_wrpnt_impl, A1W, data<194>>},
    {887, run<cnc_rstrt_createpnt_impl>},
    {888, run<cnc_rstrt_search_impl, A1W>},
    {889, run<cnc_rstrt_rdpntlist2_impl, A1W, COUNT, list<195, A2W>>},
    {890, run<cnc_rstrt_rdpnt2_impl, A1W, answer<196>>},
    {891, run<cnc_rstrt_wrpnt2_impl, A1W, data<196>>},
    {892, run<cnc_rstrt_getdncprg_impl, A1W, answer<BYTES, 100>>},
    {893, run<cnc_rstrt_rdaddinfo_impl, A1W, data_list<U16, A2W>, A2W, list<U32, A2W>>},
    {904, run<cnc_rstrt_lpslctblk_impl, data<200>>},
    {913, run<cnc_rstrt_setsuppress_impl, A1W, A2W>},
};

} // namespace

std::span<const Command> restart_commands()
{
    return COMMANDS;
}

} // namespace kalep
