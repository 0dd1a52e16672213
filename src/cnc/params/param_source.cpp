// Parameters and settings: read from the kernel's tables, without a request.
#include "cnc/params/param_source.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "cnc/params/number_gaps.h"
#include "core/handle/path.h"

namespace kalep
{

namespace
{

// With LIBOPT_PARAM_COMMON, parameters are those of the whole controller.
bool whole_node(const HandleRecord& record, ParamClass numbers)
{
    return numbers == ParamClass::parameters && record.options[LIBOPT_PARAM_COMMON];
}

// ---- Values ------------------------------------------------------------------------------------------

// Integers alike; of real values these keep all digits. They know the standard numbering of axes only.
template <typename Pair>
constexpr bool has_all_digits = std::is_same_v<Pair, RealPair>;

template <typename Pair>
constexpr auto read_item = param_read;
template <>
constexpr auto read_item<RealPair> = param_read64;

// To the next number of a range that ends at the cursor's highest number.
bool find_next(ParamCursor& cursor, i32& number)
{
    const i32 from = number;
    return from <= cursor.scope.highest && param_cursor_next(cursor, number) == 0 && number >= from;
}

// A range may run through gaps, but not begin in one.
template <typename Pair>
i16 read_param_core(HandleRecord& record, ParamClass numbers, std::span<const NumberGap> gaps,
                    const ItemRange& range, TakeItemOf<Pair> take)
{
    if (in_gap(gaps, range.first)) return RC_NUMBER;
    if (record.node_work_area->config.param_lock) return RC_PROTECTED;
    ParamScope scope = param_scope(record, numbers);
    scope.highest = std::min(range.last, scope.highest);
    if (has_all_digits<Pair>) scope.numbering = AxisNumbering::standard;
    scope.drops_places = range.drops_places && !record.options[LIBOPT_AXIS_LIMIT_8];
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, scope) != 0) return RC_UNKNOWN;

    i32 number = range.first;
    if (!find_next(cursor, number)) return RC_NUMBER;
    u32 read = 0;
    do {
        if (read++ == range.room) return RC_LENGTH;
        ParamReading<Pair> item;
        if (i32 failed = read_item<Pair>(cursor, number, range.axis, item))
            return failed == INDEX_OUT_OF_RANGE ? RC_ATTRIBUTE : RC_UNKNOWN;
        if (i16 ended = take(item)) return ended;
        ++number;
    } while (find_next(cursor, number));
    return RC_OK;
}

// ---- Which numbers there are -------------------------------------------------------------------------

i16 read_param_attrs_core(HandleRecord& record, ParamClass numbers, std::span<const NumberGap> gaps,
                          i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    if (record.node_work_area->config.param_lock) return RC_PROTECTED;
    const ParamScope scope{.numbers = numbers, .gaps = gaps, .highest = HIGHEST_SHOWN_PARAM};
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, scope) != 0) return RC_UNKNOWN;
    if (room == 0) return RC_LENGTH;

    i32 number = start, previous = start, last;
    if (param_cursor_next(cursor, number) != 0 || number < start) return RC_NUMBER;
    do {
        ParamInfo info;
        if (param_cursor_info(cursor, number, info) != 0) return RC_NUMBER;
        const bool of_path = info.kind == PARAM_PER_PATH || info.kind == PARAM_PER_GROUP;
        if (of_path && !whole_node(record, numbers)) info.kind = PARAM_SINGLE;
        take(info);
        last = number++;
        param_cursor_next(cursor, number);
    } while (--room > 0 && number > last);
    param_cursor_prev(cursor, previous);
    around = {static_cast<u32>(previous), static_cast<u32>(number)};
    return RC_OK;
}

i16 read_statistics(HandleRecord& record, NumberRange ParamStatistics::* kind, NumberRange* numbers)
{
    const NodeConfig& config = record.node_work_area->config;
    if (config.param_lock) return RC_PROTECTED;
    *numbers = config.param_stats.*kind;
    return RC_OK;
}

} // namespace

ParamScope param_scope(const HandleRecord& record, ParamClass numbers)
{
    return {
        .path = whole_node(record, numbers) ? WHOLE_NODE : record.path_index,
        .numbers = numbers,
        .highest = HIGHEST_SHOWN_PARAM,
        .numbering = axis_numbering(record),
        .alt_field = record.options[LIBOPT_PARAM_ALT_FIELD] != 0,
    };
}

i16 read_params(HandleRecord& record, const ItemRange& range, TakeItem take)
{
    return read_param_core(record, ParamClass::parameters, param_gaps(record), range, take);
}

i16 read_settings(HandleRecord& record, const ItemRange& range, TakeItem take)
{
    return read_param_core(record, ParamClass::settings, param_gaps(record), range, take);
}

i16 read_params64(HandleRecord& record, const ItemRange& range, TakeItem64 take)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    return read_param_core(record, ParamClass::parameters, param_gaps(record), range, take);
}

i16 read_glvn_params(HandleRecord& record, const ItemRange& range, TakeItem take)
{
    const ItemRange params{param_of_glvn(range.first), param_of_glvn(range.last), range.axis};
    return read_param_core(record, ParamClass::parameters, GLVN_GAPS, params, take);
}

i16 read_param_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    return read_param_attrs_core(record, ParamClass::parameters, param_gaps(record), start, room, around,
                                 take);
}

i16 read_setting_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    return read_param_attrs_core(record, ParamClass::settings, param_gaps(record), start, room, around, take);
}

i16 read_glvn_attrs(HandleRecord& record, i32 start, u32 room, Neighbours& around, TakeInfo take)
{
    const auto rename = [&](ParamInfo info) {
        info.number = glvn_of_param(info.number);
        take(info);
    };
    if (i16 failed = read_param_attrs_core(record, ParamClass::parameters, GLVN_GAPS, param_of_glvn(start),
                                           room, around, rename))
        return failed;
    around = {glvn_of_param(around.previous), glvn_of_param(around.next)};
    return RC_OK;
}

i16 read_param_numbers(HandleRecord& record, NumberRange* numbers)
{
    return read_statistics(record, &ParamStatistics::params_scan, numbers);
}

i16 read_setting_numbers(HandleRecord& record, NumberRange* numbers)
{
    return read_statistics(record, &ParamStatistics::settings_scan, numbers);
}

i16 with_common_params(u16 handle, i16 common, FunctionRef<i16()> call)
{
    return with_option(handle, LIBOPT_PARAM_COMMON, common, call);
}

} // namespace kalep
