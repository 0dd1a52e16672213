// Compensations and conversions of coordinates that are in effect on the path, as remote clients get them:
// single words, then pairs.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

i16 cnc_rdradofs_impl(HandleRecord& record, u32 (&words)[3], ValuePair (&values)[2]);
i16 cnc_rdfixcycle_impl(HandleRecord& record, u32 (&words)[6], ValuePair (&values)[6]);
i16 cnc_rdcdrotate_impl(HandleRecord& record, u32 (&words)[3], ValuePair (&values)[3]);
i16 cnc_rd3dcdcnv_impl(HandleRecord& record, u32 (&words)[5], ValuePair (&values)[14]);
i16 cnc_rd3dtofs_impl(HandleRecord& record, u32 (&words)[4], ValuePair (&values)[3]);

// A pair for each axis, zeros for those that the path does not have; two pairs for scaling.
i16 cnc_rdlenofs_impl(HandleRecord& record, u32& word, std::span<ValuePair> values);
i16 cnc_rdmirimage_impl(HandleRecord& record, u32& word, u32& axes, std::span<ValuePair> values);
i16 cnc_rdscaling_impl(HandleRecord& record, u32& word, std::span<ValuePair> values);

} // namespace kalep
