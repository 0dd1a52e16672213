#include "cnc/params/param_sets.h"

#include "core/link/ask.h"

namespace kalep
{

i16 send_group_param_query(HandleRecord& record, const ParamSetQuery& query, std::span<ValuePair> values)
{
    constexpr u32 MOST = 32;
    struct {
        ValuePair value;
        u32 unused[2];
    } answer[MOST];
    const std::span wanted = values.first(std::min<std::size_t>(values.size(), MOST));
    const i16 result =
        ask(record, {.command = 0x2216, .kind = 1, .arg1 = wanted.size(), .data = query, .type = DATA_QUADS},
            answer);
    if (result != RC_OK) return result;
    for (u32 i = 0; i < wanted.size(); ++i) wanted[i] = answer[i].value;
    return RC_OK;
}

i16 send_group_param_record(HandleRecord& record, i16 set, ParamSetValue& value)
{
    return ask(record, {.command = 0x2217, .kind = 1, .arg1 = set, .data = value, .type = DATA_MONITORS},
               value);
}

} // namespace kalep
