#include "core/pmc/locks.h"

#include <array>
#include <cstdio>

#include "core/handle_record.h"
#include "core/link/channels.h"
#include "core/link/node_lock.h"
#include "core/permanent.h"

namespace kalep
{

namespace
{

// In the order of PmcLock.
struct LockName {
    const char* kind;
    int slot;
};
constexpr LockName NAMES[] = {{"General", 0}, {"Window", 0}, {"General", 1}};

using NodeLocks = std::array<NodeLock, std::size(NAMES)>;
constinit Permanent<std::array<NodeLocks, MAX_NODES>> locks;

} // namespace

void pmc_create_node_mutexes(u16 node)
{
    for (std::size_t i = 0; i < std::size(NAMES); ++i) {
        char name[48];
        std::snprintf(name, sizeof name, "ZavorPmcLib%sMutex_%d_%d", NAMES[i].kind, node, NAMES[i].slot);
        platform::NamedMutex& mutex = (*locks)[node][i].mutex;
        if (!mutex) mutex = platform::NamedMutex::create(name);
    }
}

void pmc_close_node_mutexes()
{
    for (NodeLocks& node : *locks)
        for (NodeLock& lock : node) lock.mutex = {};
}

PmcLocked::PmcLocked(HandleRecord& record, PmcLock lock, Patience& patience)
    : lock_((*locks)[record.node][static_cast<int>(lock)]), result_(lock_.take(record, patience))
{
}

PmcLocked::PmcLocked(HandleRecord& record, PmcLock lock)
    : lock_((*locks)[record.node][static_cast<int>(lock)]), result_([&] {
          Patience patience(record);
          return lock_.take(record, patience);
      }())
{
}

PmcLocked::~PmcLocked()
{
    if (result_ == RC_OK) lock_.release();
}

bool PmcLocked::is_inner() const
{
    return result_ == RC_OK && lock_.depth > 1;
}

void pmc_giveout_node_mutex_impl(HandleRecord& record)
{
    for (NodeLock& lock : (*locks)[record.node]) lock.give_back(record);
}

} // namespace kalep
