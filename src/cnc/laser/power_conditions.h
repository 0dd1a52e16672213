// The conditions by which a laser unit controls its power.
#pragma once

#include <kalep/laser_conditions.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdlpscdpwrctl_impl(HandleRecord& record, i16 first, i16* count, PscdPwrCtlRecord* conditions);
i16 cnc_wrlpscdpwrctl_impl(HandleRecord& record, i16 first, i16* count, const PscdPwrCtlRecord* conditions);
i16 cnc_rdlpscdpwc4step_impl(HandleRecord& record, i16 first, i16* count, PscdPwc4StepRecord* conditions);
i16 cnc_wrlpscdpwc4step_impl(HandleRecord& record, i16 first, i16* count,
                             const PscdPwc4StepRecord* conditions);

} // namespace kalep
