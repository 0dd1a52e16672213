/*
 * Settles which numbers and axes a call covers, before bodies move any values.
 */
#include "cnc/offsets/numbered_offsets.h"

#include "cnc/axes/axis_numbering.h"

namespace kalep
{

i16 cut_numbers(u32 first, u32& last, u32 end)
{
    // With an end of 64, numbers 5 to 99 become 5 to 63.
    if (first > last || first >= end) return RC_NUMBER;
    last = std::min(last, end - 1);
    return RC_OK;
}

i16 find_offset_values(HandleRecord& record, AxisNumbering numbering, u32 numbers, i16 axis, u32 per_number,
                       std::size_t room, OffsetValues& found)
{
    i32 path_axes = 0;
    read_numbered_axis_count(record, record.path_index, numbering, path_axes);
    found = {numbers, axis == ALL_AXES ? per_number : 1, {}};
    if (i16 wrong = find_written_axes(axis, AllAxes::with_values, path_axes, found.per_number, found.axes))
        return wrong;
    // Multiplied in 64 bits, so a large product cannot wrap around and seem to fit.
    return room < std::uint64_t{numbers} * found.per_number ? RC_LENGTH : RC_OK;
}

} // namespace kalep
