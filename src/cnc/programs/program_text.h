// The text of programs, read and edited by lines and characters.
#pragma once

#include "cnc/programs/program.h"

namespace kalep
{

// ---- Reading -----------------------------------------------------------------------------------------
// `lines`: how many are wanted, then how many came; the "%" at the end of a program is one, too. `length`:
// the room for the text, then its length.

i16 read_program_lines(HandleRecord& record, Program program, u32 line, u32* lines, char* text, u32* length);

// The same without OPTION_LINES_FLAG, which is on afterwards.
i16 read_program_lines2(HandleRecord& record, Program program, u32 line, u32* lines, char* text, u32* length);

i16 cnc_rdpdf_line_bgedt_impl(HandleRecord& record, Program program, u32 line, u32* lines, char* text,
                              u32* length);

// ---- Editing -----------------------------------------------------------------------------------------

i16 write_program_lines(HandleRecord& record, Program program, u32 line, std::span<const char> text);
i16 delete_program_lines(HandleRecord& record, Program program, u32 line, u32 count);

i16 cnc_wrpdf_char_impl(HandleRecord& record, Program program, u32 line, u32 column,
                        std::span<const char> text);
i16 cnc_pdf_delchar_impl(HandleRecord& record, Program program, u32 line, u32 column, u32 count);
i16 cnc_pdf_replacechar_impl(HandleRecord& record, Program program, u32 line, u32 column, u32 count,
                             std::span<const char> text);

} // namespace kalep
