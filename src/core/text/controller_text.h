// Texts that the controller shows to people: byte strings in which shift codes change between its character
// sets.
//
//     alarm.length = text_field_to_pc(record, answer.text, alarm.text);
//
// Exported functions with wide texts set LIBOPT_WIDE_TEXT `with_option`, and convert the result:
//
//     wide.length = cnc_text_to_wide({alarm.text, alarm.length}, wide.text);
#pragma once

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

// Converts a text into the record's PC code page and returns the bytes written. The text ends at its zero
// byte, which is copied but not counted, or where the source or the destination ends. Both may be the same
// buffer. With LIBOPT_WIDE_TEXT the text names its code pages, as cnc_text_to_wide expects it.
u32 cnc_text_to_pc(const HandleRecord& record, std::span<const char> source, std::span<char> destination);

// The same for a field, which is filled with zeros after its text.
u32 text_field_to_pc(const HandleRecord& record, Text source, std::span<char> field);

// The same for the next byte of an upload: what it completes is then in text.bytes, which must be empty
// before. Zero bytes are left out.
void upload_text_to_pc(const HandleRecord& record, UploadText& text, char byte);

// Converts what cnc_text_to_pc made with LIBOPT_WIDE_TEXT into a field, which is filled with zeros after it.
// Returns the characters written, with the terminator that ends a text with a zero byte as long as there is
// room for it.
u32 cnc_text_to_wide(std::span<const char> text, std::span<u16> wide);

} // namespace kalep
