// Names, figures, geometry and states of the tool management.
#pragma once

#include <kalep/tools.h>

#include "core/handle_record.h"
#include "core/types.h"

namespace kalep
{

// 16 and 13 characters. A name that fills its field has no terminator.
i16 cnc_rdctname_impl(HandleRecord& record, i16 number, char* name);
i16 cnc_rdtlname_impl(HandleRecord& record, i16 number, char* name);

// How the names of a list lie behind each other, and how many are read at once.
struct ToolNameList {
    u32 name_size;
    i16 in_request;
    i16 all; // with a count of -1; 0: they can't be had in one
};
const ToolNameList& tool_name_list(i16 list);
i16 cnc_rdtlmgr_name_impl(HandleRecord& record, i16 list, i16 number, i16* count, char* names);

i16 cnc_rdcstmdecfig_impl(HandleRecord& record, u32* figures); // 10
i16 cnc_rdcstm_decfig_impl(HandleRecord& record, i16 list, i16 number, i16* count, u8* figures);

i16 cnc_rdtoolgeom_tlm_impl(HandleRecord& record, i16 number, i16* count, ToolGeometryEntry* entries);
i16 cnc_wrtoolgeom_tlm_impl(HandleRecord& record, i16 number, i16* count, const ToolGeometryEntry* entries);

i16 cnc_rdinterference_impl(HandleRecord& record, u16* words); // 2

struct TlmgrCheckResult {
    u32 word;
    u16 first, second;
};
i16 cnc_rdtlmgr_check_impl(HandleRecord& record, TlmgrCheckResult* check);

} // namespace kalep
