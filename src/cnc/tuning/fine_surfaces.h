// Patterns and the tuning monitor of fine surfaces, as <kalep/tuning.h> describes them.
#pragma once

#include <kalep/tuning.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_fss_rdptninfo_impl(HandleRecord& record, FssPatternInfo* info);
i16 cnc_fss_wrptninfo_impl(HandleRecord& record, const FssPatternInfo* info);
i16 cnc_fss_rdptnname_impl(HandleRecord& record, u16* num, FssPatternName* names);
i16 cnc_fss_wrptnname_impl(HandleRecord& record, u16* num, FssPatternName* names);
i16 fss_read_adjust(HandleRecord& record, u16 pattern, u16* first, u16* second, u16* third);
i16 fss_write_adjust(HandleRecord& record, u16 pattern, const i16* value);
i16 cnc_fss_rdslctptnname_impl(HandleRecord& record, FssSelectedPattern* pattern);
i16 cnc_fss_wrptnslct_impl(HandleRecord& record, i16 pattern);
i16 cnc_fss_rdtunemoni_impl(HandleRecord& record, u16* num, FssTuneMonitor* monitors);

} // namespace kalep
