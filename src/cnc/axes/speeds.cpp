/*
 * Reads feeds and speeds of the handle's path from the tables and turns failures into result
 * codes. Each getter makes one reading for record.path_index, and the code for a failure depends
 * on the item. cnc_actf and cnc_acts wrap a getter in copy_value, which passes on the number
 * without its decimals.
 */
#include "cnc/axes/speeds.h"

#include <algorithm>

#include <kalep/axis_data.h>

#include "core/handle/frame.h"
#include "core/node_work_area.h"
#include "core/tables/axis_tables.h"
#include "core/tables/path_tables.h"
#include "core/tables/spindle_tables.h"

namespace kalep
{

namespace
{

// Whatever the table's reason for failing, callers see RC_UNKNOWN.
i16 read_speed(HandleRecord& record, const PathField<ValuePair>& read, ValuePair& speed)
{
    return read(record, record.path_index, speed) == 0 ? RC_OK : RC_UNKNOWN;
}

} // namespace

i16 get_actual_feed(HandleRecord& record, ValuePair& feed)
{
    return read_speed(record, read_path_actual_feed, feed);
}

i16 get_actual_spindle_speed(HandleRecord& record, ValuePair& speed)
{
    constexpr i32 SELECTED = -1;
    // Cleared first, because the result of the reading is dropped: without a selected spindle the
    // call succeeds with 0.
    speed = {};
    read_spindle_actual_speed(record, record.path_index, SELECTED, speed);
    return RC_OK;
}

i16 rdaxisdata_speed_item2(HandleRecord& record, i16 axis, ValuePair& speed, u16* word)
{
    // Tests against the node's maximum only. An axis below it that the table doesn't have comes
    // back as INDEX_OUT_OF_RANGE and gives RC_ATTRIBUTE, too.
    if (axis < 0 || axis > record.node_work_area->system.max_axes) return RC_ATTRIBUTE;
    u32 values[3];
    // Axes 0 and 1 both become index 0, axis 2 becomes index 1.
    const i32 missing = read_manual_feed(record, record.path_index, std::max(axis - 1, 0), values);
    if (missing) return missing == INDEX_OUT_OF_RANGE ? RC_ATTRIBUTE : RC_NO_OPTION;
    *word = static_cast<u16>(values[0]);
    speed = {static_cast<i32>(values[1]), static_cast<i32>(values[2])};
    return RC_OK;
}

i16 rdaxisdata_speed_item3(HandleRecord& record, ValuePair& speed)
{
    return read_speed(record, read_path_pair89, speed);
}

i16 rdaxisdata_speed_item4(HandleRecord& record, ValuePair& speed)
{
    return read_speed(record, read_path_pair155, speed);
}

i16 rdaxisdata_speed_item5(HandleRecord& record, ValuePair& speed, u8* flag)
{
    PathSpeed read;
    if (read_path_speed186(record, record.path_index, read) != 0) return RC_UNKNOWN;
    // The flag is bit 2 alone: flags of 6 (binary 110) give 1, flags of 3 (binary 011) give 0.
    speed = {read.value, read.decimals};
    *flag = read.flags >> 2 & 1;
    return RC_OK;
}

i16 cnc_rdspcss_impl(HandleRecord& record, i32* values)
{
    // Read into an array of its own, so that the caller's three values stay as they are after a
    // failure.
    u32 read[3];
    if (read_spcss_values(record, record.path_index, read) != 0) return RC_NO_OPTION;
    std::ranges::copy(read, values);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// The caller's record changes only after a success.
template <auto read>
i16 copy_value(HandleRecord& record, ActValueRecord* value)
{
    ValuePair pair;
    if (i16 failed = read(record, pair)) return failed;
    value->data = pair.value;
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_actf(u16 handle, ActValueRecord* feed)
{
    return framed<copy_value<get_actual_feed>>(handle, feed);
}

KALEP_EXPORT i16 KALEP_CALL cnc_acts(u16 handle, ActValueRecord* speed)
{
    return framed<copy_value<get_actual_spindle_speed>>(handle, speed);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspcss(u16 handle, i32* values)
{
    return framed<cnc_rdspcss_impl, Gate::capability>(handle, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfeedmode(u16 handle, i16 kind, u16* mode)
{
    return framed(handle, {mode}, [&](HandleRecord& record) -> i16 {
        // The table gives a byte, which is widened for the caller. A kind outside the table is
        // RC_ATTRIBUTE, any other failure RC_NOT_AVAILABLE, and both leave `mode` alone.
        u8 read;
        const i32 missing = read_feed_mode(record, record.path_index, kind, read);
        if (missing) return missing == INDEX_OUT_OF_RANGE ? RC_ATTRIBUTE : RC_NOT_AVAILABLE;
        *mode = read;
        return RC_OK;
    });
}
