// Tool data and multi-tool data of the current path, for callers and remote clients.
#pragma once

#include "cnc/punch_tools/tool_table.h"
#include "core/link/pieces.h"

namespace kalep
{

// The first one also answers on paths that only have multi-tools.
i16 cnc_rdtoolinfo_impl(HandleRecord& record, ToolDataInfo* info);
i16 read_tool_info(HandleRecord& record, ToolDataInfo* info);

// All tools of the range must exist. `count`: the tools wanted, then those that were read or taken.
i16 cnc_rdtooldata_impl(HandleRecord& record, i16 first, i16* count, ToolDataRecord* tools);
i16 cnc_wrtooldata_impl(HandleRecord& record, i16 first, i16* count, const ToolDataRecord* tools);
i16 cnc_rdmultitldt_impl(HandleRecord& record, i16 first, i16* count, MultiToolRecord* tools);
i16 cnc_wrmultitldt_impl(HandleRecord& record, i16 first, i16* count, const MultiToolRecord* tools);

// Sends as many tools as a request holds, at most.
template <typename Tool>
Piece write_tool_records(HandleRecord& record, i16 first, std::span<const Tool> tools);

} // namespace kalep
