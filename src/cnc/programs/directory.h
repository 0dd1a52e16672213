// Which programs the controller has.
#pragma once

#include <span>

#include "core/handle_record.h"

namespace kalep
{

// ---- The directory -----------------------------------------------------------------------------------

// What was not asked for is empty.
struct ProgramEntry {
    u32 number;
    u32 size;
    char comment[52]; // in parentheses, as all texts here
    u16 date[6];      // from the year to the second
};
struct ProgramTimeEntry {
    u32 number;
    u32 size;
    char comment[52];
    char time[16];
    u16 date[6];
};

// The programs from a number on, as many as there is room for; `count` becomes those that were read. Type 0
// asks for numbers alone, 1 for comments, too, 2 for sizes and 3 for dates; 10 to 13 is how cnc_rdprogdir4
// asks.
i16 read_program_directory(HandleRecord& record, i16 type, u32 start, std::span<ProgramEntry> programs,
                           u32& count);
i16 read_program_directory_time(HandleRecord& record, u32 start, std::span<ProgramTimeEntry> programs,
                                u32& count);

// ---- Numbers -----------------------------------------------------------------------------------------

// The running and the main program. Both are written, or none.
i16 cnc_rdprgnumo8_impl(HandleRecord& record, u32* running, u32* main);

struct ProgramStore {
    u32 programs, free_programs; // how many there are, and how many more there can be
    u32 used_memory, free_memory;
};
i16 cnc_rdproginfo_impl(HandleRecord& record, ProgramStore* store);

i16 read_sysfolder_count(HandleRecord& record, u16* count); // folders of the controller itself

} // namespace kalep
