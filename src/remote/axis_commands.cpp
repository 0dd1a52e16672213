// Remote commands for what axes and spindles do, and for presets of positions.
#include "cnc/axes/positions64.h"
#include "cnc/axes/presets.h"
#include "cnc/axes/speeds.h"
#include "cnc/axes/spindle_data.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// Clients also say how many values they send.
template <auto write>
i16 write_up_to(HandleRecord& record, i16 axis, u32 count, std::span<const DoublePosition> values)
{
    return write(record, axis, values.first(std::min<std::size_t>(count, values.size())), AllAxes::of_path);
}

constexpr Command COMMANDS[] = {
    // Feed and speed
    {36, run<get_actual_feed, answer<VALUES>>},
    {37, run<get_actual_spindle_speed, answer<VALUES>>},
    {165, run<rdaxisdata_speed_item2, A1W, answer<VALUES>, answer<U16, 2>>},
    {344, run<cnc_rdspcss_impl, answer<U32, 3>>},
    {828, run<rdaxisdata_speed_item3, answer<VALUES>>},
    {829, run<rdaxisdata_speed_item4, answer<VALUES>>},
    {830, run<rdaxisdata_speed_item5, answer<VALUES>, answer<BYTES, 4>>},
    {925, run<cnc_rdactspdl_impl, answer<U16>, answer<U16>>},

    // Positions
    {60, run<cnc_wrrelpos_impl, A1W, data_list<VALUES>, AllAxes::of_path>},
    {61, run<write_axis_preset_2002, A1W, data_list<VALUES>, AllAxes::of_path>},
    {62, run<cnc_prstwkcd_impl, A1W, data_list<VALUES>, AllAxes::of_path>},
    {63, run<cnc_canmovrlap_impl, A1W>},
    {166, run<cnc_setfrp_impl, A1W>},
    {780, run<write_up_to<cnc_prstwkcd64_impl>, A1W, A2, data_list<"f64 2*u32">>},
    {815, run<write_up_to<cnc_wrrelpos64_impl>, A1W, A2, data_list<"f64 2*u32">>},
    {827, run<read_positions64, A1W, A2W, list<"f64 u16 6*x8">, COUNT>},
};

} // namespace

std::span<const Command> axis_commands()
{
    return COMMANDS;
}

} // namespace kalep
