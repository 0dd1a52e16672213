// The records in which callers exchange values of axes. After `axis` come their `data`: one value, or with a
// negative axis one for each axis that callers see.
#pragma once

#include <algorithm>

#include <kalep/offsets.h>

#include "cnc/axes/positions.h"
#include "core/handle/path.h"

namespace kalep
{

// ---- Values ------------------------------------------------------------------------------------------

inline ValuePair value_of(i32 value)
{
    return {value, -1};
}
inline DoublePosition value_of(const ExDigitPositionRecord& value)
{
    return {value.value, value.dec};
}
inline DoublePosition value_of(const AxisOffset64& offset)
{
    return {offset.value, offset.decimals};
}

inline void show(const ValuePair& value, i32& to)
{
    to = value.value;
}
inline void show(const DoublePosition& value, AxisOffset64& to)
{
    to.value = value.value;
    to.decimals = value.decimals;
}

template <typename Record>
using ValueIn = decltype(value_of(Record::data[0]));

// ---- Records -----------------------------------------------------------------------------------------

// How many values a record has for this axis. RC_ATTRIBUTE for one that callers don't see.
inline i16 count_shown_values(HandleRecord& record, i16 axis, u32& count)
{
    const i32 shown = std::clamp(shown_axis_count(record), 0, MAX_AXES);
    count = axis < 0 ? shown : 1;
    return axis > shown ? RC_ATTRIBUTE : RC_OK;
}

template <typename Record>
bool has_room(i16 length, u32 values)
{
    return static_cast<u16>(length) >= offsetof(Record, data) + sizeof(Record::data[0]) * values;
}

template <typename Value, typename Record>
void show_axes(i16 axis, std::span<const Value> values, Record& record)
{
    record.axis = axis;
    for (std::size_t i = 0; i < values.size(); ++i) show(values[i], record.data[i]);
}

// Calls write(values), which leaves axes without a value as they are.
template <typename Record, typename Write>
i16 write_axis_record(HandleRecord& record, i16 length, const Record& from, Write write)
{
    u32 count;
    if (i16 wrong = count_shown_values(record, from.axis, count)) return wrong;
    if (!has_room<Record>(length, count)) return RC_LENGTH;
    ValueIn<Record> values[MAX_AXES];
    std::transform(from.data, from.data + count, values, [](const auto& value) { return value_of(value); });
    return write(std::span<const ValueIn<Record>>(values, count));
}

} // namespace kalep
