// Requests to the controller's boards: Ethernet, field buses and others.
//
//     return board_request(record, {.command = 0x004D, .arguments = {device, value}, .data = name});
#pragma once

#include <optional>

#include "core/function_ref.h"
#include "core/link/ask.h"

namespace kalep
{

struct BoardRequest {
    u16 command; // its high byte names the board
    Argument arguments[4] = {};
    Input data = {};
    std::optional<u16> path = {}; // the handle's, where none is named
    u16 value = 0;                // some boards take one more
    u16 missing_outputs = 0;      // a bit for each that the caller left out
};

// The board's result, and its detail words in the record. Its own results: RC_LENGTH for more data than a
// request carries, RC_TIMEOUT or RC_SYSTEM when the handle has a time-out and the board stays busy,
// RC_SIMULATOR_GONE. The answer is written on RC_OK only, with zeros where the board answered less; the reply
// tells its length in bytes.
Reply board_request(HandleRecord& record, const BoardRequest& request, Output answer = {});

// ---- What is exchanged -------------------------------------------------------------------------------

inline constexpr u32 BOARD_DATA_BYTES = 2016;

struct BoardMessage {
    u16 board_handle; // always 0
    u16 value;
    u16 path;
    u16 command;
    u32 arguments[4];
    u16 missing_outputs;
    u16 reserved[2];
    u16 length;
    std::byte data[BOARD_DATA_BYTES];
};
static_assert(offsetof(BoardMessage, length) == 30 && sizeof(BoardMessage) == 2048);

struct BoardAnswer {
    u16 board_handle;
    i16 status;
    u16 detail, detail2;
    u16 reserved[11];
    u16 length;
    std::byte data[BOARD_DATA_BYTES];
};
static_assert(offsetof(BoardAnswer, length) == 30 && sizeof(BoardAnswer) == 2048);

inline constexpr i16 BOARD_BUSY = -1; // status: ask again

// The simulator has no boards: every request is rejected. Tests put theirs here.
using BoardExchange = BoardAnswer (*)(const BoardMessage& message);
BoardAnswer reject_board_message(const BoardMessage& message);
inline BoardExchange board_exchange = reject_board_message;

// ---- Other ways to a board ---------------------------------------------------------------------------

// Carries a message to its board and waits for the answer: RC_OK, or what the call answers that got none. It
// runs while the call holds the node's boards.
using BoardTransport = i16 (*)(HandleRecord& record, const BoardMessage& message, BoardAnswer& answer);
Reply board_request_by(BoardTransport transport, HandleRecord& record, const BoardRequest& request,
                       Output answer);

// RC_OK, or RC_TIMEOUT or RC_SYSTEM as above.
i16 wait_for_board(HandleRecord& record, FunctionRef<bool()> answered);

} // namespace kalep
