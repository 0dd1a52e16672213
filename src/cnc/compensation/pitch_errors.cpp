#include "cnc/compensation/pitch_errors.h"

#include <algorithm>
#include <utility>

#include <kalep/compensation.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/tables/pitch_tables.h"

namespace kalep
{

namespace
{

std::span<const PitchRange> ranges_of(const HandleRecord& record)
{
    const NodeConfig& config = record.node_work_area->config;
    return {config.pitch_ranges, config.pitch_range_count};
}

bool has_words(const HandleRecord& record)
{
    return record.node_work_area->config.has_pitch_error_words;
}

i16 check_pitch_range(const HandleRecord& record, u32 first, u32* last)
{
    const std::span ranges = ranges_of(record);
    if (ranges.empty()) return RC_NO_OPTION;
    if (first > *last) return RC_NUMBER;
    const auto range =
        std::ranges::find_if(ranges, [=](const PitchRange& range) { return first <= range.end; });
    if (range == ranges.end() || first < range->start) return RC_NUMBER;
    *last = std::min(*last, range->end);
    return RC_OK;
}

i16 read_points(HandleRecord& record, u16 symbol, u32 first, u32* last, u32* count, i16* values)
{
    const u32 room = std::exchange(*count, 0);
    if (i16 wrong = check_pitch_range(record, first, last)) return wrong;
    u32 wanted = *last - first + 1;
    if (room < wanted) return RC_LENGTH;
    if (read_pitch_values(record, symbol, first, wanted, values) != 0) return RC_SYSTEM;
    *count = wanted;
    return RC_OK;
}

i16 write_points(HandleRecord& record, u8 flags, u32 first, u32* last, u32 count, const i16* values)
{
    constexpr u32 IN_REQUEST = 32;
    if (i16 wrong = check_pitch_range(record, first, last)) return wrong;
    const u32 total = *last - first + 1;
    if (count < total) return RC_LENGTH;
    for (u32 done = 0; done < total; done += IN_REQUEST) {
        const u32 n = std::min(total - done, IN_REQUEST);
        i32 sent[IN_REQUEST];
        std::copy_n(values + done, n, sent);
        if (i16 failed = ask(record, {.command = 0x2007,
                                      .arg1 = first + done,
                                      .arg2 = first + done + n - 1,
                                      .data = std::span(sent, n),
                                      .flags = flags}))
            return failed;
    }
    return RC_OK;
}

} // namespace

i16 read_pitch_comp(HandleRecord& record, u32 first, u32* last, u32* count, i16* values)
{
    return has_words(record) ? i16{RC_NO_OPTION}
                             : read_points(record, PITCH_BYTES, first, last, count, values);
}

i16 write_pitch_comp(HandleRecord& record, u32 first, u32 last, u32 count, const i16* values)
{
    return has_words(record) ? i16{RC_NO_OPTION} : write_points(record, 0, first, &last, count, values);
}

i16 cnc_rdpitchr2_impl(HandleRecord& record, u32 first, u32* last, u32* count, i16* values)
{
    return read_points(record, has_words(record) ? PITCH_WORDS : PITCH_BYTES, first, last, count, values);
}

i16 cnc_wrpitchr2_impl(HandleRecord& record, u32 first, u32* last, u32* count, const i16* values)
{
    const bool words = has_words(record);
    const u32 given = std::exchange(*count, 0);
    const u32 wanted = first <= *last ? std::min(given, *last - first + 1) : 0;
    const auto fits = [=](i16 value) { return words || value == static_cast<i8>(value); };
    const u32 good = std::find_if_not(values, values + wanted, fits) - values;
    const bool ends_early = good < wanted;
    if (ends_early) *last = first + good - 1;
    if (ends_early && good == 0) return RC_DATA;

    if (i16 failed = write_points(record, words ? 0x20 : 0, first, last, given, values)) return failed;
    *count = *last - first + 1;
    return ends_early && *count == good ? RC_DATA : RC_OK;
}

i16 cnc_rdpitchinfo_impl(HandleRecord& record, u32* points)
{
    const std::span ranges = ranges_of(record);
    if (ranges.empty()) return RC_NO_OPTION;
    *points = ranges[0].end - ranges[0].start + 1;
    return RC_OK;
}

namespace
{

// ---- Points with 32 bits -----------------------------------------------------------------------------

constexpr u32 LONG_VALUES = 240; // in a request

template <typename Count>
i16 check_long_points(HandleRecord& record, i32 first, Count* count)
{
    const i16 wrong = !param_bit(record, 9872, 1)             ? i16{RC_NO_OPTION}
                      : first < 0                             ? i16{RC_NUMBER}
                      : static_cast<std::int64_t>(*count) < 1 ? i16{RC_LENGTH}
                                                              : i16{RC_OK};
    if (wrong) *count = 0;
    return wrong;
}

// The controller refuses what lies behind the last point. That ends a list, unless it has none at all.
Piece end_of_points(const Piece& piece, u32 done)
{
    if (piece.result != RC_LENGTH && piece.result != RC_NUMBER) return piece;
    return done > 0 ? Piece{RC_OK, piece.count, true} : Piece{RC_LENGTH, piece.count};
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr u32 PIECE = 512; // points

i32 record_bytes(u32 points)
{
    return offsetof(PitchRecord, values) + points;
}

// The points of a range end where the controller has no more. RC_NUMBER when it begins before the first one.
template <typename Count, typename Step>
i16 in_point_pieces(const HandleRecord& record, i16 first, Count* count, Step step)
{
    return in_pieces(count, {.of = PIECE}, [&](u32 done, u32 n) -> Piece {
        if (first < 0) return {RC_NUMBER, 0};
        const u32 start = first + done;
        u32 last = start + n - 1;
        if (done > 0 && check_pitch_range(record, start, &last) == RC_NUMBER) return {RC_OK, 0};
        const i16 result = step(start, &last, &n, done);
        return {result, n};
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdpitchr(u16 handle, i16 first, i16 last, i16 length, PitchRecord* range)
{
    return framed(handle, {range}, [&](HandleRecord& record) -> i16 {
        if (first > last) return RC_NUMBER;
        u32 count = last - first + 1;
        const auto read = [&](u32 start, u32* end, u32* n, u32 done) -> i16 {
            i16 values[PIECE];
            if (i16 failed = read_pitch_comp(record, start, end, n, values)) return failed;
            if (length < record_bytes(done + *n)) return RC_LENGTH;
            std::copy_n(values, *n, range->values + done);
            return RC_OK;
        };
        if (i16 failed = in_point_pieces(record, first, &count, read)) return failed;
        range->first = first;
        range->last = static_cast<i16>(first + count - 1);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpitchr(u16 handle, i16 length, const PitchRecord* range)
{
    return framed(handle, {range}, [&](HandleRecord& record) -> i16 {
        if (length < record_bytes(0)) return RC_LENGTH;
        if (range->first > range->last) return RC_NUMBER;
        u32 count = range->last - range->first + 1;
        if (length < record_bytes(count)) return RC_LENGTH;
        return in_point_pieces(record, range->first, &count, [&](u32 start, u32* end, u32* n, u32 done) {
            i16 values[PIECE];
            std::copy_n(range->values + done, *n, values);
            return has_words(record) ? i16{RC_NO_OPTION} : cnc_wrpitchr2_impl(record, start, end, n, values);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpitchr2(u16 handle, i16 first, u16* count, i16* values)
{
    return framed(handle, {count, values}, [&](HandleRecord& record) {
        return in_point_pieces(record, first, count, [&](u32 start, u32* last, u32* n, u32 done) {
            return cnc_rdpitchr2_impl(record, start, last, n, values + done);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpitchr2(u16 handle, i16 first, u16* count, const i16* values)
{
    return framed(handle, {count, values}, [&](HandleRecord& record) {
        return in_point_pieces(record, first, count, [&](u32 start, u32* last, u32* n, u32 done) {
            return cnc_wrpitchr2_impl(record, start, last, n, values + done);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpitchinfo(u16 handle, u16* points)
{
    return framed(handle, {points}, [&](HandleRecord& record) -> i16 {
        u32 count;
        if (i16 failed = cnc_rdpitchinfo_impl(record, &count)) return failed;
        *points = static_cast<u16>(count);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpitchblkinfo(u16 handle, PitchBlockInfoRecord* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        const std::span ranges = ranges_of(record);
        if (ranges.empty()) return RC_NO_OPTION;
        info->count = 0;
        for (const auto& [start, end, attribute] : ranges) {
            auto& range = info->ranges[info->count++];
            range.first = start;
            range.last = end;
            range.attribute = attribute;
        }
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhipitchr(u16 handle, i32 first, u32* count, u32* values)
{
    return framed(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        if (i16 wrong = check_long_points(record, first, count)) return wrong;
        return in_pieces(count, {.of = LONG_VALUES}, [&](u32 done, u32 n) {
            return end_of_points(ask_list(record, {.command = 0x10C5, .arg1 = first + done, .arg2 = n},
                                          room_for(std::span(values + done, n))),
                                 done);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrhipitchr(u16 handle, i32 first, i32* count, const u32* values)
{
    return framed(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        if (i16 wrong = check_long_points(record, first, count)) return wrong;
        return in_pieces(count, {.of = LONG_VALUES}, [&](u32 done, u32 n) {
            const Reply reply = ask(
                record,
                {.command = 0x215D, .arg1 = first + done, .arg2 = n, .data = std::span(values + done, n)});
            return end_of_points({reply, taken_values(reply)}, done);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdhipitchinfo(u16 handle, u32* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (!param_bit(record, 9872, 1)) return RC_NO_OPTION;
        return ask(record, {.command = 0x006F, .type = DATA_WORDS, .length = 1}, *info);
    });
}
