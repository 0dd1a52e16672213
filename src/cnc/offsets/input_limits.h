// Between which values an offset may lie, as the controller tells.
#pragma once

#include <kalep/offsets.h>

#include "cnc/axes/positions.h"
#include "core/link/ask.h"

namespace kalep
{

i16 ask_input_limits(HandleRecord& record, const Question& question, ValuePair* first, ValuePair* second,
                     u32* attributes);
i16 ask_input_limits64(HandleRecord& record, const Question& question, DoublePosition* first,
                       DoublePosition* second, u32* attributes);

// A body answers the limits as pairs, its exported function shows their values.
template <auto body, typename... Arguments>
i16 read_input_limits(HandleRecord& record, Arguments... arguments, OffsetLimitRecord* limits)
{
    ValuePair first, second;
    u32 attributes;
    if (i16 failed = body(record, arguments..., &first, &second, &attributes)) return failed;
    *limits = {first.value, second.value, static_cast<i32>(attributes)};
    return RC_OK;
}

// `with_decimals`: the limit, 0 or 1, whose decimal places callers get.
template <auto body, int with_decimals, typename... Arguments>
i16 read_input_limits64(HandleRecord& record, Arguments... arguments, OffsetLimit64Record* limits)
{
    DoublePosition both[2];
    u32 attributes;
    if (i16 failed = body(record, arguments..., &both[0], &both[1], &attributes)) return failed;
    *limits = {both[0].value, both[1].value, both[with_decimals].decimals, static_cast<i32>(attributes)};
    return RC_OK;
}

} // namespace kalep
