// A second way to the boards: through mailboxes in controller memory. Nodes have none so far.
//
// The library posts a message, the board takes it and answers, and the library frees the mailbox. The second
// word of a request isn't carried, for there stands the flag by which they do so.
#pragma once

#include "core/link/board.h"

namespace kalep
{

// Both halves lie as they are exchanged, except that 32-bit numbers have their high half first, and data have
// the two bytes of each 16-bit word exchanged.
struct BoardMailbox {
    BoardMessage message; // `value` is the flag
    BoardAnswer answer;   // status BOARD_BUSY: none yet
};
static_assert(sizeof(BoardMailbox) == 4096);

enum MailboxFlag : u16 { MAILBOX_FREE = 0, MAILBOX_POSTED = 1, MAILBOX_TAKEN = 0xFFFF };

// As board_request; RC_BUSY when the mailbox is taken, RC_SYSTEM when there is none for the command.
Reply board_request_mailbox(HandleRecord& record, const BoardRequest& request, Output answer = {});

} // namespace kalep
