// Samples of where all axes of the controller are.
#include <algorithm>

#include <kalep/positions.h>

#include "core/handle/frame.h"
#include "core/link/gateway.h"
#include "core/link/stream.h"
#include "core/node_work_area.h"
#include "core/tables/axes.h"
#include "core/tables/params.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

constexpr Question SAMPLES = {.command = 0x005E};

u16 axes_of_controller(const HandleRecord& record)
{
    return std::min<u16>(record.node_work_area->system.ctrl_axes, MAX_AXES);
}

i16 read_streamed(HandleRecord& record, u16* count, GrpPosRecord* positions)
{
    if (!stream_session_owned(record, SAMPLES)) return RC_NOT_AVAILABLE;
    GrpPosRecord sample[MAX_AXES];
    const auto whole = std::as_writable_bytes(std::span(sample, axes_of_controller(record)));
    StreamRecord read;
    const i16 in_vain = wait_for_answer(Patience::endless(record), [&] {
        read = read_stream_record(record, SAMPLES, whole);
        return read.result != RC_NOT_READY;
    });
    if (in_vain) return in_vain;
    if (read.result != RC_OK) return read.result;

    const u32 came = read.bytes / sizeof *sample; // fewer where the sampling ended
    if (came == 0) return RC_END_OF_DATA;
    *count = static_cast<u16>(std::min<u32>(*count, came));
    std::copy_n(sample, *count, positions);
    for (GrpPosRecord& position : std::span(positions, *count)) position.reserved = 0;
    return RC_OK;
}

// As many as there are axes.
std::span<GrpPosRecord> fitting(const HandleRecord& record, u16* count, GrpPosRecord* positions)
{
    *count = std::min(*count, axes_of_controller(record));
    return {positions, *count};
}

i16 read_axis_infos(HandleRecord& record, u16* count, GrpAxisInfo* axes)
{
    constexpr i32 INFORMATION = 24855;
    ParamCursor cursor;
    if (param_cursor_init(record, cursor, {.path = WHOLE_NODE}) != 0) return RC_UNKNOWN;
    ParamReadRecord read{};
    if (param_read(cursor, INFORMATION, ALL_ELEMENTS, read) != 0) return RC_UNKNOWN;

    const SystemWords& system = record.node_work_area->system;
    *count = std::min(*count, axes_of_controller(record));
    for (u16 path = 0; path < system.path_count; ++path)
        for (i32 i = 0; i < system.max_axes; ++i) {
            i32 axis;
            const i32 missing = map_path_axis(record, path, i, axis);
            if (missing == INDEX_OUT_OF_RANGE) break;
            if (missing) return RC_UNKNOWN;
            if (axis < 0 || axis >= *count) continue;
            axes[axis] = {static_cast<u16>(path + 1), static_cast<u16>(read.values[axis].value)};
        }
    return RC_OK;
}

i16 tell(HandleRecord& record, u16 command)
{
    return ask(record, {.command = command});
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_start_grppos(u16 handle)
{
    return framed<stream_session_start, Gate::capability>(handle, SAMPLES);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_grppos(u16 handle, u16* count, GrpPosRecord* positions)
{
    return framed<read_streamed, Gate::capability>(handle, count, positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_stop_grppos(u16 handle)
{
    return framed<stream_session_end, Gate::capability>(handle, SAMPLES, Ending::cancel);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_grppos2(u16 handle)
{
    return framed<tell, Gate::capability>(handle, u16{0x0075});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_grppos2(u16 handle, u16* count, GrpPosRecord* positions, i16 mode)
{
    return framed<Gate::capability>(handle, {count, positions}, [=](HandleRecord& record) -> i16 {
        return read_grouped_positions2(record, mode, fitting(record, count, positions)) ? RC_UNKNOWN : RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_stop_grppos2(u16 handle)
{
    return framed<tell, Gate::capability>(handle, u16{0x007A});
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_grppos3(u16 handle)
{
    return framed<tell, Gate::capability>(handle, u16{0x0078});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_grppos3(u16 handle, u16* count, GrpPosRecord* positions)
{
    return framed<Gate::capability>(handle, {count, positions}, [=](HandleRecord& record) -> i16 {
        return read_grouped_positions3(record, fitting(record, count, positions)) ? RC_UNKNOWN : RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_stop_grppos3(u16 handle)
{
    return framed<tell, Gate::capability>(handle, u16{0x0079});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_grpaxisinfo(u16 handle, u16* count, GrpAxisInfo* axes)
{
    return framed<read_axis_infos, Gate::capability>(handle, count, axes);
}
