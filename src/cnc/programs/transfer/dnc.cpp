#include "cnc/programs/transfer/dnc.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <utility>

#include <kalep/programs.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/channels.h"
#include "core/records.h"
#include "core/tables/program_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// ---- The ring ----------------------------------------------------------------------------------------

i16 find_header(HandleRecord& record, u32& header)
{
    DncEntry entry{};
    const i16 result = read_dnc_entry(record, 1, entry);
    header = entry.third;
    return result == RC_NO_OPTION && entry.first == 0 ? i16{RC_CNC_CODE_9} : result;
}

struct DncRing {
    u32 slots;     // offset of their table
    u32 count;     // of slots
    u32 slot_size; // bytes
    u32 indices;
    u16 copy_area; // where the write index stands, too
    u32 copy;
};

DncRing ring_of(const HandleRecord& record)
{
    const TaskDescriptor& task = record.node_work_area->dnc_tasks[record.path_index];
    return {task.offsets[0], task.first_word, task.second_word,
            task.offsets[2], task.areas[1],   task.offsets[1]};
}

// The controller may act on it: what was written before is seen before.
template <typename T>
void publish_at(u16 area, u32 offset, T value)
{
    if (std::byte* const place = view_address(area, offset, sizeof value))
        publish(*reinterpret_cast<T*>(place), value);
}

// Moves the end of the text, unless the ring has changed since it was `seen`: then tells how it is.
bool move_end(const DncRing& ring, DncIndices& seen, u16 end)
{
    std::byte* const place = view_address(COMMON_AREA, ring.indices, sizeof seen);
    u32 now = std::bit_cast<u32>(seen);
    const u32 moved = std::bit_cast<u32>(DncIndices{seen.read, end});
    if (std::atomic_ref(*reinterpret_cast<u32*>(place)).compare_exchange_strong(now, moved)) return true;
    seen = std::bit_cast<DncIndices>(now);
    return false;
}

// Fills a slot. 0: it has no memory.
u32 write_slot(const DncRing& ring, u32 index, const char* text, u32 count)
{
    const u32 slot = ring.slots + index * sizeof(DncSlot);
    const u16 bytes = static_cast<u16>(std::min(count, ring.slot_size));
    const u32 place = view_get<DncSlot>(COMMON_AREA, slot).text;
    if (place == 0 || !view_write(COMMON_AREA, place, text, bytes)) return 0;
    view_put(COMMON_AREA, slot, bytes);
    return bytes;
}

// Fills slots from `next` on, which comes to stand behind them. The bytes that were taken.
u32 write_slots(const DncRing& ring, u32& next, const char* text, u32 count)
{
    u32 done = 0;
    while (done < count) {
        const u32 bytes = write_slot(ring, next, text + done, count - done);
        if (bytes == 0) break;
        done += bytes;
        next = (next + 1) % ring.count;
    }
    return done;
}

// ---- The operation -----------------------------------------------------------------------------------

bool feeds_path(const HandleRecord& record)
{
    return record.dnc.path == record.path_index + 1;
}

ResetCounter count_resets(HandleRecord& record)
{
    ResetCounter resets{};
    read_reset_counter(record, record.path_index, resets); // some controllers have none
    return resets;
}

bool is_over(const DncHeader& header)
{
    return header.state == DNC_ENDED || header.abort_state < 0;
}

// Signs that the operator has begun another operation since: the ring is not as this feed has left it, or the
// path was reset. Nothing tells what else counts as a reset, maybe even the start or the end of a program.
bool is_other_ring(const HandleRecord& record, i32 write_index)
{
    return record.dnc.next >= 0 && record.dnc.next != write_index;
}
bool was_reset(HandleRecord& record)
{
    return count_resets(record) != record.dnc.resets;
}

// Once the machine reads text that came later, what was counted before was no reset.
void follow_machine(DncFeed& feed, u32 slots, const DncIndices& now, const ResetCounter& counted)
{
    const auto text_from = [&](u32 slot) { return (now.write + slots - slot) % slots; };
    if (now.read == now.write || text_from(now.read) >= text_from(feed.end)) return;
    feed.resets = std::exchange(feed.counted, counted);
    feed.end = now.write;
    feed.was_empty = false;
}

// The bytes go last: a program that is killed in between only makes the next start fail.
void end_operation(u32 place, i16 state, i16 code)
{
    if (state != DNC_ENDED) publish_at(COMMON_AREA, place, code);
    std::atomic_thread_fence(std::memory_order_release);
    view_put(COMMON_AREA, place + offsetof(DncHeader, bytes_written), u32{0});
}

// Whether the controller still works on what a feeder has left: the text may be complete.
bool is_at_work(const HandleRecord& record, const DncHeader& header)
{
    if (header.state != DNC_WAITS) return header.state != DNC_ENDED; // it has yet to take the code of the end
    const auto [read, write] = view_get<DncIndices>(COMMON_AREA, ring_of(record).indices);
    return header.abort_state >= 0 && read != write;
}

} // namespace

i16 dnc_start(HandleRecord& record, char* program)
{
    u32 place;
    if (i16 failed = find_header(record, place)) return failed;
    if (record.dnc.path) return RC_BUSY;
    Channel channel(record, DNC_OPERATION, record.lock_wait);
    if (channel.result() != RC_OK) return if_simulator_lives(record, RC_BUSY);
    const ResetCounter resets = count_resets(record); // first: it may be reset from now on
    const auto header = view_get<DncHeader>(COMMON_AREA, place);
    if (header.bytes_written > 0 && !is_at_work(record, header))
        end_operation(place, header.state, DNC_ABORTED);
    if (header.state != DNC_WAITS || header.bytes_written > 0) return RC_REJECTED;
    copy_text(header.program, {program, sizeof header.program});
    record.dnc = {
        .path = static_cast<u8>(record.path_index + 1), .next = -1, .resets = resets, .counted = resets};
    channel.keep();
    return RC_OK;
}

i16 dnc_write(HandleRecord& record, u32* count, const void* text)
{
    u32 place;
    if (!feeds_path(record)) return RC_NOT_AVAILABLE;
    if (i16 failed = find_header(record, place)) return failed;
    if (*count == 0) return RC_LENGTH;
    const auto header = view_get<DncHeader>(COMMON_AREA, place);
    if (is_over(header)) return RC_END_OF_DATA;

    DncFeed& feed = record.dnc;
    const DncRing ring = ring_of(record);
    const ResetCounter counted = count_resets(record); // first: the ring may be another one's from now on
    if (!view_address(COMMON_AREA, ring.indices, sizeof(DncIndices))) return RC_UNKNOWN;
    auto now = view_get<DncIndices>(COMMON_AREA, ring.indices);
    const auto [read, write] = now;
    if (read >= ring.count || write >= ring.count || ring.slot_size == 0) return RC_UNKNOWN;
    // Another operation begins with an empty ring, so that a reset matters only there. It may be counted only
    // after that, when text has come already.
    const auto has_ended = [&] {
        const bool may_be_new = now.read == now.write || feed.was_empty;
        const bool ended = is_other_ring(record, now.write) || (may_be_new && was_reset(record));
        if (ended) feed.next = static_cast<i32>(ring.count); // for all calls that follow
        return ended;
    };
    if (has_ended()) return RC_END_OF_DATA;
    feed.next = write;
    follow_machine(feed, ring.count, now, counted);
    if (read == write && header.bytes_written > 0)
        view_put(COMMON_AREA, place + offsetof(DncHeader, times_empty),
                 static_cast<u16>(header.times_empty + 1));
    const u32 free = (read + ring.count - write - 1) % ring.count * ring.slot_size;
    if (free == 0) return RC_NOT_READY;

    u32 next = write;
    const u32 done = write_slots(ring, next, static_cast<const char*>(text), std::min(*count, free));
    if (done == 0) return RC_UNKNOWN;
    // Counted before the controller sees them: the next start has to find them, whenever this program dies.
    view_put(COMMON_AREA, place + offsetof(DncHeader, bytes_written), header.bytes_written + done);
    do {
        if (is_over(view_get<DncHeader>(COMMON_AREA, place)) || has_ended())
            return RC_END_OF_DATA; // meanwhile
    } while (!move_end(ring, now, static_cast<u16>(next)));
    feed.next = static_cast<i32>(next);
    publish_at(ring.copy_area, ring.copy, static_cast<u16>(next));
    if (now.read == write && header.bytes_written > 0) {
        feed.end = write;
        feed.was_empty = true;
    }
    *count = done;
    return RC_OK;
}

i16 dnc_end(HandleRecord& record, i16 code)
{
    constexpr i16 CODES[] = {DNC_ABORTED, -517, -516, -514, DNC_COMPLETE};
    u32 place;
    if (!feeds_path(record)) return RC_NOT_AVAILABLE;
    if (i16 failed = find_header(record, place)) return failed;
    const i16 state = view_get<i16>(COMMON_AREA, place);
    if (state != DNC_ENDED && std::ranges::find(CODES, code) == std::end(CODES)) return RC_DATA;
    // The text went to an operation that is over: the new one must not take it for complete.
    const u16 write = view_get<DncIndices>(COMMON_AREA, ring_of(record).indices).write;
    const bool is_lost =
        state == DNC_WAITS && code == DNC_COMPLETE && is_other_ring(record, write) && was_reset(record);
    end_operation(place, state, is_lost ? DNC_ABORTED : code);
    record.dnc.path = 0;
    unlock_channel(record, DNC_OPERATION);
    return is_lost ? RC_END_OF_DATA : RC_OK;
}

i16 read_dnc_diagnosis(HandleRecord& record, DncDiagnosis* diagnosis)
{
    u32 place;
    if (i16 failed = find_header(record, place)) return failed;
    const auto header = view_get<DncHeader>(COMMON_AREA, place);
    const auto indices = view_get<DncIndices>(COMMON_AREA, ring_of(record).indices);
    *diagnosis = {
        .state = static_cast<u16>(header.state),
        .abort_state = static_cast<u16>(header.abort_state),
        .read_index = indices.read,
        .write_index = indices.write,
        .times_empty = header.times_empty,
        .bytes_written = header.bytes_written,
    };
    copy_text(header.program, diagnosis->program);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr RecordLayout DIAGNOSIS = "2*u16 t64 4*u32"_record;
constexpr RecordLayout CALLERS_DIAGNOSIS = "2*u16 t16 3*u16 2*x8 u32"_record;
constexpr RecordLayout CALLERS_DIAGNOSIS2 = "2*u16 t64 3*u16 2*x8 u32"_record;

template <const RecordLayout& layout, typename Record>
i16 read_diagnosis(HandleRecord& record, Record* callers)
{
    DncDiagnosis diagnosis;
    const i16 result = read_dnc_diagnosis(record, &diagnosis);
    if (result == RC_OK) convert_record<DIAGNOSIS, layout>(diagnosis, *callers);
    return result;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_dncstart2(u16 handle, char* program)
{
    return framed<dnc_start, Gate::capability>(handle, program);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dnc2(u16 handle, u32* count, const void* text)
{
    return framed<dnc_write, Gate::capability>(handle, count, text);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dncend2(u16 handle, i16 code)
{
    return framed<dnc_end, Gate::capability>(handle, code);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddncdgndt(u16 handle, DncDiagnosisRecord* diagnosis)
{
    return framed<read_diagnosis<CALLERS_DIAGNOSIS, DncDiagnosisRecord>, Gate::capability>(handle, diagnosis);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddncdgndt2(u16 handle, DncDiagnosisRecord2* diagnosis)
{
    return framed<read_diagnosis<CALLERS_DIAGNOSIS2, DncDiagnosisRecord2>, Gate::capability>(handle,
                                                                                             diagnosis);
}
