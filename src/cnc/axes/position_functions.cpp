// Positions as exported functions hand them out.
#include "cnc/axes/positions.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"

namespace kalep
{

namespace
{

constexpr i16 OVERLAPS[] = {11, 12}; // kinds

i16 copy_overlaps(HandleRecord& record, i16 axis, i16 length, OverlapRecord* overlaps)
{
    const u32 shown = shown_axis_limit(record);
    if (axis != ALL_AXES) return RC_ATTRIBUTE;
    if (static_cast<u16>(length) < 4 + 8 * shown) return RC_LENGTH;
    i32* to = overlaps->data;
    for (const i16 kind : OVERLAPS) {
        ValuePair read[MAX_AXES];
        u32 count;
        if (i16 failed = read_positions(record, kind, ALL_AXES, read, count)) return failed;
        for (const ValuePair& overlap : std::span(read, std::min(count, shown))) *to++ = overlap.value;
    }
    overlaps->axis = axis;
    return RC_OK;
}

i16 copy_next_distances(HandleRecord& record, Table table, Scaling scaling, i16 absent, i16 axis, i16 length,
                        NextDistance* distances)
{
    ValuePair read[MAX_AXES];
    u32 count;
    switch (read_next_distance(record, record.path_index, axis, axis_numbering(record), table, scaling,
                               length, read, count)) {
    case 0:
        break;
    case TABLE_ABSENT:
        return absent;
    case INDEX_OUT_OF_RANGE:
        return RC_ATTRIBUTE;
    case BAD_ARGUMENT:
        return RC_LENGTH;
    default:
        return RC_READER_FAILED;
    }
    distances->count = static_cast<i32>(count);
    for (u32 i = 0; i < count; ++i) {
        distances->data[i] = read[i].value;
        distances->dec[i] = read[i].decimals;
    }
    return RC_OK;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

i16 current(u16 handle, i16 kind, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return framed<copy_positions>(handle, kind, StatusField::written, axis, length, positions);
}

i16 background(u16 handle, i16 kind, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return framed<copy_positions, Gate::capability>(handle, kind, StatusField::untouched, axis, length,
                                                    positions);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_absolute(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_ABSOLUTE, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_absolute2(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_ABSOLUTE2, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_relative(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_RELATIVE, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_relative2(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_RELATIVE2, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_machine(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_MACHINE, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_distance(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_DISTANCE, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_distancem(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return cnc_distance(handle, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_skip(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_SKIP, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_srvdelay(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_SERVO_DELAY, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_accdecdly(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return current(handle, POS_ACCELERATION_DELAY, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_slide(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return framed<copy_positions>(handle, POS_SLIDE, StatusField::untouched, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_allowance(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return framed<copy_positions>(handle, POS_ALLOWANCE, StatusField::untouched, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdposfig(u16 handle, i16 kind, i16 axis, i16* count,
                                         PositionFigureRecord* positions)
{
    return framed<Gate::capability>(handle, {count, positions}, [&](HandleRecord& record) -> i16 {
        if (kind < 0 || kind > 10 || (kind > 3 && kind < 8)) return RC_NUMBER;
        ValuePair read[MAX_AXES];
        u32 found;
        const std::span room(read, std::clamp<i16>(*count, 0, MAX_AXES));
        if (i16 failed = read_positions(record, kind, axis, room, found)) return failed;
        for (u32 i = 0; i < found; ++i) positions[i] = {read[i].value, read[i].decimals};
        *count = static_cast<i16>(found);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_nextdistance(u16 handle, i16 axis, i16 length, NextDistance* distances)
{
    return framed<Gate::capability>(handle, {distances}, [=](HandleRecord& record) {
        const Scaling scaling = record.options[OPTION_UNSCALED_POSITIONS] ? Scaling::none : Scaling::by_axis;
        return copy_next_distances(record, NEXT_DISTANCES, scaling, RC_NOT_AVAILABLE, axis, length,
                                   distances);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_nextdistance_bg(u16 handle, i16 axis, i16 length, NextDistance* distances)
{
    return framed<copy_next_distances, Gate::capability>(handle, NEXT_DISTANCES_BG, Scaling::none,
                                                         i16{RC_READER_FAILED}, axis, length, distances);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmovrlap(u16 handle, i16 axis, i16 length, OverlapRecord* overlaps)
{
    return framed<copy_overlaps, Gate::capability>(handle, axis, length, overlaps);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdmovrlapm(u16 handle, i16 axis, i16 length, OverlapRecord* overlaps)
{
    return cnc_rdmovrlap(handle, axis, length, overlaps);
}

KALEP_EXPORT i16 KALEP_CALL cnc_absolute_bg(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return background(handle, POS_ABSOLUTE_BG, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_relative_bg(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return background(handle, POS_RELATIVE_BG, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_machine_bg(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return background(handle, POS_MACHINE_BG, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_absolute_qgd(u16 handle, i16 axis, i16 length, AxisPositionRecord* positions)
{
    return background(handle, POS_ABSOLUTE_QGD, axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_machine3(u16 handle, i16 axis, i16 length, i16 type,
                                         AxisPositionRecord* positions)
{
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    return current(handle, MACHINE_TYPES[type], axis, length, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_machine3_ex(u16 handle, i16 axis, i16 length, i32 type,
                                            AxisPositionRecord* positions)
{
    return cnc_machine3(handle, axis, length, static_cast<i16>(type), positions);
}
