#include "cnc/programs/transfer/segments.h"

#include <algorithm>

#include "cnc/programs/transfer/held_paths.h"
#include "cnc/programs/transfer/memory_card_route.h"
#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/sessions.h"
#include "core/link/taking.h"
#include "core/node_work_area.h"
#include "core/tables/node_tables.h"
#include "core/text/controller_text.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u32 LONGEST_NAME = 240;

Question open_stream(const HandleRecord& record)
{
    return {.command = record.transfer.last.command, .queue = record.transfer.last.queue};
}

bool moves(const HandleRecord& record, Transfer::Way way)
{
    return has_open_stream(record) && record.transfer.last.way == way;
}

// Moves bytes until all are moved or nothing moves any more. That is no failure once some have.
i16 move_segments(u32* count, FunctionRef<i16(u32 done, u32& size)> move)
{
    if (static_cast<i32>(*count) <= 0) return RC_LENGTH;
    u32 done = 0;
    i16 result = RC_OK;
    while (result == RC_OK && done < *count) {
        u32 size = *count - done;
        result = move(done, size);
        done += size;
    }
    *count = done;
    return done > 0 && (result == RC_NOT_READY || result == SESSION_ENDED) ? i16{RC_OK} : result;
}

// As stream_read_segment, for a text that becomes one of the PC. Byte by byte, as it may become longer.
i16 read_text(HandleRecord& record, const Question& stream, std::byte* buffer, u32& size, u16& end)
{
    UploadText& text = record.transfer.last.text;
    i16 result = RC_OK;
    if (text.waiting == 0) {
        std::byte byte{};
        u32 one = 1;
        result = stream_read_segment(record, stream, &byte, one, end);
        if (result == RC_OK) upload_text_to_pc(record, text, static_cast<char>(byte));
        if (end != STREAM_OPEN && text.half) {
            text.bytes[text.waiting++] = text.half;
            text.half = 0;
        }
    }
    size = std::min<u32>(size, text.waiting);
    std::copy_n(reinterpret_cast<const std::byte*>(text.bytes), size, buffer);
    std::copy(text.bytes + size, text.bytes + text.waiting, text.bytes);
    text.waiting -= size;
    if (text.waiting > 0) end = STREAM_OPEN;
    return result;
}

} // namespace

i16 transfer_queue(HandleRecord& record)
{
    return read_transfer_mode(record) ? EXTENDED_COMMANDS : OLDER_COMMANDS;
}

i16 start_transfer(HandleRecord& record, Transfer::Way way, const Question& start, Text name)
{
    // Another path or queue may be free: the open transfer would lose its segments all the same.
    const bool is_for_card = record.transfer.card && memcard_wants_stream(record);
    if (!is_for_card && has_open_transfer(record)) return RC_BUSY;
    if (name.size() > LONGEST_NAME) return refuse(record, RC_DATA, 1);
    Question question = start;
    if (question.data.bytes.empty() && question.type == DATA_NONE) {
        question.data = std::span(name);
        question.type = DATA_BYTES_4;
    }
    const i16 result = stream_session_start(record, question);
    if (result == RC_OK)
        record.transfer.last = {
            .command = start.command, .queue = start.queue, .way = way, .program = NO_PROGRAM};
    return result;
}

TransferQueue::TransferQueue(HandleRecord& record)
    : queue_(record, {.command = 0x2011, .queue = transfer_queue(record)}, record.lock_wait)
{
}

bool has_open_stream(const HandleRecord& record)
{
    return stream_session_owned(record, open_stream(record));
}

bool has_open_transfer(const HandleRecord& record)
{
    if (record.transfer.card) return true;
    const Question stream = open_stream(record);
    const int lane = request_lane(record, request_of(stream));
    const Session& session = record.node_work_area->sessions[lane][stream.queue];
    return session.owner == &record && session.command == stream.command;
}

i16 upload_data(HandleRecord& record, u32* count, void* buffer)
{
    if (memcard_transfers(record)) return memcard_upload_read(record, count, static_cast<char*>(buffer));
    if (!moves(record, Transfer::upload)) return RC_NOT_AVAILABLE;
    Transfer& transfer = record.transfer.last;
    const Question stream = open_stream(record);
    if (transfer.at_end) {
        *count = 0;
        return SESSION_ENDED;
    }
    const auto read = transfer.is_text ? read_text : stream_read_segment;
    return move_segments(count, [&](u32 done, u32& size) -> i16 {
        u16 end = STREAM_OPEN;
        const i16 result = read(record, stream, static_cast<std::byte*>(buffer) + done, size, end);
        transfer.at_end = end != STREAM_OPEN;
        return result == RC_OK && transfer.at_end ? SESSION_ENDED : result;
    });
}

i16 download_data(HandleRecord& record, u32* count, const void* data)
{
    if (memcard_transfers(record)) return memcard_write(record, *count, static_cast<const char*>(data));
    if (!moves(record, Transfer::download)) return RC_NOT_AVAILABLE;
    const Question stream = open_stream(record);
    return move_segments(count, [&](u32 done, u32& size) {
        return stream_write_segment(record, stream, static_cast<const std::byte*>(data) + done, size);
    });
}

i16 move_soon(u32* count, FunctionRef<i16()> move)
{
    constexpr int NAPS = 10;
    constexpr u32 LONGEST = 10; // milliseconds, where naps take longer
    const u32 wanted = *count, begun = platform::ticks();
    i16 result = move();
    for (int naps = 0; result == RC_NOT_READY && naps < NAPS && platform::ticks() - begun < LONGEST; ++naps) {
        platform::nap();
        *count = wanted;
        result = move();
    }
    return result;
}

i16 upload_segment(HandleRecord& record, u32* count, void* buffer)
{
    u32 moved = *count;
    const i16 result = move_soon(&moved, [&] { return upload_data(record, &moved, buffer); });
    if (result == RC_OK) *count = moved;
    return result;
}

i16 download_segment(HandleRecord& record, u32* count, const void* data)
{
    u32 moved = *count;
    const i16 result = move_soon(&moved, [&] { return download_data(record, &moved, data); });
    if (result == RC_OK) *count = moved;
    return result;
}

i16 download_whole(HandleRecord& record, const void* data, u32 count)
{
    u32 done = count;
    i16 result = download_segment(record, &done, data);
    if (result != RC_OK || done == count) return result;
    const i16 in_vain = wait_for_answer(Patience::endless(record), [&] {
        u32 size = count - done;
        result = download_data(record, &size, static_cast<const std::byte*>(data) + done);
        if (result == RC_OK) done += size;
        return done == count || (result != RC_OK && result != RC_NOT_READY);
    });
    return in_vain ? in_vain : result;
}

namespace
{

// The path is released before the next transfer can begin.
i16 end_and_release(HandleRecord& record, i16 (&end)(HandleRecord&))
{
    const Question stream = open_stream(record);
    const Channel channel(record, request_lane(record, request_of(stream)), stream.queue, false);
    const i16 result = end(record);
    const i16 released = release_path(record, record.transfer.holds);
    if (result != RC_OK) return result;
    // What was sent is there: who calls the end again learns that, once the path is released.
    if (end == finish_download && is_unseen(released))
        record.transfer.last.unfinished_path = record.path_index + 1;
    return released;
}

i16 cancel_transfer(HandleRecord& record)
{
    const i16 result = memcard_transfers(record) ? memcard_cancel(record) : i16{RC_NOT_AVAILABLE};
    if (!has_open_stream(record)) return result;
    return stream_session_end(record, open_stream(record), Ending::cancel);
}

} // namespace

i16 upload_end(HandleRecord& record)
{
    return end_and_release(record, cancel_transfer);
}

i16 finish_download(HandleRecord& record)
{
    if (moves(record, Transfer::upload)) return cancel_transfer(record);
    if (memcard_transfers(record)) return memcard_end(record);
    if (const i16 result = end_again(record); result != RC_NOT_AVAILABLE) return result;
    std::string_view closing = "%\n%";
    wait_for_answer(Patience(record), [&] {
        u32 size = closing.size();
        const i16 result = download_data(record, &size, closing.data());
        if (result != RC_OK) return result != RC_NOT_READY;
        closing.remove_prefix(size);
        return closing.empty();
    });
    return end_download_stream(record);
}

i16 end_download_stream(HandleRecord& record)
{
    return stream_session_end(record, open_stream(record), Ending::terminate);
}

void cancel_held_download(HandleRecord& record)
{
    for (u16 path = 0; path < MAX_PATHS; ++path) {
        const PathVisit visit(record, path);
        if (record.transfer.holds[path] && has_open_stream(record)) upload_end(record);
    }
}

void release_lost_paths(HandleRecord& record)
{
    if (!std::ranges::count(record.transfer.holds, true) || has_open_transfer(record)) return;
    const StreamQueue queue(record, open_stream(record), false);
    if (queue.result() == RC_OK) release_paths(record, record.transfer.holds);
}

void leave_paths(HandleRecord& record)
{
    const Question stream = open_stream(record);
    for (u16 path = 0; path < MAX_PATHS; ++path) {
        const PathVisit visit(record, path);
        owe_path(record, record.transfer.holds, stream);
    }
}

i16 end_when_paid(HandleRecord& record)
{
    pay_debts(record);
    const bool unpaid = owes(record);
    record.transfer.last.unfinished_path = unpaid ? record.path_index + 1 : 0;
    return unpaid ? RC_BUSY : RC_OK;
}

i16 end_again(HandleRecord& record)
{
    const bool waits = record.transfer.last.unfinished_path == record.path_index + 1;
    return waits ? end_when_paid(record) : i16{RC_NOT_AVAILABLE};
}

i16 download_end(HandleRecord& record)
{
    return end_and_release(record, finish_download);
}

i16 older_result(i16 result, std::initializer_list<i16> system, std::initializer_list<i16> busy)
{
    if (std::ranges::find(system, result) != system.end()) return RC_SYSTEM;
    if (std::ranges::find(busy, result) != busy.end()) return RC_BUSY;
    return result;
}

i16 older_start_result(i16 result)
{
    return older_result(result, {RC_ATTRIBUTE, RC_NO_OPTION, RC_CNC_CODE_9}, {RC_MODE, RC_REJECTED, 15});
}

i16 until_ready(FunctionRef<i16()> call)
{
    i16 result;
    while ((result = call()) == RC_NOT_READY) platform::sleep(1);
    return result;
}

} // namespace kalep
