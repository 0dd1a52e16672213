// Remote commands for 3D and 5-axis machining.
#include "cnc/axes/positions.h"
#include "cnc/five_axis/data_5axis.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// The length that clients tell is in bytes.
i16 read_overlaps(Call& call)
{
    const std::span<i32> overlaps = call.list<U32, i32>(MAX_AXES);
    const std::size_t wanted = A2W.value(call) / sizeof(i32);
    return cnc_rd5axovrlap_impl(call.record, A1W.get<i16>(call),
                                overlaps.first(std::min(wanted, overlaps.size())), call.count());
}

// Two values travel as one record, whose first half is turned as a double. Clients turn it back.
struct MachineMoves {
    ValuePair moves[5], none[5];
};
i16 read_machine_moves(HandleRecord& record, i16 kind, u32& count, const u16* axes, MachineMoves& answer)
{
    return cnc_rd5dmacmov_impl(record, kind, count, axes, answer.moves);
}

constexpr Command COMMANDS[] = {
    // 3D machining
    {272, run<read_3d_axis_numbers, A1W, answer<U16, 5>>},
    {273, run<cnc_rd3dtooltip_impl, A1W, answer<VALUES, 5>>},
    {274, run<cnc_rd3dmovrlap_impl, A1W, answer<VALUES, 5>>},
    {275, run<read_3d_pulse_values, A1W, answer<VALUES, 6>>},
    {276, run<cnc_clr3dplsmov_impl, A1W, A2W>},

    // 5-axis machining
    {203, run<cnc_rd5axmandt_impl, answer<U32, 3>, answer<U32, 12>>},
    {204, read_overlaps},
    {205, run<cnc_clr5axpls_impl, A1W>},
    {744, run<cnc_clr3dplsmov_impl, A1W, A2W>},
    {818, run<check_5axis_option>},
    {821, run<read_machine_moves, A1W, answer<U32>, data<U16, 5>, answer<"f64 2*u32", 5>>},
    {822, run<rd5dpulse_td_r1_r2, A1W, answer<U32>, answer<"4*x8 u32 u16 2*x8", 3>>},
    {823, run<rd5dpulse_c1_c2, A1W, answer<U32>, answer<"4*x8 u32 u16 2*x8", 2>>},
    {824, run<rd5dpulse_vr_h1_h2, A1W, answer<U32>, answer<"4*x8 u32 u16 2*x8", 3>>},
    {825, run<cnc_rd5dtooltip_impl, A1W, answer<U32>, data<U16, 3>, answer<"2*u32", 3>>},
};

} // namespace

std::span<const Command> five_axis_commands()
{
    return COMMANDS;
}

} // namespace kalep
