// Learning control.
#pragma once

#include <kalep/learning.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdlrninfo_impl(HandleRecord& record, i16 number, LearnInfo* info);
i16 cnc_rdlrninfo2_impl(HandleRecord& record, i16 number, LearnInfo2* info);
i16 cnc_wrlrninfo_impl(HandleRecord& record, i16 a, i16 b, const char* text);
i16 cnc_rdlrninfol_impl(HandleRecord& record, i16 a, i16 b, i16* count, LearnInfoL* infos);

i16 cnc_rdlrnprfcmnt_impl(HandleRecord& record, i16 first, i16 b, i16* count, LearnProfileComment* comments);
i16 cnc_wrlrnprf_impl(HandleRecord& record, i16 a, i16 b, const char* text);

i16 cnc_clrlrncrnt_impl(HandleRecord& record);
i16 cnc_backuplrn_impl(HandleRecord& record);
i16 cnc_restorlrn_impl(HandleRecord& record);
i16 cnc_punchlrncrnt_impl(HandleRecord& record, const char* text);
i16 cnc_readlrncrnt_impl(HandleRecord& record, const char* text);
i16 cnc_stoplrntrns_impl(HandleRecord& record);
i16 cnc_statlrntrns_impl(HandleRecord& record);
i16 cnc_rdlrntrnsdata_impl(HandleRecord& record, i16 kind, u16* words); // three words

} // namespace kalep
