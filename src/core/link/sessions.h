// Requests that outlive one call: asynchronous requests, streams and file sessions. Each holds its queue
// until it is collected or ended; other requests for that queue are refused with RC_BUSY meanwhile.
//
//     const Question save{.command = 0x3078, .type = DATA_WORDS};
//     if (i16 failed = kernel_request_async_start(record, save)) return failed;
//
// A later call collects the answer, or gets RC_BUSY while there is none:
//
//     Reply reply{};
//     if (i16 failed = kernel_request_async_end(record, save, {}, reply)) return failed;
#pragma once

#include "core/link/ask.h"
#include "core/link/queues.h"

namespace kalep
{

struct HandleRecord;

inline constexpr i16 SESSION_ENDED = RC_END_OF_DATA; // the request was answered; nothing more will come

// Which handle of this process holds a queue of the node between its calls. Other programs see a stream by
// its channel, which stays taken (channels.h), and the rest by the queue's mark (queue_marks.h).
struct Session {
    HandleRecord* owner; // null: free
    u16 command;
    u16 path_index; // of the request
    u8 state;       // how it is used
};
enum : u8 {
    SESSION_STREAM = 0, // only its owner uses it, and keeps the channel from start to end
    SESSION_SHARED = 1, // asynchronous request: any handle that the process has for the node collects it
    SESSION_FILES = 2,  // file session: the same
};

using SessionOwnerTable = Session[QUEUE_LANES][QUEUE_KINDS];

// ---- Asynchronous requests ---------------------------------------------------------------------------

// RC_OK when posted, or the request's result when it was answered at once; RC_BUSY, RC_SYSTEM.
i16 kernel_request_async_start(HandleRecord& record, const Question& question, Output answer = {});
// RC_OK with the request's own reply, whose data are copied also when it was refused; RC_NOT_AVAILABLE when
// nothing is outstanding, RC_BUSY while it runs.
i16 kernel_request_async_end(HandleRecord& record, const Question& question, Output answer, Reply& reply);
bool is_outstanding(const HandleRecord& record, const Question& question); // nobody has collected it

// ---- Streams -----------------------------------------------------------------------------------------
// The command and the queue of a question name its stream. RC_NOT_AVAILABLE for a handle that did not start
// it, RC_NOT_READY while nothing can be moved, SESSION_ENDED or the request's result once the controller has
// ended it.

i16 stream_session_start(HandleRecord& record, const Question& question);

// `size` is the bytes offered, then the bytes taken.
i16 stream_write_segment(HandleRecord& record, const Question& stream, const std::byte* source, u32& size);

// `size` is the room, then the bytes read.
enum StreamEnd : u16 { STREAM_OPEN = 0, STREAM_ENDED = 1, STREAM_FINISHED = 2, STREAM_DRAINED = 3 };
i16 stream_read_segment(HandleRecord& record, const Question& stream, std::byte* buffer, u32& size, u16& end);

enum class Ending : u8 { finish = 0, cancel = 1, terminate = 2 };
Reply stream_session_end(HandleRecord& record, const Question& stream, Ending ending);

bool stream_session_owned(const HandleRecord& record, const Question& stream);

// Cancels whatever stream the process has in the queue of this one, unless it was lost with its thread. The
// handle that had it owns none from then on; if it is another thread's, the channel stays taken until a
// call of that thread ends or begins.
void drop_stream(HandleRecord& record, const Question& stream);

// ---- File sessions -----------------------------------------------------------------------------------
// A long job of the kernel that hands out answers while it runs; what one means tells its status.
// RC_NOT_AVAILABLE when there is no such job.

i16 file_session_start(HandleRecord& record, const Question& question);
i16 file_session_poll(HandleRecord& record, const Question& job, Output answer,
                      Reply& reply); // RC_BUSY: no new answer
i16 file_session_restart(HandleRecord& record, const Question& job);
// A session that timed out stays: its end may be called again.
i16 file_session_end(HandleRecord& record, const Question& job, Output answer, Reply& reply);

// ---- The end of a thread, a handle, a node -----------------------------------------------------------

// The streams whose channels the record has lost.
void forget_lost_streams(HandleRecord& record);

// A handle closes: nobody may collect what it has started.
void leave_sessions(HandleRecord& record);

void release_left_sessions(HandleRecord& record);             // while others may open the node
void release_all_sessions(HandleRecord& record, Drain drain); // that nobody collected

} // namespace kalep
