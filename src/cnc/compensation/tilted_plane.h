// The tilted working plane.
#pragma once

#include "core/tables/service_tables.h"

namespace kalep
{

i16 cnc_twp_rdfcoord_impl(HandleRecord& record, u32 kind, TwpFeature* feature);

} // namespace kalep
