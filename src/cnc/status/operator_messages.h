// Messages that the machine has for its operator, one of each type.
//
// `messages` is the room, RC_LENGTH when it is too small. `count` becomes the messages written.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/alarms.h>

namespace kalep
{

struct OperatorMessageEntry {
    i32 number; // -1: none of this type
    u32 type;
    u32 length; // of the text, with its terminator where it has one
    char text[256];
};

// One type, or the types 0 to 3 with type -1. Controllers with 17 types answer RC_CNC_CODE_9.
i16 read_opmsg(HandleRecord& record, i16 type, std::span<OperatorMessageEntry> messages, u32& count);

// One type, or with type -1 as many as there is room for, from `start` on.
i16 read_opmsg_records(HandleRecord& record, u32 start, i16 type, std::span<OperatorMessageEntry> messages,
                       u32& count);

} // namespace kalep
