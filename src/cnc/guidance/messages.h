// What the controller advises to its alarms.
#pragma once

#include "core/handle_record.h"

#include <kalep/guidance.h>

namespace kalep
{

i16 cnc_mdg_rdmsg_impl(HandleRecord& record, const MdgMessageKey* key, MdgMessageRecord* message);
i16 cnc_mdg_rdflow_impl(HandleRecord& record, i16 a, i16 b, const MdgMessageKey* key, MdgFlowRecord* flow);
i16 cnc_mdg_rdalminfoview2_impl(HandleRecord& record, u16 type, i16 mode, i16 number, MdgAlarmView* view);

} // namespace kalep
