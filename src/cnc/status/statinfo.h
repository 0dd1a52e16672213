// The state of a path in the codes that operator screens show.
#pragma once

#include "core/handle_record.h"

#include <kalep/status.h>

namespace kalep
{

// Each writes the words that it could read, and only those.
i16 read_statinfo_word0(HandleRecord& record, i16* state_word0);
i16 read_statinfo_word1(HandleRecord& record, i16* state_word1);
i16 read_statinfo_words(HandleRecord& record, StatInfoRecord* status); // from `mode` on

i16 cnc_statinfo2_impl(HandleRecord& record, StatInfo2Record* status);  // from `mode` on
i16 cnc_statinfo_bg_impl(HandleRecord& record, StatInfoRecord* status); // from `mode` on

i16 get_position_attribute(HandleRecord& record, u8* flag);

} // namespace kalep
