#include "cnc/five_axis/data_5axis.h"

#include <algorithm>

#include "cnc/axes/axis_names.h"
#include "cnc/axes/axis_status.h"
#include "cnc/axes/positions.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr u16 TOOL_TIPS = 84, TD_R1_R2 = 85, C1_C2 = 86, VR_H1_H2 = 87, MACHINE_MOVES = 88; // kernel tables

// A path has a row for each kind. Without a table the values are 0.
template <std::size_t n>
void read_values(HandleRecord& record, u16 table, i16 kind, ValuePair (&values)[n])
{
    std::ranges::fill(values, ValuePair{});
    read_row(record, {.symbol = table, .row = sizeof values}, 2 * record.path_index + kind - 1, 0, values);
}

constexpr bool has_axis(u16 number)
{
    return static_cast<i16>(number) >= 0;
}

template <u32 n>
i16 read_axes(HandleRecord& record, u16 table, i16 kind, u32& count, const u16* axes, ValuePair* values)
{
    if (!is_kind(kind)) return RC_ATTRIBUTE;
    ValuePair read[n];
    read_values(record, table, kind, read);
    for (u32 i = 0; i < n; ++i) values[i] = has_axis(axes[i]) ? read[i] : ValuePair{0, -1};
    count = n;
    return RC_OK;
}

template <std::size_t n>
i16 read_pulses(HandleRecord& record, u16 table, const char* const (&names)[n], i16 kind, u32& count,
                Pulse5Entry* pulses)
{
    if (!is_kind(kind)) return RC_ATTRIBUTE;
    ValuePair read[n];
    read_values(record, table, kind, read);
    for (u32 i = 0; i < n; ++i) {
        pulses[i] = {.data = read[i].value, .dec = static_cast<i16>(read[i].decimals)};
        copy_string(names[i], pulses[i].name);
    }
    count = n;
    return RC_OK;
}

// Axes that callers see in a list of all.
i32 listed_axes(HandleRecord& record)
{
    return record.options[LIBOPT_AXIS_LIMIT_8] ? std::min<i32>(path_row(record).axes, 8)
                                               : record.node_work_area->system.max_axes;
}

} // namespace

i16 check_5axis_option(HandleRecord& record)
{
    u8 set;
    if (read_param_bit(record, 9908, 0x40, set) != RC_OK) return RC_UNKNOWN;
    return set ? RC_OK : RC_NO_OPTION;
}

i16 cnc_rd5dtooltip_impl(HandleRecord& record, i16 kind, u32& count, const u16* axes, ValuePair* tips)
{
    return read_axes<3>(record, TOOL_TIPS, kind, count, axes, tips);
}

i16 cnc_rd5dmacmov_impl(HandleRecord& record, i16 kind, u32& count, const u16* axes, ValuePair* moves)
{
    return read_axes<5>(record, MACHINE_MOVES, kind, count, axes, moves);
}

i16 rd5dpulse_td_r1_r2(HandleRecord& record, i16 kind, u32& count, Pulse5Entry* pulses)
{
    return read_pulses(record, TD_R1_R2, {"TD", "R1", "R2"}, kind, count, pulses);
}

i16 rd5dpulse_c1_c2(HandleRecord& record, i16 kind, u32& count, Pulse5Entry* pulses)
{
    return read_pulses(record, C1_C2, {"C1", "C2"}, kind, count, pulses);
}

i16 rd5dpulse_vr_h1_h2(HandleRecord& record, i16 kind, u32& count, Pulse5Entry* pulses)
{
    return read_pulses(record, VR_H1_H2, {"VR", "H1", "H2"}, kind, count, pulses);
}

i16 cnc_rd5axmandt_impl(HandleRecord& record, i32 (&axes)[3], Manual5Values& values)
{
    if (i16 refused = check_5axis_option(record)) return refused;
    u16 numbers[5];
    if (i16 failed = read_3d_axis_numbers(record, 1, numbers)) return failed;
    ValuePair tip[3], c[2], td_r[3], vr_h[3];
    u32 count;
    if (i16 failed = cnc_rd5dtooltip_impl(record, 1, count, numbers, tip)) return failed;
    read_values(record, C1_C2, 1, c);
    read_values(record, TD_R1_R2, 1, td_r);
    read_values(record, VR_H1_H2, 1, vr_h);
    std::transform(numbers, numbers + 3, axes, [](u16 number) { return static_cast<i16>(number); });
    values = {.tip = {tip[0].value, tip[1].value, tip[2].value},
              .c1 = c[0].value,
              .c2 = c[1].value,
              .td = td_r[0].value,
              .r1 = td_r[1].value,
              .r2 = td_r[2].value,
              .vr = vr_h[0].value,
              .h1 = vr_h[1].value,
              .h2 = vr_h[2].value};
    return RC_OK;
}

i16 cnc_rd5axovrlap_impl(HandleRecord& record, i16 axis, std::span<i32> overlaps, u32& count)
{
    if (i16 refused = check_5axis_option(record)) return refused;
    const i32 shown = listed_axes(record);
    if (axis != ALL_AXES && (axis < 1 || axis > shown)) return RC_ATTRIBUTE;
    const u32 first = axis == ALL_AXES ? 0 : axis - 1, wanted = axis == ALL_AXES ? shown : 1;
    if (overlaps.size() < wanted) return RC_LENGTH;

    u16 numbers[5];
    ValuePair moves[5];
    if (i16 failed = read_3d_axis_numbers(record, 1, numbers)) return failed;
    if (i16 failed = cnc_rd5dmacmov_impl(record, 1, count, numbers, moves)) return failed;
    count = wanted;
    for (u32 i = 0; i < wanted; ++i) {
        const auto number = std::ranges::find(numbers, first + i);
        overlaps[i] = number == std::end(numbers) ? 0 : moves[number - numbers].value;
    }
    return RC_OK;
}

i16 cnc_clr5axpls_impl(HandleRecord& record, i16 bits)
{
    constexpr struct {
        i16 bits, place;
    } CLEARED[] = {{255, -1}, {1, 2}, {2, 3}, {4, 4}, {8, 0}, {16, 1}, {32, 8}, {64, 6}, {128, 7}};
    if (i16 refused = check_5axis_option(record)) return refused;
    for (const auto& cleared : CLEARED)
        if (cleared.bits == bits) return cnc_clr3dplsmov_impl(record, 1, cleared.place);
    return RC_NUMBER;
}

// ---- For callers -------------------------------------------------------------------------------------

namespace
{

template <auto read>
i16 show_axes(HandleRecord& record, i16* count, Axis5Value* values)
{
    *count = 0;
    if (i16 refused = check_5axis_option(record)) return refused;
    ExAxisNameRecord names[MAX_AXES]{};
    u32 status[MAX_AXES], named, existing, written;
    if (i16 failed = read_axis_names(record, NAME_PLAIN, names, named)) return failed;
    if (i16 failed = read_axis_status(record, AxisStatusKind::axes, ALL_AXES, status, existing))
        return failed;
    u16 axes[5];
    ValuePair found[5];
    if (i16 failed = read_3d_axis_numbers(record, 1, axes)) return failed;
    if (i16 failed = read(record, 1, written, axes, found)) return failed;

    for (u32 i = 0; i < written; ++i) {
        const u16 axis = axes[i];
        values[i] = {.data = found[i].value, .dec = static_cast<i16>(found[i].decimals), .axis = axis};
        if (axis >= existing) continue;
        constexpr u32 SHOWN = 1 << 2;
        std::ranges::copy(names[axis].name, values[i].name);
        values[i].state = static_cast<u16>(status[axis] >> 3 | !(status[axis] & SHOWN));
    }
    *count = static_cast<i16>(written);
    return RC_OK;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rd5dtooltip(u16 handle, i16* count, Axis5Value* values)
{
    return framed<show_axes<cnc_rd5dtooltip_impl>, Gate::capability>(handle, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd5dmacmov(u16 handle, i16* count, Axis5Value* values)
{
    return framed<show_axes<cnc_rd5dmacmov_impl>, Gate::capability>(handle, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd5dpulse(u16 handle, i16 type, i16* count, Pulse5Entry* pulses)
{
    return framed<Gate::capability>(handle, {count, pulses}, [=](HandleRecord& record) -> i16 {
        constexpr decltype(&rd5dpulse_td_r1_r2) TYPES[] = {rd5dpulse_td_r1_r2, rd5dpulse_c1_c2,
                                                           rd5dpulse_vr_h1_h2};
        *count = 0;
        if (i16 refused = check_5axis_option(record)) return refused;
        u16 axes[5]; // without them there are no pulses
        if (i16 failed = read_3d_axis_numbers(record, 1, axes)) return failed;
        if (type < 0 || type >= i16{std::size(TYPES)}) return RC_DATA;
        u32 written = 0;
        const i16 result = TYPES[type](record, 1, written, pulses);
        *count = static_cast<i16>(written);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd5axmandt(u16 handle, Manual5Axis* manual)
{
    return framed<Gate::capability>(handle, {manual}, [=](HandleRecord& record) -> i16 {
        i32 axes[3];
        Manual5Values values;
        if (i16 failed = cnc_rd5axmandt_impl(record, axes, values)) return failed;
        *manual = {.data = values};
        std::ranges::copy(axes, manual->axes);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd5axovrlap(u16 handle, i16 axis, i16 length, Overlap5Axis* overlaps)
{
    return framed<Gate::capability>(handle, {overlaps}, [=](HandleRecord& record) -> i16 {
        i32 read[MAX_AXES];
        u32 count;
        if (i16 failed = cnc_rd5axovrlap_impl(record, axis, read, count)) return failed;
        if (length < static_cast<i32>(offsetof(Overlap5Axis, data) + 4 * count)) return RC_LENGTH;
        std::memset(overlaps, 0, length);
        overlaps->axis = axis;
        std::copy_n(read, count, overlaps->data);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clr5dplsmov(u16 handle, i16 which)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) -> i16 {
        constexpr i16 PLACES[] = {0, 1, 4, 2, 3, 6, 7, 8};
        if (i16 refused = check_5axis_option(record)) return refused;
        if (which == ALL_AXES) return cnc_clr3dplsmov_impl(record, 1, -1);
        if (which < 1 || which > i16{std::size(PLACES)}) return RC_DATA;
        return cnc_clr3dplsmov_impl(record, 1, PLACES[which - 1]);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_clr5axpls(u16 handle, i16 which)
{
    const bool one = which >= 1 && which <= 8;
    const i16 bits = which == ALL_AXES ? 255 : one ? 1 << (which - 1) : 0;
    return framed<cnc_clr5axpls_impl, Gate::capability>(handle, bits);
}
