#include "core/link/stream.h"

namespace kalep
{

Stream::Stream(HandleRecord& record, const Question& question)
    : record_(record), question_(question), result_(stream_session_start(record, question)),
      open_(result_ == RC_OK)
{
}

i16 Stream::read_some(Output room, u32& bytes)
{
    const i16 in_vain = wait_for_answer(Patience(record_), [&] {
        u16 end;
        bytes = room.bytes.size();
        result_ = stream_read_segment(record_, question_, room.bytes.data(), bytes, end);
        return result_ != RC_NOT_READY;
    });
    if (in_vain) result_ = in_vain;
    return result_;
}

i16 Stream::read(Output whole)
{
    for (std::span rest = whole.bytes; !rest.empty();) {
        u32 bytes;
        if (read_some(rest, bytes) != RC_OK) break;
        rest = rest.subspan(bytes);
    }
    return result_;
}

Reply Stream::end()
{
    if (!open_) return {result_};
    open_ = false;
    return stream_session_end(record_, question_, Ending::cancel);
}

StreamQueue::StreamQueue(HandleRecord& record, const Question& stream, bool wait)
    : channel_(record, request_lane(record, request_of(stream)), stream.queue, wait),
      result_(channel_.result())
{
    if (result_ == RC_OK && queue_is_taken(record, request_lane(record, request_of(stream)), stream.queue))
        result_ = RC_BUSY;
}

StreamRecord read_stream_record(HandleRecord& record, const Question& stream, std::span<std::byte> room)
{
    StreamRecord read{};
    const i16 in_vain = wait_for_answer(Patience::endless(record), [&] {
        for (;;) {
            u32 size = room.size() - read.bytes;
            read.end = STREAM_OPEN;
            read.result = stream_read_segment(record, stream, room.data() + read.bytes, size, read.end);
            if (read.result == RC_OK) read.bytes += size;
            if (read.bytes == room.size() || read.end == STREAM_ENDED || read.end == STREAM_FINISHED)
                return true;
            if (read.result == RC_OK && size > 0) continue;
            const bool comes_later = read.result == RC_NOT_READY || read.end == STREAM_DRAINED;
            return !comes_later || read.bytes == 0;
        }
    });
    if (in_vain) read.result = in_vain;
    if (read.result == SESSION_ENDED) read.result = RC_OK; // `end` tells it
    return read;
}

} // namespace kalep
