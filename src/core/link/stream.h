// A stream that one call opens, reads to its end and closes, beside the transfer that its handle may have
// open:
//
//     Stream stream(record, {.command = 0x2071, .queue = program_queue(record), .arg2 = count});
//     if (stream.result() != RC_OK) return stream.result();
//     for (u16 length; stream.read(length) == RC_OK;) ...
//     return stream.end();
#pragma once

#include "core/link/gateway.h"
#include "core/link/sessions.h"

namespace kalep
{

class Stream
{
public:
    Stream(HandleRecord& record, const Question& question);
    ~Stream() { end(); }
    Stream(const Stream&) = delete;

    i16 result() const { return result_; } // of the start, then of the last read

    // Wait for data. SESSION_ENDED when nothing more comes.
    i16 read(Output whole);                 // fills all of it
    i16 read_some(Output room, u32& bytes); // at least one byte

    Reply end(); // cancels what was not read; the request's own result

private:
    HandleRecord& record_;
    Question question_;
    i16 result_;
    bool open_;
};

// Keeps the queue of a stream on the current path for the length of a block, so that it can start after what
// must go before it.
class StreamQueue
{
public:
    StreamQueue(HandleRecord& record, const Question& stream, bool wait);
    i16 result() const { return result_; } // RC_BUSY: it has a stream

private:
    Channel channel_;
    i16 result_;
};

// The next record of a stream that an earlier call opened (sessions.h). One that has begun is waited for
// without a limit, as its rest would be taken for the next one.
struct StreamRecord {
    i16 result; // RC_OK, also at an end; RC_NOT_READY when none has begun
    u32 bytes;  // less than the record has: the stream ended within it, or before it
    u16 end;    // StreamEnd
};
StreamRecord read_stream_record(HandleRecord& record, const Question& stream, std::span<std::byte> room);

} // namespace kalep
