// Trend data of the path's laser unit: the records that the controller made of processes and measurements.
#pragma once

#include <kalep/laser.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdltrendrec_impl(HandleRecord& record, u16* state); // 3 words, 0 when the controller refuses

// One request, which may bring fewer records than wanted.
i16 cnc_rdltrendprcs_impl(HandleRecord& record, u16 start, u16* count, LaserTrendProcess* records);
i16 cnc_rdltrendamsr_impl(HandleRecord& record, u16 start, u16* count, LaserTrendMeasurement* records);

} // namespace kalep
