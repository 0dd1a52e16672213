// The table of handles, and the lock that guards it.
#pragma once

#include <mutex>
#include <span>

#include "core/function_ref.h"
#include "core/handle_record.h"

namespace kalep
{

inline constexpr int MAX_HANDLES = 1024;

// Held while handles are claimed, marked and freed. Recursive.
class LibraryLock
{
public:
    LibraryLock();

private:
    std::unique_lock<std::recursive_mutex> lock_;
};

std::span<HandleRecord> handle_table(); // every place, in use or not

// The record of a handle that the calling thread may use; null for every other value, and if its call would
// hang.
HandleRecord* get_handle_record(u16 handle);

// ---- Connecting --------------------------------------------------------------------------------------
// Takes turns for some seconds while others keep the queues that a connect needs (RC_BUSY). Each has the
// library lock for itself, but not the time in between: who has to give a queue back may be waiting for the
// lock. RC_BAD_HANDLE once the process ends.
i16 until_connected(FunctionRef<i16(bool last_turn)> connect);

// Both in one turn, for a place of the table or a record that a caller brings.

i16 prepare_connect(u16 node); // RC_BUSY while calls run that a new connection would disturb
i16 connect_record(HandleRecord& record, bool last_turn);

// ---- Bodies of the handle functions ------------------------------------------------------------------

i16 allocate_handle(i32 node, u16* handle);
i16 free_handle(u16 handle);

// ---- Load, thread end, unload ------------------------------------------------------------------------

void close_handles_of_thread(u32 thread);
void close_all_handles();

} // namespace kalep
