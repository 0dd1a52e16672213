// Tools that are put into the machine, taken out or moved, and what the controller remembers of that.
#pragma once

#include <kalep/tools.h>

#include "core/handle_record.h"
#include "core/types.h"

namespace kalep
{

inline constexpr u32 MAX_TOOL_EDGES = 5;

// `edges` may be null for a tool without any.
i16 cnc_tool_in3_impl(HandleRecord& record, u16* number, const ToolMngExtRecord* tool,
                      const ToolEdgeRecord* edges);

i16 cnc_tool_in2_impl(HandleRecord& record, u16 word1, u16 word2, u16 word3);
i16 cnc_tool_temp_in_impl(HandleRecord& record, u16 word1, u16 word2);
i16 cnc_tool_out_impl(HandleRecord& record, i8 cause, u16 word1, u16 word2);
i16 cnc_tool_temp_out_impl(HandleRecord& record, u16 word1, u16 word2);
i16 cnc_tool_move_impl(HandleRecord& record, const i16* from, const i16* to); // two words each

// Three words. The third one is only sent with LIBOPT_TOOLSTRAGE_EXT.
i16 cnc_reg_toolstrage_impl(HandleRecord& record, u8 kind, const u32* words);

// `count`: the room, then the entries that were read; a failure leaves it.
i16 cnc_rdtool_inhis_impl(HandleRecord& record, i16 first, i16* count, ToolInHisEntry* entries);
i16 cnc_rdtool_outhis_impl(HandleRecord& record, i16 first, i16* count, ToolOutHisEntry* entries);
i16 cnc_rdtool_cause_impl(HandleRecord& record, ToolCauseNames* causes);

} // namespace kalep
