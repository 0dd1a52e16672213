// The window to the controller's flash ROM (FROM) in shared memory. The library posts a command there, and
// the controller moves a block of a file between the ROM and the data behind the window.
#pragma once

#include <atomic>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/text/text.h"

namespace kalep
{

struct FromWindow {
    enum : u8 { TURN = 1, OPEN = 2 };

    u8 open_request; // its turn changes with each request
    u8 command;      // raised by one for each command
    u8 unused[6];
    u32 code;
    u8 open_answer; // its turn follows; OPEN: the window is open
    u8 answer;      // follows when the command is done
    u8 unused2[6];
    u32 status;
    u8 unused3[12];
    char name[8];
    u8 zero, one;
    u8 blocks; // of the file
    u8 unused4;
    u32 block_size; // bytes that a command moves
    CncAddress data;
    u32 offset; // of the block in the file
};
static_assert(sizeof(FromWindow) == 60);

inline constexpr u16 FROM_LOCK = 0x8003; // guards the window

enum class FromCommand : u8 {
    read = 3,
    remove = 4,
    write = 5,
    write_last = 6,
    read_other_form = 8, // of the functions that end with 2
    write_other_form = 9,
    write_last_other_form = 10,
    read_backup = 11
};

// Finds the window and opens it for the handle, which holds its lock then. RC_NOT_AVAILABLE without a window
// or an answer; RC_REJECTED when it is taken or refused.
i16 open_from_window(HandleRecord& record, FromFile& file);
i16 close_from_window(HandleRecord& record, FromFile& file);  // unless a failure has done it already
void leave_from_window(HandleRecord& record, FromFile& file); // and gives the lock back

// A failure that ends the use of the window stays in file.failure; no command is sent from then on.
i16 ask_from_window(HandleRecord& record, FromFile& file, FromCommand command, u32 offset);
void name_from_file(const FromFile& file, Text name);

FromWindow& from_window(const FromFile& file);
std::byte* from_data(const FromFile& file); // a block

} // namespace kalep
