// Programs on the memory card. A library of the machine's own software keeps them.
#pragma once

#include "core/handle_record.h"
#include "core/link/ask.h"
#include "core/text/text.h"

namespace kalep
{

inline constexpr std::string_view MEMORY_CARD = "//MEMCARD/"; // how their paths begin

// Whoever changes a program asks first: RC_REJECTED while the library has it in use, else RC_OK.
i16 memcard_check_path(HandleRecord& record, Text path);

// The card as a folder of the controller.
i16 cnc_mcdp_mount_impl(HandleRecord& record);
i16 cnc_mcdp_unmount_impl(HandleRecord& record);
i16 cnc_mcdp_mountchk_impl(HandleRecord& record, u8* mounted); // RC_OK in any case
i16 cnc_mcdp_create_impl(HandleRecord& record, i32 size, i32 count);

// Tells the controller that the program of this entry has changed, so that its screens show it.
constexpr Question changed_entry(u32 entry)
{
    return {.command = 0x226B, .arg1 = entry};
}

} // namespace kalep
