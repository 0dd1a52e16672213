// What remote clients do with the controller's screen, on a session that eth_init has opened. The library
// exports none of these: the function server would call them.
//
// Each answers -1 with the reason in `error`, else 0 or what its comment says. Those that need the screen
// answer RC_NOT_AVAILABLE until remote_screen_init has found it. What travels is big-endian.
#pragma once

#include "remote/screen/mailbox.h"

namespace kalep
{

using Sent = std::span<const std::byte>;

// ---- The screen --------------------------------------------------------------------------------------

i32 remote_screen_init(void* session, i16* error); // finds it, and attaches to its mailbox
i32 remote_screen_finish(void* session, i16* error);

// Start the controller's screen session, with a value of 4 bytes for its screen program, and end it.
i32 remote_screen_start(void* session, i16* error);
i32 remote_screen_start_value(void* session, Sent value, i16* error);
i32 remote_screen_stop_post(void* session, i16* error);
i32 remote_screen_stop_poll(void* session, i16* error); // RC_NOT_READY until it has ended. The thread that
                                                        // posted the end has to live until then

// Fills a packet of up to 6144 bytes behind those that are used already: the count of all records, then the
// records. Returns the bytes added.
i32 remote_screen_collect(void* session, std::span<std::byte> packet, u32 used, i16* error);
i32 remote_screen_refresh(void* session, i16* error); // the client wants a full picture
i32 remote_screen_bump(void* session, i16* error);    // and the controller shall draw it

// A count, then items: their length, an address in the screen, and words to be written there.
i32 remote_screen_write(void* session, Sent list, i16* error);
i32 remote_screen_key(void* session, std::span<const std::byte, 6> code_and_keys, i16* error);
i32 remote_screen_control(void* session, std::span<const std::byte, 6> words, i16* error);
i32 remote_screen_read_status(void* session, u16& status, i16* error);
i32 remote_screen_write_status(void* session, u16 status, i16* error);

// ---- The controller ----------------------------------------------------------------------------------

i32 remote_screen_info(void* session, std::byte (&info)[22], i16* error);       // returns its size
i32 remote_screen_date_time(void* session, std::byte (&clock)[12], i16* error); // the same
i32 remote_screen_pmc_bit(void* session, u16 area, u16 byte, u16 bit, u8& value, i16* error);
i32 remote_screen_pmc_bit_unit(void* session, u32 unit, u16 area, u16 byte, u8& value, i16* error);

// ---- The mailbox -------------------------------------------------------------------------------------

i32 remote_mailbox_attach(void* session, i16* error); // also turns all mailboxes on again
i32 remote_mailbox_ack_30(void* session, i16* error);

enum MailboxRequest : u16 {
    LIST_FILES = 1,
    OTHER_REQUEST = 2, // is answered with a code alone
    READ_FILE = 3,
    WRITE_FILE = 4,
    MAILBOX_IS_OFF = 5,
};
// Asks once for what the screen program wants, and of which file. -1 also when it wants nothing.
i32 remote_mailbox_wait_request(void* session, u16& request, char (&file)[200], i16* error);
// With the code 0 go the INFORMATION_BYTES of a file, or the 4 bytes of a value.
i32 remote_mailbox_answer(void* session, u16 request, u32 code, Sent data, i16* error);
i32 remote_mailbox_answer_list(void* session, Sent list, i16* error); // a count, then 268 bytes for each file
i32 remote_mailbox_close_second(void* session, u32 code, i16* error); // the list

i32 remote_mailbox_write(void* session, Sent data, i16* error);
// Returns the bytes read; `more` is 1 when the buffer is full. A file that broke off is a failure.
i32 remote_mailbox_read(void* session, std::span<std::byte, 1450> buffer, i32& more, i16* error);
i32 remote_mailbox_close(void* session, u32 code, i16* error); // always 0
i32 remote_mailbox_end(void* session, u32 code, i16* error);

} // namespace kalep
