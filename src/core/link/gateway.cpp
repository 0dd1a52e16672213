#include "core/link/gateway.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>
#include <utility>

#include "core/handle_record.h"
#include "core/link/node_lock.h"
#include "core/link/queue_marks.h"
#include "core/link/results.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// ---- Channels ----------------------------------------------------------------------------------------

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
    if (channel.abandoned || is_new || marked_by_the_dead) end_requests(record, lane, kind, Drain::yes);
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

void give_back_channel(HandleRecord& record, int lane, int kind)
{
    NodeLock& channel = channel_lock(record, lane, kind);
    HandleRecord* left = &record;
    if (channel.thread == platform::thread_id()) {
        channel.kept = false;
        channel.release();
    } else if (channel.owner.compare_exchange_strong(left, nullptr)) {
        channels_left = true;
    }
}

void Channel::keep()
{
    kept_ = true;
    NodeLock& channel = channel_lock(record_, lane_, kind_);
    if (channel.kept.exchange(true)) channel.release(); // another thread ended that stream
    channel.owner = &record_;
}

void release_channels(HandleRecord& record, Drain drain)
{
    if (!node_channels(record.node)) return;
    for (int lane = 0; lane < CHANNEL_LANES; ++lane)
        for (int kind = 0; kind < CHANNEL_KINDS; ++kind) {
            NodeLock& channel = channel_lock(record, lane, kind);
            if (channel.owner != &record) continue;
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

int channel_of_code(u32 code)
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
    const int lane = channel_of_code(code), kind = code >> 15;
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
    if (channel_lock(record, channel_of_code(code), code >> 15).give_back(record)) channels_left = true;
}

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

Patience::Patience(HandleRecord& record, bool timing)
    : record_(record), by_ticks_(record.options[LIBOPT_REQUEST_TIMEOUT] > 0 || record.closing != Closing::no),
      left_(platform::NO_LIMIT), looked_at_(platform::ticks())
{
    const i32 seconds = record.options[LIBOPT_REQUEST_TIMEOUT];
    if (timing && record.options[LIBOPT_REQUEST_TIMING]) left_ = seconds > 0 ? 1000 * seconds : 10000;
    left_ = hold_to_closing(record, left_);
}

Patience Patience::up_to(HandleRecord& record, u32 milliseconds)
{
    Patience patience(record);
    patience.by_ticks_ = true;
    patience.left_ = hold_to_closing(record, milliseconds);
    return patience;
}

i16 Patience::sleep()
{
    platform::sleep(1);
    if (!simulator_lives(record_.node)) return RC_SIMULATOR_GONE;
    spend(by_ticks_ ? platform::ticks() - looked_at_ : 1);
    if (left_ > 0) return RC_OK;
    if (record_.closing == Closing::waits) record_.closing = Closing::gave_up;
    return by_ticks_ ? RC_TIMEOUT : RC_BUSY;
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

// ---- Requests ----------------------------------------------------------------------------------------

KernelRequest request_of(const Question& question)
{
    const u16 type = question.type != DATA_NONE ? question.type : question.data.type;
    const u32 item = data_item_size(type);
    const u32 sent = item ? question.data.bytes.size() / item : 0;
    return {
        .arg1 = question.arg1.bits,
        .arg2 = question.arg2.bits,
        .arg3 = question.arg3.bits,
        .kind = question.kind,
        .command = question.command,
        .data_type = type,
        .data_length = sent ? static_cast<i16>(sent) : question.length,
        .flags = question.flags,
    };
}

// A request that nobody answered still has the length of what it sent.
Reply reply_of(i16 result, const KernelRequest& request, u32 copied)
{
    const bool answered = result == RC_OK || request.status != 0;
    const i16 length = answered ? request.data_length : i16{0};
    return {result, length, request.detail, request.third, copied, request.status, request.answer_byte};
}

int request_lane(const HandleRecord& record, const KernelRequest& request)
{
    if (request.kind == 2 || request.kind == 3) return 0;
    return std::min(command_class(request.command), record.lane_count - 1);
}

namespace
{

// A file session that has come to its end waits for somebody to tell it so.
void end_file_session(HandleRecord& record, int lane, int kind)
{
    for (int path = 0; path < MAX_PATHS; ++path)
        if (KernelQueueEntry* entry = queue_entry(record, path, lane, kind);
            entry && works_on_request(*entry) && answer_waits(*entry))
            free_entry(record, *entry, Drain::yes);
}

// Whether a job has the queue that somebody may still collect, of whatever program.
bool is_shared(HandleRecord& record, int lane, int kind)
{
    const Left left = left_in_queue(record.node, lane, kind);
    if (left == Left::file_session) end_file_session(record, lane, kind);
    if (left != Left::no && !controller_works(record, lane, kind)) unmark_queue(record.node, lane, kind);
    if (queue_is_marked(record.node, lane, kind)) return true;
    Session& session = record.node_work_area->sessions[lane][kind];
    if (session.state != SESSION_STREAM) session = {}; // another program has taken the job away
    return false;
}

} // namespace

bool controller_works(HandleRecord& record, int lane, int kind)
{
    for (int path = 0; path < MAX_PATHS; ++path)
        if (const KernelQueueEntry* entry = queue_entry(record, path, lane, kind);
            entry && works_on_request(*entry))
            return true;
    return false;
}

bool queue_is_taken(HandleRecord& record, int lane, int kind)
{
    if (is_shared(record, lane, kind) || record.node_work_area->sessions[lane][kind].owner) return true;
    const KernelQueueEntry* entry = queue_entry(record, record.path_index, lane, kind);
    return entry && works_on_request(*entry);
}

bool waits_for_channel(const HandleRecord& record, const KernelRequest& request)
{
    return record.lock_wait || !writes_or_acts(request.command) || !(request.flags & TRIES_CHANNEL);
}

void clear_answer(const HandleRecord& record, KernelRequest& request)
{
    request.status = request.detail = request.third = 0;
    request.path_index = record.path_index;
}

constexpr u16 NEVER_TIMES_OUT = 0x2094;

Posting::Posting(HandleRecord& record, KernelRequest& request, std::span<const std::byte> sent, bool wait)
    : lane(request_lane(record, request)), patience(record, request.command != NEVER_TIMES_OUT),
      channel(record, lane, request.kind, wait, patience), result(channel.result())
{
    record.lane_busy_state = 0;
    record.gave_up_request = false;
    if (record.closing == Closing::gave_up) result = RC_BUSY;        // nobody would wait for its answer
    if (result == RC_OK) result = if_simulator_lives(record, RC_OK); // a successor is not to be asked
    if (result != RC_OK) return;

    const bool shared = is_shared(record, lane, request.kind);
    refused_by_stream = !shared && record.node_work_area->sessions[lane][request.kind].owner;
    if (shared || refused_by_stream) {
        record.lane_busy_state = shared ? SESSION_SHARED : SESSION_STREAM;
        result = RC_BUSY;
        return;
    }

    const bool without_flag =
        record.options[LIBOPT_REQUEST_NOFLAG10] && record.node_work_area->config.request_flag10_cond;
    if (writes_or_acts(request.command) && !without_flag) request.flags |= CLASS_FLAG;
    clear_answer(record, request);
    entry = queue_entry(record, record.path_index, lane, request.kind);
    result = RC_SYSTEM;
    if (entry) result = post_request(record, *entry, request, sent);
}

namespace
{

// Writes that became reads of the same data, on nodes with request_remap.
struct Remap {
    u16 command, becomes;
};
constexpr Remap REMAPPED[] = {
    {0x2003, 0x1136}, {0x2008, 0x10B6}, {0x2017, 0x1137}, {0x208D, 0x10B7},
    {0x2128, 0x113B}, {0x2144, 0x1138}, {0x2145, 0x1139}, {0x2146, 0x113A},
};

// Writes and actions that wait for their channel whatever the handle wants.
constexpr u16 ALWAYS_WAIT[] = {
    0x2021, 0x2022, 0x2023, 0x2024, 0x202D, 0x202E, 0x2030, 0x2074, 0x2075, 0x2076,
    0x2078, 0x2079, 0x208A, 0x208B, 0x208F, 0x20B0, 0x2112, 0x2115, 0x2149, 0x2238,
};

// Searches tell a queue that a stream has from other reasons to be busy.
constexpr u16 SEARCHES[] = {0x200B, 0x200C, 0x200D};
constexpr u16 DETAIL_STREAM_RUNS = 6;

bool contains(std::span<const u16> commands, u16 command)
{
    return std::ranges::find(commands, command) != commands.end();
}

} // namespace

i16 kernel_request_sync(HandleRecord& record, KernelRequest& request, std::span<const std::byte> sent,
                        Output answer, u32& copied)
{
    const Remap* remap = std::ranges::find(REMAPPED, request.command, &Remap::command);
    if (remap != std::end(REMAPPED) && record.node_work_area->config.request_remap) {
        request.command = remap->becomes;
        request.kind = 0;
    }
    if (writes_or_acts(request.command) && !contains(ALWAYS_WAIT, request.command))
        request.flags |= TRIES_CHANNEL;

    const Posting posting(record, request, sent, waits_for_channel(record, request));
    if (posting.refused_by_stream)
        record.detail_error = contains(SEARCHES, request.command) ? DETAIL_STREAM_RUNS : 0;
    if (posting.result != RC_OK) return posting.result;

    if (i16 in_vain =
            wait_for_answer(posting.patience, [&] { return poll_request(*posting.entry, request); })) {
        record.gave_up_request = true;
        free_entry(record, *posting.entry, Drain::yes);
        return in_vain;
    }
    const i16 result = request_status_to_result(record, request);
    const bool has_data =
        result == RC_OK || std::ranges::find(answer.also_with, result) != std::end(answer.also_with);
    if (has_data) copied = read_answer(*posting.entry, request, answer);
    return if_simulator_lives(record, result);
}

} // namespace kalep
