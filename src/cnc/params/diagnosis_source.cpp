// Diagnoses: the kernel tells which there are. The values of a few stand in its tables, the controller is
// asked for all others.
#include <algorithm>
#include <numeric>

#include "cnc/axes/axis_numbering.h"
#include "cnc/params/number_gaps.h"
#include "cnc/params/param_source.h"
#include "core/handle/diagnoses.h"
#include "core/handle/path.h"
#include "core/node_work_area.h"
#include "core/tables/diagnosis_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// ---- Elements ----------------------------------------------------------------------------------------

// For what a diagnosis has a value each. What the path has only one of is PARAM_SINGLE; its number is in
// `map`. The elements of a path count from 0.
i16 load_elements(HandleRecord& record, ParamKind& kind, ElementMap& map)
{
    const i32 path = record.path_index;
    map.count = 1;
    map.numbers[0] = 0;
    // Axes and spindles return from within the switch and keep their kind. All other kinds fall
    // out of it and become PARAM_SINGLE, with one element whose number may be that of the path or
    // the group.
    switch (kind) {
    case PARAM_PER_AXIS:
        if (read_numbered_axis_count(record, path, axis_numbering(record), map.count) != 0) return RC_UNKNOWN;
        // Fills the whole array and not just the first map.count places, so position and number
        // agree everywhere.
        std::iota(map.numbers, std::end(map.numbers), i8{0});
        return RC_OK;
    case PARAM_PER_SPINDLE: {
        if (read_path_spindle_count(record, path, map.count) != 0) return RC_UNKNOWN;
        for (i8 spindle = 0; spindle < map.count; ++spindle) {
            i32 node_spindle;
            const bool there = map_path_spindle(record, path, spindle, node_spindle) == 0;
            // A spindle that can't be mapped keeps its place. Of three spindles with the second
            // missing, the map is 0, NO_ELEMENT, 2, and the third value still stands third.
            map.numbers[spindle] = there ? spindle : NO_ELEMENT;
        }
        return RC_OK;
    }
    case PARAM_PER_PATH:
        map.numbers[0] = static_cast<i8>(path);
        break;
    case PARAM_PER_GROUP: {
        u32 group;
        if (read_path_group_index(record, path, group) != 0) return RC_UNKNOWN;
        map.numbers[0] = static_cast<i8>(group);
        break;
    }
    default:
        break;
    }
    kind = PARAM_SINGLE;
    return RC_OK;
}

template <typename Pair>
i16 choose_elements(HandleRecord& record, i32 axis, ParamReading<Pair>& item, ElementMap& map)
{
    // Must come first, as it may turn item.kind into PARAM_SINGLE, on which all that follows
    // depends.
    if (i16 failed = load_elements(record, item.kind, map)) return failed;
    const bool single = item.kind == PARAM_SINGLE;
    item.axis = single ? 0 : axis;
    item.count = map.count;
    if (axis == ALL_ELEMENTS) return RC_OK;
    // The caller counts elements from 1, and 0 is right only for what is single. Axis 3 of a
    // diagnosis per axis moves numbers[2] to the front and leaves a count of 1.
    if (single ? axis != 0 : axis < 1 || axis > map.count) return RC_ATTRIBUTE;
    if (!single) map.numbers[0] = map.numbers[axis - 1];
    item.count = 1;
    return RC_OK;
}

// ---- Values ------------------------------------------------------------------------------------------

// Items on their way to whoever reads them, and those of their values that the controller has to tell.
template <typename Pair>
struct DiagBatch {
    // The entries of wanted point into the values of items. An item's place may therefore be used
    // again only after ask_for_values has filled them.
    u32 item_count = 0, wanted_count = 0;
    ParamReading<Pair> items[MAX_WANTED_DIAGNOSES];
    WantedValue<Pair> wanted[MAX_WANTED_DIAGNOSES];
    bool patient;
};

template <typename Pair>
i16 ask_for_values(HandleRecord& record, DiagBatch<Pair>& batch)
{
    // The span keeps the old length, so the count can be reset at once and is 0 again even if the
    // request fails.
    const std::span wanted(batch.wanted, batch.wanted_count);
    batch.wanted_count = 0;
    if (wanted.empty()) return RC_OK;
    const auto ask_once = [&] { return read_diag_values_by_request(record, wanted); };
    if (!batch.patient) return ask_once();
    const Reply reply = until_answered(record, ask_once);
    // A controller that did answer, but with busy, is reported as RC_NOT_AVAILABLE; every other
    // result goes through unchanged.
    return reply == RC_BUSY && !reply.is_unanswered() ? i16{RC_NOT_AVAILABLE} : reply.result;
}

// Settles a value from the tables if it stands there, otherwise notes it for the next request.
// Until that request the value is not final, so nobody may be given the item yet.
template <typename Pair>
i16 read_diag_value(HandleRecord& record, DiagBatch<Pair>& batch, u32 number, i8 element, Pair& value)
{
    value = {};
    // The gap left by a missing spindle shows 0 and is never asked for.
    if (element == NO_ELEMENT) return RC_OK;
    i32 stored = 0;
    const i32 missing =
        read_special_diagnosis(record, record.path_index, number, element, axis_numbering(record), stored);
    if (missing == INDEX_OUT_OF_RANGE) return RC_ATTRIBUTE;
    value.value = stored;
    if (missing == 0) return RC_OK;
    batch.wanted[batch.wanted_count++] = {&value, number, static_cast<u32>(element)};
    // Asking as soon as the list is full guarantees room for the next value. One item may thus be
    // filled by several requests.
    return batch.wanted_count == MAX_WANTED_DIAGNOSES ? ask_for_values(record, batch) : i16{RC_OK};
}

// Takes the next free place in the batch, which read_diag_core keeps available by handing over
// full batches.
template <typename Pair>
i16 read_item(HandleRecord& record, const DiagDescriptor& found, i32 axis, DiagBatch<Pair>& batch)
{
    ParamReading<Pair>& item = batch.items[batch.item_count++];
    item.number = found.number;
    item.type = static_cast<ParamType>(found.type);
    item.kind = static_cast<ParamKind>(found.axis_kind);
    ElementMap map;
    if (i16 failed = choose_elements(record, axis, item, map)) return failed;
    for (u32 i = 0; i < item.count; ++i)
        if (i16 failed = read_diag_value(record, batch, item.number, map.numbers[i], item.values[i]))
            return failed;
    return RC_OK;
}

template <typename Pair>
i16 hand_over(HandleRecord& record, DiagBatch<Pair>& batch, TakeItemOf<Pair> take)
{
    // Has to precede the loop: before it, values that the controller tells are still missing in
    // the items.
    if (i16 failed = ask_for_values(record, batch)) return failed;
    for (const ParamReading<Pair>& item : std::span(batch.items, batch.item_count))
        if (i16 ended = take(item)) return ended;
    batch.item_count = 0;
    return RC_OK;
}

// Walks the diagnoses in a range in ascending order, gathers them in batches and passes each batch
// to take. Items that were passed on before an error stay passed on.
template <typename Pair>
i16 read_diag_core(HandleRecord& record, std::span<const NumberGap> gaps, const ItemRange& range,
                   TakeItemOf<Pair> take)
{
    DiagDescriptor found;
    if (in_gap(gaps, range.first) || find_diag_row_hint(record, range.first, found.row) != 0)
        return RC_NUMBER;
    DiagBatch<Pair> batch;
    batch.patient = range.patient;
    u32 read = 0;
    // Stays so if the range holds no diagnosis at all.
    i16 result = RC_NUMBER;
    for (i32 number = range.first; number <= range.last; number = found.next) {
        const i32 missing = find_diag_descriptor(record, number, found.row, found);
        if (missing == TABLE_ABSENT) return RC_UNKNOWN;
        // The search answers the next diagnosis there is, which may lie beyond the range.
        if (missing || found.number > range.last) break;
        // The error needs one diagnosis more than there is room for. With room for 2 and 3 in the
        // range, the first two are still handed over below and the result is RC_LENGTH.
        if (read++ == range.room) {
            result = RC_LENGTH;
            break;
        }
        result = RC_OK;
        if (i16 failed = read_item(record, found, range.axis, batch)) return failed;
        if (batch.item_count == MAX_WANTED_DIAGNOSES)
            if (i16 ended = hand_over(record, batch, take)) return ended;
        if (found.next <= static_cast<u32>(found.number)) break; // the lowest one follows the highest
    }
    const i16 ended = hand_over(record, batch, take);
    // An error while handing over outweighs the result of the walk.
    return ended ? ended : result;
}

// Diagnoses of the guidance, by the numbers that it has for them.
constexpr i32 GLVN_DIAGNOSES[] = {1570, 710, 712, 1543};

} // namespace

i16 read_diagnoses(HandleRecord& record, const ItemRange& range, TakeItem take)
{
    return read_diag_core(record, diag_gaps(record), range, take);
}

i16 read_diagnoses64(HandleRecord& record, const ItemRange& range, TakeItem64 take)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    return read_diag_core(record, diag_gaps(record), range, take);
}

i16 read_glvn_diagnoses(HandleRecord& record, const ItemRange& range, TakeItem take)
{
    // The numbers are positions in the table above: 1 to 2 reads diagnoses 710 and 712, each as a
    // range of its own. From 3 to 4, diagnosis 1543 is taken before 4 ends the loop with
    // RC_NUMBER.
    for (i32 number = range.first; number <= range.last; ++number) {
        if (number < 0 || number >= std::ssize(GLVN_DIAGNOSES)) return RC_NUMBER;
        const i32 diagnosis = GLVN_DIAGNOSES[number];
        if (i16 ended = read_diag_core(record, {}, {diagnosis, diagnosis, range.axis}, take)) return ended;
    }
    return RC_OK;
}

// ---- Which numbers there are -------------------------------------------------------------------------

namespace
{

// To the first diagnosis from a number on that lies in no gap; the search begins at found.row.
i32 find_outside_gaps(HandleRecord& record, std::span<const NumberGap> gaps, i32 number,
                      DiagDescriptor& found)
{
    i32 missing = find_diag_descriptor(record, number, found.row, found);
    // One pass is enough only because the gaps ascend. With gaps 100 to 199 and 200 to 299, a
    // search from 150 may go on to 200, which the next turn recognises and leaves for 300 or
    // later.
    for (const NumberGap& gap : gaps)
        if (missing == 0 && gap.holds(found.number))
            missing = find_diag_descriptor(record, gap.last + 1, found.row, found);
    return missing;
}

// To the diagnosis after this one. Answers its number; after the highest, the lowest.
u32 find_following(HandleRecord& record, std::span<const NumberGap> gaps, DiagDescriptor& found)
{
    // The link of the highest diagnosis leads back to the lowest, so a next number that isn't
    // greater marks the end. found stays where it is then; otherwise it moves on.
    if (found.next <= static_cast<u32>(found.number)) return found.next;
    const i32 missing = find_outside_gaps(record, gaps, found.next, found);
    return missing ? record.node_work_area->config.diag_stats.lowest : found.number;
}

// The number before a diagnosis.
u32 previous_number(HandleRecord& record, std::span<const NumberGap> gaps, DiagDescriptor found)
{
    // Runs through the gaps downwards, so that adjoining ones are left one after another. found is
    // a copy, and the caller's position doesn't change.
    for (auto gap = gaps.rbegin(); gap != gaps.rend(); ++gap)
        if (gap->holds(found.previous)) {
            // The search begins at this row, and the start of the gap lies before the present one.
            // Without the reset it would be passed over.
            found.row = 0;
            find_diag_descriptor(record, gap->first, found.row, found);
        }
    return found.previous;
}

ParamInfo diagnosis_info(const DiagDescriptor& found)
{
    // Matches load_elements, which also gives such diagnoses a single value.
    const bool of_path = found.axis_kind == PARAM_PER_PATH || found.axis_kind == PARAM_PER_GROUP;
    return {
        .number = static_cast<u32>(found.number),
        .attribute = 0,
        .type = static_cast<ParamType>(found.type),
        .kind = of_path ? PARAM_SINGLE : static_cast<ParamKind>(found.axis_kind),
        .groups = {0, found.group2, 0, found.group4, found.group5},
    };
}

} // namespace

i16 read_diag_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    DiagDescriptor found;
    if (find_diag_row_hint(record, start, found.row) != 0) return RC_NUMBER;
    if (room == 0) return RC_LENGTH;
    const std::span<const NumberGap> gaps = diag_gaps(record);

    if (i32 missing = find_outside_gaps(record, gaps, start, found))
        return missing == NOT_FOUND ? RC_NUMBER : RC_UNKNOWN;
    // Has to be worked out before the loop, which moves found away from the first diagnosis.
    around.previous = previous_number(record, gaps, found);
    u32 last;
    do {
        take(diagnosis_info(found));
        last = found.number;
        // Overwrites found, hence the copy in last. With diagnoses 10, 12 and 15, a start of 10
        // and room for 2, it takes 10 and 12 and leaves 15 as the next number to start from.
        around.next = find_following(record, gaps, found);
    } while (--room > 0 && around.next > last);
    return RC_OK;
}

i16 read_glvn_diag_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    constexpr i32 COUNT = std::size(GLVN_DIAGNOSES);
    if (start < 0 || start >= COUNT) return RC_NUMBER;
    if (room == 0) return RC_LENGTH;
    // Ends at the table's end however much room there is: from 2 with room for 10, end is 4.
    const i32 end = start + std::min<u32>(room, COUNT - start);
    for (i32 number = start; number < end; ++number) {
        const i32 diagnosis = GLVN_DIAGNOSES[number];
        DiagDescriptor found;
        if (find_diag_row_hint(record, diagnosis, found.row) != 0) return RC_NUMBER;
        const i32 missing = find_diag_descriptor(record, diagnosis, found.row, found);
        if (missing == TABLE_ABSENT) return RC_UNKNOWN;
        // The search may stop at a later diagnosis, so the number itself must be compared.
        if (missing || found.number != diagnosis) return RC_NUMBER;
        // The caller is shown the guidance's number, not that of the diagnosis behind it.
        found.number = number;
        take(diagnosis_info(found));
    }
    // Both neighbours wrap around. From start 0 the previous number is (0 + 3) % 4 = 3, and after
    // an end of 4 the next is 0.
    around = {static_cast<u32>((start + COUNT - 1) % COUNT), static_cast<u32>(end % COUNT)};
    return RC_OK;
}

i16 read_diag_numbers(HandleRecord& record, NumberRange* numbers)
{
    *numbers = record.node_work_area->config.diag_stats;
    return RC_OK;
}

} // namespace kalep
