// Which signals the operation history records, and keys that are pressed from here.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

struct HistorySignalApi {
    u32 number; // of the entry, from 1 on
    u32 address;
    u16 area; // HISTORY_X and the others
    u8 bit;
};
static_assert(sizeof(HistorySignalApi) == 12);

struct HistorySignalApi3 {
    u32 number;
    u32 word;
    u32 address;
    u16 area;
    u8 bit;
};
static_assert(sizeof(HistorySignalApi3) == 16);

// All entries of a list. `count`: the room, which must do for all, then the entries.
i16 cnc_rdhissgnl_impl(HandleRecord& record, u32* count, HistorySignalApi* signals);
i16 cnc_rdhissgnl3_impl(HandleRecord& record, u32* count, HistorySignalApi3* signals);

i16 cnc_wrhissgnl_impl(HandleRecord& record, u32 count, const HistorySignalApi* signals);
i16 cnc_wrhissgnl3_impl(HandleRecord& record, u32 count, const HistorySignalApi3* signals);

i16 write_key_history(HandleRecord& record, u8 key);

} // namespace kalep
