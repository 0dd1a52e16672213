// The bodies of cnc_stpossmpl, cnc_rdpossmpl and cnc_endpossmpl.
#pragma once

#include <kalep/sampling.h>

#include "core/handle_record.h"

namespace kalep
{

i16 possmpl_start(HandleRecord& record, u16 count, const u8* items);
i16 possmpl_read(HandleRecord& record, i32* count, PosSample* samples);
i16 possmpl_end(HandleRecord& record);

} // namespace kalep
