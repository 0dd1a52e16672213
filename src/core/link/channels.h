// Channels order what threads and programs do at the queues and windows that they share, and calls wait for
// them, and for the controller, only as long as their handle wants.
//
// A window in shared memory that several handles use has a channel, too: hold it by its lock code, write with
// kwrite and read with kread_direct, and wait for the controller:
//
//     const auto answered = [&] { return is_answered(record); };
//     const i16 in_vain = wait_for_answer(Patience::up_to(record, 3000), answered);
#pragma once

#include "core/link/queues.h"

namespace kalep
{

struct HandleRecord;

// ---- Patience ----------------------------------------------------------------------------------------

// How long a request waits: for the channel or the lock that it needs, and then for the answer. Without a
// limit, unless the handle's time-out is switched on (LIBOPT_REQUEST_TIMING), which begins anew with each
// request of a call. A handle that closes waits for some seconds at most, and no more once it has waited in
// vain.
class Patience
{
public:
    explicit Patience(HandleRecord& record, bool by_timeout = true);
    static Patience endless(HandleRecord& record) { return Patience(record, false); } // whatever the time-out
    // For a handshake that has a limit of its own; RC_TIMEOUT after it. With 0 it only tries.
    static Patience up_to(HandleRecord& record, u32 milliseconds);
    static Patience to_drain(HandleRecord& record) { return up_to(record, 2000); }

    // After an unanswered poll: sleeps, and looks at the simulator. RC_OK: poll again; else what the call
    // answers that waited in vain.
    i16 sleep(u32 milliseconds = 1);
    i16 nap(); // a tenth of a millisecond

    u32 left() const { return left_; } // milliseconds; platform::NO_LIMIT
    void spend(u32 milliseconds);      // waited somewhere else

private:
    i16 look();

    HandleRecord& record_;
    bool tells_timeout_; // by RC_TIMEOUT instead of RC_BUSY
    u32 left_;
    u32 looked_at_; // the clock, in ticks
};

// Asks a busy controller again, once a millisecond.
template <typename Done>
i16 try_until(Patience patience, Done done)
{
    while (!done())
        if (i16 in_vain = patience.sleep()) return in_vain;
    return RC_OK;
}

// Only looks, without a request: often at first, as most answers come at once.
template <typename Answered>
i16 wait_for_answer(Patience patience, Answered answered)
{
    constexpr int NAPS = 10;
    for (int naps = 0; naps < NAPS; ++naps) {
        if (answered()) return RC_OK;
        if (i16 in_vain = patience.nap()) return in_vain;
    }
    return try_until(patience, answered);
}

// What was answered counts only if the simulator still lives: a successor clears the queues, and what was on
// its way then looks answered. RC_SIMULATOR_GONE, or the result.
i16 if_simulator_lives(const HandleRecord& record, i16 result);

// Cancels what the entry works on, so that others can use it. Drain::yes: and waits until the controller has
// let go of it, for 2 seconds at most.
void free_entry(HandleRecord& record, KernelQueueEntry& entry, Drain drain);

// ---- Channels ----------------------------------------------------------------------------------------
// A channel is one lane and kind of a node. Its named mutex orders all handles of all processes; it belongs
// to the thread that took it, which may take it again. A stream keeps its channel from one call to the next.
//
// Who gives a channel back:
//
//     the call returns, or gives up               its Channel, once the request is answered or cancelled
//     the stream that kept it ends                whoever ends the stream (give_back_channel)
//     the call is aborted, or the handle closes   release_channels, which cancels what was posted
//     the program leaves the call                 the same, but older streams go on
//     the simulator ends                          every thread when its call ends or begins (leave_channels)
//     the thread or the program is killed         whoever takes it next: lock_channel cancels what was posted
//
// The order of locks: the library lock, the mutex of the node information, channels, the locks of the PMC. A
// thread with an open stream can't keep to it, as it brings its channel into every call. So nobody who holds
// the library lock waits for another thread or program without a limit, and who has a stream open waits for
// some seconds at most for another channel. The controller alone can keep the first connect waiting without
// a limit (handle/connect.h).

inline constexpr int CHANNEL_LANES = 8; // the last three have no queues
inline constexpr int CHANNEL_KINDS = 5;

// What programs share without a lock code has a kind of its own in this lane. Lock codes take the first two.
inline constexpr int MEMORY_LANE = 5;
enum : int { WORD_TRANSFERS = 2, KEY_PRESSES = 3 };

bool create_channel_locks(u16 node); // once; they live as long as the library is loaded
void close_channel_locks();          // of all nodes

// RC_OK; RC_BUSY when it stays taken; RC_SIMULATOR_GONE when the simulator ended while waiting; RC_SYSTEM.
// Without `wait` it only tries.
i16 lock_channel(HandleRecord& record, int lane, int kind, bool wait, Patience& patience);
i16 lock_channel(HandleRecord& record, int lane, int kind, bool wait);
void unlock_channel(HandleRecord& record, int lane, int kind); // once; nothing in a thread without it

// What a record has begun and goes on with belongs to it only as long as its channel does. That ends with the
// thread that took it, and when others take it away.
bool has_channel(const HandleRecord& record, int lane, int kind);

// Streams are numbered as they begin, in the whole process.
u32 latest_stream();

// All that the record holds, and what it posted there. Streams up to the number `older` go on.
void release_channels(HandleRecord& record, Drain drain, u32 older = 0);

// Only the thread that took a channel can release it. When another one gives it back, or the node is lost, it
// is left: it has no owner any more, and its thread releases it when a call of its own ends or begins.
void give_back_channel(HandleRecord& record, int lane, int kind); // that a stream of the record kept
void leave_channels(u16 node);
void give_back_left_channels();              // of the calling thread; costs nothing when there are none
void abandon_channels_of_thread(u32 thread); // which ends: whoever takes them next finds them abandoned

// Shared memory that several functions use is guarded by the channel of a lock code. Its kind is bit 15 of
// the code. It belongs to one handle, in all threads: the thread's other handles find it taken, too.
int lane_of_code(u32 code);
i16 lock_channel(HandleRecord& record, u16 code, bool wait);
// However often the handle has taken it; nothing when it hasn't.
void unlock_channel(HandleRecord& record, u16 code);
bool has_channel(const HandleRecord& record, u16 code);

// A channel held for the length of a block.
class Channel
{
public:
    Channel(HandleRecord& record, int lane, int kind, bool wait, Patience& patience)
        : record_(record), lane_(lane), kind_(kind), result_(lock_channel(record, lane, kind, wait, patience))
    {
    }
    Channel(HandleRecord& record, int lane, int kind, bool wait)
        : record_(record), lane_(lane), kind_(kind), result_(lock_channel(record, lane, kind, wait))
    {
    }
    Channel(HandleRecord& record, u16 code, bool wait)
        : record_(record), lane_(lane_of_code(code)), kind_(code >> 15),
          result_(lock_channel(record, code, wait))
    {
    }
    ~Channel()
    {
        if (result_ == RC_OK && !kept_) unlock_channel(record_, lane_, kind_);
    }
    Channel(const Channel&) = delete;

    i16 result() const { return result_; }
    void keep(); // until somebody gives it back; it belongs to the handle from now on

private:
    HandleRecord& record_;
    int lane_, kind_;
    i16 result_;
    bool kept_ = false;
};

} // namespace kalep
