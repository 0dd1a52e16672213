// The PMC locks of a node, shared by all processes that use it. A lock belongs to the thread that took it,
// which may take it again.
#pragma once

#include "core/types.h"

namespace kalep
{

struct HandleRecord;

void pmc_create_node_mutexes(u16 node); // those that do not exist yet; they live as long as the process

// ---- Taking and releasing ----------------------------------------------------------------------------
// RC_OK; RC_BUSY when the lock is taken and the call does not wait, or when it would wait for a handle that
// has lost its connection; RC_SIMULATOR_GONE when the simulator ended meanwhile; RC_SYSTEM.

// The window lock is held for a whole exchange through the PMC's mailbox.
i16 pmc_lock_window(HandleRecord& record, bool wait);
void pmc_release_window_mutex(HandleRecord& record);

enum class PmcGeneralLock {
    objects,          // around every search of the object tables
    consistent_reads, // around reads of values that take several accesses
};
i16 pmc_lock_general(HandleRecord& record, PmcGeneralLock slot, bool wait);
void pmc_release_general_mutex(HandleRecord& record, PmcGeneralLock slot);

// Releases what the record still holds.
void pmc_giveout_node_mutex_impl(HandleRecord& record);

} // namespace kalep
