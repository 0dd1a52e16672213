// A lock of a node, shared by all processes that use it: a channel, or one of the PMC's.
#pragma once

#include <atomic>

#include "core/types.h"
#include "platform/platform.h"

namespace kalep
{

struct HandleRecord;

// Belongs to the thread that took it, which may take it again. The thread that holds the mutex writes the
// rest; when it has ended, another one may take the owner away.
struct NodeLock {
    platform::NamedMutex mutex;
    std::atomic<HandleRecord*> owner = nullptr; // the handle of this process that took it first
    std::atomic<u32> thread = 0;
    u32 depth = 0;          // how often the thread took it
    bool abandoned = false; // whoever held it before ended without releasing it
    bool is_new = false;    // no process knows who held it before

    // Waits as long as it takes, or so many milliseconds; 0 only tries. RC_OK; RC_BUSY when it stayed taken;
    // RC_SIMULATOR_GONE when the simulator ended while waiting; RC_SYSTEM.
    i16 take(HandleRecord& record, u32 milliseconds = platform::NO_LIMIT);
    void release();                       // nothing in a thread that doesn't hold it
    void give_back(HandleRecord& record); // all that the record holds
};

} // namespace kalep
