// The memory and the parameters of the controller's C board.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

// ---- Memory ------------------------------------------------------------------------------------------
// The types are those of core/tables/file_tables.h.

i16 cnc_rdcbmem2_impl(HandleRecord& record, i16 type, i32 start, std::span<std::byte> data);
i16 cnc_wrcbmem2_impl(HandleRecord& record, i16 type, i32 start, std::span<const std::byte> data);

// ---- Parameters --------------------------------------------------------------------------------------
// Each is a record: its number, its axis (0 for none, -1 for all), and the values.

struct CbprmInfo {
    u16 value_type; // 0: no number; 3: u32; 4: pairs of u32
    u16 kind;
    u16 record_size;
};
i16 cbprm_info(HandleRecord& record, i16 number, i16 axis, CbprmInfo& info);

// Those from `start` to `end`, which becomes the last one that was read. `length`: the room in bytes, then
// those that were read.
i16 cnc_rdcbprm_impl(HandleRecord& record, i16 start, i16 axis, i16* end, i16* length, std::byte* records);

// The flag goes along with all requests but the last one of each 3,072 bytes, which has 1.
i16 cnc_wrcbprm_impl(HandleRecord& record, i16* length, u8 flag, const std::byte* records);

} // namespace kalep
