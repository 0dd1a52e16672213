// The cutting edges of tools, on controllers that keep several for a tool.
#pragma once

#include <kalep/tools.h>

#include "cnc/tools/tool_data.h"
#include "core/handle_record.h"
#include "core/types.h"

namespace kalep
{

struct ToolEdgeRecordApi {
    u32 fields[15];
};

// As ToolEdgeData, with the fields of an edge in 32 bits.
struct ToolEdgeDataApi {
    u16 number, field;
    union {
        ToolEdgeRecordApi edge; // kinds 0, 1, 4 and 5
        ToolEdgeValues2 kind2;
        ToolEdgeValues3 kind3;
    } data;
};
static_assert(sizeof(ToolEdgeDataApi) == 64);

ToolEdgeRecord edge_to_controller(const ToolEdgeRecord& edge); // without the caller's reserved bytes

// From `number` on, which becomes the number that follows those that were read. `count`: the entries wanted,
// then those that were read, also after a failure.
i16 cnc_rdedgedata_impl(HandleRecord& record, i16 kind, i16* number, i16* count, ToolEdgeDataApi* entries);

i16 cnc_wredgedata_impl(HandleRecord& record, i16 tool, i16 edge, const ToolEdgeRecordApi* data);
i16 cnc_wredgedata2_impl(HandleRecord& record, i16 tool, i16 edge, const ToolItemValueApi* value);

// Kind 0: five bytes; 1: only the first one.
i16 cnc_rdedgeactive_impl(HandleRecord& record, u16 kind, u8* active);

} // namespace kalep
