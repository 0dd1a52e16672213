// Tool offsets of the handle's path, and what measuring them needs. The kinds are those of
// tool_offset_kinds.h.
#pragma once

#include "core/handle_record.h"
#include "core/tables/table.h"

namespace kalep
{

struct ToolOffsetInfo {
    u32 count;
    u16 type;
    u16 features;
};
i16 cnc_rdtofsinfo2_impl(HandleRecord& record, ToolOffsetInfo* info);

// The values of the offsets from `first` to `last`, for each offset those of its kind. `last` and `count`,
// the room for values, become what was read.
i16 cnc_rdtofsr_impl(HandleRecord& record, u32 first, i16 kind, u32* last, u32* count, ValuePair* values);

// Negative decimals are those that the path's offsets have.
i16 cnc_wrtofsr_impl(HandleRecord& record, u32 first, i16 kind, u32 last, std::span<const ValuePair> values);

i16 cnc_clrtofs_impl(HandleRecord& record, i16 kind);
i16 cnc_tofs_rnge_impl(HandleRecord& record, u32 number, i16 kind, ValuePair* first, ValuePair* second,
                       u32* attributes);

i16 cnc_rdtlmsinfo_impl(HandleRecord& record, i32* values); // five
i16 cnc_rdtofsenbl_impl(HandleRecord& record, u8* enabled);
i16 cnc_wrtofsms_impl(HandleRecord& record, u32 value1, u32 value2);

} // namespace kalep
