#include "cnc/punch_tools/zones.h"

#include <algorithm>
#include <utility>

#include "cnc/params/path_params.h"
#include "cnc/punch_tools/tool_table.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/tables/punch_tables.h"

namespace kalep
{

namespace
{

// ---- Which zones there are ---------------------------------------------------------------------------

// A zone's values are this parameter and those that follow it.
constexpr struct {
    i16 first, width;
} SAFETY_ZONES[] = {
    {16505, 16540}, {16508, 16541}, {16511, 16542}, {16514, 16543},
    {16930, 16950}, {16933, 16951}, {16936, 16952}, {16939, 16953},
};
constexpr i16 TOOL_ZONES[] = {16517, 16519, 16521, 16523, 16525, 16527, 16529, 16531,
                              16551, 16553, 16555, 16557, 16942, 16944, 16946, 16948};
constexpr i32 SET_ZONE = 16534;

struct ZoneKind {
    i32 zones, more; // where the controller has more of them
    int more_bit;
};
constexpr ZoneKind SAFETY{4, std::size(SAFETY_ZONES), 4}, TOOL{12, std::size(TOOL_ZONES), 5};

i32 count_zones(HandleRecord& record, const ZoneKind& kind)
{
    constexpr u16 MORE_ZONES = 16503;
    const bool more =
        path_block(record).allows_more_punch_zones && param_bit(record, MORE_ZONES, kind.more_bit);
    return more ? kind.more : kind.zones;
}

i16 check_zone_option(HandleRecord& record)
{
    if (i16 failed = check_punch_option(record)) return failed;
    return path_block(record).has_punch_zones ? RC_OK : RC_NO_OPTION;
}

i16 check_range(HandleRecord& record, const ZoneKind& kind, i16 first, u16* count)
{
    if (i16 failed = check_zone_option(record)) return failed;
    const i32 zones = count_zones(record, kind);
    const i32 wanted = std::exchange(*count, 0);
    if (first < 1 || first > zones) return RC_NUMBER;
    if (wanted < 1 || first + wanted - 1 > zones) return RC_LENGTH;
    *count = static_cast<u16>(wanted);
    return RC_OK;
}

// step(i) for each zone of the range.
template <typename Step>
i16 one_by_one(u16* count, Step step)
{
    return in_pieces(count, {.of = 1}, [&](u32 i, u32) -> Piece {
        const i16 result = step(i);
        return {result, result == RC_OK};
    });
}

// ---- Through the kernel ------------------------------------------------------------------------------

// The handle may want zones as the kernel has them, instead of their parameters.
bool goes_directly(const HandleRecord& record)
{
    return record.options[LIBOPT_ZONE_DIRECT];
}

template <typename Zone>
void read_directly(HandleRecord& record, CncAddress zones, i32 number, std::span<i32> values)
{
    kread(record, zones + (number - 1) * sizeof(Zone) + offsetof(Zone, values), values.data(), values.size());
}

constexpr RecordLayout SAFETY_ZONE = "u16 2*x8 3*i32"_record, TOOL_ZONE = "u16 2*x8 2*i32"_record;

// The answer's length counts zones.
template <const RecordLayout& layout, typename Zone>
i16 send_zones(HandleRecord& record, u16 command, i16 first, u16* count, const Zone* zones)
{
    Zone sent[std::size(TOOL_ZONES)]{};
    for (u32 i = 0; i < *count; ++i) copy_fields<layout>(zones[i], sent[i]);
    const Reply reply = ask_patiently(record, {.command = command,
                                               .arg1 = first,
                                               .arg2 = *count,
                                               .data = std::span(sent, *count),
                                               .flags = MARKED_WRITE});
    *count = static_cast<u16>(std::clamp<i32>(reply.length, 0, *count));
    if (reply == RC_OK) return RC_OK;
    return refuse(record, refused_as(RC_DATA, reply), reply.detail, reply.third);
}

// ---- Through parameters ------------------------------------------------------------------------------

constexpr i32 HIGHEST = 999999999;

bool fits(std::int64_t value, i32 lowest = -HIGHEST)
{
    return value >= lowest && value <= HIGHEST;
}

i16 read_values(PathParams& params, i32 number, std::span<i32> values)
{
    for (i32& value : values) {
        ValuePair read;
        if (i16 failed = params.read(number++, read)) return failed;
        value = read.value;
    }
    return RC_OK;
}

// Half-way between the two limits.
i16 read_centre(PathParams& params, i32 number, i32& centre)
{
    i32 limits[2];
    if (i16 failed = read_values(params, number, limits)) return failed;
    centre = static_cast<i32>((std::int64_t{limits[0]} + limits[1]) / 2);
    return RC_OK;
}

// Safety zones have a width and a centre instead of two limits. Operators change that at any time.
bool has_widths(HandleRecord& record)
{
    return param_bit(record, 16500, 0);
}

i16 read_safety_zone(HandleRecord& record, PathParams& params, i32 number, SafetyZone& zone)
{
    const auto [first, width] = SAFETY_ZONES[number - 1];
    i32 values[3];
    if (i16 failed = read_values(params, first, values)) return failed;
    std::swap(values[0], values[1]);
    if (has_widths(record)) {
        if (i16 failed = read_values(params, width, {&values[0], 1})) return failed;
        if (i16 failed = read_centre(params, first, values[1])) return failed;
    }
    zone.flags = 7;
    std::ranges::copy(values, zone.values);
    return RC_OK;
}

struct ZoneWriter {
    HandleRecord& record;
    PathParams& params;
    u16 zone;

    // `item`: which value of the zone it is, from 1 on.
    i16 refuse(i16 result, u16 item) const { return kalep::refuse(record, result, item, zone); }

    i16 write(u16 item, std::span<const PathParams::Value> values) const
    {
        const i16 failed = params.write(values);
        return failed ? refuse(failed, item) : i16{RC_OK};
    }
    i16 write(u16 item, i32 number, i32 value, i32 lowest) const
    {
        if (!fits(value, lowest)) return refuse(RC_DATA, item);
        const PathParams::Value only{number, value};
        return write(item, {&only, 1});
    }
};

// The limits follow from both the width and the centre: one that isn't written stays as it is.
i16 write_width_and_centre(const ZoneWriter& writer, const SafetyZone& zone)
{
    const bool has_width = zone.flags & 1, has_centre = zone.flags & 2;
    if (!has_width && !has_centre) return RC_OK;
    const auto [first, width_number] = SAFETY_ZONES[writer.zone - 1];
    i32 width = zone.values[0], centre = zone.values[1];
    if (has_width && !fits(width, 0)) return writer.refuse(RC_DATA, 1);
    if (!has_width)
        if (i16 failed = read_values(writer.params, width_number, {&width, 1})) return failed;
    if (!has_centre)
        if (i16 failed = read_centre(writer.params, first, centre)) return writer.refuse(failed, 1);

    const std::int64_t half = width / 2;
    if (!fits(centre + half) || !fits(centre - half)) return writer.refuse(RC_DATA, has_centre ? 2 : 1);
    const PathParams::Value values[] = {{first, static_cast<i32>(centre + half)},
                                        {first + 1, static_cast<i32>(centre - half)},
                                        {width_number, width}};
    return writer.write(has_width ? 1 : 2, std::span(values, has_width ? 3 : 2));
}

i16 write_safety_zone(const ZoneWriter& writer, const SafetyZone& zone)
{
    const i32 first = SAFETY_ZONES[writer.zone - 1].first;
    const i32 numbers[] = {first + 1, first, first + 2};
    const bool widths = has_widths(writer.record);
    if (widths)
        if (i16 failed = write_width_and_centre(writer, zone)) return failed;
    for (u16 i = widths ? 2 : 0; i < std::size(numbers); ++i)
        if (zone.flags >> i & 1)
            if (i16 failed = writer.write(i + 1, numbers[i], zone.values[i], -HIGHEST)) return failed;
    return RC_OK;
}

i16 write_tool_zone(const ZoneWriter& writer, const ToolZone& zone)
{
    for (u16 i = 0; i < std::size(zone.values); ++i)
        if (zone.flags >> i & 1)
            if (i16 failed = writer.write(i + 1, TOOL_ZONES[writer.zone - 1] + i, zone.values[i], 0))
                return failed;
    return RC_OK;
}

template <typename Zone>
i16 write_zones(HandleRecord& record, i16 first, u16* count, const Zone* zones,
                i16 (*write)(const ZoneWriter& writer, const Zone& zone))
{
    PunchAxes axes; // a path without them takes no zones
    if (read_punch_axis_row(record, record.path_index, axes) != 0) return *count = 0, RC_NOT_AVAILABLE;
    PathParams params(record);
    return one_by_one(count,
                      [&](u32 i) { return write({record, params, static_cast<u16>(first + i)}, zones[i]); });
}

} // namespace

// ---- Safety zones ------------------------------------------------------------------------------------

i16 cnc_rdsafetyzone_impl(HandleRecord& record, i16 first, u16* count, SafetyZone* zones)
{
    if (i16 failed = check_range(record, SAFETY, first, count)) return failed;
    if (goes_directly(record)) {
        PunchPlaces places;
        if (read_punch_places(record, record.path_index, places) != 0 || !places.safety_zones) return RC_DATA;
        for (i32 i = 0; i < *count; ++i) {
            zones[i].flags = 7;
            read_directly<SafetyZone>(record, places.safety_zones, first + i, zones[i].values);
        }
        return RC_OK;
    }
    PathParams params(record);
    return one_by_one(count, [&](u32 i) { return read_safety_zone(record, params, first + i, zones[i]); });
}

i16 cnc_wrsafetyzone_impl(HandleRecord& record, i16 first, u16* count, const SafetyZone* zones)
{
    if (i16 failed = check_range(record, SAFETY, first, count)) return failed;
    if (goes_directly(record)) return send_zones<SAFETY_ZONE>(record, 0x2222, first, count, zones);
    return write_zones(record, first, count, zones, write_safety_zone);
}

// ---- Tool zones --------------------------------------------------------------------------------------

i16 cnc_rdtoolzone_impl(HandleRecord& record, i16 first, u16* count, ToolZone* zones)
{
    if (i16 failed = check_range(record, TOOL, first, count)) return failed;
    PathParams params(record);
    return one_by_one(count, [&](u32 i) {
        zones[i].flags = 3;
        return read_values(params, TOOL_ZONES[first + i - 1], zones[i].values);
    });
}

i16 cnc_wrtoolzone_impl(HandleRecord& record, i16 first, u16* count, const ToolZone* zones)
{
    if (i16 failed = check_range(record, TOOL, first, count)) return failed;
    if (goes_directly(record)) return send_zones<TOOL_ZONE>(record, 0x2223, first, count, zones);
    return write_zones(record, first, count, zones, write_tool_zone);
}

i16 cnc_rdacttlzone_impl(HandleRecord& record, ActiveToolZone* zone)
{
    if (i16 failed = check_zone_option(record)) return failed;
    PunchPlaces places;
    if (read_punch_places(record, record.path_index, places) != 0 || !places.active_zone)
        return RC_NOT_AVAILABLE;
    const i32 number = kread<u16>(record, places.active_zone) + 1;
    if (number > static_cast<i32>(std::size(TOOL_ZONES))) return RC_DATA;

    i32 values[2];
    if (!goes_directly(record)) {
        PathParams params(record);
        if (i16 failed = read_values(params, TOOL_ZONES[number - 1], values)) return failed;
    } else if (places.tool_zones)
        read_directly<ToolZone>(record, places.tool_zones, number, values);
    else
        return RC_DATA;
    zone->zone = static_cast<i16>(number);
    std::ranges::copy(values, zone->values);
    return RC_OK;
}

// ---- The selected zone -------------------------------------------------------------------------------

i16 cnc_rdsetzone_impl(HandleRecord& record, u16* zone)
{
    constexpr u16 NO_SUCH_ZONE = 0xFFFF;
    if (i16 failed = check_zone_option(record)) return failed;
    ValuePair selected;
    if (i16 failed = PathParams(record).read(SET_ZONE, selected)) return failed;
    const bool exists = selected.value >= 0 && selected.value <= count_zones(record, SAFETY);
    *zone = exists ? static_cast<u16>(selected.value) : NO_SUCH_ZONE;
    return RC_OK;
}

i16 cnc_wrsetzone_impl(HandleRecord& record, i16 zone)
{
    if (i16 failed = check_zone_option(record)) return failed;
    if (zone < 0 || zone > count_zones(record, SAFETY)) return RC_DATA;
    return PathParams(record).write(SET_ZONE, {zone, -1}, PARAM_BYTE);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdsafetyzone(u16 handle, i16 first, u16* count, SafetyZone* zones)
{
    return framed<cnc_rdsafetyzone_impl, Gate::capability>(handle, first, count, zones);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrsafetyzone(u16 handle, i16 first, u16* count, const SafetyZone* zones)
{
    return framed<cnc_wrsafetyzone_impl, Gate::capability>(handle, first, count, zones);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtoolzone(u16 handle, i16 first, u16* count, ToolZone* zones)
{
    return framed<cnc_rdtoolzone_impl, Gate::capability>(handle, first, count, zones);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtoolzone(u16 handle, i16 first, u16* count, const ToolZone* zones)
{
    return framed<cnc_wrtoolzone_impl, Gate::capability>(handle, first, count, zones);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsetzone(u16 handle, u16* zone)
{
    return framed<cnc_rdsetzone_impl, Gate::capability>(handle, zone);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrsetzone(u16 handle, i16 zone)
{
    return framed<cnc_wrsetzone_impl, Gate::capability>(handle, zone);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdacttlzone(u16 handle, ActiveToolZone* zone)
{
    return framed<cnc_rdacttlzone_impl, Gate::capability>(handle, zone);
}
