// Remote commands for simulations of machining.
#include "cnc/simulation/simulation.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr Command COMMANDS[] = {
    // Animation
    {734, run<anm_rdsimuelm_impl, answer<"4*x8 17*u32 4*x8 18*u32 4*x8 u32 u16 2*x8 7*u32 4*x8 u32 4*x8">>},
    {735, run<step_animation, AnimationStep::close>},
    {736, run<anm_simuopen_impl, A1B, A2, TEXT>},
    {737, run<step_animation, AnimationStep::process>},
    {738, run<anm_simurwd_impl, A1B, A2, data<BYTES, 244>>},
    {739, run<step_animation, AnimationStep::single>},
    {740, run<step_animation, AnimationStep::start>},
    {741, run<step_animation, AnimationStep::stop>},

    // Machining
    {863, run<step_machining, MachiningStep::start>},
    {864, run<step_machining, MachiningStep::end>},
    {865, run<step_machining, MachiningStep::rewind>},
};

} // namespace

std::span<const Command> simulation_commands()
{
    return COMMANDS;
}

} // namespace kalep
