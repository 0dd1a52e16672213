// Services of the controller itself.
#pragma once

#include "cnc/axes/presets.h"

#include <kalep/machine.h>

namespace kalep
{

i16 cnc_rdcncid_impl(HandleRecord& record, CncIdRecord* id);
i16 cnc_validate_opt_impl(HandleRecord& record, u16 mode);

// `start` counts from 0; `count` is the room, then the entries that were read.
i16 cnc_sramstat_impl(HandleRecord& record, i16 start, u16* count, SramStatusRecord* entries);

// Negative decimals stand for those that the axis has.
i16 cnc_workzero_impl(HandleRecord& record, i16 axis, std::span<const ValuePair> values, AllAxes all);

// Makes the controller take over cutting conditions that were written to parameters.
i16 cnc_set_cutcnd_exval_impl(HandleRecord& record);

i16 cnc_getpaxispath_impl(HandleRecord& record, i16* count, u16* paths);
i16 cnc_getupdcount_impl(HandleRecord& record, std::span<u32> counts);

} // namespace kalep
