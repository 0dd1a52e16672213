// Reads the groups of the current path's tool life management. Group 0 is the one in use.
#pragma once

#include <kalep/tool_life.h>

#include "core/types.h"

namespace kalep
{

struct HandleRecord;

// ---- Which group -------------------------------------------------------------------------------------

i16 cnc_rdgrpid2_impl(HandleRecord& record, u32 tool, u32* group);
i16 cnc_rdusegrpid_impl(HandleRecord& record, i32 (&groups)[3]); // the second one is in use
i16 tlife_find_group(HandleRecord& record, u32& group);          // 0 becomes the group in use

// ---- Groups ------------------------------------------------------------------------------------------

struct TlifeGroupRow {
    u32 tools, info1_tools; // in the group; those whose information is 1
    u32 life;
    u32 count_type; // 0 or 1
    u32 count;
    u32 tool_in_use; // counted from 1; 0: none
    u32 unused[2];
};
// `count`: the room, then the groups read; `last`: the last of them.
i16 tlife_read_group_rows(HandleRecord& record, u32* first, u32* last, u32* count, TlifeGroupRow* groups);
i16 tlife_read_current_indexes(HandleRecord& record, u32* first, u32* last, u32* count, u32* tools);

struct TlifeGroupDetail {
    u32 tools, info1_tools;
    u32 life, count;
    u32 tool_in_use;
    u32 info2, info3; // -1 where they are switched off
    u32 notice;       // 1 when the rest of the life has come down to info3
    u32 count_type;
};
i16 cnc_rdtlgrp_impl(HandleRecord& record, u16 start, i16* count, TlifeGroupDetail* groups);

struct TlifeGroupSummary {
    u32 group, tools;
    u32 life, count;
    u32 count_type;
    u32 info2, info3; // 0 where they are switched off
};
// Those with tools, upwards (0) or downwards (1). `count`: the groups read, also before a failure.
i16 cnc_rdgrpinfo4_impl(HandleRecord& record, i16 start, i16 direction, i16 room, u16* count,
                        TlifeGroupSummary* groups);

// ---- Exchange ----------------------------------------------------------------------------------------

// Groups whose tools are due to be exchanged. `count`: the room, then the groups read.
i16 tlife_read_exchange_from1(HandleRecord& record, i16* count, TlifeExchangeGroup* groups);

// ---- The path ----------------------------------------------------------------------------------------

i16 cnc_rdcntover_impl(HandleRecord& record, u16* count_over);

struct TlifePathInfo {
    u32 unused;
    u32 max_groups, max_tools;
    u32 bounds[2]; // as the controller told at the connect
};
i16 tlife_read_path_info(HandleRecord& record, TlifePathInfo* info);

} // namespace kalep
