// Remote commands for the stored places at which programs can go on.
#include "cnc/status/restart_points.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr RecordType RESTART_POINT = "5*u32 4*u16 498*x8 u16 u32";
constexpr RecordType RESTART_POINT2 = "5*u32 4*u16 498*x8 u16 u32 4*x8 4*u32";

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
    std::copy_n(data.gcodes, data.gcode_count,
                call.list<"2*u16 2*u32", GCodeNumberItem>(data.gcode_count).begin());
    std::copy_n(data.values, data.value_count,
                call.list<"2*x8 u16 2*u32", CommandRecord>(data.value_count).begin());
    return RC_OK;
}

constexpr Command COMMANDS[] = {
    {881, run<cnc_rstrt_getpntcnt_impl, answer<U16>>},
    {882, run<cnc_rstrt_rdpntlist_impl, A1W, COUNT, list<"248*x8 2*u32", A2W>>},
    {883, run<cnc_rstrt_rdpnt_impl, A1W, answer<RESTART_POINT>>},
    {884, read_modal_data},
    {885, run<cnc_rstrt_selectpnt_impl, A1W>},
    {886, run<cnc_rstrt_wrpnt_impl, A1W, data<RESTART_POINT>>},
    {887, run<cnc_rstrt_createpnt_impl>},
    {888, run<cnc_rstrt_search_impl, A1W>},
    {889, run<cnc_rstrt_rdpntlist2_impl, A1W, COUNT, list<"248*x8 3*u32 4*x8 4*u32", A2W>>},
    {890, run<cnc_rstrt_rdpnt2_impl, A1W, answer<RESTART_POINT2>>},
    {891, run<cnc_rstrt_wrpnt2_impl, A1W, data<RESTART_POINT2>>},
    {892, run<cnc_rstrt_getdncprg_impl, A1W, answer<BYTES, 100>>},
    {893, run<cnc_rstrt_rdaddinfo_impl, A1W, data_list<U16, A2W>, A2W, list<U32, A2W>>},
    {904, run<cnc_rstrt_lpslctblk_impl, data<"2*u16 16*(36*x8 u32 2*u16)">>},
    {913, run<cnc_rstrt_setsuppress_impl, A1W, A2W>},
};

} // namespace

std::span<const Command> restart_commands()
{
    return COMMANDS;
}

} // namespace kalep
