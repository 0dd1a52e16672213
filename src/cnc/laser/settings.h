// Settings of a path's laser that are parameters.
#pragma once

#include <kalep/laser.h>

#include "core/handle_record.h"

namespace kalep
{

// The reader reports in mask which items it filled; the writer takes mask as the choice of items
// to write. Writing stops at the first refused item, and earlier ones stay written.
i16 cnc_rdlpwrdty_impl(HandleRecord& record, LaserDutyRecord* duty);
i16 cnc_wrlpwrdty_impl(HandleRecord& record, const LaserDutyRecord* duty);
i16 cnc_rdledgprc_impl(HandleRecord& record, LaserEdgeProcRecord* edges);
i16 cnc_wrledgprc_impl(HandleRecord& record, const LaserEdgeProcRecord* edges);
i16 cnc_rdlprcprc_impl(HandleRecord& record, LaserPierceProcRecord* piercing);
i16 cnc_wrlprcprc_impl(HandleRecord& record, const LaserPierceProcRecord* piercing);
// item2 has no parameter: it reads as 0, and a mask that selects it is refused.
i16 cnc_rdlagslt_impl(HandleRecord& record, LaserGasSelectRecord* gas);
i16 cnc_wrlagslt_impl(HandleRecord& record, const LaserGasSelectRecord* gas);
i16 cnc_rdldsplc2_impl(HandleRecord& record, LaserDisplacementRecord* displacement);
// Sets the record's sensor to 0xFF on success, so the record must be writable.
i16 cnc_wrldsplc2_impl(HandleRecord& record, LaserDisplacementRecord* displacement);

i16 cnc_rdlpwrslt_impl(HandleRecord& record, u16* selection);
// Accepts 0 or 1; other values give RC_DATA.
i16 cnc_wrlpwrslt_impl(HandleRecord& record, i16 selection);
i16 cnc_rdlpwrctrl_impl(HandleRecord& record, u16* on);
i16 cnc_wrlpwrctrl_impl(HandleRecord& record, i16 on);

} // namespace kalep
