// Safety zones, tool zones and the selected zone of a path with the punch function. Zones count from 1.
#pragma once

#include <kalep/punch_tools.h>

#include "core/handle_record.h"

namespace kalep
{

// All zones of the range must exist. `count`: the zones wanted, then those that were read or written.
i16 cnc_rdsafetyzone_impl(HandleRecord& record, i16 first, u16* count, SafetyZone* zones);
i16 cnc_wrsafetyzone_impl(HandleRecord& record, i16 first, u16* count, const SafetyZone* zones);
i16 cnc_rdtoolzone_impl(HandleRecord& record, i16 first, u16* count, ToolZone* zones);
i16 cnc_wrtoolzone_impl(HandleRecord& record, i16 first, u16* count, const ToolZone* zones);

i16 cnc_rdsetzone_impl(HandleRecord& record, u16* zone);
i16 cnc_wrsetzone_impl(HandleRecord& record, i16 zone);
i16 cnc_rdacttlzone_impl(HandleRecord& record, ActiveToolZone* zone);

} // namespace kalep
