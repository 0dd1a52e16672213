// Offset vectors and pressures of axes.
#include <cstring>

#include <kalep/machine.h>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/axis_tables.h"

namespace kalep
{

namespace
{

i16 read_vector(HandleRecord& record, Table offsets, u8 NodeConfig::* available, i16 start, i16* count,
                OffsetVectorRecord* vector)
{
    if (path_machine_type(record) == MT_LATHE) return RC_NOT_AVAILABLE;
    if (!(record.node_work_area->config.*available)) return RC_NO_OPTION;
    ValuePair values[24];
    switch (read_ofs_vector(record, record.path_index, offsets, start, *count, values)) {
    case 0:
        for (i16 i = 0; i < *count; ++i) vector[i] = {values[i].value, values[i].decimals};
        return RC_OK;
    case TABLE_ABSENT:
        return RC_NO_OPTION;
    case BAD_ARGUMENT:
        return RC_LENGTH;
    default:
        return RC_DATA;
    }
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdsuofs_vect(u16 handle, i16 start, i16* count, OffsetVectorRecord* vector)
{
    return framed<read_vector>(handle, SU_OFFSETS, &NodeConfig::has_su_offsets, start, count, vector);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdnutatortofs_vect(u16 handle, i16 start, i16* count,
                                                   OffsetVectorRecord* vector)
{
    return framed<read_vector>(handle, NUTATOR_OFFSETS, &NodeConfig::has_nutator_offsets, start, count,
                               vector);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsuo_prm_name(u16 handle, i16 index, char* names, i16* length)
{
    constexpr i16 NAMES = 28, NAME = 12;
    return framed(handle, {names, length}, [=](HandleRecord& record) -> i16 {
        if (path_machine_type(record) == MT_LATHE) return RC_NOT_AVAILABLE;
        if (index < -1 || index >= NAMES) return RC_DATA;
        if (*length < NAME || *length > NAMES * NAME) return RC_LENGTH;
        const Reply reply =
            ask(record, {.command = 0x10D9, .arg1 = index, .arg2 = *length}, std::span(names, *length));
        if (reply == RC_OK) *length = reply.bytes;
        return reply;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpressure(u16 handle, i16 axis, u16* count, PressureRecord* pressures)
{
    return framed<Gate::capability>(handle, {count, pressures}, [=](HandleRecord& record) -> i16 {
        Pressure read[MAX_AXES];
        u32 axes;
        const i32 result =
            read_axis_pressure(record, record.path_index, axis > 0 ? axis - 1 : axis, read, axes);
        *count = axes;
        switch (result) {
        case 0:
            std::memcpy(pressures, read, axes * sizeof *pressures);
            return RC_OK;
        case TABLE_ABSENT:
            return RC_NO_OPTION;
        case INDEX_OUT_OF_RANGE:
            return RC_ATTRIBUTE;
        case NOT_CONSISTENT:
            return RC_BUSY;
        default:
            return RC_SYSTEM;
        }
    });
}
