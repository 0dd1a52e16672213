// Texts of the controller: byte strings in which shift codes change between its character sets.
#pragma once

#include <string_view>

#include "core/handle_record.h"

namespace kalep
{

// Converts a text into the record's PC code page and returns the bytes written. The text ends at its zero
// byte, which is copied but not counted, or where the source or the destination ends. Both may be the same
// buffer. With LIBOPT_WIDE_TEXT the text names its code pages, as cnc_text_to_wide expects it.
u32 cnc_text_to_pc(const HandleRecord& record, std::string_view source, std::span<char> destination);

// The same for a segment of an upload, in place. It goes on in the character set in which the segment before
// it ended; record.upload_flag is 0 before the first one.
u32 upload_text_to_pc(HandleRecord& record, std::span<char> segment);

// Converts what cnc_text_to_pc made with LIBOPT_WIDE_TEXT. Returns the characters written, with the
// terminator that ends a text with a zero byte as long as there is room for it.
u32 cnc_text_to_wide(std::string_view text, std::span<char16_t> wide);

} // namespace kalep
