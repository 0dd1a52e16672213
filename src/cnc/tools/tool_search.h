// What the tool management finds: tools and magazine places by an item, pots, free numbers and lists of
// tools.
#pragma once

#include "core/handle_record.h"
#include "core/types.h"

namespace kalep
{

// `pot` goes along with the question, and becomes 0 when there is no answer. `mode`: -1, 0, 1 or 100.
i16 cnc_btlfpotsrh_impl(HandleRecord& record, i16 mode, u16 tool, i16 magazine, u16* pot);

i16 cnc_srttl_getnum_impl(HandleRecord& record, i16 list, u32 key1, u32 key2, u16* number);

} // namespace kalep
