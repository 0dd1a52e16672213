#include "core/link/stream.h"

#include "core/link/gateway.h"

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

} // namespace kalep
