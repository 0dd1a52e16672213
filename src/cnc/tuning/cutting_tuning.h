// Categories, groups and patterns of cutting conditions, as <kalep/tuning.h> describes them.
#pragma once

#include <kalep/tuning.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rct_rdCtgInfo_impl(HandleRecord& record, u16 num, const u16* keys, u16* values);
i16 cnc_rct_rdGrpName_impl(HandleRecord& record, u16 num, RctGroupName* groups);
i16 cnc_rct_rdPtnSlct_impl(HandleRecord& record, u16 num, RctPatternSelect* selects);
i16 cnc_rct_wrPtnSlct_impl(HandleRecord& record, u16 num, const RctPatternSelect* selects);

} // namespace kalep
