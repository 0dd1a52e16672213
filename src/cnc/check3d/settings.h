// The settings of the 3D interference check.
#pragma once

#include "core/handle_record.h"

#include <kalep/check3d.h>

namespace kalep
{

// Declares the halves of the setting calls that work on a HandleRecord, where the exported
// functions take a handle. They return an i16 result; readers hand their values back through
// pointers, and writers take plain values or const arrays.
i16 cnc_chktdistatus_impl(HandleRecord& record, TdiStatus* status);
i16 cnc_rdtdiinfo_impl(HandleRecord& record, TdiInfo* info);

i16 cnc_rdtdifignum_impl(HandleRecord& record, u16* number);
i16 cnc_wrtdifignum_impl(HandleRecord& record, u16 number);
i16 cnc_rdtdiblankfigno_impl(HandleRecord& record, u16* number);
i16 cnc_rdtdiinitview_impl(HandleRecord& record, u16* view);
i16 cnc_wrtdiinitview_impl(HandleRecord& record, u16 view);
i16 cnc_rdtdieffectshape_impl(HandleRecord& record, i16 a, u16 b, u16* shape);
i16 cnc_wrtdieffectshape_impl(HandleRecord& record, i16 a, u16 b, u16 shape);
i16 cnc_rdtdicurrentshape_impl(HandleRecord& record, i16 a, u16 b, u16* shape);
i16 cnc_rdtdiseltool_impl(HandleRecord& record, u32 a, i32* first, i32* second);
i16 cnc_settdiobjectshape_impl(HandleRecord& record, u16 object, u16 shape);
i16 cnc_settditoolshape_impl(HandleRecord& record, u16 tool, u16 shape);

// For reads, count goes in as the room in records and is handed on for the answer; writes take it
// by value, as the number of records to send.
i16 cnc_rdtdinamesetting_impl(HandleRecord& record, i16 a, u16 b, u16* count, TdiNameSetting* names);
i16 cnc_wrtdinamesetting_impl(HandleRecord& record, i16 a, u16 b, u16 count, const TdiNameSetting* names);
i16 cnc_rdtdidispsetting_impl(HandleRecord& record, i16 a, u16 b, u16* count, TdiDispSetting* settings);
i16 cnc_wrtdidispsetting_impl(HandleRecord& record, i16 a, u16 b, u16 count, const TdiDispSetting* settings);

} // namespace kalep
