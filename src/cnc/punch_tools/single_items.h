// Single items of tools, and of their control. One number names them all: 0 stands for the control,
// multi-tools follow the tools.
#pragma once

#include <kalep/punch_tools.h>

#include "core/handle_record.h"

namespace kalep
{

// How a value is read; those in which it is written stand in the public header.
enum PunchForm : u16 {
    READ_NOTHING = 0, // the controller stores the item in a way that nobody knows
    READ_WORD = 2,
    READ_VALUE = 4,
    READ_TWO_VALUES = 64,
};

// The value is filled to its 32 bits in every form.
i16 cnc_rd1punchtl_ex_impl(HandleRecord& record, u16* form, PunchToolItem* item);
i16 cnc_rd2punchtl_ex_impl(HandleRecord& record, u16* form, PunchToolItem2* item);
i16 cnc_wrpunchtl_ex_impl(HandleRecord& record, i16 form, const PunchToolItem* item);

} // namespace kalep
