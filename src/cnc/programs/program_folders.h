// The drives of the controller, the folders on them and the programs in these.
//
// Paths that are handed out end within 256 bytes.
#pragma once

#include "cnc/programs/program.h"

#include <kalep/program_folders.h>

namespace kalep
{

// ---- Drives ------------------------------------------------------------------------------------------

using DriveName = char[12];
inline constexpr u32 MAX_DRIVES = 16;

i16 cnc_rdpdf_drive_impl(HandleRecord& record, u32* count, DriveName* drives);   // there is room for all
i16 cnc_rdpdf_inf_impl(HandleRecord& record, Text drive, u16 kind, u32* values); // 4

// ---- Folders -----------------------------------------------------------------------------------------

Reply cnc_rdpdf_curdir_impl(HandleRecord& record, u16 kind, char* path);
i16 cnc_wrpdf_curdir_impl(HandleRecord& record, u16 kind, Text path);

struct SubfolderEntry {
    u32 value;
    char name[36];
};

// What a folder has from its entry `first` on, counted from 0. `count`: the entries wanted, then those read.
i16 cnc_rdpdf_subdir_impl(HandleRecord& record, Text folder, u32 first, u32* count, SubfolderEntry* folders);
i16 cnc_rdpdf_alldir_impl(HandleRecord& record, Text folder, u32 first, u16 option, u16 kind, u32* count,
                          FolderEntryRecord* entries);
i16 cnc_rdpdf_subdirn_impl(HandleRecord& record, Text folder, u32* counts); // 2

// ---- What is known of a program ----------------------------------------------------------------------

i16 cnc_rdpdf_prginf_impl(HandleRecord& record, Text path, u16 value, u16 kind, ProgramInfoRecord& info);
i16 cnc_rdprotect_impl(HandleRecord& record, Text path, u16 kind, u16* values); // 4
i16 cnc_wrpdf_attr_impl(HandleRecord& record, Text path, u32 first, u32 second);

// ---- Changes -----------------------------------------------------------------------------------------
// What is named by its number, is refused with the results that such callers know.

i16 cnc_pdf_add_impl(HandleRecord& record, Program program);
i16 cnc_pdf_add_bgedt_impl(HandleRecord& record, Program program);
i16 cnc_pdf_del_impl(HandleRecord& record, Program program);
i16 cnc_pdf_rename_impl(HandleRecord& record, Program program, Program new_name);
i16 cnc_pdf_copy_impl(HandleRecord& record, Program source, Program destination);
i16 cnc_pdf_move_impl(HandleRecord& record, Program source, Program destination);
i16 cnc_pdf_cond_impl(HandleRecord& record, Program program, bool all); // `all`: whatever the program

// ---- The main program --------------------------------------------------------------------------------

i16 cnc_pdf_rdmain_impl(HandleRecord& record, char* path);
i16 cnc_pdf_slctmain_impl(HandleRecord& record, Text path);
i16 cnc_pdf_relsmain_impl(HandleRecord& record);

// ---- The file for DNC operation ----------------------------------------------------------------------

using DncFileName = char[20];
i16 cnc_pdf_dncset_impl(HandleRecord& record, Text name);
i16 cnc_pdf_dncread_impl(HandleRecord& record, char* name);

} // namespace kalep
