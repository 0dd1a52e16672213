#include "core/link/node_lock.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/views.h"

namespace kalep
{

namespace
{
constexpr u32 LOOK_AT_SIMULATOR = 100; // milliseconds between two looks while waiting
}

i16 NodeLock::take(HandleRecord& record, u32 milliseconds)
{
    platform::Lock lock = mutex.lock(0);
    for (u32 left = milliseconds; lock == platform::Lock::timed_out;) {
        if (left == 0) return RC_BUSY;
        if (!simulator_lives(record.node)) return RC_SIMULATOR_GONE;
        const u32 turn = std::min(left, LOOK_AT_SIMULATOR);
        lock = mutex.lock(turn);
        if (milliseconds != platform::NO_LIMIT) left -= turn;
    }
    if (lock == platform::Lock::failed) return RC_SYSTEM;

    abandoned = lock == platform::Lock::abandoned;
    if (abandoned || thread != platform::thread_id()) {
        depth = 0;
        thread = platform::thread_id();
        owner = &record;
    }
    ++depth;
    return RC_OK;
}

void NodeLock::release()
{
    if (thread != platform::thread_id()) return;
    if (--depth == 0) {
        owner = nullptr;
        thread = 0;
    }
    mutex.release();
}

void NodeLock::give_back(HandleRecord& record)
{
    while (owner == &record && thread == platform::thread_id()) release();
    // Its thread has ended: whoever takes the lock next finds it abandoned.
    HandleRecord* left = &record;
    owner.compare_exchange_strong(left, nullptr);
}

} // namespace kalep
