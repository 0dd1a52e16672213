// Sessions of remote clients. The function server of the controller brings the memory of each session: a work
// area that serves as the record of a handle, but never is in the handle table. One thread at a time uses it.
#pragma once

#include "core/function_ref.h"
#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/pmc/work_areas.h"

namespace kalep
{

// What the client moves in segments (transfers.cpp). DNC operation is told by the record's dnc.
struct OpenTransfer {
    enum Way : u8 { none, download, upload } way;
    u8 row;         // of the way's data types
    u16 path_index; // to which it belongs, whatever path other requests name
};

// How the client uses the mailbox in the controller's screen (screen/mailbox.h).
struct MailboxUse {
    CncAddress place;    // 0: it has not attached to it
    u16 position;        // in the current block
    u16 screen_sessions; // as they were when it was used last
    bool file_open, list_open;
};

struct EthWorkArea {
    struct Session {
        HandleRecord record;
        u32 connections_lost; // by the node, when the session was opened
        OpenTransfer transfer;
        MailboxUse mailbox;
    };
    union {
        Session session;
        std::byte reserved[3104];
    };
    PmcHandleWorkArea pmc;
};
static_assert(sizeof(EthWorkArea) == 3144);

// Where a call on a session reports what went wrong.
struct ErrorWords {
    i16* error;
    u16 *detail, *detail2;

    i32 report(i16 code, u16 detail = 0, u16 detail2 = 0) const; // -1 for an error, else 0
};

// Calls `body` on an open session. An error of its connection stays until the area is prepared again.
i32 run_in_session(void* work_area, const ErrorWords& errors, FunctionRef<i32(HandleRecord&)> body);

} // namespace kalep
