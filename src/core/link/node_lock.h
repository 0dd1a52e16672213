// A lock of a node, shared by all processes that use it: a channel, or one of the PMC's.
#pragma once

#include <atomic>

#include "core/types.h"
#include "platform/platform.h"

namespace kalep
{

struct HandleRecord;
class Patience;

// Belongs to the thread that took it, which may take it again. The thread that holds the mutex writes the
// rest, but anybody may take the owner away: the lock is left then, and its thread gives it back when a
// call of its own ends or begins.
struct NodeLock {
    platform::NamedMutex mutex;
    std::atomic<HandleRecord*> owner = nullptr; // the handle of this process that took it first
    std::atomic<u32> thread = 0;                // 0 also after the end of a thread that held it
    u32 depth = 0;                              // how often the thread took it
    std::atomic<u32> kept = 0;                  // one of these times is a stream's, which goes on: its number
    bool abandoned = false;                     // whoever held it before ended without releasing it
    bool is_new = false;                        // no process knows who held it before

    // Waits as long as the patience lasts, and `longest` milliseconds at most. RC_OK; RC_BUSY when it stayed
    // taken; RC_SIMULATOR_GONE when the simulator ended while waiting; RC_SYSTEM.
    i16 take(HandleRecord& record, Patience& patience, u32 longest = platform::NO_LIMIT);
    void release();     // nothing in a thread that doesn't hold it
    void release_all(); // however often the thread has taken it
    // All that the record holds. True when that was left to another thread.
    bool give_back(HandleRecord& record);

    bool is_left() const { return !owner && thread != 0; }
};

} // namespace kalep
