#include "core/handle/nodes.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "core/handle/connect.h"
#include "core/handle/handles.h"
#include "core/handle/node_info.h"
#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/taking.h"
#include "core/link/views.h"
#include "core/node_work_area.h"
#include "core/pmc/permissions.h"
#include "core/pmc/work_areas.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

struct Node {
    bool connected;
    i32 open_count;
    NodeWorkArea* work_area;
    u32 connections_lost;
    i32 guest_calls;
};
constinit std::array<Node, MAX_NODES> nodes{};

Node& node_of(const HandleRecord& record)
{
    return nodes[record.node];
}

// What every new handle starts with. Of what its place held, only what the claim wrote stays.
void reset_record(HandleRecord& record)
{
    record = {.pmc_handle_area = record.pmc_handle_area,
              .call = record.call,
              .node = record.node,
              .first_connection = record.first_connection};
    record.path_no = 1;
    select_path(record);
    record.node_ready = true;
    record.lock_wait = true;
    record.lane_count = QUEUE_LANES;
    reset_options(record.options);
    record.code_page = platform::ansi_code_page();
    record.sysinfo_flag = 1;
}

// The node's block comes zeroed from the system, so that parts never used cost no memory.
bool alloc_node_blocks(HandleRecord& record)
{
    node_of(record).work_area = static_cast<NodeWorkArea*>(std::calloc(1, sizeof(NodeWorkArea)));
    record.node_work_area = node_of(record).work_area;
    return record.node_work_area != nullptr;
}

void free_node_blocks(HandleRecord& record)
{
    std::free(node_of(record).work_area);
    node_of(record).work_area = nullptr;
    record.node_work_area = nullptr;
}

i16 connect_guarded(HandleRecord& record)
{
    i16 result = RC_SIMULATOR_GONE;
    platform::guarded([&] { result = node_connect(record); });
    if (!simulator_lives(record.node)) result = RC_SIMULATOR_GONE;
    if (result != RC_OK) {
        release_node_locks(record, Drain::yes);
        pmc_release_node_work_area(&record);
    }
    return result;
}

// The first handle of the node: its blocks, its locks, its facts.
i16 open_node(HandleRecord& record)
{
    if (!alloc_node_blocks(record)) return RC_SYSTEM;
    if (!create_channel_locks(record.node)) {
        free_node_blocks(record);
        return RC_SYSTEM;
    }
    pmc_initialize_node_mutex(&record);
    const i16 result = connect_guarded(record);
    if (result != RC_OK) free_node_blocks(record);
    return result;
}

// Another handle of an open node, which may have lost its connection.
i16 join_node(HandleRecord& record)
{
    record.node_work_area = node_of(record).work_area;
    pmc_initialize_handle_work_area(&record);
    if (!record.first_connection) {
        ask_again(record);
        return RC_OK;
    }

    pmc_release_node_work_area(&record);
    std::memset(record.node_work_area, 0, sizeof(NodeWorkArea));
    return connect_guarded(record);
}

i16 open_handle_record(HandleRecord& record)
{
    reset_record(record);
    if (!simulator_lives(record.node)) return RC_SIMULATOR_GONE;

    Node& node = node_of(record);
    ++node.open_count;
    const i16 result = node.open_count == 1 ? open_node(record) : join_node(record);
    if (result != RC_OK) {
        --node.open_count;
        record.node_work_area = nullptr;
    }
    return result;
}

} // namespace

bool get_node_connected(u16 node)
{
    return nodes[node].connected;
}
void set_node_connected(u16 node, bool connected)
{
    nodes[node].connected = connected;
}
i32 node_open_count(u16 node)
{
    return nodes[node].open_count;
}

void release_node_locks(HandleRecord& record, Drain drain, u32 older_streams)
{
    pmc_giveout_node_mutex(&record);
    close_windows(record, drain);
    release_channels(record, drain, older_streams);
    if (!older_streams) record.dnc.path = 0; // others may feed the path now
    if (record.call.pending_error != RC_OK) forget_transfers(record, drain);
}

i16 open_connection(HandleRecord& record)
{
    if (i16 failed = attach_views(record.node)) return failed;
    if (i16 failed = open_handle_record(record)) {
        detach_views();
        return failed;
    }
    record.node_work_area->open_word_a = 3;
    record.node_work_area->open_word_b = 0;
    return RC_OK;
}

i16 finish_work(HandleRecord& record)
{
    record.closing = Closing::waits;
    pmc_notify_handle_close(&record);
    cancel_transfers(record);
    release_node_locks(record, Drain::yes);
    if (nodes[record.node].open_count == 1) { // nobody can collect them
        leave_sessions(record);
        release_left_sessions(record);
    }
    end_transfers(record);
    pay_debts(record);
    const Closing of_controller = std::exchange(record.closing, Closing::waits); // the PMC may still listen
    pmc_return_left_objects(record);
    record.closing = of_controller;
    return RC_OK;
}

void close_connection(HandleRecord& record, Drain drain)
{
    pmc_notify_handle_close(&record);
    release_node_locks(record, drain);
    forget_transfers(record, drain);
    leave_debts(record);
    leave_sessions(record);
    if (--node_of(record).open_count == 0) {
        release_all_sessions(record, drain);
        pmc_release_node_work_area(&record);
        free_node_blocks(record);
    }
    record.node_work_area = nullptr;
    detach_views();
}

void lose_node(u16 node, i16 error)
{
    LibraryLock lock;
    set_node_connected(node, false);
    ++nodes[node].connections_lost;
    leave_channels(node);
    give_back_left_channels();
    invalidate_node_info(node);
    for (HandleRecord& record : handle_table()) {
        if (!record.call.in_use || record.node != node) continue;
        if (record.call.pending_error == RC_OK) record.call.pending_error = error;
        release_all_sessions(record, Drain::no);
    }
}

bool call_runs(u16 node)
{
    const auto runs = [&](const HandleRecord& record) {
        return record.call.in_use && record.call.busy && record.node == node;
    };
    return nodes[node].guest_calls > 0 || std::ranges::any_of(handle_table(), runs);
}

i16 forget_ended_simulator()
{
    if (!attached_simulator_ended()) return RC_OK;
    if (call_runs(attached_node())) return RC_BUSY;
    lose_node(attached_node(), RC_SIMULATOR_GONE);
    return RC_OK;
}

u32 connections_lost(u16 node)
{
    return nodes[node].connections_lost;
}

void begin_guest_call(u16 node)
{
    const LibraryLock lock;
    ++nodes[node].guest_calls;
}

void end_guest_call(u16 node)
{
    const LibraryLock lock;
    --nodes[node].guest_calls;
}

} // namespace kalep
