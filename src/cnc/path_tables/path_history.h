// The kernel's history of the paths: records of what each path, axis, spindle and auxiliary function did, and
// of their logs. Readers open a context on the history, select a record and read items of it:
//
//     PthisContext context{.record = &record, .directory = kernel_symbol_address(record, 244)};
//     if (i32 code = pthis_select_record(context, 0)) ...
//     pthis_set_output(context, &axis, sizeof axis);
//     if (i32 code = pthis_read_ax(context, 0, 1)) ...
//
// They answer 0 or one of the codes below. All numbers count from 0.
#pragma once

#include "core/link/symbols.h"

namespace kalep
{

enum PthisCode : i32 {
    PTHIS_NO_ENTRY = 1,
    PTHIS_NO_FIRST = 2,  // no such path, or group of axes or spindles
    PTHIS_NO_SECOND = 3, // no such axis or spindle in it
    PTHIS_NO_AXIS = 4,   // the spindle has none
    PTHIS_NO_LOG = 5,
    PTHIS_BAD_ROOM = 6,
    PTHIS_BAD_LOG = 7,
    PTHIS_BAD_MAP = 21, // the entry leads to no record
    PTHIS_NO_RECORD = 22,
    PTHIS_NO_ITEMS = 23, // the record has none of the kind
    PTHIS_NO_INDEX = 25,
    PTHIS_BAD_INDEX = 26,
    PTHIS_NO_ITEM = 27,
    PTHIS_CHANGED = 28,     // while it was read: read it again
    PTHIS_LOG_CHANGED = 29, // the same
};

struct PthisContext {
    HandleRecord* record;
    void* out;    // the caller's structure, or a list of PtHistoryLogEntry
    i32 capacity; // its room, in bytes or entries; then the entries of a list
    CncAddress directory;
    CncAddress index_table, data; // of the selected record
    CncAddress item;              // that was read last
    i32 stride;                   // bytes from one item of its kind to the next
    i16 sequence;                 // of the record when it was selected
};

i32 pthis_read_count(PthisContext& context, i32* count); // entries of the history
i32 pthis_select_record(PthisContext& context, i32 entry);
i32 pthis_set_output(PthisContext& context, void* out, i32 capacity);

i32 pthis_read_gb(PthisContext& context);
i32 pthis_read_pt(PthisContext& context, i32 path);
i32 pthis_read_ax(PthisContext& context, i32 first, i32 second);
i32 pthis_read_sp(PthisContext& context, i32 first, i32 second); // with its axis; zeros where it has none
i32 pthis_read_aux(PthisContext& context, i32 path);

// The last entries of log 1 of an axis, log 2 of a spindle's axis, or log 3 of a path. `count`: the room in
// the output, then the entries read.
i32 pthis_read_log(PthisContext& context, u32 log, i32 first, i32 second, u32* count);

} // namespace kalep
