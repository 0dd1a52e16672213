// What the machine consumes.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/maintenance.h>

namespace kalep
{

i16 cnc_powc_rd_cycle_data_impl(HandleRecord& record, u16 cycle, u16 form, PowcRecord* data);
i16 cnc_powc_del_cycle_data_impl(HandleRecord& record, i16 cycle);
// `count` is the rows wanted, then those that the controller has, as far as there is room.
i16 cnc_powc_rd_history_impl(HandleRecord& record, u16 kind, u16& count, std::span<PowcRecord> rows);
i16 cnc_powc_clear_inte_impl(HandleRecord& record);
i16 cnc_powc_rd_clear_time_impl(HandleRecord& record, u32* time);
i16 cnc_powc_rd_outer_set_impl(HandleRecord& record, PowcOuterSetting* setting);
i16 cnc_powc_wr_outer_set_impl(HandleRecord& record, u16 what, const PowcOuterSetting* setting);

i16 cnc_pwcm_rd_consump_impl(HandleRecord& record, u16 kind, PwcmConsumption* data);
i16 cnc_pwcm_rd_consump2_impl(HandleRecord& record, u16 kind, PwcmConsumption2* data);
i16 cnc_pwcm_rd_consump_his_impl(HandleRecord& record, PwcmHistory* history);
i16 cnc_pwcm_clear_consump_impl(HandleRecord& record);

inline constexpr u32 PERIPHERAL_NAMES = 168; // bytes
i16 cnc_rd_peripheral_name_impl(HandleRecord& record, char* names);
i16 cnc_wr_peripheral_name_impl(HandleRecord& record, i16 device, std::span<const char> name);
i16 cnc_clear_peripheral_name_impl(HandleRecord& record, i16 device);

} // namespace kalep
