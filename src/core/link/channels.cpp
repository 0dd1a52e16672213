#include "core/link/channels.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>
#include <utility>

#include "core/handle_record.h"
#include "core/link/node_lock.h"
#include "core/link/queue_marks.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

// ---- Waiting -----------------------------------------------------------------------------------------

namespace
{

// What a handle that closes waits at most: the caller is gone, and others may wait for what it holds.
u32 hold_to_closing(const HandleRecord& record, u32 milliseconds)
{
    constexpr u32 LAST_WAIT = 2000;
    switch (record.closing) {
    case Closing::no:
        return milliseconds;
    case Closing::waits:
        return std::min(milliseconds, LAST_WAIT);
    default:
        return 0;
    }
}

} // namespace

Patience::Patience(HandleRecord& record, bool by_timeout)
    : record_(record),
      tells_timeout_(record.options[LIBOPT_REQUEST_TIMEOUT] > 0 || record.closing != Closing::no),
      left_(platform::NO_LIMIT), looked_at_(platform::ticks())
{
    const i32 seconds = record.options[LIBOPT_REQUEST_TIMEOUT];
    if (by_timeout && record.options[LIBOPT_REQUEST_TIMING]) left_ = seconds > 0 ? 1000 * seconds : 10000;
    left_ = hold_to_closing(record, left_);
}

Patience Patience::up_to(HandleRecord& record, u32 milliseconds)
{
    Patience patience(record);
    patience.tells_timeout_ = true;
    patience.left_ = hold_to_closing(record, milliseconds);
    return patience;
}

i16 Patience::sleep(u32 milliseconds)
{
    platform::sleep(milliseconds);
    return look();
}

i16 Patience::nap()
{
    platform::nap();
    return look();
}

i16 Patience::look()
{
    if (!simulator_lives(record_.node)) return RC_SIMULATOR_GONE;
    spend(platform::ticks() - looked_at_);
    if (left_ > 0) return RC_OK;
    if (record_.closing == Closing::waits) record_.closing = Closing::gave_up;
    return tells_timeout_ ? RC_TIMEOUT : RC_BUSY;
}

void Patience::spend(u32 milliseconds)
{
    if (left_ != platform::NO_LIMIT) left_ -= std::min(left_, milliseconds);
    looked_at_ = platform::ticks();
}

i16 if_simulator_lives(const HandleRecord& record, i16 result)
{
    return simulator_lives(record.node) ? result : i16{RC_SIMULATOR_GONE};
}

void free_entry(HandleRecord& record, KernelQueueEntry& entry, Drain drain)
{
    if (!simulator_lives(record.node) || !cancel_request(entry) || drain == Drain::no) return;
    wait_for_answer(Patience::to_drain(record), [&] { return !works_on_request(entry); });
}

// ---- Channels ----------------------------------------------------------------------------------------

namespace
{

using NodeChannels = std::array<std::array<NodeLock, CHANNEL_KINDS>, CHANNEL_LANES>;

constinit Permanent<std::array<std::unique_ptr<NodeChannels>, MAX_NODES>> channels;

std::unique_ptr<NodeChannels>& node_channels(u16 node)
{
    return (*channels)[node];
}

NodeLock& channel_lock(const HandleRecord& record, int lane, int kind)
{
    return (*node_channels(record.node))[lane][kind];
}

// What the channel's holder posted and never collected would block the queue. A request that outlives its
// call is no such thing: it belongs to whoever collects it.
void end_requests(HandleRecord& record, int lane, int kind, Drain drain)
{
    if (lane >= QUEUE_LANES || queue_is_marked(record.node, lane, kind)) return;
    for (int path = 0; path < MAX_PATHS; ++path)
        if (KernelQueueEntry* entry = queue_entry(record, path, lane, kind);
            entry && works_on_request(*entry))
            free_entry(record, *entry, drain);
    // Last: until then it refuses the thread's other requests.
    record.node_work_area->sessions[lane][kind] = {};
}

// A stream keeps its channel. One that is found with a channel that was free has lost it with its thread, and
// another program may have had the queue since.
bool has_stream(const HandleRecord& record, int lane, int kind)
{
    if (lane >= QUEUE_LANES) return false;
    const Session& session = record.node_work_area->sessions[lane][kind];
    return session.owner && session.state == SESSION_STREAM;
}

// Whether the calling thread has a stream open.
bool keeps_channel(u16 node)
{
    const u32 thread = platform::thread_id();
    return std::ranges::any_of(*node_channels(node), [=](const auto& lane) {
        return std::ranges::any_of(
            lane, [=](const NodeLock& channel) { return channel.kept && channel.thread == thread; });
    });
}

std::atomic<bool> channels_left;

template <typename Action>
void for_each_channel(Action action)
{
    for (const std::unique_ptr<NodeChannels>& node : *channels)
        if (node)
            for (auto& lane : *node) std::ranges::for_each(lane, action);
}

} // namespace

bool create_channel_locks(u16 node)
{
    if (node_channels(node)) return true;
    const bool all_sessions =
        platform::read_setting(platform::Settings::machine, "ZELT_MULTI_USER_ENABLE").value_or(0) != 0;
    auto created = std::make_unique<NodeChannels>();
    for (int lane = 0; lane < CHANNEL_LANES; ++lane)
        for (int kind = 0; kind < CHANNEL_KINDS; ++kind) {
            char name[64];
            std::snprintf(name, sizeof name, "%sZavorKRAXLibMutex_%d_%d_%d", all_sessions ? "Global\\" : "",
                          node, lane, kind);
            NodeLock& channel = (*created)[lane][kind];
            channel.mutex = platform::NamedMutex::create(name);
            if (!channel.mutex) return false;
            channel.is_new = channel.mutex.created();
        }
    node_channels(node) = std::move(created);
    return true;
}

void close_channel_locks()
{
    for (std::unique_ptr<NodeChannels>& node : *channels) node.reset();
}

i16 lock_channel(HandleRecord& record, int lane, int kind, bool wait, Patience& patience)
{
    if (kind < 0 || kind >= CHANNEL_KINDS) return RC_SYSTEM;
    NodeLock& channel = channel_lock(record, lane, kind);
    if (record.closing != Closing::no) wait = false; // for what others may hold for hours
    // Another program may wait for the stream of this thread, and neither would ever go on.
    constexpr u32 WITH_STREAM = 5000; // milliseconds
    const u32 longest = !wait ? 0 : keeps_channel(record.node) ? WITH_STREAM : platform::NO_LIMIT;
    const i16 result = channel.take(record, patience, longest);
    if (result != RC_OK) return result;
    const bool marked_by_the_dead = lane < QUEUE_LANES && clear_dead_mark(record.node, lane, kind);
    // The mutex of a program that was killed is gone when no other one had it open.
    const bool is_new = std::exchange(channel.is_new, false);
    const bool holder_may_be_dead = channel.abandoned || is_new || marked_by_the_dead;
    if (holder_may_be_dead || (channel.depth == 1 && has_stream(record, lane, kind)))
        end_requests(record, lane, kind, Drain::yes);
    return RC_OK;
}

i16 lock_channel(HandleRecord& record, int lane, int kind, bool wait)
{
    Patience patience(record);
    return lock_channel(record, lane, kind, wait, patience);
}

void unlock_channel(HandleRecord& record, int lane, int kind)
{
    channel_lock(record, lane, kind).release();
}

bool has_channel(const HandleRecord& record, int lane, int kind)
{
    const NodeLock& channel = channel_lock(record, lane, kind);
    return channel.owner == &record && channel.thread != 0;
}

void give_back_channel(HandleRecord& record, int lane, int kind)
{
    NodeLock& channel = channel_lock(record, lane, kind);
    HandleRecord* expected = &record;
    if (channel.thread == platform::thread_id()) {
        channel.kept = 0;
        channel.release();
    } else if (channel.owner.compare_exchange_strong(expected, nullptr)) {
        channels_left = true;
    }
}

static std::atomic<u32> streams;

u32 latest_stream()
{
    return streams;
}

void Channel::keep()
{
    kept_ = true;
    NodeLock& channel = channel_lock(record_, lane_, kind_);
    if (channel.kept.exchange(++streams)) channel.release(); // another thread ended that stream
    channel.owner = &record_;
}

void release_channels(HandleRecord& record, Drain drain, u32 older)
{
    if (!node_channels(record.node)) return;
    for (int lane = 0; lane < CHANNEL_LANES; ++lane)
        for (int kind = 0; kind < CHANNEL_KINDS; ++kind) {
            NodeLock& channel = channel_lock(record, lane, kind);
            if (channel.owner != &record) continue;
            if (channel.kept && channel.kept <= older) continue;
            // When its thread has ended, somebody else may use the queue by now. Who takes the channel then
            // finds it abandoned, and ends what was left.
            if (channel.thread != 0)
                end_requests(record, lane, kind, drain);
            else if (lane < QUEUE_LANES && record.node_work_area->sessions[lane][kind].owner == &record)
                record.node_work_area->sessions[lane][kind] = {};
            if (channel.give_back(record)) channels_left = true;
        }
}

void leave_channels(u16 node)
{
    if (!node_channels(node)) return;
    for (auto& lane : *node_channels(node))
        for (NodeLock& channel : lane)
            if (channel.owner.exchange(nullptr)) channels_left = true;
}

void give_back_left_channels()
{
    if (!channels_left) return;
    channels_left = false;
    for_each_channel([](NodeLock& channel) {
        if (!channel.is_left()) return;
        channel.release_all();
        if (channel.is_left()) channels_left = true; // to another thread
    });
}

void abandon_channels_of_thread(u32 thread)
{
    for_each_channel([=](NodeLock& channel) {
        u32 holder = thread;
        channel.thread.compare_exchange_strong(holder, 0);
    });
}

int lane_of_code(u32 code)
{
    switch (code) {
    case 0x0007:
    case 0x8000:
        return 5;
    case 0x0106:
    case 0x8001:
        return 6;
    case 0x8003:
        return 4;
    default:
        return 7;
    }
}

i16 lock_channel(HandleRecord& record, u16 code, bool wait)
{
    const int lane = lane_of_code(code), kind = code >> 15;
    const NodeLock& channel = channel_lock(record, lane, kind);
    const u32 holder = channel.thread;
    if (channel.owner == &record && holder != 0 && holder != platform::thread_id()) return RC_OK;
    const i16 result = lock_channel(record, lane, kind, wait);
    if (result != RC_OK || channel.owner == &record) return result;
    unlock_channel(record, lane, kind);
    return RC_BUSY;
}

void unlock_channel(HandleRecord& record, u16 code)
{
    if (channel_lock(record, lane_of_code(code), code >> 15).give_back(record)) channels_left = true;
}

bool has_channel(const HandleRecord& record, u16 code)
{
    return has_channel(record, lane_of_code(code), code >> 15);
}

} // namespace kalep
