// Change the tool life management of the current path. Groups and the tools in them count from 1.
#pragma once

#include "cnc/tool_life/tool_reads.h"

namespace kalep
{

// `count`: the groups or tools that there are values for, then those that were written, also after a failure.
// A value with all bits set leaves what there is.
struct TlifeGroupValues {
    u32 life, count_type, count;
    u32 unused[2];
};
i16 cnc_wrgrpinfo_impl(HandleRecord& record, u32 first, u32 last, u32* count, const TlifeGroupValues* values);
i16 cnc_wrcountr_impl(HandleRecord& record, u32 first, u32 last, u32* count, const u32* values);
i16 cnc_wrgrpinfo2_impl(HandleRecord& record, u16 first, u16 last, const u32* values);
i16 cnc_wrgrpinfo3_impl(HandleRecord& record, u16 first, u16 last, const u32* values);

i16 cnc_wr1tlifedat2_impl(HandleRecord& record, i32 group, u32 tool, const TlifeToolRow* values);
i16 cnc_wr2tlifedata_impl(HandleRecord& record, i32 group, u32 first, u32 last, u32* count,
                          const TlifeToolRow* values);

struct TlifeNewTool {
    u32 group;
    u32 at; // a tool of the group, which says where the new one goes
    u32 number;
};
i16 cnc_instlifedt_impl(HandleRecord& record, const TlifeNewTool* tool);
i16 cnc_deltlifegrp_impl(HandleRecord& record, i32 group);
i16 cnc_deltlifedt_impl(HandleRecord& record, i32 group, i32 tool);
i16 cnc_clrcntinfo_impl(HandleRecord& record, i32 first, i32 last);

} // namespace kalep
