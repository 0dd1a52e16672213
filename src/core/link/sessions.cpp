#include "core/link/sessions.h"

#include <atomic>

#include "core/handle_record.h"
#include "core/link/gateway.h"
#include "core/link/queue_marks.h"
#include "core/link/results.h"
#include "core/node_work_area.h"

namespace kalep
{

// ---- Shared sessions ---------------------------------------------------------------------------------

namespace
{

Session& session_of(const HandleRecord& record, const KernelRequest& request)
{
    return record.node_work_area->sessions[request_lane(record, request)][request.kind];
}

void share_queue(HandleRecord& record, const KernelRequest& request, u8 state)
{
    session_of(record, request) = {&record, request.command, record.path_index, state};
    mark_queue(record.node, request_lane(record, request), request.kind);
}

void free_queue(HandleRecord& record, int lane, int kind)
{
    record.node_work_area->sessions[lane][kind] = {};
    unmark_queue(record.node, lane, kind);
}

// Another program may have taken away a job that was left.
bool is_outstanding(const HandleRecord& record, const KernelRequest& request)
{
    const Session& session = session_of(record, request);
    return session.owner && session.state != SESSION_STREAM && session.command == request.command &&
           queue_is_own(record.node, request_lane(record, request), request.kind);
}

// Works on the entry of the request's shared session, with its channel held.
template <typename Work>
i16 with_shared_session(HandleRecord& record, KernelRequest& request, Patience& patience, Work work)
{
    Session& session = session_of(record, request);
    const int lane = request_lane(record, request);
    if (!is_outstanding(record, request)) return RC_NOT_AVAILABLE;
    const Channel channel(record, lane, request.kind, true, patience);
    if (channel.result() != RC_OK) return channel.result();
    if (!is_outstanding(record, request)) return RC_NOT_AVAILABLE;    // another handle was faster
    if (left_in_queue(record.node, lane, request.kind) != Left::no) { // it is this one's from now on
        session.owner = &record;
        mark_queue(record.node, lane, request.kind);
    }
    clear_answer(record, request);
    return if_simulator_lives(record, work(*queue_entry(record, session.path_index, lane, request.kind)));
}

// At once, or RC_BUSY: the caller asks again anyway.
template <typename Work>
i16 with_shared_session(HandleRecord& record, KernelRequest& request, Work work)
{
    Patience none = Patience::up_to(record, 0);
    return with_shared_session(record, request, none, work);
}

} // namespace

// ---- Asynchronous requests ---------------------------------------------------------------------------

i16 kernel_request_async_start(HandleRecord& record, const Question& question, Output answer)
{
    KernelRequest request = request_of(question);
    // These two are mostly answered within a second.
    const bool waits = request.command == 0x20AE || request.command == 0x223A;
    if (waits) request.flags |= TRIES_CHANNEL;
    const Posting posting(record, request, question.data.bytes, waits);
    if (posting.result != RC_OK) return posting.result;
    if (waits) {
        const i16 in_vain = wait_for_answer(Patience::up_to(record, 1000),
                                            [&] { return poll_request(*posting.entry, request); });
        if (in_vain == RC_OK) {
            read_answer(*posting.entry, request, answer);
            return if_simulator_lives(record, request_status_to_result(record, request));
        }
        if (in_vain != RC_TIMEOUT) return in_vain;
    }
    share_queue(record, request, SESSION_SHARED);
    return RC_OK;
}

bool is_outstanding(const HandleRecord& record, const Question& question)
{
    return is_outstanding(record, request_of(question));
}

i16 kernel_request_async_end(HandleRecord& record, const Question& question, Output answer, Reply& reply)
{
    KernelRequest request = request_of(question);
    return with_shared_session(record, request, [&](KernelQueueEntry& entry) -> i16 {
        if (!poll_request(entry, request)) return RC_BUSY;
        const u32 copied = read_answer(entry, request, answer);
        free_queue(record, request_lane(record, request), request.kind);
        reply = reply_of(request_status_to_result(record, request), request, copied);
        return RC_OK;
    });
}

// ---- Streams -----------------------------------------------------------------------------------------

namespace
{

// Streams of samples. The low byte of their word B tells how far they are.
constexpr u16 SAMPLING = 0x005C;
constexpr u16 SAMPLING2 = 0x0073;
constexpr u16 WAVEFORM = 0x006C;
constexpr u32 ALL_SAMPLED = 0x10;
constexpr u32 STILL_SAMPLING = 0x20;

// The stream that a question names, as its owner sees it.
struct OwnStream {
    KernelRequest request;
    Session& session;
    KernelQueueEntry* entry = nullptr; // null: the handle owns no such stream

    OwnStream(HandleRecord& record, const Question& stream)
        : request(request_of(stream)), session(session_of(record, request))
    {
        if (stream_session_owned(record, stream))
            entry = queue_entry(record, record.path_index, request_lane(record, request), request.kind);
    }
};

// A stream has one end: whoever takes it from its owner ends it. False: somebody else does.
bool take_stream(Session& session, HandleRecord* owner)
{
    return std::atomic_ref(session.owner).compare_exchange_strong(owner, nullptr);
}

// Whether the stream's request has been answered.
bool poll_stream(HandleRecord& record, KernelRequest& request, const KernelQueueEntry& entry)
{
    clear_answer(record, request);
    return poll_request(entry, request);
}

// Success means that nothing more comes.
i16 ended_result(HandleRecord& record, const KernelRequest& request)
{
    const i16 result = request_status_to_result(record, request);
    return result == RC_OK ? SESSION_ENDED : result;
}

bool is_size(u32 size)
{
    return static_cast<i32>(size) > 0;
}

i16 read_segment(HandleRecord& record, OwnStream& own, std::span<std::byte> buffer, u32& size, u16& end)
{
    KernelQueueEntry& entry = *own.entry;
    // What the kernel wrote before it ended or ran dry is in the ring by now.
    const u32 word_b = entry.stream_word_b;
    const bool answered = poll_stream(record, own.request, entry);
    const bool over = stream_state(entry) != StreamState::ready;
    size = stream_ring_read(entry, buffer);
    end = STREAM_OPEN;
    if (size > 0) {
        if (over && stream_pending(entry) == 0) end = STREAM_ENDED;
        return RC_OK;
    }

    const u16 command = own.request.command;
    if (command == SAMPLING || command == SAMPLING2 || command == WAVEFORM) {
        if (word_b & ALL_SAMPLED) {
            end = STREAM_FINISHED;
            return RC_OK;
        }
        if (!(word_b & STILL_SAMPLING) && !answered && !over) {
            end = STREAM_DRAINED;
            return RC_OK;
        }
    }
    if (!answered && !over) return RC_NOT_READY;
    end = STREAM_ENDED;
    return answered ? ended_result(record, own.request) : SESSION_ENDED;
}

} // namespace

bool stream_session_owned(const HandleRecord& record, const Question& stream)
{
    const KernelRequest request = request_of(stream);
    const Session& session = session_of(record, request);
    return session.owner == &record && session.state == SESSION_STREAM && session.command == stream.command &&
           session.path_index == record.path_index &&
           has_channel(record, request_lane(record, request), request.kind);
}

i16 stream_session_start(HandleRecord& record, const Question& question)
{
    KernelRequest request = request_of(question);
    if (writes_or_acts(request.command)) request.flags |= TRIES_CHANNEL;
    Posting posting(record, request, question.data.bytes, waits_for_channel(record, request));
    if (posting.result != RC_OK) return posting.result;

    KernelQueueEntry& entry = *posting.entry;
    const auto begun = [&] { return stream_state(entry) != StreamState::not_yet; };
    if (i16 in_vain =
            wait_for_answer(posting.patience, [&] { return poll_request(entry, request) || begun(); })) {
        free_entry(record, entry, Drain::yes);
        return in_vain;
    }
    if (!begun()) {
        // Answered without a stream. Only the connect takes that for a success.
        if (request.status == 0 && record.node_ready) return if_simulator_lives(record, RC_SYSTEM);
        return if_simulator_lives(record, stream_status_to_result(record, request));
    }
    posting.channel.keep(); // first: whoever drops the stream gives it back
    session_of(record, request) = {&record, request.command, record.path_index, SESSION_STREAM};
    return RC_OK;
}

i16 stream_write_segment(HandleRecord& record, const Question& stream, const std::byte* source, u32& size)
{
    OwnStream own(record, stream);
    if (!own.entry) return RC_NOT_AVAILABLE;
    if (!is_size(size)) return RC_LENGTH;
    if (poll_stream(record, own.request, *own.entry)) {
        size = 0;
        return ended_result(record, own.request);
    }
    size = stream_ring_write(*own.entry, {source, size});
    return size > 0 ? RC_OK : RC_NOT_READY;
}

i16 stream_read_segment(HandleRecord& record, const Question& stream, std::byte* buffer, u32& size, u16& end)
{
    OwnStream own(record, stream);
    if (!own.entry) return RC_NOT_AVAILABLE;
    if (!is_size(size)) return RC_LENGTH;
    const i16 result = read_segment(record, own, {buffer, size}, size, end);
    if (end == STREAM_OPEN || stream_session_owned(record, stream)) return result;
    size = 0; // somebody has dropped it: that is no end of the data
    end = STREAM_OPEN;
    return RC_NOT_AVAILABLE;
}

Reply stream_session_end(HandleRecord& record, const Question& stream, Ending ending)
{
    OwnStream own(record, stream);
    const int lane = request_lane(record, own.request);
    if (!own.entry) return {RC_NOT_AVAILABLE};
    KernelQueueEntry& entry = *own.entry;
    if (ending != Ending::cancel && (stream.command == SAMPLING || stream.command == SAMPLING2))
        if (stream_state(entry) == StreamState::ready || stream_pending(entry) > 0) return {RC_NOT_READY};

    if (ending == Ending::cancel) cancel_request(entry);
    if (ending == Ending::terminate) stream_mark_end(entry);
    const i16 in_vain =
        wait_for_answer(Patience(record), [&] { return poll_stream(record, own.request, entry); });
    if (!stream_session_owned(record, stream) || !take_stream(own.session, &record))
        return {RC_NOT_AVAILABLE};
    give_back_channel(record, lane, own.request.kind);
    if (in_vain) return {in_vain};
    const i16 result = if_simulator_lives(record, request_status_to_result(record, own.request));
    return reply_of(result, own.request, 0);
}

void drop_stream(HandleRecord& record, const Question& stream)
{
    const KernelRequest request = request_of(stream);
    const int lane = request_lane(record, request);
    Session& session = session_of(record, request);
    HandleRecord* const owner = session.owner;
    if (!owner || session.state != SESSION_STREAM) return;
    if (!has_channel(*owner, lane, request.kind)) return; // it is lost, and others may have its queue
    KernelQueueEntry* const entry = queue_entry(record, session.path_index, lane, request.kind);
    if (!take_stream(session, owner)) return;
    // Where the thread has the channel itself, others wait until the controller has given the stream up.
    const Channel own(record, lane, request.kind, false);
    if (entry) free_entry(record, *entry, own.result() == RC_OK ? Drain::yes : Drain::no);
    give_back_channel(*owner, lane, request.kind);
    // From here on, somebody else may begin there.
    if (entry) wait_for_answer(Patience::to_drain(record), [&] { return !is_cancelled(*entry); });
}

// ---- File sessions -----------------------------------------------------------------------------------

i16 file_session_start(HandleRecord& record, const Question& question)
{
    KernelRequest request = request_of(question);
    request.flags &= ~SESSION_BIT;
    const Posting posting(record, request, question.data.bytes, false);
    if (posting.result == RC_OK) share_queue(record, request, SESSION_FILES);
    return posting.result;
}

i16 file_session_poll(HandleRecord& record, const Question& job, Output answer, Reply& reply)
{
    constexpr u16 WITH_PROGRESS = 0x308F; // tells how far it is at any time
    KernelRequest request = request_of(job);
    return with_shared_session(record, request, [&](KernelQueueEntry& entry) -> i16 {
        const bool over = !works_on_request(entry); // a refused job hands nothing over
        const bool new_answer = over || answer_waits(entry);
        if (new_answer || request.command == WITH_PROGRESS) {
            peek_answer(entry, request);
            const u32 copied = read_answer(entry, request, answer);
            reply = reply_of(RC_OK, request, copied);
        }
        return new_answer ? RC_OK : RC_BUSY;
    });
}

i16 file_session_restart(HandleRecord& record, const Question& job)
{
    KernelRequest request = request_of(job);
    return with_shared_session(record, request, [&](KernelQueueEntry& entry) {
        return continue_request(entry, request, job.data.bytes);
    });
}

i16 file_session_end(HandleRecord& record, const Question& job, Output answer, Reply& reply)
{
    KernelRequest request = request_of(job);
    Patience patience(record); // also with those who only look at the session
    return with_shared_session(record, request, patience, [&](KernelQueueEntry& entry) -> i16 {
        request.data_length = 0;
        continue_request(entry, request, {});
        if (i16 in_vain = wait_for_answer(patience, [&] { return poll_request(entry, request); })) {
            free_entry(record, entry, Drain::yes);
            return in_vain;
        }
        const u32 copied = read_answer(entry, request, answer);
        free_queue(record, request_lane(record, request), request.kind);
        reply = reply_of(RC_OK, request, copied);
        return RC_OK;
    });
}

// ---- The end of a thread, a handle, a node -----------------------------------------------------------

namespace
{

template <typename Action>
void for_each_session(HandleRecord& record, Action action)
{
    if (!record.node_work_area) return;
    for (int lane = 0; lane < QUEUE_LANES; ++lane)
        for (int kind = 0; kind < QUEUE_KINDS; ++kind)
            if (Session& session = record.node_work_area->sessions[lane][kind]; session.owner)
                action(session, lane, kind);
}

void release_session(HandleRecord& record, Session& session, int lane, int kind, Drain drain)
{
    KernelQueueEntry* const entry = queue_entry(record, session.path_index, lane, kind);
    // When another program has taken the job away, its own may be there by now.
    const auto is_there = [&] {
        return session.state == SESSION_STREAM || queue_is_own(record.node, lane, kind);
    };
    // Nobody asks any more how these went, but they are to be carried out. The next program would cancel what
    // is left in the queue.
    constexpr u16 WRITE_PARAMS = 0x2017, SAVE_PROGRAMS = 0x3078;
    const bool is_wanted = session.command == WRITE_PARAMS || session.command == SAVE_PROGRAMS;
    if (entry && is_wanted && drain == Drain::yes) {
        const Closing closing = record.closing;
        wait_for_answer(Patience::to_drain(record), [&] { return !is_there() || !works_on_request(*entry); });
        record.closing = closing; // though this was in vain: the controller may still release paths
    }
    const bool works = entry && works_on_request(*entry); // first: once it is done, others may begin there
    if (!is_there()) {
        session = {};
        return;
    }
    if (works) free_entry(record, *entry, drain);
    free_queue(record, lane, kind);
}

} // namespace

void forget_lost_streams(HandleRecord& record)
{
    for_each_session(record, [&](Session& session, int lane, int kind) {
        if (session.owner == &record && session.state == SESSION_STREAM && !has_channel(record, lane, kind))
            take_stream(session, &record);
    });
}

void leave_sessions(HandleRecord& record)
{
    for_each_session(record, [&](const Session& session, int lane, int kind) {
        if (session.owner == &record && session.state != SESSION_STREAM)
            leave_queue(record.node, lane, kind,
                        session.state == SESSION_FILES ? Left::file_session : Left::request);
    });
}

void release_left_sessions(HandleRecord& record)
{
    for_each_session(record, [&](Session& session, int lane, int kind) {
        if (session.state != SESSION_STREAM && left_in_queue(record.node, lane, kind) != Left::no)
            release_session(record, session, lane, kind, Drain::yes);
    });
}

void release_all_sessions(HandleRecord& record, Drain drain)
{
    for_each_session(record, [&](Session& session, int lane, int kind) {
        release_session(record, session, lane, kind, drain);
    });
}

} // namespace kalep
