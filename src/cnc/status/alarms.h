// Pending alarms: which kinds there are, and each alarm with its number, axis and text.
#pragma once

#include "core/function_ref.h"
#include "core/handle_record.h"

#include <kalep/alarms.h>

namespace kalep
{

// A bit for each kind.
i16 read_alarm_status(HandleRecord& record, u32& kinds);
i16 read_alarm_word(HandleRecord& record, u32& kinds); // the same as records with 16 bits want it

// ---- Each alarm --------------------------------------------------------------------------------------

enum AlarmForm : i16 {
    ALARM_NUMBERS = 0,
    ALARM_TEXTS = 1,
    ALARM_TEXTS_WITH_AXES = 2,
};

struct Alarm {
    u32 number;
    u32 kind;
    u32 axis;   // its number from 1 on with ALARM_TEXTS_WITH_AXES, else its bit; 0: none
    u32 length; // of the text, behind which there are zeros
    char text[256];
};
using AlarmSink = FunctionRef<void(const Alarm& alarm)>;

// `type` is a kind, -1 for all or 14 for those from 16 on. `count` alarms are wanted, and then handed over;
// their texts have at most `text_room` characters.
i16 read_alarm_messages(HandleRecord& record, i16 form, i16 type, u32 text_room, u32& count, AlarmSink take);

// Of background editing. RC_LENGTH when there are more than wanted.
i16 cnc_rdalminfo_bg_impl(HandleRecord& record, i16 form, i16 type, u32 text_room, u32& count,
                          AlarmSink take);

// With long texts. `count` becomes the alarms written, also when others could not be read.
i16 cnc_rdalmmsg3_impl(HandleRecord& record, i16 type, std::span<AlarmMessageRecord3> alarms, u32& count);

// ---- Clearing ----------------------------------------------------------------------------------------

i16 cnc_clralm_impl(HandleRecord& record, i16 kind);

i16 cnc_pwoff_alarm_impl(HandleRecord& record);

} // namespace kalep
