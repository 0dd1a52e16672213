// Simulations of machining, also for remote clients.
#pragma once

#include <kalep/simulation.h>

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

enum class AnimationStep : u16 {
    close = 0x1120,
    start = 0x1122,
    stop = 0x1123,
    process = 0x1124,
    single = 0x1125,
    start_without_copy = 0x1140,
};
i16 step_animation(HandleRecord& record, AnimationStep step);

// The number of a program counts with mode 0, its name with the others.
i16 anm_simuopen_impl(HandleRecord& record, u8 mode, u32 number, Text name);
i16 anm_simurwd_impl(HandleRecord& record, u8 mode, u32 number, Text name);

i16 anm_rdsimuelm_impl(HandleRecord& record, AnmSimuElement* element);

enum class MachiningStep : u16 { start = 0x2299, end = 0x229A, rewind = 0x229B };
i16 step_machining(HandleRecord& record, MachiningStep step);

} // namespace kalep
