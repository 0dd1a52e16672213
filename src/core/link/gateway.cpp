#include "core/link/gateway.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>

#include "core/handle_record.h"
#include "core/link/results.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u32 LOOK_AT_SIMULATOR = 1000; // milliseconds between two looks while waiting
constexpr u32 POLLS_WITHOUT_SECONDS = 10000;
constexpr u32 DRAIN_LIMIT = 2000;

// Writes that became reads of the same data, on nodes with request_remap.
struct Remap {
    u16 command, becomes;
};
constexpr Remap REMAPPED[] = {
    {0x2003, 0x1136}, {0x2008, 0x10B6}, {0x2017, 0x1137}, {0x208D, 0x10B7},
    {0x2128, 0x113B}, {0x2144, 0x1138}, {0x2145, 0x1139}, {0x2146, 0x113A},
};

// Writes and actions without flag 0x04.
constexpr u16 WITHOUT_FLAG04[] = {
    0x2021, 0x2022, 0x2023, 0x2024, 0x202D, 0x202E, 0x2030, 0x2074, 0x2075, 0x2076,
    0x2078, 0x2079, 0x208A, 0x208B, 0x208F, 0x20B0, 0x2112, 0x2115, 0x2149, 0x2238,
};

constexpr u8 FLAG04 = 0x04;
constexpr u8 FLAG10 = 0x10;
constexpr u16 NEVER_TIMES_OUT = 0x2094;

// Searches that tell a queue taken by a session from other reasons to be busy.
constexpr u16 SEARCHES[] = {0x200B, 0x200C, 0x200D};
constexpr u16 DETAIL_SESSION_RUNS = 6;

bool writes_or_acts(u16 command) { return command_class(command) == 2 || command_class(command) == 3; }

// ---- Channels ----------------------------------------------------------------------------------------

struct ChannelLock {
    platform::NamedMutex mutex;
    HandleRecord* owner = nullptr; // written by the thread that holds the mutex
    u32 depth = 0;
};
using NodeChannels = std::array<std::array<ChannelLock, CHANNEL_KINDS>, CHANNEL_LANES>;

constinit Permanent<std::array<std::unique_ptr<NodeChannels>, MAX_NODES>> channels;

std::unique_ptr<NodeChannels>& node_channels(u16 node) { return (*channels)[node]; }

ChannelLock& channel_lock(const HandleRecord& record, int lane, int kind)
{
    return (*node_channels(record.node))[lane][kind];
}

std::string channel_name(u16 node, int lane, int kind)
{
    const bool all_sessions = platform::read_setting(platform::Settings::machine, "ZELT_MULTI_USER_ENABLE").value_or(0);
    char name[64];
    std::snprintf(name, sizeof name, "%sZavorKRAXLibMutex_%d_%d_%d", all_sessions ? "Global\\" : "", node, lane, kind);
    return name;
}

// The thread or process that held the channel has ended: what it left posted would block the queue.
void clear_abandoned_queue(HandleRecord& record, int lane, int kind)
{
    if (!record.node_work_area) return;
    for (int path = 0; path < MAX_PATHS; ++path)
        if (KernelQueueEntry* entry = queue_entry(record, path, lane, kind)) cancel_and_drain(record, *entry);
}

} // namespace

bool create_channel_locks(u16 node)
{
    auto created = std::make_unique<NodeChannels>();
    for (int lane = 0; lane < CHANNEL_LANES; ++lane)
        for (int kind = 0; kind < CHANNEL_KINDS; ++kind) {
            platform::NamedMutex& mutex = (*created)[lane][kind].mutex;
            mutex = platform::NamedMutex::create(channel_name(node, lane, kind));
            if (!mutex) return false;
        }
    node_channels(node) = std::move(created);
    return true;
}

void close_channel_locks(u16 node) { node_channels(node).reset(); }

i16 lock_channel(HandleRecord& record, int lane, int kind, bool wait)
{
    ChannelLock& channel = channel_lock(record, lane, kind);
    for (;;) {
        switch (channel.mutex.lock(wait ? LOOK_AT_SIMULATOR : 0)) {
        case platform::Lock::abandoned:
            channel.depth = 1;
            channel.owner = &record;
            clear_abandoned_queue(record, lane, kind);
            return RC_OK;
        case platform::Lock::obtained:
            if (channel.depth++ == 0) channel.owner = &record;
            return RC_OK;
        case platform::Lock::failed: return RC_SYSTEM;
        case platform::Lock::timed_out:
            if (!wait) return RC_BUSY;
            if (!simulator_lives(record.node)) return RC_SIMULATOR_GONE;
        }
    }
}

void unlock_channel(HandleRecord& record, int lane, int kind)
{
    ChannelLock& channel = channel_lock(record, lane, kind);
    if (--channel.depth == 0) channel.owner = nullptr;
    channel.mutex.release();
}

void release_channels(HandleRecord& record)
{
    if (!node_channels(record.node)) return;
    for (int lane = 0; lane < CHANNEL_LANES; ++lane)
        for (int kind = 0; kind < CHANNEL_KINDS; ++kind)
            while (channel_lock(record, lane, kind).owner == &record) unlock_channel(record, lane, kind);
}

bool channels_held_by_others(const HandleRecord& record)
{
    if (!node_channels(record.node)) return false;
    for (const auto& lane : *node_channels(record.node))
        for (const ChannelLock& channel : lane)
            if (channel.owner && channel.owner != &record) return true;
    return false;
}

// ---- Waiting -----------------------------------------------------------------------------------------

Patience::Patience(const HandleRecord& record, bool timing)
    : record_(record), limited_(timing && record.options[LIBOPT_REQUEST_TIMING]),
      by_ticks_(record.options[LIBOPT_REQUEST_TIMEOUT] > 0),
      limit_(by_ticks_ ? 1000 * record.options[LIBOPT_REQUEST_TIMEOUT] : POLLS_WITHOUT_SECONDS),
      started_(platform::ticks()), looked_(started_)
{
}

Patience Patience::to_drain(const HandleRecord& record)
{
    Patience patience(record, true);
    patience.limited_ = true;
    patience.limit_ = DRAIN_LIMIT;
    return patience;
}

std::optional<Wait> Patience::sleep()
{
    platform::sleep(1);
    const u32 now = platform::ticks();
    if (now - looked_ >= LOOK_AT_SIMULATOR) {
        looked_ = now;
        if (!simulator_lives(record_.node)) return Wait::simulator_gone;
    }
    if (limited_ && (by_ticks_ ? now - started_ >= limit_ : --limit_ == 0)) return Wait::timed_out;
    return {};
}

void cancel_and_drain(const HandleRecord& record, KernelQueueEntry& entry)
{
    if (!cancel_request(entry)) return;
    KernelRequest request{};
    RequestData nothing;
    wait_for_answer(Patience::to_drain(record), [&] { return poll_request(entry, request, nothing); });
}

i16 time_out_result(const HandleRecord& record)
{
    return record.options[LIBOPT_REQUEST_TIMEOUT] > 0 ? RC_TIMEOUT : RC_BUSY;
}

// ---- Requests ----------------------------------------------------------------------------------------

int request_lane(const HandleRecord& record, const KernelRequest& request)
{
    if (request.kind == 2 || request.kind == 3) return 0;
    return std::min(command_class(request.command), record.lane_count - 1);
}

void set_class_flag(const HandleRecord& record, KernelRequest& request)
{
    if (!writes_or_acts(request.command)) return;
    const bool left_out =
        record.options[LIBOPT_REQUEST_NOFLAG10] && record.node_work_area->config.request_flag10_cond;
    if (!left_out) request.flags |= FLAG10;
}

Taken queue_taken(HandleRecord& record, int lane, int kind)
{
    if (queue_marked_busy(record.node, lane, kind)) {
        record.lane_busy_state = SESSION_SHARED;
        return Taken::marked;
    }
    const Session& session = record.node_work_area->sessions[lane][kind];
    if (!session.owner) return Taken::no;
    record.lane_busy_state = session.state;
    return Taken::by_session;
}

i16 kernel_request_sync(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (!request_fits(request, data.sent)) return RC_LENGTH;

    if (record.node_work_area->config.request_remap)
        for (const Remap& remap : REMAPPED)
            if (remap.command == request.command) {
                request.command = remap.becomes;
                request.kind = 0;
                break;
            }

    bool wait = true;
    if (writes_or_acts(request.command)) {
        set_class_flag(record, request);
        if (std::ranges::find(WITHOUT_FLAG04, request.command) == std::end(WITHOUT_FLAG04)) request.flags |= FLAG04;
        wait = record.lock_wait || !(request.flags & FLAG04);
    }

    const int lane = request_lane(record, request);
    KernelQueueEntry* entry = queue_entry(record, record.path_index, lane, request.kind);
    if (!entry) return RC_SYSTEM;

    record.lane_busy_state = 0;
    Channel channel(record, lane, request.kind, wait);
    if (channel.result() != RC_OK) return channel.result();
    if (const Taken taken = queue_taken(record, lane, request.kind); taken != Taken::no) {
        const bool search = std::ranges::find(SEARCHES, request.command) != std::end(SEARCHES);
        if (taken == Taken::by_session) record.detail_error = search ? DETAIL_SESSION_RUNS : 0;
        return RC_BUSY;
    }

    request.status = request.detail = request.third = 0;
    request.path_index = record.path_index;
    if (!post_request(record, *entry, request, data.sent)) return RC_BUSY;

    const Wait outcome = wait_for_answer(Patience(record, request.command != NEVER_TIMES_OUT),
                                         [&] { return poll_request(*entry, request, data); });
    switch (outcome) {
    case Wait::answered: return request_status_to_result(record, request);
    case Wait::simulator_gone:
        cancel_request(*entry); // a successor may take over the memory as it is
        return RC_SIMULATOR_GONE;
    case Wait::timed_out: break;
    }
    cancel_and_drain(record, *entry);
    return time_out_result(record);
}

} // namespace kalep
