#include "core/link/node_lock.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <vector>

#include "core/handle_record.h"
#include "core/link/channels.h"
#include "core/link/views.h"
#include "core/permanent.h"

namespace kalep
{

namespace
{

// Milliseconds.
constexpr u32 LOOK_AT_SIMULATOR = 100; // between two looks while waiting
constexpr u32 WAIT_FOR_LEFT = 3000;    // for a lock whose thread may never call again

// The waits of this process. Threads that have a stream open keep its channel, so that two of them may wait
// for each other. Between two programs, the limit in lock_channel ends such a deadlock.
struct ThreadWait {
    u32 thread;
    const NodeLock* lock;
};
constinit Permanent<std::recursive_mutex> mutex_of_waits;
constinit Permanent<std::vector<ThreadWait>> waits;

class Wait
{
public:
    explicit Wait(const NodeLock& lock)
    {
        const std::lock_guard guard(*mutex_of_waits);
        waits->push_back({thread_, &lock});
    }
    ~Wait() { end(); }
    Wait(const Wait&) = delete;

    // Whether it can't end by itself. It has ended then, so that only one of the threads gives up.
    bool is_mutual()
    {
        const std::lock_guard guard(*mutex_of_waits);
        u32 holder = thread_;
        for (std::size_t steps = waits->size(); steps > 0; --steps) {
            const auto wait = std::ranges::find(*waits, holder, &ThreadWait::thread);
            if (wait == waits->end()) return false;
            holder = wait->lock->thread;
            if (holder != thread_) continue;
            end();
            return true;
        }
        return false;
    }

private:
    void end()
    {
        const std::lock_guard guard(*mutex_of_waits);
        std::erase_if(*waits, [&](const ThreadWait& wait) { return wait.thread == thread_; });
    }

    const u32 thread_ = platform::thread_id();
};

} // namespace

i16 NodeLock::take(HandleRecord& record, Patience& patience, u32 longest)
{
    platform::Lock lock = mutex.lock(0);
    std::optional<Wait> wait;
    for (u32 waited = 0; lock == platform::Lock::timed_out;) {
        const u32 time_left = patience.left();
        if (time_left == 0 || waited >= (is_left() ? std::min(longest, WAIT_FOR_LEFT) : longest))
            return RC_BUSY;
        if (owner == &record && thread != 0) return RC_BUSY; // its own stream, from another thread
        if (!simulator_lives(record.node)) return RC_SIMULATOR_GONE;
        if (!wait) wait.emplace(*this);
        if (wait->is_mutual()) return RC_BUSY;
        const u32 turn = std::min(time_left, LOOK_AT_SIMULATOR);
        lock = mutex.lock(turn);
        patience.spend(turn);
        waited += turn;
    }
    if (lock == platform::Lock::failed) return RC_SYSTEM;

    abandoned = lock == platform::Lock::abandoned;
    if (abandoned || thread != platform::thread_id()) {
        depth = 0;
        kept = 0;
        owner = &record;
        thread = platform::thread_id();
    }
    ++depth;
    return RC_OK;
}

void NodeLock::release()
{
    if (thread != platform::thread_id()) return;
    if (--depth == 0) {
        kept = 0;
        thread = 0;
        owner = nullptr;
    }
    mutex.release();
}

void NodeLock::release_all()
{
    while (thread == platform::thread_id()) release();
}

bool NodeLock::give_back(HandleRecord& record)
{
    if (owner == &record) release_all();
    HandleRecord* expected = &record;
    return owner.compare_exchange_strong(expected, nullptr);
}

} // namespace kalep
