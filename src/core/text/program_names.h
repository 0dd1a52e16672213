// Names of NC programs and folders, as the controller writes them.
//
// Some callers want program numbers with leading zeros (OPTION_PADDED_NAMES). They get them in the paths of
// the active and the main program and in listings of folders: these go through pad_last_o_number. All other
// names are handed out as they are.
#pragma once

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

inline constexpr u32 MDI_PROGRAM = 0xFFFFFFFF; // the number of the program "MDI"

// ---- Program numbers ---------------------------------------------------------------------------------

using ProgramName = char[12]; // "O" with a number, or "MDI"

// "O" and the number without leading zeros. Returns the name.
const char* format_o_number(u32 number, ProgramName& name);

// The number at the end of a path; 0 when it ends in another name.
u32 parse_o_number(Text path);

// "O" and 1 to 8 digits.
bool is_o_number_text(Text text);

// The name with leading zeros, 4 or 8 digits as the current path has them; -1 when it has more.
i32 pad_o_number(const HandleRecord& record, Text name, ProgramName& padded);

// The same for the name at the end of a path, or for a name alone, in its field. Only for callers who want
// that (OPTION_PADDED_NAMES), and where there is room.
void pad_last_o_number(const HandleRecord& record, std::span<char> path);

// ---- Paths -------------------------------------------------------------------------------------------

// Where a program goes to or comes from: a folder, a file, or both.
using FolderArgument = char[485];

inline constexpr u32 FOLDER_TOO_LONG = 0xFFFF;
inline constexpr u32 NAME_TOO_LONG = 0xFFFE;

// <folder>,"name" where either may be empty; a folder that begins with "//" stands without brackets. Returns
// the length with the terminator.
u32 build_folder_name_arg(Text folder, Text name, FolderArgument& argument);

// <folder>"name", cut after 271 characters. Returns the length without the terminator.
u32 build_quoted_folder_arg(Text folder, Text name, FolderArgument& argument);

} // namespace kalep
