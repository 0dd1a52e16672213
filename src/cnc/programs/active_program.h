// The program that a path executes next, and the pointer to its block. There is one for background editing,
// too.
//
// Paths that are handed out end within 244 bytes.
#pragma once

#include <kalep/punch_tools.h>

#include "cnc/programs/program.h"

namespace kalep
{

i16 cnc_pdf_rdactpt_impl(HandleRecord& record, u32* pointer, char* path);
i16 cnc_pdf_rdactpt_bg_impl(HandleRecord& record, u32* pointer, char* path);
i16 cnc_pdf_rdactpt_bgedt_impl(HandleRecord& record, Text asked_for, u32* pointer, char* path);
i16 read_active_prog_number(HandleRecord& record, u32* number, u32* pointer);

// `pointer`: where the program shall go on, then where it does.
i16 cnc_pdf_wractpt_impl(HandleRecord& record, Program program, u16 value, u32* pointer);
i16 cnc_pdf_wractpt_bg_impl(HandleRecord& record, Program program, u16 value, u32* pointer);
i16 cnc_pdf_wractpt_bgedt_impl(HandleRecord& record, Program program, u16 value, u32* pointer);

i16 cnc_pdf_rdmainpt_impl(HandleRecord& record, u32* pointer, char* path); // of the main program
i16 cnc_rduvactpt2_impl(HandleRecord& record, UvActivePoint* point);

} // namespace kalep
