// Programs on the memory card. A library of the machine's own software keeps them.
#pragma once

#include "core/handle_record.h"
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
i16 cnc_mcdp_update_entry_impl(HandleRecord& record, u32 entry);

} // namespace kalep
