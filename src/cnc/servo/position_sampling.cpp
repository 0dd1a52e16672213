// Positions that the controller samples: a stream of the first path, which all handles of the node share.
#include "cnc/servo/position_sampling.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/stream.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr Question POSITIONS = {.command = 0x006C, .queue = 2};
constexpr Question FORGET_ITEMS = {.command = 0x2106};

// While it is kept, items are declared and forgotten for nobody's sampling but the handle's own.
StreamQueue take_queue(HandleRecord& record, bool wait)
{
    const PathVisit first_path(record, 0);
    return StreamQueue(record, POSITIONS, wait);
}

constexpr u32 HEAD = 2; // words of a sample before its values

i16 check_options(HandleRecord& record)
{
    constexpr struct {
        u16 number;
        u8 mask;
    } NEEDED[] = {{9936, 0x10}, {9915, 0x04}, {9968, 0x01}};
    for (const auto& [number, mask] : NEEDED) {
        u8 set;
        if (read_param_bit(record, number, mask, set) != RC_OK) return RC_UNKNOWN;
        if (!set) return RC_NO_OPTION;
    }
    return RC_OK;
}

// No sample came. Those that came before it count, and the next call finds the same end.
i16 result_without_sample(const StreamRecord& read, bool others_came)
{
    if (read.result == RC_SIMULATOR_GONE) return read.result;
    if (read.result == RC_NOT_READY || read.end == STREAM_DRAINED) {
        platform::sleep(1); // callers ask again at once
        return RC_OK;
    }
    if (others_came || read.end == STREAM_ENDED) return RC_OK;
    return read.end == STREAM_FINISHED ? i16{RC_NOT_READY} : read.result;
}

} // namespace

i16 possmpl_start(HandleRecord& record, u16 count, const u8* items)
{
    if (count > QUEUE_DATA_BYTES) return RC_NUMBER;
    const StreamQueue queue = take_queue(record, true);
    if (queue.result() != RC_OK) return queue.result();
    const Reply declared =
        ask(record, {.command = 0x2105, .data = std::span(items, count), .type = DATA_BYTES_4});
    if (declared == RC_SYSTEM) return RC_NUMBER;
    if (declared == RC_DATA) record.detail_error2 = declared.detail;
    if (declared != RC_OK) return declared;

    i16 result;
    {
        const PathVisit first_path(record, 0);
        result = stream_session_start(record, POSITIONS);
    }
    if (result == RC_OK) {
        record.node_work_area->sampling.position_items = count;
        return RC_OK;
    }
    const i16 forgotten = ask(record, FORGET_ITEMS);
    return forgotten != RC_OK ? forgotten : result;
}

i16 possmpl_read(HandleRecord& record, i32* count, PosSample* samples)
{
    if (i16 refused = check_options(record)) return refused;
    const PathVisit first_path(record, 0);
    if (!stream_session_owned(record, POSITIONS)) return refuse(record, RC_NOT_AVAILABLE, 1);

    const u32 items = record.node_work_area->sampling.position_items;
    u16 words[HEAD + QUEUE_DATA_BYTES];
    const std::span whole(words, HEAD + items);
    const i32 wanted = *count;
    for (*count = 0; *count < wanted; ++*count) {
        const StreamRecord read = read_stream_record(record, POSITIONS, std::as_writable_bytes(whole));
        if (read.bytes < whole.size_bytes()) return result_without_sample(read, *count > 0);
        PosSample& sample = samples[*count];
        std::copy_n(words, HEAD, sample.head);
        std::copy_n(words + HEAD, std::min<u32>(items, std::size(sample.values)), sample.values);
    }
    return RC_OK;
}

i16 possmpl_end(HandleRecord& record)
{
    const PathVisit first_path(record, 0);
    if (!stream_session_owned(record, POSITIONS)) {
        const StreamQueue queue = take_queue(record, false);
        if (queue.result() == RC_BUSY) return RC_OK; // what is declared belongs to another sampling
        return queue.result() != RC_OK ? queue.result() : i16{ask(record, FORGET_ITEMS)};
    }
    // The stream ends last: who waits for its queue declares items at once.
    const int lane = request_lane(record, request_of(POSITIONS));
    if (KernelQueueEntry* entry = queue_entry(record, record.path_index, lane, POSITIONS.queue))
        free_entry(record, *entry, Drain::yes);
    const i16 forgotten = ask(record, FORGET_ITEMS);
    const i16 ended = stream_session_end(record, POSITIONS, Ending::cancel);
    return forgotten != RC_OK ? forgotten : ended;
}

KALEP_EXPORT i16 KALEP_CALL cnc_stpossmpl(u16 handle, u16 count, const u8* items)
{
    return framed<possmpl_start, Gate::capability>(handle, count, items);
}
KALEP_EXPORT i16 KALEP_CALL cnc_stkeldasmpl(u16 handle, u16 count, const u8* items)
{
    return cnc_stpossmpl(handle, count, items);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpossmpl(u16 handle, i32* count, PosSample* samples)
{
    return framed<possmpl_read, Gate::capability>(handle, count, samples);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdkeldasmpl(u16 handle, i32* count, PosSample* samples)
{
    return cnc_rdpossmpl(handle, count, samples);
}

KALEP_EXPORT i16 KALEP_CALL cnc_endpossmpl(u16 handle)
{
    return framed<possmpl_end, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_edkeldasmpl(u16 handle)
{
    return cnc_endpossmpl(handle);
}

} // namespace kalep
