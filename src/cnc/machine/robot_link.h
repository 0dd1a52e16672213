// The robot link, as remote clients need it, too.
#pragma once

#include "core/handle_record.h"

#include <kalep/robot.h>

namespace kalep
{

i16 cnc_robo_rdsignals_impl(HandleRecord& record, u8 selector, i8 kind, u16 start, u16* count,
                            RoboSignalRecord* signals);
i16 cnc_robo_wrsignalname_impl(HandleRecord& record, i8 kind, u16 start, u16* count,
                               const RoboSignalName* names);
i16 cnc_robo_wrsignals2_impl(HandleRecord& record, i8 kind, u16 start, u16 count,
                             const RoboSignalRecord* signals);
i16 cnc_robo_clrsignals_impl(HandleRecord& record);
i16 cnc_robo_rdselectedsignals_impl(HandleRecord& record, u16 number, u16* count,
                                    RoboSelectedSignal* signals);

i16 cnc_robo_rdalmmsg_impl(HandleRecord& record, u16 number, u16* count, RoboAlarmMessage* messages);
i16 cnc_robo_wralmmsg_impl(HandleRecord& record, u16 number, u16* count, const RoboAlarmMessage* messages);

i16 cnc_robo_wrcomsetting_impl(HandleRecord& record, u16 mask, const RoboComSetting* setting);

} // namespace kalep
