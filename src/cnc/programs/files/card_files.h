// Data files on the controller's memory card. The controller handles them itself, and is asked through a
// mailbox in shared memory.
#pragma once

#include <kalep/files.h>

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

i16 cnc_rdmcdfinfo_impl(HandleRecord& record, u32 number, CardFileRecord* file);
i16 cnc_canmcdfinfo_impl(HandleRecord& record);
i16 cnc_chkmcdfile_impl(HandleRecord& record, Text name, u8* found);
i16 cnc_delmcdfile_impl(HandleRecord& record, Text name);

// What a program file tells about itself; at most 51 characters and a zero. Where its head has no comment, it
// is empty or the program's first lines.
enum class CardComment { of_head, or_lines };
i16 read_card_comment(HandleRecord& record, Text name, CardComment form, char* comment);

// ---- The mailbox -------------------------------------------------------------------------------------

// The library writes the first half, the controller the second one. Each request changes a bit, and is
// answered when the controller's bit has changed, too.
struct CardMailbox {
    u16 open_request; // bit 0 changes; bit 1: the mailbox shall be open
    u16 command;      // bit 15 changes
    u16 status_taken; // changes when the library has read a status
    u16 mode;
    u32 reserved[2];
    u32 buffer; // CncAddress of the data; how many bytes to read, while they are read
    u32 reserved2;
    u32 value1;    // 0
    u32 name_size; // with its terminator
    u16 file_number;
    u16 reserved3;

    u16 open_answer;
    u16 command_answer;
    u16 status_answer;
    u16 reserved4;
    i16 result; // 0: done, 1: refused, -1: failed, and the status tells why
    u16 status;
    u32 last_byte; // of the data that were read
    u32 value2;    // 0
};
static_assert(sizeof(CardMailbox) == 56 && offsetof(CardMailbox, open_answer) == 36);

namespace card_command
{
enum : u16 {
    SELECT = 1,
    LEAVE = 2, // the selected file
    READ = 3,
    LIST_FIRST = 5,
    REMOVE = 6,
    END_LISTING = 8,
    REMOVE_NUMBER = 10,
    LIST_NUMBER = 11,
};
}

// What the data begin with after a listing. Time and date have the other byte order.
struct CardFileEntry {
    u8 present;
    u8 reserved[3];
    u16 time; // hour << 11 | minute << 5
    u16 date; // years since 1980 << 9 | month << 5 | day
    u32 size;
    u32 reserved2;
    char name[20];
};
static_assert(sizeof(CardFileEntry) == 36);

} // namespace kalep
