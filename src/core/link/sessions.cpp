#include "core/link/sessions.h"

#include <array>

#include "core/handle_record.h"
#include "core/link/gateway.h"
#include "core/link/results.h"
#include "core/node_work_area.h"
#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// Commands with rules of their own.
constexpr u16 SAMPLING = 0x005C;
constexpr u16 SAMPLING2 = 0x0073;
constexpr u16 WAVEFORM = 0x006C;
constexpr u16 FILE_PROGRESS = 0x308F; // every poll copies the answer so far

// Handshake of a file session: an answer is new while the two bits differ.
constexpr u8 ANSWER_BIT5 = 0x20;
constexpr u8 FLAGS_BIT6 = 0x40;

// Low byte of a sampling stream's word B.
constexpr u32 ALL_SAMPLED = 0x10;
constexpr u32 STILL_SAMPLING = 0x20;

constexpr u8 FLAG04 = 0x04;
constexpr int ANSWERED_AT_ONCE_POLLS = 20;
constexpr u32 ANSWERED_AT_ONCE_PAUSE = 50;

Session& session_of(HandleRecord& record, const KernelRequest& request)
{
    return record.node_work_area->sessions[request_lane(record, request)][request.kind];
}

bool has_queue(HandleRecord& record, const KernelRequest& request)
{
    return queue_entry(record, record.path_index, request_lane(record, request), request.kind) != nullptr;
}

void clear_answer(const HandleRecord& record, KernelRequest& request)
{
    request.status = request.detail = request.third = 0;
    request.path_index = record.path_index;
}

// What every start of a session does first, and what it needs afterwards.
struct Start {
    int lane;
    Channel channel;
    KernelQueueEntry* entry;

    Start(HandleRecord& record, KernelRequest& request, bool wait)
        : lane(request_lane(record, request)), channel(record, lane, request.kind, wait),
          entry(queue_entry(record, record.path_index, lane, request.kind))
    {
    }
};

i16 post_session(HandleRecord& record, KernelRequest& request, const RequestData& data, Start& start)
{
    if (start.channel.result() != RC_OK) return start.channel.result();
    if (queue_taken(record, start.lane, request.kind) != Taken::no) return RC_BUSY;
    clear_answer(record, request);
    return post_request(record, *start.entry, request, data.sent) ? RC_OK : RC_BUSY;
}

i16 check_start(HandleRecord& record, KernelRequest& request, const RequestData& data)
{
    record.lane_busy_state = 0;
    set_class_flag(record, request);
    if (!has_queue(record, request)) return RC_SYSTEM;
    return request_fits(request, data.sent) ? RC_OK : RC_LENGTH;
}

// Any handle of the node may collect what is marked as shared.
void share_queue(HandleRecord& record, const KernelRequest& request, int lane)
{
    mark_queue_busy(record.node, lane, request.kind, true);
    record.node_work_area->sessions[lane][request.kind] = {&record, request.command, record.path_no, SESSION_SHARED};
}

void free_queue(HandleRecord& record, int lane, int kind)
{
    record.node_work_area->sessions[lane][kind] = {};
    mark_queue_busy(record.node, lane, kind, false);
}

// The shared session of a command, with its channel held.
struct SharedSession {
    int lane;
    Channel channel;
    KernelQueueEntry* entry = nullptr;
    i16 result;

    SharedSession(HandleRecord& record, KernelRequest& request)
        : lane(request_lane(record, request)), channel(record, lane, request.kind, false)
    {
        const Session& session = record.node_work_area->sessions[lane][request.kind];
        result = channel.result();
        if (result != RC_OK) return;
        entry = queue_entry(record, session.path_no - 1, lane, request.kind);
        if (!entry || !session.owner || session.state != SESSION_SHARED || session.command != request.command)
            result = RC_NOT_AVAILABLE;
        clear_answer(record, request);
    }
};

bool shared_session_exists(HandleRecord& record, const KernelRequest& request)
{
    return has_queue(record, request) &&
           queue_marked_busy(record.node, request_lane(record, request), request.kind);
}

bool samples(u16 command) { return command == SAMPLING || command == SAMPLING2; }

// The answer of a stream whose request has ended; success means that nothing more comes.
i16 ended_result(HandleRecord& record, const KernelRequest& request)
{
    const i16 result = request_status_to_result(record, request);
    return result == RC_OK ? SESSION_ENDED : result;
}

} // namespace

// ---- Asynchronous requests ---------------------------------------------------------------------------

i16 kernel_request_async_start(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (i16 refused = check_start(record, request, data)) return refused;

    // These two are mostly answered within moments.
    const bool may_answer_at_once = request.command == 0x20AE || request.command == 0x223A;
    if (may_answer_at_once) request.flags |= FLAG04;

    Start start(record, request, may_answer_at_once);
    if (i16 refused = post_session(record, request, data, start)) return refused;
    for (int poll = 0; may_answer_at_once && poll < ANSWERED_AT_ONCE_POLLS; ++poll) {
        platform::sleep(ANSWERED_AT_ONCE_PAUSE);
        if (poll_request(*start.entry, request, data)) return request_status_to_result(record, request);
    }
    share_queue(record, request, start.lane);
    return RC_OK;
}

i16 kernel_request_async_end(HandleRecord& record, KernelRequest& request, RequestData& data, i16& result)
{
    if (!shared_session_exists(record, request)) return RC_NOT_AVAILABLE;
    SharedSession session(record, request);
    if (session.result != RC_OK) return session.result;
    if (!poll_request(*session.entry, request, data)) return RC_BUSY;
    free_queue(record, session.lane, request.kind);
    result = request_status_to_result(record, request);
    return RC_OK;
}

// ---- Streams -----------------------------------------------------------------------------------------

bool stream_session_owned(const HandleRecord& record, const KernelRequest& request)
{
    const int lane = request_lane(record, request);
    if (lane < 0 || lane >= QUEUE_LANES || request.kind < 0 || request.kind >= QUEUE_KINDS) return false;
    const Session& session = record.node_work_area->sessions[lane][request.kind];
    return session.owner == &record && session.state == SESSION_STREAM && session.command == request.command &&
           session.path_no == record.path_no;
}

i16 stream_session_start(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (i16 refused = check_start(record, request, data)) return refused;
    const bool writes = command_class(request.command) == 2 || command_class(request.command) == 3;
    if (writes) request.flags |= FLAG04;

    Start start(record, request, record.lock_wait || !writes);
    if (i16 refused = post_session(record, request, data, start)) return refused;

    bool answered = false;
    const Wait outcome = wait_for_answer(Patience(record, true), [&] {
        answered = poll_request(*start.entry, request, data);
        return answered || stream_state(*start.entry) != StreamState::not_yet;
    });
    if (outcome == Wait::simulator_gone) return RC_SIMULATOR_GONE;
    if (outcome == Wait::timed_out) {
        cancel_and_drain(record, *start.entry);
        return time_out_result(record);
    }
    if (stream_state(*start.entry) == StreamState::not_yet) {
        // Answered without a stream. Only the connect takes that for a success.
        if (request.status == 0 && record.node_ready) return RC_SYSTEM;
        return stream_status_to_result(record, request);
    }

    request.status = 0;
    record.node_work_area->sessions[start.lane][request.kind] = {&record, request.command, record.path_no,
                                                                 SESSION_STREAM};
    start.channel.keep();
    return RC_OK;
}

i16 stream_write_segment(HandleRecord& record, KernelRequest& request, const std::byte* source, u32& size)
{
    if (!stream_session_owned(record, request)) return RC_NOT_AVAILABLE;
    if (size == 0) return RC_LENGTH;
    KernelQueueEntry& entry = *queue_entry(record, record.path_index, request_lane(record, request), request.kind);
    clear_answer(record, request);
    RequestData no_data;
    if (poll_request(entry, request, no_data)) {
        size = 0;
        return ended_result(record, request);
    }
    size = stream_ring_write(entry, {source, size});
    return size > 0 ? RC_OK : RC_NOT_READY;
}

i16 stream_read_segment(HandleRecord& record, KernelRequest& request, std::byte* buffer, u32& size, u16& end)
{
    if (!stream_session_owned(record, request)) return RC_NOT_AVAILABLE;
    if (size == 0) return RC_LENGTH;
    KernelQueueEntry& entry = *queue_entry(record, record.path_index, request_lane(record, request), request.kind);
    clear_answer(record, request);
    end = STREAM_OPEN;

    RequestData no_data;
    const bool answered = poll_request(entry, request, no_data);
    const bool over = stream_state(entry) != StreamState::ready;
    size = stream_ring_read(entry, {buffer, size});
    if (size > 0) {
        if (over && stream_pending(entry) == 0) end = STREAM_ENDED;
        return RC_OK;
    }

    i16 result = RC_NOT_READY;
    if (answered || over) {
        end = STREAM_ENDED;
        result = answered ? ended_result(record, request) : SESSION_ENDED;
    }
    if (samples(request.command) || request.command == WAVEFORM) {
        const u32 word = entry.stream_word_b;
        if (word & ALL_SAMPLED) {
            end = STREAM_FINISHED;
            return RC_OK;
        }
        if (!(word & STILL_SAMPLING) && result == RC_NOT_READY) {
            end = STREAM_DRAINED;
            return RC_OK;
        }
    }
    return result;
}

i16 stream_session_end(HandleRecord& record, KernelRequest& request, Ending ending)
{
    if (!stream_session_owned(record, request)) return RC_NOT_AVAILABLE;
    const int lane = request_lane(record, request);
    KernelQueueEntry& entry = *queue_entry(record, record.path_index, lane, request.kind);
    clear_answer(record, request);

    const bool data_left = stream_state(entry) == StreamState::ready || stream_pending(entry) > 0;
    if (samples(request.command) && ending != Ending::cancel && data_left) return RC_NOT_READY;

    if (ending == Ending::cancel) cancel_request(entry);
    if (ending == Ending::terminate) stream_mark_end(entry);
    RequestData no_data;
    const Wait outcome =
        wait_for_answer(Patience(record, true), [&] { return poll_request(entry, request, no_data); });

    session_of(record, request) = {};
    unlock_channel(record, lane, request.kind);
    switch (outcome) {
    case Wait::simulator_gone: return RC_SIMULATOR_GONE;
    case Wait::timed_out: return time_out_result(record);
    case Wait::answered: break;
    }
    return request_status_to_result(record, request);
}

// ---- File sessions -----------------------------------------------------------------------------------

i16 file_session_start(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (i16 refused = check_start(record, request, data)) return refused;
    request.flags &= ~FLAGS_BIT6;
    Start start(record, request, false);
    if (i16 refused = post_session(record, request, data, start)) return refused;
    share_queue(record, request, start.lane);
    return RC_OK;
}

i16 file_session_poll(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (!shared_session_exists(record, request)) return RC_NOT_AVAILABLE;
    SharedSession session(record, request);
    if (session.result != RC_OK) return session.result;
    const bool answer_bit = session.entry->answer_byte & ANSWER_BIT5;
    const bool flags_bit = session.entry->flags & FLAGS_BIT6;
    const bool new_answer = answer_bit != flags_bit;
    if (new_answer || request.command == FILE_PROGRESS) peek_answer(*session.entry, request, data);
    return new_answer ? RC_OK : RC_BUSY;
}

i16 file_session_restart(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (!shared_session_exists(record, request)) return RC_NOT_AVAILABLE;
    if (!request_fits(request, data.sent)) return RC_LENGTH;
    SharedSession session(record, request);
    if (session.result != RC_OK) return session.result;
    rewrite_arguments(*session.entry, request, data.sent);
    session.entry->flags ^= FLAGS_BIT6;
    return RC_OK;
}

i16 file_session_end(HandleRecord& record, KernelRequest& request, RequestData& data)
{
    if (!shared_session_exists(record, request)) return RC_NOT_AVAILABLE;
    SharedSession session(record, request);
    if (session.result != RC_OK) return session.result;
    KernelRequest arguments = request;
    arguments.data_type = DATA_NONE;
    rewrite_arguments(*session.entry, arguments, {});
    session.entry->flags ^= FLAGS_BIT6;

    const Wait outcome =
        wait_for_answer(Patience(record, true), [&] { return poll_request(*session.entry, request, data); });
    if (outcome == Wait::simulator_gone) return RC_SIMULATOR_GONE;
    if (outcome == Wait::timed_out) { // the session stays; its end may be called again
        cancel_and_drain(record, *session.entry);
        return time_out_result(record);
    }
    free_queue(record, session.lane, request.kind);
    return RC_OK;
}

// ---- The end of a handle or a node -------------------------------------------------------------------

namespace
{

void cancel_session(HandleRecord& record, int lane, int kind, Drain drain)
{
    const Session& session = record.node_work_area->sessions[lane][kind];
    KernelQueueEntry* entry = queue_entry(record, session.path_no - 1, lane, kind);
    if (!entry) return;
    if (drain == Drain::yes && simulator_lives(record.node))
        cancel_and_drain(record, *entry);
    else
        cancel_request(*entry);
}

} // namespace

void release_stream_sessions(HandleRecord& record, Drain drain)
{
    if (!record.node_work_area) return;
    for (int lane = 0; lane < QUEUE_LANES; ++lane)
        for (int kind = 0; kind < QUEUE_KINDS; ++kind) {
            Session& session = record.node_work_area->sessions[lane][kind];
            if (session.owner != &record || session.state != SESSION_STREAM) continue;
            cancel_session(record, lane, kind, drain);
            session = {};
            unlock_channel(record, lane, kind);
        }
}

void release_all_sessions(HandleRecord& record, Drain drain)
{
    if (!record.node_work_area) return;
    for (int lane = 0; lane < QUEUE_LANES; ++lane)
        for (int kind = 0; kind < QUEUE_KINDS; ++kind) {
            Session& session = record.node_work_area->sessions[lane][kind];
            if (!session.owner) continue;
            cancel_session(record, lane, kind, drain);
            if (session.state == SESSION_SHARED) mark_queue_busy(record.node, lane, kind, false);
            session = {};
        }
}

// ---- Busy marks --------------------------------------------------------------------------------------

namespace
{

constexpr u32 BUSY_MAP_BYTES = 161;
// A lane takes 4 bytes: kind 4 of a lane shares its byte with kind 0 of the next.
constexpr int BYTES_PER_LANE = 4;
constexpr u32 BUSY_BYTES = 1 + (MAX_NODES * QUEUE_LANES + 1) * BYTES_PER_LANE;

constinit Permanent<platform::SharedMemory> busy_map;
std::array<u8, BUSY_BYTES> own_busy_marks; // of queues beyond the shared map

u8& busy_byte(u16 node, int lane, int kind)
{
    const u32 index = 1 + (node * QUEUE_LANES + lane) * BYTES_PER_LANE + kind;
    return index < busy_map->size() ? reinterpret_cast<u8*>(busy_map->data())[index] : own_busy_marks[index];
}

} // namespace

bool create_busy_map()
{
    *busy_map = platform::SharedMemory::create("ZavorKalep1ProcCommonVarMap", BUSY_MAP_BYTES);
    return static_cast<bool>(*busy_map);
}

void close_busy_map() { *busy_map = {}; }

bool queue_marked_busy(u16 node, int lane, int kind) { return busy_byte(node, lane, kind) != 0; }

void mark_queue_busy(u16 node, int lane, int kind, bool busy) { busy_byte(node, lane, kind) = busy; }

} // namespace kalep
