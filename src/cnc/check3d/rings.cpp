// What the 3D interference check finds while the machine moves.
#include "cnc/check3d/rings.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <optional>

#include "core/function_ref.h"
#include "core/handle/frame.h"
#include "core/handle/handles.h"
#include "core/link/ask.h"
#include "core/link/ring.h"
#include "core/link/views.h"
#include "core/node_work_area.h"
#include "core/text/text.h"
#include "platform/platform.h"

using namespace kalep;

namespace
{

// ---- Numbers of slots --------------------------------------------------------------------------------
// They go from 1 to a multiple of the slots, then from 1 again, so that a number always has the same place.

u32 last_number(const Check3dRing& ring)
{
    // With 10 slots this is 4294967290, at place 9. Number 1 follows at place 0, so the places go
    // on without a gap. `slots` must not be 0.
    return 0xFFFFFFFF / ring.slots * ring.slots;
}

// Number 0 counts as the one before number 1: with 10 slots it has place 9, like the last number.
u32 place_of(const Check3dRing& ring, u32 number)
{
    return ((number ? number : ring.slots) - 1) % ring.slots;
}

// With 10 slots, from 4294967289 to 2 there are 4: two up to the last number, then 1 and 2.
u32 count_slots(const Check3dRing& ring, u32 first, u32 last) // with both
{
    return last >= first ? last - first + 1 : last_number(ring) - first + 1 + last;
}

// The reverse of count_slots: the newest 4 up to number 12 start at 9, and with 10 slots the
// newest 4 up to number 2 start at 4294967289.
u32 first_of_newest(const Check3dRing& ring, u32 newest, u32 count)
{
    return newest >= count ? newest - count + 1 : newest + last_number(ring) - count + 1;
}

// ---- Slots -------------------------------------------------------------------------------------------

constexpr i32 PATHS_IN_BLOCK = 10; // of the callers that read several slots

// What a call reads.
struct Slots {
    // The description and the counters that the copy was made with. Later steps use these and
    // don't read them again, so they fit the copied slots.
    Check3dRing ring;
    Check3dCounters counters;
    u32 count;
    u16 left_out; // why slots are missing before them, or 0
    // The oldest slot comes first and the newest one at count - 1. bytes_of refuses a ring with a
    // slot bigger than this, copy_slots a number of slots that doesn't fit.
    std::byte bytes[0x10000];

    const std::byte* slot(u32 index) const { return bytes + index * ring.slot_bytes; }
    // Where the events ended that were known with the newest slot. Nothing tells it without a path.
    std::optional<u32> events_end() const
    {
        if (ring.paths == 0) return {};
        // Copied out, as a slot among plain bytes need not be aligned for the type. The first path
        // of the newest slot is the one that tells the end.
        Check3dPath path;
        std::memcpy(&path, slot(count - 1), sizeof path);
        return path.words[CHECK3D_EVENTS_END];
    }
};

// `start` replaces the description under the same lock. Callers get a copy, so it can't change
// halfway through their work.
Check3dRing ring_of(HandleRecord& record)
{
    const LibraryLock lock;
    return record.node_work_area->check3d;
}

// All slots of the ring where they stand; none when what describes them makes no sense.
std::span<const std::byte> bytes_of(const Check3dRing& ring)
{
    const u32 used = ring.paths * sizeof(Check3dPath) + ring.entries * sizeof(Check3dEntry);
    // Reckoned in 64 bits, as the product may not fit into 32.
    const std::uint64_t size = std::uint64_t{ring.slots} * ring.slot_bytes;
    if (ring.paths < 0 || ring.entries < 0 || used > ring.slot_bytes) return {};
    // Behind this line neither slots nor slot_bytes is 0. The divisions in place_of, last_number
    // and copy_slots rely on it, so bytes_of has to come before them.
    if (size == 0 || ring.slot_bytes > sizeof Slots::bytes) return {};
    const std::byte* const first = view_address(COMMON_AREA, ring.place, size);
    return {first, first ? static_cast<std::size_t>(size) : 0};
}

// Copies the slots that have not been read yet, and of more than `room` the newest; without `room`, the
// newest one in any case.
i16 copy_slots(HandleRecord& record, std::optional<u32> room, Slots& slots)
{
    if (record.check3d == Check3d::none) return RC_NOT_AVAILABLE;
    if (record.check3d == Check3d::end_refused) return RC_SYSTEM;
    const Check3dRing& ring = slots.ring = ring_of(record);
    if (ring.version < 1 || ring.level < 1) return RC_UNKNOWN;
    // Each pass starts with fresh counters and ends once the copied slots can't have been
    // overwritten while they were copied.
    for (;;) {
        record.detail_error = record.detail_error2 = 0;
        // mark_read later writes back the `written` of this pass, so slots that arrive in the
        // meantime still count as unread.
        const auto [written, reads, taken] = slots.counters =
            view_get<Check3dCounters>(COMMON_AREA, CHECK3D_COUNTERS);
        // Keeps the slots from being read before the counters; otherwise the bytes could be older
        // than the number that announces them.
        std::atomic_thread_fence(std::memory_order_acquire);
        if (written == 0 && reads == 0) return RC_NOT_READY;
        // Nothing new since the last reading. Without `room` the newest slot is handed out again.
        if (room && written == taken) return RC_NOT_READY;
        const std::span<const std::byte> bytes = bytes_of(ring);
        if (bytes.empty()) return RC_DATA;
        slots.count = 1;
        slots.left_out = 0;
        if (room) {
            // After the last number comes 1. With 7 taken and 9 written, slots 8 and 9 are unread,
            // which makes 2.
            const u32 unread = count_slots(ring, taken == last_number(ring) ? 1 : taken + 1, written);
            // In a ring of 8, even 8 unread slots count as lost, as the oldest may be the one
            // being written next. Only the newest is copied then, since the count stays 1.
            if (unread == 0 || unread >= ring.slots)
                slots.left_out = CHK3D_SLOTS_LOST;
            else
                slots.count = unread;
            // With 5 unread slots and room for 3, the newest 3 are copied and the older 2 are
            // passed over. read_unread has refused a room of 0.
            if (slots.count > *room) {
                slots.left_out = CHK3D_SLOTS_SKIPPED;
                slots.count = *room;
            }
        }
        // Divides the room, since multiplying the count by the size of a slot could overflow.
        if (slots.count > sizeof slots.bytes / ring.slot_bytes) return RC_DATA;

        // The wanted slots may run over the end of the ring, so copy_from_ring gets the whole ring
        // and the offset of the oldest one.
        const u32 first = first_of_newest(ring, written, slots.count);
        copy_from_ring(bytes, place_of(ring, first) * ring.slot_bytes,
                       std::span(slots.bytes, slots.count * ring.slot_bytes));
        // The controller may already be writing the slot behind its newest one.
        std::atomic_thread_fence(std::memory_order_acquire);
        const u32 now = view_get<u32>(COMMON_AREA, CHECK3D_COUNTERS);
        // In a ring of 8 with a copy from number 5 on, 11 written by now makes 7 and the copy
        // holds. With 12 it makes 8: the controller may already be writing 13 into the place of 5,
        // so all is read again.
        if (now == written || count_slots(ring, first, now) < ring.slots) return RC_OK;
    }
}

// Takes everything up to the newest slot as read, including slots that were lost or skipped.
void mark_read(const Check3dCounters& counters)
{
    const u32 reads = counters.reads + 1;
    // The count of reads goes from its highest value to 1 and leaves out 0, because copy_slots
    // takes 0 in both counters for a ring that isn't ready. The two words go to `reads` and the
    // one behind it.
    const u32 words[] = {reads ? reads : 1, counters.written};
    view_write(COMMON_AREA, CHECK3D_COUNTERS + offsetof(Check3dCounters, reads), words, 2);
}

// ---- ... in the caller's records ---------------------------------------------------------------------

// Paths that follow each other, with places for as many axes as the controller can have.
struct PathsOfCaller {
    // The paths follow directly behind this word. hand_over moves the pointer on from block to
    // block.
    u32* data; // the number of paths
    u32 axes;

    // The size depends on the controller's axes, not on the declared size of Chk3dPathData. Paths
    // must be reached through the operator below, not by stepping a pointer to that type.
    u32 path_bytes() const { return offsetof(Chk3dPathData, axes) + sizeof(Chk3dAxisData) * axes; }
    Chk3dPathData& operator[](u32 path) const
    {
        // Bytes become words here: with 100 bytes a path, path 2 starts 1 + 200 / 4 = 51 words
        // behind `data`.
        return *reinterpret_cast<Chk3dPathData*>(data + 1 + path * path_bytes() / sizeof *data);
    }
};

// Entries stand behind all the paths of the slot. The copy avoids reading at an address that may
// not be aligned.
Check3dEntry entry_of(const Check3dRing& ring, const std::byte* slot, i32 index)
{
    Check3dEntry entry;
    std::memcpy(&entry, slot + ring.paths * sizeof(Check3dPath) + index * sizeof entry, sizeof entry);
    return entry;
}

// Must come before hand_over, which uses these numbers as indices. A path from ring.paths up to
// MAX_PATHS passes here, and hand_over leaves its entries out.
bool finds_room(const Check3dRing& ring, const std::byte* slot, i32 axes)
{
    for (i32 i = 0; i < ring.entries; ++i) {
        const Check3dEntry entry = entry_of(ring, slot, i);
        if (entry.path < 0 || entry.path >= MAX_PATHS || entry.axis < 0 || entry.axis >= axes) return false;
    }
    return true;
}

void hand_over(const Check3dRing& ring, const std::byte* slot, const PathsOfCaller& paths)
{
    *paths.data = ring.paths;
    for (i32 i = 0; i < ring.paths; ++i) {
        // `words` must be as big as a Check3dPath, as the whole of it is copied there.
        std::memcpy(paths[i].words, slot + i * sizeof(Check3dPath), sizeof(Check3dPath));
        paths[i].count = 0;
    }
    // For each path, how many places have been cleared so far. An entry for axis 2 clears 0 to 2
    // and fills 2; one for axis 0 after it clears nothing and fills 0. Axis 1 stays zero, and
    // places above the highest axis are not touched.
    i32 filled[MAX_PATHS] = {}; // places of axes
    for (i32 i = 0; i < ring.entries; ++i) {
        const Check3dEntry entry = entry_of(ring, slot, i);
        if (entry.path >= ring.paths) continue;
        Chk3dPathData& path = paths[entry.path];
        for (i32& next = filled[entry.path]; next <= entry.axis; ++next) path.axes[next] = {};
        path.axes[entry.axis] = entry.data;
        // Counts entries, not places: axes 2 and 0 make 2, although the places reach up to axis 2.
        ++path.count;
    }
}

// All slots, or none and RC_DATA.
i16 hand_over(HandleRecord& record, const Slots& slots, u32* data, i32 most_paths)
{
    PathsOfCaller paths{data, record.node_work_area->system.max_axes};
    bool room = slots.ring.paths <= most_paths;
    // All slots are checked before the first is written, so RC_DATA leaves the caller's blocks
    // untouched.
    for (u32 i = 0; room && i < slots.count; ++i) room = finds_room(slots.ring, slots.slot(i), paths.axes);
    if (!room) return refuse(record, RC_DATA, 0);
    for (u32 i = 0; i < slots.count; ++i) {
        hand_over(slots.ring, slots.slot(i), paths);
        // Blocks lie as far apart as 10 paths need, even when the ring has fewer: with 100 bytes a
        // path, the next one starts 251 words on.
        paths.data += 1 + PATHS_IN_BLOCK * paths.path_bytes() / sizeof *data;
    }
    // Comes last, so that slots which were refused stay unread.
    mark_read(slots.counters);
    return RC_OK;
}

i16 read_newest(HandleRecord& record, u32* data, Slots& slots)
{
    if (i16 failed = copy_slots(record, {}, slots)) return failed;
    const SystemWords& system = record.node_work_area->system;
    if (i16 wrong = hand_over(record, slots, data, std::min<i32>(system.max_paths, MAX_PATHS))) return wrong;
    const PathsOfCaller paths{data, system.max_axes};
    // Takes bit 6 out of the first word of each path. read_unread hands the word over as it is.
    for (i32 i = 0; i < slots.ring.paths; ++i) paths[i].words[0] &= ~0x40u;
    return RC_OK;
}

// RC_OK also when the detail error says that slots were left out. `count` tells what was read also with
// RC_DATA.
i16 read_unread(HandleRecord& record, u32* count, u32* data, Slots& slots)
{
    if (*count == 0) return RC_NUMBER;
    const i16 result = copy_slots(record, *count, slots);
    // A call that finds nothing new still counts as a read, unless the ring isn't ready.
    // RC_NOT_READY comes only after the counters were read, so they may be looked at here.
    if (result == RC_NOT_READY && (slots.counters.written || slots.counters.reads)) mark_read(slots.counters);
    const i16 failed = result ? result : hand_over(record, slots, data, PATHS_IN_BLOCK);
    if (failed == RC_NOT_READY || failed == RC_DATA) *count = 0;
    if (failed) return failed;
    *count = slots.count;
    record.detail_error = slots.left_out;
    return RC_OK;
}

// The result of a call that has read slots, then events. When both have a reason to tell, that of the slots
// moves to the second word of the detail error.
i16 result_of_both(HandleRecord& record, const Slots& slots, i16 events)
{
    if (!slots.left_out) return events;
    // The first word then already holds the reason of the events. With any other result it still
    // holds that of the slots from read_unread, and even a success becomes RC_DATA.
    if (events == RC_DATA) record.detail_error2 = slots.left_out;
    return RC_DATA;
}

// ---- Events ------------------------------------------------------------------------------------------

bool has_events(const Slots& slots)
{
    return slots.ring.level >= 2;
}

// The new ones up to the newest slot that was read. `take` answers false when it has no room for one: all
// come again then.
i16 take_events(HandleRecord& record, const Slots& slots, FunctionRef<bool(const Check3dEvent&)> take)
{
    const std::optional<u32> end = slots.events_end();
    if (!end) return RC_OK;
    if (*end > CHECK3D_EVENTS) return refuse(record, RC_DATA, 0);
    const auto [read, lost] = view_get<Check3dEventState>(COMMON_AREA, CHECK3D_EVENT_STATE);
    // The loss is told once: reading goes on from the end of the newest slot, and the events up to
    // there are given up.
    if (lost) {
        view_put(COMMON_AREA, CHECK3D_EVENT_STATE, Check3dEventState{*end, 0});
        return refuse(record, RC_DATA, CHK3D_EVENTS_LOST);
    }
    if (read > CHECK3D_EVENTS) return refuse(record, RC_DATA, 0);
    if (read == *end) return RC_OK;

    // An end of 256 is that of a full ring, and a start of 256 is its beginning.
    const u32 count = *end > read ? *end - read : *end + CHECK3D_EVENTS - read;
    // With 250 read and an end of 4 there are 4 + 256 - 250 = 10 new events. As equal positions
    // have returned above, there are never more than the ring holds.
    Check3dEvent events[CHECK3D_EVENTS];
    const std::byte* const ring = view_address(COMMON_AREA, CHECK3D_EVENT_RING, sizeof events);
    if (!ring) return refuse(record, RC_DATA, 0);
    const std::span fresh(events, count);
    copy_from_ring({ring, sizeof events}, read % CHECK3D_EVENTS * sizeof *events,
                   std::as_writable_bytes(fresh));
    const u32 paths = record.node_work_area->system.max_paths;
    // Checked for all events before `take` gets the first, because read_events_by_path uses the
    // path as an index into the caller's arrays.
    if (std::ranges::any_of(fresh, [&](const Check3dEvent& event) { return event.path >= paths; }))
        return refuse(record, RC_DATA, 0);
    for (const Check3dEvent& event : fresh)
        if (!take(event)) return refuse(record, RC_DATA, CHK3D_EVENTS_LEFT);

    // Writes only the position, not the whole state, so that a loss noted since the first reading
    // is still there for the test below.
    view_put(COMMON_AREA, CHECK3D_EVENT_STATE, *end);
    constexpr u32 LOST = CHECK3D_EVENT_STATE + offsetof(Check3dEventState, lost);
    // Events lost in the meantime may have spoiled the copy. The caller has them by now, but the
    // result says RC_DATA.
    if (!view_get<u32>(COMMON_AREA, LOST)) return RC_OK;
    view_put<u32>(COMMON_AREA, LOST, 0);
    return refuse(record, RC_DATA, CHK3D_EVENTS_LOST);
}

// `counts` goes both ways: on entry each path of the ring has the same room there, afterwards its
// number of events.
i16 read_events_by_path(HandleRecord& record, const Slots& slots, u16* counts, Chk3dPathEvent* events)
{
    const u32 room = counts[0];
    const std::span of_slots(counts, std::max<i32>(slots.ring.paths, 1));
    // With 3 paths, 8, 8, 8 is a room of 8, while 8, 8, 4 is RC_NUMBER. The first count is needed
    // even for a ring without paths.
    if (room == 0 || std::ranges::count(of_slots, room) != std::ssize(of_slots)) return RC_NUMBER;
    if (!has_events(slots)) return RC_UNKNOWN;
    // Clears a count for each path of the node, not only those of the ring, as take_events lets
    // events of all of them through. `counts` must be that long.
    std::fill_n(counts, record.node_work_area->system.max_paths, u16{0});
    u32 number = 0;
    return take_events(record, slots, [&](const Check3dEvent& event) {
        // When there is no room, the path's count ends at room + 1 and the event is not written.
        const u32 place = counts[event.path]++;
        if (place == room) return false;
        // Each path has `room` places in a row: with a room of 8, the third event of path index 2
        // stands at 18.
        Chk3dPathEvent& to = events[room * event.path + place];
        std::copy_n(event.words, std::size(to.words1), to.words1);
        // Runs from 1 over all paths together, so that callers can put the events back into the
        // order of the ring.
        to.number = ++number;
        std::copy_n(event.words + std::size(to.words1), std::size(to.words2), to.words2);
        return true;
    });
}

i16 read_events(HandleRecord& record, const Slots& slots, i16& count, Chk3dEventRecord* events)
{
    if (!has_events(slots)) return RC_UNKNOWN;
    const i16 room = count;
    count = 0;
    return take_events(record, slots, [&](const Check3dEvent& event) {
        // With a room of 0 the first event is refused before `events` is touched, so it may be
        // null then. The count ends one above the room, as for paths.
        if (count++ == room) return false;
        Chk3dEventRecord& to = events[count - 1];
        // Callers count paths from 1 here; read_events_by_path uses the index from 0 instead.
        to.path = event.path + 1;
        std::ranges::copy(event.words, to.words);
        return true;
    });
}

// ---- Starting ----------------------------------------------------------------------------------------

i16 start(HandleRecord& record, const Question& question)
{
    // Also after an end that was refused: the handle must be back at Check3d::none before it can
    // start again.
    if (record.check3d != Check3d::none) return RC_BUSY;
    if (i16 refused = ask(record, question)) return refused;
    // Set as soon as the controller has agreed, since from then on cnc_3dchk_end is needed.
    record.check3d = Check3d::started;
    const auto header = view_get<Check3dHeader>(COMMON_AREA, CHECK3D_HEADER);
    {
        // The same lock as in ring_of, so that no call sees a description that is half old and
        // half new.
        const LibraryLock lock;
        record.node_work_area->check3d = {header.version,
                                          header.level,
                                          header.slots,
                                          header.slot_bytes,
                                          header.paths,
                                          header.entries,
                                          check3d_slots(header.version)};
    }
    constexpr u32 nothing_read[2] = {};
    // Clears `reads` and the word behind it, the two that mark_read writes. `written` is left to
    // the controller, and while it is 0, copy_slots answers RC_NOT_READY.
    view_write(COMMON_AREA, CHECK3D_COUNTERS + offsetof(Check3dCounters, reads), nothing_read, 2);
    view_put<u32>(COMMON_AREA, CHECK3D_EVENT_STATE, 0);
    platform::sleep(16); // a cycle or two
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_start(u16 handle, i16 first, i16 second)
{
    return framed<start, Gate::capability>(handle,
                                           Question{.command = 0x216C, .arg1 = first, .arg2 = second});
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_start2(u16 handle)
{
    return framed<start, Gate::capability>(handle, Question{.command = 0x21F3});
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_end(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord& record) -> i16 {
        const i16 result = ask(record, {.command = 0x216D});
        // After a refused end, reading gives RC_SYSTEM and starting gives RC_BUSY until a later
        // end succeeds. A handle that had not started stays as it was.
        if (result == RC_OK)
            record.check3d = Check3d::none;
        else if (record.check3d == Check3d::started)
            record.check3d = Check3d::end_refused;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_rddata(u16 handle, u32* data)
{
    return framed<Gate::capability>(handle, {data}, [&](HandleRecord& record) -> i16 {
        Slots slots;
        return read_newest(record, data, slots);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_rddata2(u16 handle, u32* data, u16* counts, Chk3dPathEvent* events)
{
    return framed<Gate::capability>(handle, {data, counts, events}, [&](HandleRecord& record) -> i16 {
        Slots slots;
        // The slots are handed over and marked as read before the events are tried, so `data` is
        // filled even when the events fail.
        if (i16 failed = read_newest(record, data, slots)) return failed;
        return read_events_by_path(record, slots, counts, events);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_rddata3(u16 handle, u32* count, u32* data, u16* counts,
                                              Chk3dPathEvent* events)
{
    return framed<Gate::capability>(handle, {count, data, counts, events}, [&](HandleRecord& record) -> i16 {
        Slots slots;
        if (i16 failed = read_unread(record, count, data, slots)) return failed;
        const i16 result = read_events_by_path(record, slots, counts, events);
        // Wrong rooms in `counts` are reported as such, even if slots were left out. The slots
        // have been marked as read by then.
        return result == RC_NUMBER ? result : result_of_both(record, slots, result);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_rddata4(u16 handle, u32* slot_count, u32* data, i16* count,
                                              Chk3dEventRecord* events)
{
    return framed<Gate::capability>(handle, {slot_count, data, count}, [&](HandleRecord& record) -> i16 {
        // Tested before anything is read, so that this mistake doesn't use up slots.
        if (*count > 0 && !events) return RC_DATA;
        Slots slots;
        if (i16 failed = read_unread(record, slot_count, data, slots)) return failed;
        // A negative count asks for the slots alone, and the events stay unread in the ring.
        const i16 result = *count < 0 ? i16{RC_OK} : read_events(record, slots, *count, events);
        return result_of_both(record, slots, result);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_getprginfo(u16 handle, const u8* key, char* text, u32* value)
{
    return framed<Gate::capability>(handle, {key, text, value}, [&](HandleRecord& record) -> i16 {
        struct {
            u32 value;
            char text[956];
        } answer;
        const Question question{.command = 0x216E, .data = std::span(key, 16), .type = DATA_QUADS};
        if (i16 failed = ask(record, question, answer)) return failed;
        const Text told = answer.text;
        // One more than the text for its end, but at most the 956 bytes of the answer. The
        // caller's text and value change only after a success.
        copy_string(told, {text, std::min(told.size() + 1, sizeof answer.text)});
        *value = answer.value;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_3dchk_mchn_stop(u16 handle, const u32* words)
{
    return framed<Gate::capability>(handle, {words}, [&](HandleRecord& record) -> i16 {
        // Two words for each path that both the ring and the node have: 3 in the ring and at most
        // 2 in the node make 4 words. Without paths nothing is written, and the result is still
        // RC_OK.
        const i32 paths = std::min<i32>(ring_of(record).paths, record.node_work_area->system.max_paths);
        if (paths > 0) view_write(COMMON_AREA, CHECK3D_STOPS, words, 2 * paths);
        return RC_OK;
    });
}
