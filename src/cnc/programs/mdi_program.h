// The short program that is typed in MDI mode.
#pragma once

#include <span>

#include "core/handle_record.h"

#include <kalep/program_text.h>

namespace kalep
{

i16 cnc_rdmdiprog_impl(HandleRecord& record, std::span<char> text, u32* length); // room for 255 characters
i16 cnc_wrmdiprog_impl(HandleRecord& record, std::span<const char> text);

i16 cnc_rdmdipntro8_impl(HandleRecord& record, MdiPointerRecord8& pointer);
i16 cnc_wrmdipntr_impl(HandleRecord& record, u32 pointer);

i16 cnc_rdmdiprgstat_impl(HandleRecord& record, u16* state);

} // namespace kalep
