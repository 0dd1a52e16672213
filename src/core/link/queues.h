// The kernel's request queues in shared memory: one entry for each path, lane and kind. The library posts a
// request by flipping the entry's request toggle, the kernel answers by flipping its own to match.
//
// Callers hold the channel of the entry's lane and kind (gateway.h).
#pragma once

#include "core/link/views.h"

namespace kalep
{

struct HandleRecord;

inline constexpr int QUEUE_LANES = 5;
inline constexpr int QUEUE_KINDS = 5;
inline constexpr u32 QUEUE_DATA_BYTES = 1984;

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

// Layouts of a data area.
enum DataType : u16 {
    DATA_NONE = 0,
    DATA_WORDS = 1,    // u32
    DATA_DOUBLES = 2,  // 8-byte values
    DATA_BYTES_3 = 3,  //
    DATA_BYTES_4 = 4,  // bytes, too
    DATA_PAIRS = 5,    // two u32
    DATA_QUADS = 6,    // four u32
    DATA_RECORDS = 7,  // {u32, u32, 16 bytes, 60 bytes}
    DATA_BYTES = 8,    //
    DATA_MONITORS = 9, // {8-byte value, four u32}
};
u32 data_item_size(u16 type); // 0 for a type that carries nothing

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

// What travels with a request: data to send, and the room that the answer may fill.
struct RequestData {
    std::span<const std::byte> sent;
    std::span<std::byte> answer;
    u32 copied = 0; // bytes of the answer that found room
};

// The entry of a path, from 0; null when the node has none.
KernelQueueEntry* queue_entry(HandleRecord& record, int path, int lane, int kind);

// RC_OK; RC_LENGTH when more data are announced than were sent or find room, RC_BUSY while the entry works on
// another request.
i16 post_request(const HandleRecord& record, KernelQueueEntry& entry, const KernelRequest& request,
                 std::span<const std::byte> sent);
// False until the request has been answered; then the answer is in `request` and `data`.
bool poll_request(const KernelQueueEntry& entry, KernelRequest& request, RequestData& data);
// Asks the kernel to give up the request; false when it works on none.
bool cancel_request(KernelQueueEntry& entry);
bool works_on_request(const KernelQueueEntry& entry);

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
void peek_answer(const KernelQueueEntry& entry, KernelRequest& request, RequestData& data);

// Gives the request new arguments and data and hands it back. RC_LENGTH as for a new one.
i16 continue_request(KernelQueueEntry& entry, const KernelRequest& request, std::span<const std::byte> sent);

} // namespace kalep
