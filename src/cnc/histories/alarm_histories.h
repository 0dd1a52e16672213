// The alarm and the operator message history, as they were when the handle stopped them. Entries count
// from 1.
#pragma once

#include <kalep/histories.h>

#include "core/handle_record.h"

namespace kalep
{

// An alarm's text: none, the text alone, or with its axis before it, as in (X)AXIS LIMIT.
enum AlarmHistoryTexts : i16 { HISTORY_NO_TEXT = 0, HISTORY_TEXT = 1, HISTORY_TEXT_WITH_AXIS = 2 };

struct AlarmHistoryHead {
    u32 number;
    u32 group;
    u32 axis; // from 1 on; 0: of no axis
    HistoryTime time;
    u32 length; // of the text
};

template <u32 text_bytes>
struct AlarmHistoryEntry {
    AlarmHistoryHead head;
    u16 word;
    u16 reserved;
    char text[text_bytes];
};
using AlarmHistoryEntry3 = AlarmHistoryEntry<32>;
using AlarmHistoryEntry4 = AlarmHistoryEntry<64>;
static_assert(sizeof(AlarmHistoryEntry4) == 96);

struct AlarmHistoryEntry5 {
    AlarmHistoryHead head;
    u16 words[4];
    char text[64];
    AlarmHistoryDetails details;
    u32 reserved;
};
static_assert(sizeof(AlarmHistoryEntry5) == 528);

// Read the entries from `first` to `last`, which becomes the last one that there is. `count`: the room, which
// must do for all of them, then the entries. The handle must have stopped the histories.
i16 read_almhis3_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                         AlarmHistoryEntry3* entries);
i16 read_almhis4_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                         AlarmHistoryEntry4* entries);
i16 read_omhis_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                       OperatorMessageHistoryRecord* entries);

// Needs no stop while alarm_history_live().
i16 read_almhis5_records(HandleRecord& record, u32 first, i16 texts, u32* last, u32* count,
                         AlarmHistoryEntry5* entries);

// An alarm of the path's laser unit.
struct LaserAlarm {
    u16 kind;
    i16 message[2]; // which one, with kind 1
    u16 words[6];
    u16 length;
    char text[64];
    u16 reserved[3];
};
static_assert(sizeof(LaserAlarm) == 90);

// Looks by itself whether the handle has stopped the histories.
i16 cnc_rdlalmhistry_impl(HandleRecord& record, u32 first, u32* last, u32* count, LaserAlarm* entries);

} // namespace kalep
