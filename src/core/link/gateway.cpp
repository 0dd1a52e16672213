#include "core/link/gateway.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/queue_marks.h"
#include "core/link/results.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"

namespace kalep
{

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
        .kind = question.queue,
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

// Whether a job has the queue that somebody may still collect, of whatever program. One whose handle has
// closed ends here as soon as the controller has answered it.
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
        record.options[LIBOPT_REQUEST_NOFLAG10] && record.node_work_area->config.class_flag_is_optional;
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
