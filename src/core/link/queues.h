// The kernel's request queues in shared memory: one entry for each path, lane and kind. The kind is the
// `queue` of a Question (ask.h), the lane mostly the first digit of its command (request_lane). The library
// posts a request by flipping the entry's request toggle, the kernel answers by flipping its own to match.
//
// Callers hold the channel of the entry's lane and kind (channels.h).
#pragma once

#include "core/link/data.h"
#include "core/link/views.h"

namespace kalep
{

struct HandleRecord;

inline constexpr int QUEUE_LANES = 5;
inline constexpr int QUEUE_KINDS = 5;
inline constexpr u32 QUEUE_DATA_BYTES = 1984; // of a request; answers may be longer

struct KernelQueueEntry {
    u8 answer_toggle;
    u8 request_toggle;
    u8 cancel;
    u8 path_index;
    i16 stream_state; // positive: ready; 0: not yet; negative: ended or refused
    u8 flags;
    u8 answer_byte;
    u16 command;
    u16 status;
    u32 arg1, arg2, arg3;
    u16 data_type;
    i16 data_length;
    u16 detail;
    u16 third;
    u32 ring_read;  // next byte to be read
    u32 ring_write; // next byte to be written
    u32 reserved;
    i32 ring_size; // negative: 512 bytes; 0: no ring
    u32 stream_word_a;
    u32 stream_word_b;
    CncAddress ring_address; // 0: the entry's own data area
    u16 option_flags;
    u16 unused;
    std::byte data[QUEUE_DATA_BYTES];
};
static_assert(offsetof(KernelQueueEntry, command) == 8);
static_assert(offsetof(KernelQueueEntry, data_type) == 24);
static_assert(offsetof(KernelQueueEntry, ring_read) == 32);
static_assert(offsetof(KernelQueueEntry, option_flags) == 60);
static_assert(offsetof(KernelQueueEntry, data) == 64);
static_assert(sizeof(KernelQueueEntry) == 2048);

// Bits of a request's flags.
enum RequestFlags : u8 {
    TRIES_CHANNEL = 0x04, // a handle that doesn't wait for locks only tries the channel
    CLASS_FLAG = 0x10,    // writes and actions, unless handle and node leave it out
    SESSION_BIT = 0x40,   // of file sessions: the library's side of the handshake
};

// A request to the kernel, and its answer.
struct KernelRequest {
    u32 arg1, arg2, arg3;
    u32 path_index;
    i16 kind;
    u16 command; // its top four bits are the command's class
    u16 status, detail, third;
    u16 data_type;
    i16 data_length; // items sent, then items answered
    u8 flags;
    u8 answer_byte;
};
static_assert(sizeof(KernelRequest) == 32);

constexpr int command_class(u16 command)
{
    return command >> 12;
}

// The entry of a path, from 0; null when the node has none.
KernelQueueEntry* queue_entry(HandleRecord& record, int path, int lane, int kind);

// RC_OK; RC_LENGTH when the data find no room, RC_BUSY while the entry works on another request. Zeros follow
// where more items are announced than were sent.
i16 post_request(const HandleRecord& record, KernelQueueEntry& entry, const KernelRequest& request,
                 std::span<const std::byte> sent);
// False until the request has been answered; then `request` has the answer's words.
bool poll_request(const KernelQueueEntry& entry, KernelRequest& request);
// Copies the answer's data, as far as there is room. Returns the bytes.
u32 read_answer(const KernelQueueEntry& entry, const KernelRequest& request, Output room);
// Asks the kernel to give up the request; false when it works on none.
bool cancel_request(KernelQueueEntry& entry);
bool works_on_request(const KernelQueueEntry& entry);
bool is_cancelled(const KernelQueueEntry& entry); // and the kernel has yet to give it up

// Whether to wait until the kernel has let go of a cancelled request. Never while a thread or the process
// ends.
enum class Drain : bool { no, yes };

// ---- Streams (sessions.h) ----------------------------------------------------------------------------

enum class StreamState { not_yet, ready, ended };
StreamState stream_state(const KernelQueueEntry& entry);
void stream_mark_end(KernelQueueEntry& entry);

// Bytes moved; 0 when the ring is empty or full, or there is none.
u32 stream_ring_read(KernelQueueEntry& entry, std::span<std::byte> buffer);
u32 stream_ring_write(KernelQueueEntry& entry, std::span<const std::byte> source);
u32 stream_pending(const KernelQueueEntry& entry); // bytes not yet read

// ---- File sessions (sessions.h) ----------------------------------------------------------------------
// Kernel and library hand a running request back and forth.

bool answer_waits(const KernelQueueEntry& entry); // the kernel has handed it over
void peek_answer(const KernelQueueEntry& entry, KernelRequest& request);

// Gives the request new arguments and data and hands it back. RC_LENGTH as for a new one.
i16 continue_request(KernelQueueEntry& entry, const KernelRequest& request, std::span<const std::byte> sent);

} // namespace kalep
