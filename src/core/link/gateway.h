// The request gateway: the one road on which bodies ask the simulated controller for something. Most of them
// take it through ask.h.
#pragma once

#include <optional>

#include "core/link/queues.h"

namespace kalep
{

struct HandleRecord;

// ---- Requests ----------------------------------------------------------------------------------------

// Posts the request, waits for its answer and turns the answer's status into a result. Its own results:
// RC_BUSY, RC_TIMEOUT, RC_LENGTH (more data than a request holds), RC_SYSTEM, RC_SIMULATOR_GONE.
i16 kernel_request_sync(HandleRecord& record, KernelRequest& request, RequestData& data);

// The queue lane that a request takes.
int request_lane(const HandleRecord& record, const KernelRequest& request);

// ---- Channels ----------------------------------------------------------------------------------------
// A channel is one lane and kind of a node. Its named mutex orders all handles of all processes; it belongs to
// the thread that took it.

inline constexpr int CHANNEL_LANES = 8;
inline constexpr int CHANNEL_KINDS = 5;

bool create_channel_locks(u16 node);
void close_channel_locks(u16 node);

// RC_OK; RC_BUSY when it is taken and the call does not wait; RC_SIMULATOR_GONE when the simulator ended while
// waiting.
i16 lock_channel(HandleRecord& record, int lane, int kind, bool wait);
void unlock_channel(HandleRecord& record, int lane, int kind);

void release_channels(HandleRecord& record);                // every channel that the record still holds
bool channels_held_by_others(const HandleRecord& record);   // by handles of this process

// A channel held for the length of a block.
class Channel
{
public:
    Channel(HandleRecord& record, int lane, int kind, bool wait)
        : record_(record), lane_(lane), kind_(kind), result_(lock_channel(record, lane, kind, wait))
    {
    }
    ~Channel()
    {
        if (result_ == RC_OK && !kept_) unlock_channel(record_, lane_, kind_);
    }
    Channel(const Channel&) = delete;
    Channel& operator=(const Channel&) = delete;

    i16 result() const { return result_; }
    void keep() { kept_ = true; } // until somebody calls unlock_channel

private:
    HandleRecord& record_;
    int lane_, kind_;
    i16 result_;
    bool kept_ = false;
};

// Whether a request that outlives its call has the queue; the reason is also left in the record's
// lane_busy_state. The caller holds the channel.
enum class Taken { no, marked, by_session };
Taken queue_taken(HandleRecord& record, int lane, int kind);

// Flag 0x10 of writes and actions.
void set_class_flag(const HandleRecord& record, KernelRequest& request);

// ---- Waiting -----------------------------------------------------------------------------------------

enum class Wait { answered, timed_out, simulator_gone };

// How long a call waits for the controller: without a limit, unless the handle's time-out is switched on.
class Patience
{
public:
    Patience(const HandleRecord& record, bool timing); // without timing the time-out does not count
    static Patience to_drain(const HandleRecord& record); // 2 seconds for what a cancelled request leaves

    // After an unanswered poll: sleeps a millisecond. Nothing means: poll again.
    std::optional<Wait> sleep();

private:
    const HandleRecord& record_;
    bool limited_;
    bool by_ticks_;
    u32 limit_;   // milliseconds, or polls
    u32 started_; // ticks
    u32 looked_;  // ticks when the simulator was last seen alive
};

template <typename Answered>
Wait wait_for_answer(Patience patience, Answered answered)
{
    while (!answered())
        if (auto outcome = patience.sleep()) return *outcome;
    return Wait::answered;
}

// Cancels what the entry works on and waits a while for the kernel to let go.
void cancel_and_drain(const HandleRecord& record, KernelQueueEntry& entry);

// What a call answers that waited in vain.
i16 time_out_result(const HandleRecord& record);

} // namespace kalep
