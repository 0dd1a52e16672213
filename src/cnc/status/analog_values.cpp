#include "cnc/status/analog_values.h"

#include <algorithm>

#include <kalep/alarms.h>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/spindle_tables.h"

namespace kalep
{

namespace
{

// Values that a controller of this kind can have.
i32 value_count(const HandleRecord& record, u32 kind)
{
    const SystemWords& system = record.node_work_area->system;
    return kind == ANALOG_INPUTS ? 2 : kind == AXIS_LOADS ? system.max_axes : system.max_spindles;
}

i32 read_value(HandleRecord& record, u32 kind, i32 index, u16& value)
{
    const u32 path = record.path_index;
    if (kind == ANALOG_INPUTS) return read_analog_input(record, index, value);
    if (kind == AXIS_LOADS) return read_axis_load_meter(record, path, index, axis_numbering(record), value);
    return read_spindle_load_meter(record, path, index, value);
}

i16 find_special_spindle(HandleRecord& record, i16& number)
{
    constexpr i32 KIND = 7, SPECIAL = 2;
    for (i32 index = 0; index < value_count(record, SPINDLE_LOADS); ++index) {
        i32 word;
        const i32 missing = read_spindle_kind_word(record, record.path_index, index, word);
        if (missing == INDEX_OUT_OF_RANGE) return RC_NUMBER;
        if (missing) return RC_NO_OPTION;
        number = static_cast<i16>(index + 1);
        if ((word & KIND) == SPECIAL) return RC_OK;
    }
    return RC_NUMBER;
}

} // namespace

i16 cnc_adcnv_impl(HandleRecord& record, u16 kind, i16 number, std::span<ValuePair> values, u32& count)
{
    constexpr i16 ALL = -1;
    if (kind > SPECIAL_SPINDLE_LOAD) return RC_NUMBER;
    if (kind == SPECIAL_SPINDLE_LOAD)
        if (i16 failed = find_special_spindle(record, number)) return failed;
    const i32 existing = value_count(record, kind);
    if (number != ALL && (number < 1 || number > existing)) return RC_ATTRIBUTE;
    const u32 first = number == ALL ? 0 : number - 1, wanted = number == ALL ? existing : 1;
    if (values.size() < wanted) return RC_LENGTH;

    count = wanted;
    std::ranges::fill(values.first(wanted), ValuePair{});
    for (u32 i = 0; i < wanted; ++i) {
        u16 value;
        const i32 missing = read_value(record, kind, first + i, value);
        if (missing == INDEX_OUT_OF_RANGE) return RC_OK;
        if (missing) return RC_NO_OPTION;
        values[i].value = value;
    }
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_adcnv(u16 handle, i16 kind, i16 number, AdcnvRecord* value)
{
    return framed(handle, {value}, [&](HandleRecord& record) -> i16 {
        if (kind != 0 && kind != 2) return RC_NUMBER;
        const i32 item = kind == 0 ? number + 1 : number;
        if (item < 1 || (kind == 2 && item > shown_axis_count(record))) return RC_ATTRIBUTE;
        const AnalogKind source = kind == 0 ? ANALOG_INPUTS : AXIS_LOADS;
        ValuePair found;
        u32 count;
        if (i16 failed = cnc_adcnv_impl(record, source, static_cast<i16>(item), {&found, 1}, count))
            return failed;
        *value = {kind, number, static_cast<i16>(found.value)};
        return RC_OK;
    });
}
