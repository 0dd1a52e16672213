/*
 * Copies items of history records from the controller's memory into the caller's own layout.
 * pthis_select_record turns an entry into addresses and keeps the record's sequence number in the
 * context; pthis_set_output says where results go. Both have to come before a read. The read
 * functions then find the item, for some kinds through the record's index, copy or unpack it, and
 * look at the sequence again, so that a record replaced meanwhile is reported.
 */
#include "cnc/path_tables/path_history.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include <kalep/path_tables.h>

#include "core/tables/layout.h"

namespace kalep
{

namespace
{

// ---- Items -------------------------------------------------------------------------------------------

constexpr LayoutItem GENERAL[] = {copied<u16>(0),  copied<u8>(2, 5), cleared(8),
                                  copied<u32>(12), moved<u8>(16, 8), cleared(17, 3)};

// The first offset is the caller's, the second the controller's: moved<u16>(8, 72, 2) fills bytes
// 8 to 11 from bytes 72 to 75.
constexpr LayoutItem PATH[] = {copied<f64>(0),     moved<u16>(8, 72, 2), moved<u32>(12, 64),
                               moved<u16>(16, 78), moved<u8>(18, 80, 2), moved<u8>(20, 86, 2),
                               moved<u8>(22, 90),  cleared(23)};

constexpr LayoutItem AXIS[] = {
    copied<f64>(0, 8),    copied<u32>(64, 3), copied<u16>(76, 4), copied<u8>(84, 4), moved<u8>(88, 93, 2),
    moved<u8>(90, 96, 2), moved<u8>(92, 88),  moved<u8>(93, 91),  moved<u8>(94, 98), cleared(95, 2)};

constexpr u16 AXIS_OF_SPINDLE = 25; // its place in a spindle's item
// Fills bytes 56 to 75, 82 to 90 and 93 to 95 of the caller's item. SPINDLES_AXIS fills the gaps
// from the item of the spindle's axis, so the two tables must not overlap.
constexpr LayoutItem SPINDLE[] = {moved<u32>(56, 0),
                                  moved<u32>(60, 12),
                                  moved<u32>(64, 4, 2),
                                  moved<u32>(72, 16),
                                  moved<u8>(82, 20, 5),
                                  moved<u8>(87, 30),
                                  moved<u8>(88, AXIS_OF_SPINDLE, 3),
                                  cleared(93, 3)};
constexpr LayoutItem SPINDLES_AXIS[] = {copied<f64>(0, 6),  moved<u32>(48, 64, 2), copied<u16>(76, 2),
                                        moved<u16>(80, 82), moved<u8>(91, 88),     moved<u8>(92, 91)};

// Taken from the same item as PATH, but from other bytes of it.
constexpr LayoutItem AUXILIARY[] = {moved<f64>(0, 8, 4), moved<u32>(32, 40, 6), moved<u16>(56, 68, 2),
                                    moved<u16>(60, 76),  moved<u8>(62, 82),     moved<u8>(63, 84, 2),
                                    moved<u8>(65, 88),   cleared(66, 6)};

// Which item of its kind is read.
enum class Which {
    only_one,
    by_number,  // of a path
    by_axis,    // by two numbers through the record's index
    by_spindle, // the same
    given,
};
struct ReadKind {
    u16 items;
    Which which;
};
constexpr ReadKind READ_GENERAL{0, Which::only_one}, READ_PATH{1, Which::by_number},
    READ_AXIS{2, Which::by_axis}, READ_SPINDLE{3, Which::by_spindle}, READ_SPINDLES_AXIS{2, Which::given},
    READ_LOG_1{5, Which::by_axis}, READ_LOG_2{5, Which::given}, READ_LOG_3{4, Which::by_number};

template <typename T>
T read(const PthisContext& context, CncAddress address)
{
    return kread<T>(*context.record, address);
}

i32 find_item(const PthisContext& context, Which which, i32 first, i32 second, i32& slot)
{
    slot = which == Which::given ? first : 0;
    if (which == Which::only_one || which == Which::given) return 0;

    // Where the numbers of groups and their values begin, and how many groups there are.
    struct {
        u16 unused1;
        u8 groups, axis_groups;
        u8 spindle_values, spindle_groups;
        u16 unused2;
    } index;
    u32 words[2];
    kread(*context.record, context.index_table, words, 2);
    if (words[0] == 0 || words[1] == 0) return PTHIS_NO_INDEX;
    std::memcpy(&index, words, sizeof index);
    if (first < 0 || first >= index.groups) return PTHIS_NO_FIRST;
    if (which == Which::by_number) {
        slot = first;
        return 0;
    }
    const bool axis = which == Which::by_axis;
    const u32 groups = axis ? index.axis_groups : index.spindle_groups;
    const u32 values = axis ? index.groups : index.spindle_values;
    i8 group[2]; // its first value, and how many it has
    // The pairs lie 2 bytes apart, one for each first number. A pair {3, 2} allows 0 and 1 as
    // second and finds their slots in bytes 3 and 4 of the values.
    kread(*context.record, context.index_table + groups + 2 * first, group, 2);
    if (group[0] < 0 || group[1] < 0) return PTHIS_BAD_INDEX;
    if (second < 0 || second >= group[1]) return PTHIS_NO_SECOND;
    slot = read<i8>(context, context.index_table + values + group[0] + second);
    return slot < 0 ? PTHIS_NO_ITEM : 0;
}

i32 locate_item(PthisContext& context, const ReadKind& kind, i32 first, i32 second)
{
    i32 slot;
    if (i32 code = find_item(context, kind.which, first, second, slot)) return code;
    // These pairs start at byte 10 and take 4 bytes each, so items 3 is read at 22. A place of 100
    // and a size of 40 put slot 2 at byte 180 of the data.
    u16 place[2]; // of the first item, and the size of each
    kread(*context.record, context.data + 10 + 4 * kind.items, place, 2);
    if (place[0] == 0 || place[1] == 0) return PTHIS_NO_ITEMS;
    context.stride = place[1];
    context.item = context.data + place[0] + context.stride * slot;
    return 0;
}

i16 sequence_now(const PthisContext& context)
{
    return read<i16>(context, context.data + 2);
}

bool has_changed(const PthisContext& context)
{
    // pthis_select_record accepts only a positive sequence, so 0 or less counts as changed even
    // when it equals the remembered number.
    const i16 now = sequence_now(context);
    return now <= 0 || now != context.sequence;
}

i32 read_item(PthisContext& context, const ReadKind& kind, std::span<const LayoutItem> layout, i32 first = 0,
              i32 second = 0)
{
    if (i32 code = locate_item(context, kind, first, second)) return code;
    const u32 room = std::max(context.capacity, 0);
    copy_by_layout(*context.record, layout, context.item, context.stride,
                   {static_cast<std::byte*>(context.out), room});
    // Looked at only after copying, so on PTHIS_CHANGED the output may mix old and new data and
    // has to be thrown away.
    return has_changed(context) ? PTHIS_CHANGED : 0;
}

i32 find_axis_of_spindle(const PthisContext& context, i32 first, i32 second, i32& slot)
{
    static constexpr LayoutItem SLOT[] = {moved<u8>(0, AXIS_OF_SPINDLE)};
    i8 axis = 0;
    PthisContext own = context;
    pthis_set_output(own, &axis, sizeof axis);
    if (i32 code = read_item(own, READ_SPINDLE, SLOT, first, second)) return code;
    slot = axis;
    return axis < 0 ? PTHIS_NO_AXIS : 0;
}

// The entries that came last, as many as find room.
i32 read_log(PthisContext& context, const ReadKind& kind, i32 first, i32 second)
{
    // Capacity counts entries here, not bytes. It stays 0 until the end, so that a failure leaves
    // no count behind.
    const i32 room = std::exchange(context.capacity, 0);
    if (i32 code = locate_item(context, kind, first, second)) return code;
    if (room < 0) return PTHIS_BAD_ROOM;
    const i32 logged = read<i8>(context, context.item);
    if (logged < 0) return PTHIS_BAD_LOG;
    const i32 count = std::min(logged, room);
    u8 bytes[127][3];
    // With 10 logged and room for 4, this skips 6 entries and starts at byte 4 + 18 = 22.
    kread(*context.record, context.item + 4 + 3 * (logged - count), bytes, count);
    if (has_changed(context)) return PTHIS_LOG_CHANGED;
    auto* entries = static_cast<PtHistoryLogEntry*>(context.out);
    for (i32 i = 0; i < count; ++i) {
        const auto& [low, high, value] = bytes[i];
        // The third byte holds a flag in its top bit and a signed number in the 7 bits below: 0x85
        // gives 1 and 5, 0x7F gives 0 and -1.
        entries[i] = {.flag = static_cast<u8>(value >> 7),
                      .value = static_cast<i8>(static_cast<i8>(value << 1) >> 1),
                      .number = static_cast<u16>(low | high << 8)};
    }
    context.capacity = count;
    return 0;
}

} // namespace

i32 pthis_read_count(PthisContext& context, i32* count)
{
    *count = read<i16>(context, context.directory + 4);
    return 0;
}

i32 pthis_select_record(PthisContext& context, i32 entry)
{
    struct {
        i16 records, entries;
        u16 data_size, index_size;
    } directory;
    static_assert(sizeof directory == 8);
    kread(*context.record, context.directory + 2, reinterpret_cast<u16*>(&directory), 4);
    if (entry < 0 || entry >= directory.entries) return PTHIS_NO_ENTRY;
    const auto map = read<CncAddress>(context, context.directory + 16);
    // An entry isn't a record number: the map has 4 bytes for each entry, and the first i16 of
    // them names the record.
    const i32 number = read<i16>(context, map + 4 * entry);
    if (number < 0 || number >= directory.records) return PTHIS_BAD_MAP;
    context.index_table = read<CncAddress>(context, context.directory + 24) + number * directory.index_size;
    context.data = read<CncAddress>(context, context.directory + 32) + number * directory.data_size;
    // Later reads compare with this number. On PTHIS_NO_RECORD the context already points at that
    // record, so select another before reading.
    context.sequence = sequence_now(context);
    return context.sequence > 0 ? 0 : PTHIS_NO_RECORD;
}

// For items the capacity is in bytes. pthis_read_log puts a count of entries in its place, so set
// the output again before reading an item after a log.
i32 pthis_set_output(PthisContext& context, void* out, i32 capacity)
{
    context.out = out;
    context.capacity = capacity;
    return 0;
}

i32 pthis_read_gb(PthisContext& context)
{
    return read_item(context, READ_GENERAL, GENERAL);
}

i32 pthis_read_pt(PthisContext& context, i32 path)
{
    return read_item(context, READ_PATH, PATH, path);
}

i32 pthis_read_ax(PthisContext& context, i32 first, i32 second)
{
    return read_item(context, READ_AXIS, AXIS, first, second);
}

i32 pthis_read_sp(PthisContext& context, i32 first, i32 second)
{
    if (i32 code = read_item(context, READ_SPINDLE, SPINDLE, first, second)) return code;
    i32 axis;
    const i32 code = find_axis_of_spindle(context, first, second, axis);
    if (code == 0) return read_item(context, READ_SPINDLES_AXIS, SPINDLES_AXIS, axis);
    // A spindle without an axis is no failure: its axis part is laid out from an empty source.
    // Other codes end the call.
    if (code != PTHIS_NO_AXIS) return code;
    const u32 room = std::max(context.capacity, 0);
    copy_by_layout(SPINDLES_AXIS, {}, {static_cast<std::byte*>(context.out), room});
    return 0;
}

i32 pthis_read_aux(PthisContext& context, i32 path)
{
    return read_item(context, READ_PATH, AUXILIARY, path);
}

i32 pthis_read_log(PthisContext& context, u32 log, i32 first, i32 second, u32* count)
{
    // The caller's count is the room on entry and drops to 0 at once, so it also holds after a
    // failure. A count too large for i32 turns negative, which read_log refuses.
    context.capacity = static_cast<i32>(std::exchange(*count, 0));
    i32 code = PTHIS_NO_LOG;
    if (log == 1) code = read_log(context, READ_LOG_1, first, second);
    if (log == 2) {
        i32 axis;
        // Log 2 is that of the spindle's axis, so a spindle without one ends with PTHIS_NO_AXIS
        // and a count of 0.
        code = find_axis_of_spindle(context, first, second, axis);
        if (code == 0) code = read_log(context, READ_LOG_2, axis, 0);
    }
    if (log == 3) code = read_log(context, READ_LOG_3, first, second);
    if (code == 0) *count = context.capacity;
    return code;
}

} // namespace kalep
