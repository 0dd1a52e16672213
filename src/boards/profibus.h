// What remote clients ask the PROFIBUS master, too.
#pragma once

#include <kalep/profibus.h>

#include "core/handle_record.h"

namespace kalep
{

u16 pbm_param_size(i16 kind); // of the part of the record that a kind uses; 0: there is no such kind

i16 pbm_rd_param_impl(HandleRecord& record, i16 kind, const u8* selector, PbmParamRecord* params);
i16 pbm_wr_param_impl(HandleRecord& record, i16 kind, const u8* selection, const PbmParamRecord* params);
i16 pbm_chg_mode_impl(HandleRecord& record, u8 mode, PbmModeRecord* state);

} // namespace kalep
