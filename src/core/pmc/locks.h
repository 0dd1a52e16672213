// The PMC locks of a node, shared by all processes that use it.
#pragma once

#include "core/types.h"

namespace kalep
{

struct HandleRecord;
struct NodeLock;
class Patience;

// In the order in which they are taken, after all locks of the library (link/channels.h).
enum class PmcLock {
    objects,          // around the tables of permissions, also while the PMC is asked for one
    mailbox,          // around a whole exchange through it
    consistent_reads, // nobody takes it: copy_shared (link/views.h) reads each value in one access
};

void pmc_create_node_mutexes(u16 node); // those that do not exist yet; they live as long as the library
void pmc_close_node_mutexes();          // of all nodes

// A lock held for the length of a block. Its thread may take it again meanwhile.
class PmcLocked
{
public:
    PmcLocked(HandleRecord& record, PmcLock lock); // waits for it as long as for an answer
    PmcLocked(HandleRecord& record, PmcLock lock, Patience& patience);
    ~PmcLocked();
    PmcLocked(const PmcLocked&) = delete;

    // RC_OK; not held: RC_BUSY when it stayed taken, RC_SIMULATOR_GONE when the simulator ended while
    // waiting, RC_SYSTEM.
    i16 result() const { return result_; }
    bool is_inner() const; // its thread held the lock already

private:
    NodeLock& lock_;
    i16 result_;
};

// Releases what the record still holds: a call can end without its destructors.
void pmc_giveout_node_mutex_impl(HandleRecord& record);

} // namespace kalep
