// What operator screens poll, in one call.
#include <kalep/axis_data.h>

#include <algorithm>

#include "cnc/axes/positions.h"
#include "cnc/axes/speeds.h"
#include "cnc/programs/directory.h"
#include "cnc/programs/executing_program.h"
#include "cnc/status/alarms.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/node_work_area.h"

using namespace kalep;

namespace
{

constexpr i16 POSITIONS[] = {POS_ABSOLUTE, POS_MACHINE, POS_RELATIVE, POS_DISTANCE};

// `length` must have room for four positions of each axis, also where there are only three.
template <typename Record>
i16 read_dynamic_data(HandleRecord& record, i16 axis, i16 length, Record* data)
{
    if (axis < ALL_AXES || axis == 0) return RC_ATTRIBUTE;
    const u32 shown = axis == ALL_AXES ? shown_axis_limit(record) : 1;
    if (length < static_cast<i32>(offsetof(Record, pos) + 4 * sizeof data->pos[0] * shown)) return RC_LENGTH;

    u32 alarms, running, main, sequence, count;
    ValuePair feed, speed, positions[std::size(POSITIONS)][MAX_AXES];
    const u32 kinds = path_is_w_type(record) ? 3 : 4; // without the distance to go
    if (i16 failed = read_alarm_word(record, alarms)) return failed;
    if (i16 failed = cnc_rdprgnumo8_impl(record, &running, &main)) return failed;
    if (i16 failed = cnc_rdseqnum_impl(record, &sequence)) return failed;
    if (i16 failed = get_actual_feed(record, feed)) return failed;
    if (i16 failed = get_actual_spindle_speed(record, speed)) return failed;
    for (u32 i = 0; i < kinds; ++i)
        if (i16 failed = read_positions(record, POSITIONS[i], axis, positions[i], count)) return failed;

    data->axis = axis;
    data->alarm = static_cast<decltype(data->alarm)>(alarms);
    data->prgnum = static_cast<decltype(data->prgnum)>(running);
    data->prgmnum = static_cast<decltype(data->prgmnum)>(main);
    data->seqnum = static_cast<i32>(sequence);
    data->actf = feed.value;
    data->acts = speed.value;
    i32* to = data->pos;
    for (u32 i = 0; i < kinds; ++i)
        for (const ValuePair& position : std::span(positions[i], std::min(count, shown)))
            *to++ = position.value;
    return RC_OK;
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rddynamic(u16 handle, i16 axis, i16 length, DynamicRecord* data)
{
    return framed<read_dynamic_data<DynamicRecord>, Gate::capability>(handle, axis, length, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddynamico8(u16 handle, i16 axis, i16 length, DynamicO8Record* data)
{
    return framed<read_dynamic_data<DynamicO8Record>, Gate::capability>(handle, axis, length, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddynamic2(u16 handle, i16 axis, i16 length, Dynamic2Record* data)
{
    return framed<read_dynamic_data<Dynamic2Record>, Gate::capability>(handle, axis, length, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rddynamic3(u16 handle, i16 axis, i16 length, Dynamic2Record* data)
{
    return cnc_rddynamic2(handle, axis, length, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rddynamic3m(u16 handle, i16 axis, i16 length, Dynamic2Record* data)
{
    return cnc_rddynamic2(handle, axis, length, data);
}
