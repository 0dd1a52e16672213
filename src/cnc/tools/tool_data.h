// Register, read, write and delete the tool data of the current path. Numbers count from 1.
#pragma once

#include "cnc/tools/tool_records.h"

namespace kalep
{

// `count`: the records wanted, then those that were registered or read, also after a failure.
i16 cnc_regtool_impl(HandleRecord& record, u32 first, u32* count, const ToolMngApiRecord* tools);
i16 cnc_regtool_f2_impl(HandleRecord& record, u32 first, u32* count, const ToolMngApiExtRecord* tools);
i16 cnc_rdtool_impl(HandleRecord& record, u32 first, u32* count, ToolMngApiRecord* tools);
i16 cnc_rdtool_f2_impl(HandleRecord& record, u32 first, u32* count, ToolMngApiExtRecord* tools);
i16 cnc_rdtool2_impl(HandleRecord& record, i16 item, i16 first, i16* count, ToolItemEntry* entries);

// The controller does not tell how many there were: `count` stays.
i16 cnc_deltool_impl(HandleRecord& record, i16 first, const u32* count);

i16 cnc_wrtool_impl(HandleRecord& record, u32 number, const ToolMngApiRecord* tool);
i16 cnc_wrtool_f2_impl(HandleRecord& record, u32 number, const ToolMngApiExtRecord* tool);

struct ToolItemValueApi {
    i32 item;
    u32 value;
};
i16 cnc_wrtool2_impl(HandleRecord& record, u32 number, const ToolItemValueApi* value);

} // namespace kalep
