// The request gateway: the one road on which bodies ask the simulated controller for something. They take it
// through ask.h or sessions.h.
#pragma once

#include "core/link/ask.h"
#include "core/link/channels.h"

namespace kalep
{

struct HandleRecord;

// ---- Requests ----------------------------------------------------------------------------------------

KernelRequest request_of(const Question& question);
Reply reply_of(i16 result, const KernelRequest& request, u32 copied);

// Posts the request, waits for its answer and turns the answer's status into a result; a success copies the
// answer's data. Its own results: RC_BUSY, RC_TIMEOUT, RC_SYSTEM, RC_SIMULATOR_GONE.
i16 kernel_request_sync(HandleRecord& record, KernelRequest& request, std::span<const std::byte> sent,
                        Output answer, u32& copied);

// The queue lane that a request takes.
int request_lane(const HandleRecord& record, const KernelRequest& request);

// Whether a session has it or the kernel still works on it, so that requests are refused. For whoever holds
// its channel.
bool queue_is_taken(HandleRecord& record, int lane, int kind);
bool controller_works(HandleRecord& record, int lane, int kind); // for whatever path

// ---- Posting -----------------------------------------------------------------------------------------
// What all requests have in common until the kernel has them.

constexpr bool writes_or_acts(u16 command)
{
    return command_class(command) == 2 || command_class(command) == 3;
}

bool waits_for_channel(const HandleRecord& record, const KernelRequest& request);
void clear_answer(const HandleRecord& record, KernelRequest& request);

// A posted request with its channel, which is held as long as this lives.
struct Posting {
    int lane;
    Patience patience; // what the channel has left of it for the answer
    Channel channel;
    i16 result; // RC_OK: the kernel has the request
    bool refused_by_stream = false;
    KernelQueueEntry* entry = nullptr;

    Posting(HandleRecord& record, KernelRequest& request, std::span<const std::byte> sent, bool wait);
};

} // namespace kalep
