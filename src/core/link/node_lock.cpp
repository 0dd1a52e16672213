#include "core/link/node_lock.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <vector>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/permanent.h"

namespace kalep
{

namespace
{

constexpr u32 LOOK_AT_SIMULATOR = 100; // milliseconds between two looks while waiting

// The waits of this process. Threads that have a stream open keep its channel, so that two of them may wait
// for each other.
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

i16 NodeLock::take(HandleRecord& record, u32 milliseconds)
{
    platform::Lock lock = mutex.lock(0);
    std::optional<Wait> wait;
    if (lock == platform::Lock::timed_out && milliseconds > 0) wait.emplace(*this);
    for (u32 left = milliseconds; lock == platform::Lock::timed_out;) {
        if (left == 0) return RC_BUSY;
        if (!simulator_lives(record.node)) return RC_SIMULATOR_GONE;
        if (wait->is_mutual()) return RC_BUSY;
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
