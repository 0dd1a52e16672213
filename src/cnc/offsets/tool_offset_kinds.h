// The kinds of tool offsets: which items of an offset each of them stands for. Lathes and mills count them
// differently, and from OLDER_KINDS on they are the kinds of older functions.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

inline constexpr i16 OLDER_KINDS = 1000;

// What a kind means on the handle's path, in the order of its values.
struct ToolOffsetItems {
    static constexpr u8 ABSENT = 0xFF; // reads as 0, and is not written

    u8 items[9];
    u32 count;
    bool shifted; // second copies of the items
};

i16 tofs_item_list(HandleRecord& record, i16 kind, ToolOffsetItems& list); // RC_ATTRIBUTE: there is none

// How callers exchange a kind.
struct ToolOffsetForm {
    u8 values = 1;                 // of each offset
    bool words = false;            // i16 instead of i32
    bool begins_with_word = false; // the first value of each offset counts with its lower half only
};

ToolOffsetForm tofs_form(HandleRecord& record, i16 kind);
ToolOffsetForm tofs_form_bg(HandleRecord& record, i16 kind); // of the copy for the background

} // namespace kalep
