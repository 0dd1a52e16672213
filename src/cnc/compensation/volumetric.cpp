#include "cnc/compensation/volumetric.h"

#include <algorithm>

#include <kalep/compensation.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/ask.h"
#include "core/tables/node_tables.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

constexpr u32 COMPONENTS = 3;
constexpr u32 POINTS = 15625;

bool is_between(u32 value, u32 first, u32 last)
{
    return value >= first && value <= last;
}

} // namespace

i16 check_volc_position(HandleRecord& record, const VolcPosition& position)
{
    const auto& [start_point, start_component, end_point, end_component] = position;
    if (!is_between(start_point, 1, POINTS)) return refuse(record, RC_DATA, 1);
    if (!is_between(start_component, 1, COMPONENTS)) return refuse(record, RC_DATA, 2);
    if (!is_between(end_point, start_point, POINTS)) return refuse(record, RC_DATA, 3);
    if (!is_between(end_component, 1, COMPONENTS)) return refuse(record, RC_DATA, 4);
    return static_cast<i32>(position.values()) < 1 ? refuse(record, RC_DATA, 5) : i16{RC_OK};
}

i16 read_volc_data(HandleRecord& record, const VolcPosition& position, std::span<i32> values)
{
    return ask(record,
               {.command = 0x100D,
                .arg2 = position.start_point,
                .arg3 = position.end_point,
                .type = DATA_WORDS,
                .length = static_cast<i16>(position.end_point - position.start_point + 1)},
               values);
}

namespace
{

// Some of the components of a point, or all of those of several. Components count from 0 here.
struct VolcPart {
    u32 point, first, last, points = 1;

    u32 values() const { return (last - first + 1) * points; }
};

i16 write_part(HandleRecord& record, u16 command, const VolcPart& part, const i32*& values)
{
    const std::span sent(values, part.values());
    values += sent.size();
    return ask(record,
               {.command = command, .arg1 = part.point, .arg2 = part.first, .arg3 = part.last, .data = sent});
}

// Points that are not written as a whole go alone, the others up to `together`.
i16 write_parts(HandleRecord& record, u16 command, u32 together, const VolcPosition& position,
                const i32* values)
{
    u32 point = position.start_point;
    const u32 last = position.end_component - 1;
    if (position.start_component > 1) {
        const bool only = point == position.end_point;
        const VolcPart part{point++, position.start_component - 1, only ? last : COMPONENTS - 1};
        if (i16 failed = write_part(record, command, part, values)) return failed;
    }
    const u32 end = position.end_component == COMPONENTS ? position.end_point + 1 : position.end_point;
    while (point < end) {
        const u32 points = std::min(end - point, together);
        if (i16 failed = write_part(record, command, {point, 0, COMPONENTS - 1, points}, values))
            return failed;
        point += points;
    }
    return point == position.end_point ? write_part(record, command, {point, 0, last}, values) : i16{RC_OK};
}

} // namespace

i16 write_volc_data(HandleRecord& record, const VolcPosition& position, const i32* values)
{
    return write_parts(record, 0x2014, 1, position, values);
}

i16 cnc_rdvolccomp_impl(HandleRecord& record, i32* amounts, u32* count)
{
    const bool rotary =
        (param_bit(record, 9991, 4) || param_bit(record, 9827, 7)) && param_bit(record, 10796, 7);
    u16 by_path[MAX_AXES] = {};
    read_param_axis_words(record, 10766, by_path);
    *count = rotary ? 5 : 3;
    for (u32 i = 0; i < *count; ++i) {
        u32 amount;
        if (read_volcomp_value(record, record.path_index, i, by_path[0] != 0, amount) != 0) return RC_SYSTEM;
        amounts[i] = static_cast<i32>(amount);
    }
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// The record's range. Where only the count is given, its end is filled in.
i16 find_position(HandleRecord& record, VolcRecord& range, VolcPosition& position)
{
    const u32 point = range.start_point, component = range.start_component;
    position = {point, component, static_cast<u32>(range.end_point), static_cast<u32>(range.end_component)};
    if (range.mode == 1) {
        const i16 wrong = check_volc_position(record, position);
        return wrong || position.values() <= MOST_VOLC_VALUES ? wrong : refuse(record, RC_DATA, 5);
    }
    if (i16 wrong = check_volc_position(record, {point, component, point, COMPONENTS})) return wrong;
    if (range.mode != 0) return refuse(record, RC_DATA, 6);
    if (!is_between(range.count, 1, MOST_VOLC_VALUES)) return refuse(record, RC_DATA, 5);
    const u32 last = component + range.count - 2; // component from 0 on, counted from the first point
    const u32 end_point = point + last / COMPONENTS;
    if (end_point > POINTS) return refuse(record, RC_DATA, 5);
    position.end_point = range.end_point = end_point;
    position.end_component = range.end_component = last % COMPONENTS + 1;
    return RC_OK;
}

// A rotary point is two points of the grid.
i16 find_rotary_points(HandleRecord& record, i32 start, u32 count, u32 most, VolcPosition& position)
{
    constexpr u32 ROTARY_POINTS = 7812;
    if (!is_between(start, 1, ROTARY_POINTS)) return refuse(record, RC_DATA, 1);
    if (!is_between(count, 1, most) || start + count - 1 > ROTARY_POINTS) return refuse(record, RC_DATA, 5);
    position = {2 * start - 1u, 1, 2 * (start + count - 1), COMPONENTS};
    return RC_OK;
}
constexpr u32 MOST_ROTARY_POINTS = 13;

// The controller moves all compensation data by itself.
i16 move_data(HandleRecord& record, u16 extended_command, u16 older_command)
{
    const bool extended = read_transfer_mode(record) != 0;
    return ask(record, {.command = extended ? extended_command : older_command, .type = DATA_BYTES_4});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdvolc(u16 handle, VolcRecord* range, i32* values)
{
    return framed<Gate::capability>(handle, {range, values}, [&](HandleRecord& record) -> i16 {
        VolcPosition position;
        if (i16 wrong = find_position(record, *range, position)) return wrong;
        i32 points[MOST_VOLC_VALUES + 2 * COMPONENTS]; // whole ones
        if (i16 failed = read_volc_data(record, position, points)) return failed;
        range->count = static_cast<i32>(position.values());
        std::copy_n(points + position.start_component - 1, position.values(), values);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrvolc(u16 handle, VolcRecord* range, const i32* values)
{
    return framed<Gate::capability>(handle, {range, values}, [&](HandleRecord& record) -> i16 {
        VolcPosition position;
        if (i16 wrong = find_position(record, *range, position)) return wrong;
        return write_volc_data(record, position, values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdrotvolc(u16 handle, i32 start, u32* count, i32* values)
{
    return framed<Gate::capability>(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        VolcPosition position;
        if (i16 wrong = find_rotary_points(record, start, *count, MOST_ROTARY_POINTS, position)) return wrong;
        return read_volc_data(record, position, std::span(values, position.values()));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrrotvolc(u16 handle, i32 start, u32* count, const i32* values)
{
    return framed<Gate::capability>(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        VolcPosition position;
        if (i16 wrong = find_rotary_points(record, start, *count, MOST_ROTARY_POINTS, position)) return wrong;
        return write_volc_data(record, position, values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrrotvolc2(u16 handle, i32 start, u32* count, const i32* values)
{
    constexpr u32 IN_REQUEST = 80; // all of them
    return framed<Gate::capability>(handle, {count, values}, [&](HandleRecord& record) -> i16 {
        VolcPosition position;
        if (i16 wrong = find_rotary_points(record, start, *count, IN_REQUEST, position)) return wrong;
        return write_parts(record, 0x224F, 2 * IN_REQUEST, position, values);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdvolccomp(u16 handle, i32* amounts)
{
    return framed<Gate::capability>(handle, {amounts}, [&](HandleRecord& record) -> i16 {
        i32 read[5];
        u32 count;
        if (i16 failed = cnc_rdvolccomp_impl(record, read, &count)) return failed;
        std::copy_n(read, count, amounts);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dvpunchvolc(u16 handle, u32)
{
    return framed<move_data, Gate::capability>(handle, u16{0x302E}, u16{0x20E1});
}

KALEP_EXPORT i16 KALEP_CALL cnc_dvreadvolc(u16 handle, u32)
{
    return framed<move_data, Gate::capability>(handle, u16{0x302D}, u16{0x20E0});
}
