// Whole transfers, in segments of any size.
#pragma once

#include <string>

#include <kalep/params.h>
#include <kalep/programs.h>

#include "support/machine.h"

namespace kalep::test
{

// Sends a text in segments and ends the download.
inline i16 download(Machine& machine, const std::string& text, u32 segment,
                    decltype(cnc_download3)* send = cnc_download3, decltype(cnc_dwnend3)* end = cnc_dwnend3)
{
    for (u32 sent = 0; sent < text.size();) {
        u32 count = std::min<u32>(segment, text.size() - sent);
        const i16 result = send(machine.handle(), &count, text.data() + sent);
        if (result == RC_OK)
            sent += count;
        else if (result == RC_NOT_READY)
            machine.controller.serve();
        else
            break;
    }
    return end(machine.handle());
}

// Reads everything in segments and ends the upload.
inline std::string upload(Machine& machine, u32 segment, decltype(cnc_upload3)* read = cnc_upload3,
                          decltype(cnc_upend3)* end = cnc_upend3)
{
    std::string text, buffer(segment, '#');
    i16 result = RC_OK;
    while (result != RC_END_OF_DATA) {
        u32 count = segment;
        result = read(machine.handle(), &count, buffer.data());
        if (result == RC_OK)
            text.append(buffer, 0, count);
        else if (result == RC_NOT_READY)
            machine.controller.serve();
        else if (result != RC_END_OF_DATA)
            return "result " + std::to_string(result);
    }
    EXPECT_EQ(end(machine.handle()), RC_OK);
    return text;
}

// A stream that stays open until the library ends it.
inline std::optional<simulator::Answer> open_stream(KernelQueueEntry& entry)
{
    if (stream_state(entry) == StreamState::not_yet) {
        entry.ring_read = entry.ring_write = 0;
        publish(entry.stream_state, i16{1});
    }
    if (stream_state(entry) == StreamState::ended) return simulator::Answer{};
    return {};
}

// A parameter that is being written, until somebody asks what became of it: other requests find their queue
// taken.
class RunningWrite
{
public:
    explicit RunningWrite(u16 handle) : handle_(handle)
    {
        const AsyncParamRecord parameter{.number = 9000};
        EXPECT_EQ(cnc_start_async_wrparam(handle_, &parameter), RC_OK);
        platform::sleep(1);
    }
    ~RunningWrite()
    {
        u16 result;
        EXPECT_EQ(cnc_end_async_wrparam(handle_, &result), RC_OK);
    }
    RunningWrite(const RunningWrite&) = delete;

private:
    u16 handle_;
};

} // namespace kalep::test
