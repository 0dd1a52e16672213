#include "core/handle/handles.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <thread>

#include "core/handle/connect.h"
#include "core/handle/frame.h"
#include "core/handle/library.h"
#include "core/handle/node_info.h"
#include "core/handle/nodes.h"
#include "core/link/channels.h"
#include "core/node_work_area.h"
#include "core/permanent.h"
#include "core/pmc/work_areas.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constinit std::array<HandleRecord, MAX_HANDLES> table{};
constinit std::array<PmcHandleWorkArea, MAX_HANDLES> pmc_areas{};

constinit Permanent<std::recursive_mutex> library_lock;
std::atomic<bool> orphans_left; // a thread ended while another one held the lock

void free_place(HandleRecord& record)
{
    record.call.owner_thread = 0;
    record.call.busy = false;
    record.call.orphaned = false;
    record.call.in_use = false;
}

void close_without_waiting(HandleRecord& record)
{
    close_connection(record, Drain::no);
    free_place(record);
}

HandleRecord* claim_place(u16 node)
{
    const auto free =
        std::ranges::find_if(table, [](const HandleRecord& record) { return !record.call.in_use; });
    if (free == table.end()) return nullptr;
    HandleRecord& record = *free;
    record.pmc_handle_area = &pmc_areas[free - table.begin()];
    record.node = node;
    record.call = {};
    record.call.owner_thread = platform::thread_id();
    record.call.in_use = true;
    record.call.busy = true;
    return &record;
}

i16 open_and_check(HandleRecord& record)
{
    if (i16 failed = open_connection(record)) return failed;
    if (i16 gone = check_node_connection(record)) {
        close_connection(record, Drain::no);
        record.call.pending_error = gone;
        release_handle_on_error(record);
        return gone;
    }
    set_node_connected(record.node, true);
    return RC_OK;
}

i16 claim_and_connect(u16 node, bool last_turn, HandleRecord*& claimed)
{
    if (i16 busy = prepare_connect(node)) return busy;
    HandleRecord* record = claim_place(node);
    if (!record) return RC_BAD_HANDLE;
    const i16 result = connect_record(*record, last_turn);
    if (result != RC_OK) {
        free_place(*record);
        return result;
    }
    claimed = record;
    return RC_OK;
}

// The process ends, and a thread that was stopped holds a lock that every call may need.
bool would_hang()
{
    if (!platform::process_ends()) return false;
    const std::unique_lock lock(*library_lock, std::try_to_lock); // nobody else is left who could take it
    return !lock || !pmc_configuration_is_free();
}

} // namespace

LibraryLock::LibraryLock() : lock_(*library_lock)
{
    if (orphans_left.exchange(false))
        for (HandleRecord& record : table)
            if (record.call.in_use && record.call.orphaned) close_without_waiting(record);
}

std::span<HandleRecord> handle_table()
{
    return table;
}

HandleRecord* get_handle_record(u16 handle)
{
    const u16 index = handle - 1;
    if (index >= MAX_HANDLES || would_hang()) return nullptr;
    HandleRecord& record = table[index];
    // The system may give the number of an ended thread to this one.
    const bool usable =
        record.call.in_use && !record.call.orphaned && record.call.owner_thread == platform::thread_id();
    return usable ? &record : nullptr;
}

i16 prepare_connect(u16 node)
{
    if (i16 busy = forget_ended_simulator()) return busy;
    return !get_node_connected(node) && call_runs(node) ? RC_BUSY : RC_OK;
}

i16 until_connected(FunctionRef<i16(bool last_turn)> connect)
{
    using std::chrono::steady_clock;
    if (platform::process_ends()) return RC_BAD_HANDLE;
    const auto end = steady_clock::now() + CONNECT_WAIT;
    for (int turn = 1;; ++turn) {
        const bool last_turn = turn >= CONNECT_TURNS && steady_clock::now() >= end;
        {
            const LibraryLock lock;
            give_back_left_channels();
            const i16 result = connect(last_turn);
            if (result != RC_BUSY || last_turn) return result;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1)); // others get the lock
    }
}

i16 connect_record(HandleRecord& record, bool last_turn)
{
    record.first_connection = !get_node_connected(record.node);
    record.node_ready = false;
    NodeInfoFill fill(record.node);
    if (fill.is_of_others() && !last_turn) return RC_BUSY;
    const i16 result = open_and_check(record);
    fill.finish(record, result);
    return result;
}

i16 allocate_handle(i32 node, u16* handle)
{
    if (i16 failed = initialisation_error()) return failed;
    if (node < 0 || node >= MAX_NODES) return RC_NO_SHARED_MEMORY;
    if (!handle) return RC_DATA;
    volatile u16& room = *handle;
    room = u16{room}; // a wrong pointer shows before anything is taken

    HandleRecord* record = nullptr;
    const auto connect = [&](bool last_turn) {
        return claim_and_connect(static_cast<u16>(node), last_turn, record);
    };
    if (i16 failed = until_connected(connect)) return failed;
    read_libopt_registry(*record);
    record->call.handle_value = static_cast<u16>(record - table.data() + 1);
    record->call.capability = record->node_work_area->system.capability_word & 1;
    *handle = record->call.handle_value;
    record->call.busy = false;
    return RC_OK;
}

i16 free_handle(u16 handle)
{
    HandleRecord* record = get_handle_record(handle);
    if (!record) return RC_BAD_HANDLE;
    framed<finish_work>(handle);
    LibraryLock lock;
    close_connection(*record, Drain::yes);
    free_place(*record);
    if (node_open_count(record->node) == 0) close_node_info(record->node);
    return RC_OK;
}

void close_handles_of_thread(u32 thread)
{
    // The thread that holds the lock may be waiting for this one to end: then the next holder closes them.
    const std::unique_lock lock(*library_lock, std::try_to_lock);
    for (HandleRecord& record : table) {
        if (!record.call.in_use || record.call.owner_thread != thread) continue;
        if (lock) {
            close_without_waiting(record);
        } else {
            record.call.orphaned = true;
            orphans_left = true;
        }
    }
    abandon_channels_of_thread(thread);
}

void close_all_handles()
{
    for (HandleRecord& record : table)
        if (record.call.in_use) close_without_waiting(record);
}

} // namespace kalep
