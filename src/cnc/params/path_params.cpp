/*
 * Reads and writes parameters through the record that the object was made with, while its guards
 * hold two options of the handle off.
 */
#include "cnc/params/path_params.h"

#include "cnc/params/param_source.h"
#include "cnc/params/param_writer.h"

namespace kalep
{

i16 PathParams::read(i32 number, ValuePair& value, i32 axis)
{
    const ItemRange range{.first = number, .last = number, .axis = axis, .drops_places = false};
    return read_params(record_, range, [&](const ParamReadRecord& item) -> i16 {
        value = item.values[0];
        return RC_OK;
    });
}

i16 PathParams::write(i32 number, const ValuePair& value, ParamType type, i32 axis)
{
    return write_params(record_, {.number = number, .axis = axis, .values = {&value, 1}, .type = type});
}

i16 PathParams::write(std::span<const Value> values)
{
    // One writer serves the whole list, so up to 32 values share a request; an empty list ends
    // with RC_LENGTH.
    ParamWriter<ValuePair> writer(record_, PARAM_SINK);
    for (const auto& [number, value] : values) {
        const ValuePair pair{value, -1};
        if (i16 failed =
                writer.write({.number = number, .axis = 0, .values = {&pair, 1}, .type = PARAM_REAL}))
            return failed;
    }
    return writer.finish();
}

} // namespace kalep
