// Samples of the machine's state that the controller keeps, and the state now. Everything counts from 1.
#pragma once

#include <kalep/histories.h>

#include "core/handle_record.h"

namespace kalep
{

i16 msr_sample_control(HandleRecord& record, i16 stop); // 0 starts the sampling
i16 cnc_msr_delhis_all_impl(HandleRecord& record);

i16 cnc_msr_rdhis_allnum_impl(HandleRecord& record, u16* count);
i16 cnc_msr_rdhis_ohisnum_impl(HandleRecord& record, i16 sample, u32* count);

// `count`: the records wanted, then those that were read, also after a failure.
i16 cnc_msr_rdhis_inf_impl(HandleRecord& record, u16 first, u16* count, MsrInfoRecord* infos);

inline constexpr i16 STATE_NOW = -1;                                       // instead of a sample
i16 read_msr_pmc(HandleRecord& record, i16 sample, MsrPmcRecord* records); // four
i16 cnc_msr_rdhis_ncdat_impl(HandleRecord& record, i16 sample, i16 item, MsrNcData* data);
i16 cnc_msr_rdhis_msudat_impl(HandleRecord& record, i16 sample, i16 unit, MsrUnitRecord* data);

i16 cnc_msr_rdmon_msunum_impl(HandleRecord& record, u16* counts);
i16 cnc_msr_rdmon_msudat_impl(HandleRecord& record, i16 unit, MsrUnitRecord* data);

} // namespace kalep
