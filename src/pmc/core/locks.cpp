#include "pmc/core/locks.h"

#include <array>
#include <cstdio>
#include <mutex>
#include <utility>

#include "core/handle_record.h"
#include "core/link/views.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u32 LOOK_AT_SIMULATOR = 1000; // milliseconds between two looks while waiting

struct PmcLock {
    platform::NamedMutex mutex;
    HandleRecord* owner = nullptr;
    u32 depth = 0;
};

struct NodeLocks {
    PmcLock window;
    PmcLock general[2]; // by PmcGeneralLock
};

constinit Permanent<std::array<NodeLocks, MAX_NODES>> locks;

// Guards owners and depths, as waiting threads look whom they wait for.
constinit Permanent<std::recursive_mutex> owners;

void create(PmcLock& lock, const char* kind, u16 node, int slot)
{
    char name[48];
    std::snprintf(name, sizeof name, "ZavorPmcLib%sMutex_%d_%d", kind, node, slot);
    if (!lock.mutex) lock.mutex = platform::NamedMutex::create(name);
}

void own(PmcLock& lock, HandleRecord& record, bool abandoned)
{
    const std::lock_guard guard(*owners);
    if (abandoned) lock.depth = 0;
    if (lock.depth++ == 0) lock.owner = &record;
}

bool owner_lost_connection(const PmcLock& lock)
{
    const std::lock_guard guard(*owners);
    return lock.owner && lock.owner->call.pending_error;
}

i16 take(HandleRecord& record, PmcLock& lock, bool wait)
{
    if (!lock.mutex) return RC_SYSTEM;
    for (u32 patience = 0;; patience = LOOK_AT_SIMULATOR) {
        const platform::Lock outcome = lock.mutex.lock(patience);
        switch (outcome) {
        case platform::Lock::obtained:
        case platform::Lock::abandoned:
            own(lock, record, outcome == platform::Lock::abandoned);
            return RC_OK;
        case platform::Lock::failed:
            return RC_SYSTEM;
        case platform::Lock::timed_out:
            if (!wait || owner_lost_connection(lock)) return RC_BUSY;
            if (!simulator_lives(record.node)) return RC_SIMULATOR_GONE;
        }
    }
}

void release(PmcLock& lock)
{
    {
        const std::lock_guard guard(*owners);
        if (--lock.depth == 0) lock.owner = nullptr;
    }
    lock.mutex.release();
}

void give_out(HandleRecord& record, PmcLock& lock)
{
    u32 depth = 0;
    {
        const std::lock_guard guard(*owners);
        if (lock.owner != &record) return;
        lock.owner = nullptr;
        std::swap(depth, lock.depth);
    }
    while (depth--) lock.mutex.release();
}

PmcLock& window(const HandleRecord& record)
{
    return (*locks)[record.node].window;
}

PmcLock& general(const HandleRecord& record, PmcGeneralLock slot)
{
    return (*locks)[record.node].general[static_cast<int>(slot)];
}

} // namespace

void pmc_create_node_mutexes(u16 node)
{
    NodeLocks& created = (*locks)[node];
    create(created.window, "Window", node, 0);
    create(created.general[0], "General", node, 0);
    create(created.general[1], "General", node, 1);
}

i16 pmc_lock_window(HandleRecord& record, bool wait)
{
    return take(record, window(record), wait);
}
void pmc_release_window_mutex(HandleRecord& record)
{
    release(window(record));
}

i16 pmc_lock_general(HandleRecord& record, PmcGeneralLock slot, bool wait)
{
    return take(record, general(record, slot), wait);
}
void pmc_release_general_mutex(HandleRecord& record, PmcGeneralLock slot)
{
    release(general(record, slot));
}

void pmc_giveout_node_mutex_impl(HandleRecord& record)
{
    give_out(record, window(record));
    give_out(record, general(record, PmcGeneralLock::objects));
    give_out(record, general(record, PmcGeneralLock::consistent_reads));
}

} // namespace kalep
