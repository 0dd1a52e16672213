// Offsets that have a number, and a value for each axis.
//
// Bodies read and write the numbers from `first` to `last`, for an axis from 1 on or for ALL_AXES. The values
// lie number by number: one each for an axis, `per_number` for all. These may be fewer than the path has
// axes: the others are neither read nor written. They may also be more: those are 0 when they are read.
//
//     OffsetValues written;
//     if (i16 wrong = find_offset_values(record, numbering, numbers, axis, per_number, room, written))
//         return wrong;
//     return send_offsets(record, {.command = 0x201F}, first, written, decimals, values.data());
//
// Exported functions pass their callers' records to them in pieces:
//
//     return framed<write_offset_range<write_zofs, WorkOffsetRangeRecord>>(handle, length, offsets);
#pragma once

#include "cnc/axes/axis_records.h"
#include "cnc/axes/presets.h"
#include "core/link/pieces.h"

namespace kalep
{

// ---- For bodies --------------------------------------------------------------------------------------

// RC_NUMBER for an empty range, and for one that begins at the end of the numbers or behind it.
i16 cut_numbers(u32 first, u32& last, u32 end);

// The values of a call.
struct OffsetValues {
    u32 numbers;
    u32 per_number;
    AxisRange axes; // to which the first values of each number belong

    u32 count() const { return numbers * per_number; }

    // Those that belong to an axis, one after the other.
    u32 used() const { return numbers * axes.count; }
    u32 number(u32 i) const { return i / axes.count; }
    u32 axis(u32 i) const { return i % axes.count; } // from the first one on
    u32 place(u32 i) const { return number(i) * per_number + axis(i); }
};
// RC_ATTRIBUTE for a wrong axis, RC_LENGTH when there is no room for the values.
i16 find_offset_values(HandleRecord& record, AxisNumbering numbering, u32 numbers, i16 axis, u32 per_number,
                       std::size_t room, OffsetValues& found);

// How they travel.
struct OffsetEntry {
    i32 value, decimals;
    u32 number;
    u32 axis; // from 0 on
};
struct OffsetEntry64 {
    f64 value;
    i32 decimals;
    u32 unused = 0;
    u32 number;
    u32 axis;
};
inline constexpr u32 OFFSETS_IN_REQUEST = 32;

// The controller knows the first number as `first`, and the axes in the numbering of the request.
template <typename Value>
i16 send_offsets(HandleRecord& record, Question question, u32 first, const OffsetValues& sent,
                 const AxisDecimals& decimals, const Value* values,
                 AxisNumbering numbering = AxisNumbering::standard)
{
    constexpr bool doubles = std::is_same_v<Value, DoublePosition>;
    using Entry = std::conditional_t<doubles, OffsetEntry64, OffsetEntry>;
    question.type = doubles ? DATA_MONITORS : DATA_QUADS;
    u32 count = sent.used();
    if (count == 0) return RC_OK;
    const bool standard = numbering == AxisNumbering::standard;
    const std::span places(decimals.standard_places, sent.axes.count);
    if (standard && std::ranges::find(places, -1) != places.end()) return RC_ATTRIBUTE;
    return in_pieces(&count, {.of = OFFSETS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        Entry entries[OFFSETS_IN_REQUEST];
        for (u32 i = 0; i < n; ++i) {
            const u32 axis = sent.axis(done + i);
            const Value& value = values[sent.place(done + i)];
            entries[i] = {.value = value.value,
                          .decimals = decimals.of(axis, value),
                          .number = first + sent.number(done + i),
                          .axis = standard ? places[axis] : sent.axes.first + axis};
        }
        question.data = std::span(entries, n);
        return {ask(record, question), n};
    });
}

// ---- For exported functions --------------------------------------------------------------------------
// The records of callers have a first number, an axis, a last number, and then `data`.

// Values pass through a work area; for all axes it has a place for each that the node can have.
template <typename Range>
inline constexpr u32 OFFSETS_IN_PIECE = 3072 / sizeof(ValueIn<Range>);

template <typename Range>
u32 numbers_in_piece(const HandleRecord& record, i16 axis)
{
    return OFFSETS_IN_PIECE<Range> / (axis < 0 ? record.node_work_area->system.max_axes : 1);
}

inline u32 offsets_per_number(HandleRecord& record, i16 axis)
{
    return axis < 0 ? shown_axis_limit(record) : 1;
}

template <auto read, typename Range>
i16 read_offset_range(HandleRecord& record, i16 first, i16 axis, i16 last, i16 length, Range* range)
{
    if (first > last) return RC_NUMBER;
    const u32 per_number = offsets_per_number(record, axis);
    const auto read_piece = [&](u32 done, u32 n) -> Piece {
        ValueIn<Range> values[OFFSETS_IN_PIECE<Range>];
        const u32 start = first + done;
        u32 count;
        if (i16 failed = read(record, start, axis, start + n - 1, per_number, std::span(values), count))
            return {failed, 0};
        if (!has_room<Range>(length, per_number * done + count)) return {RC_LENGTH, 0};
        for (u32 i = 0; i < count; ++i) show(values[i], range->data[per_number * done + i]);
        return {RC_OK, count / per_number};
    };
    u32 numbers = last - first + 1;
    const Pieces pieces{.of = numbers_in_piece<Range>(record, axis), .end = RC_NUMBER};
    if (i16 failed = in_pieces(&numbers, pieces, read_piece)) return failed;
    range->first = first;
    range->axis = axis;
    range->last = static_cast<i16>(first + numbers - 1);
    return RC_OK;
}

template <auto write, typename Range>
i16 write_offset_range(HandleRecord& record, i16 length, const Range* range)
{
    if (!has_room<Range>(length, 0)) return RC_LENGTH;
    if (range->first > range->last) return RC_NUMBER;
    const u32 per_number = offsets_per_number(record, range->axis);
    u32 numbers = range->last - range->first + 1;
    if (!has_room<Range>(length, per_number * numbers)) return RC_LENGTH;
    return in_pieces(&numbers, {.of = numbers_in_piece<Range>(record, range->axis)}, [&](u32 done, u32 n) {
        ValueIn<Range> values[OFFSETS_IN_PIECE<Range>];
        const u32 start = range->first + done;
        const auto* const from = range->data + per_number * done;
        std::transform(from, from + per_number * n, values,
                       [](const auto& value) { return value_of(value); });
        const i16 result =
            write(record, start, range->axis, start + n - 1, per_number, std::span(values, per_number * n));
        return Piece{result, n};
    });
}

} // namespace kalep
