// What only clients of the remote server ask for. The detail of each answer becomes the record's detail
// error.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

// ---- The path's item table ---------------------------------------------------------------------------
// As many of the items from `first` on as the table has. `count`: those that were read or written, also on
// failure. RC_NO_OPTION for a path without the table, RC_NUMBER when it ends before `first`.

i16 remote_read_item_table(HandleRecord& record, u32 first, std::span<u32> items, u32& count);
i16 remote_write_item_table(HandleRecord& record, u32 first, std::span<const u32> items, u32& count);

// ---- Records -----------------------------------------------------------------------------------------

i16 remote_read_record_2293(HandleRecord& record, std::span<std::byte, 12> data);

struct RemoteRecord {
    std::byte data[78];
};
// As many records from `index` on, which counts from 0, as there are and find room; `index` becomes that of
// the last one.
i16 remote_list_records(HandleRecord& record, u16& index, std::span<RemoteRecord> records, u32& count);

} // namespace kalep
