/*
 * Turns the codes and numbers of the tool life tables into return codes, limits and values by
 * group for the current path. Parameters decide the highest life and count, and whether the two
 * further values are there; read_values serves both of these. Nothing is kept between calls, so a
 * changed parameter counts from the next call on.
 */
#include "cnc/tool_life/groups.h"

#include <algorithm>

#include <kalep/tool_life.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"

namespace kalep
{

namespace
{

constexpr u16 SWITCHES = 6802, TYPES = 6805; // parameters

} // namespace

i16 tlife_result(i32 read)
{
    switch (read) {
    case 0:
        return RC_OK;
    case GROUP_OUT_OF_RANGE:
        return RC_NUMBER;
    case BAD_ARGUMENT:
    case NOT_FOUND:
        return RC_ATTRIBUTE;
    case TABLE_ABSENT:
        return RC_NO_OPTION;
    default:
        return RC_UNKNOWN;
    }
}

u32 tlife_group_count(HandleRecord& record)
{
    u32 groups = 0;
    tlife_read_max_groups(record, record.path_index, groups);
    // Capped at 32767, so that a group number still fits the callers' i16.
    return std::min<u32>(groups, INT16_MAX);
}

u32 tlife_tool_in_use(const HandleRecord& record)
{
    // As u32, -1 is 0xFFFFFFFF, so callers compare without a sign.
    return record.options[LIBOPT_TLIFE_TOOL_MINUS1] ? -1 : 0;
}

bool tlife_has_long_lives(HandleRecord& record)
{
    return param_bit(record, TYPES, 4);
}

// ---- Limits ------------------------------------------------------------------------------------------

TlifeBounds tlife_bounds(HandleRecord& record)
{
    if (!tlife_has_long_lives(record)) return {.type1 = 4300, .type0 = 65535};
    return {.type1 = param_bit(record, TYPES, 0) ? 60000u : 100000u, .type0 = 99999999};
}

i16 tlife_read_limits(HandleRecord& record, TlifeLimits* limits)
{
    TlifePathLimits path;
    if (read_tlife_path_limits(record, record.path_index, path) != 0) return RC_NO_OPTION;
    *limits = {0, path.max_groups, path.max_tools, tlife_bounds(record)};
    tlife_count_used_groups(record, record.path_index, limits->used_groups);
    return RC_OK;
}

// ---- Values by group ---------------------------------------------------------------------------------

namespace
{

template <auto read>
i16 read_values(HandleRecord& record, int bit, const u16* first, const u16* last, u32* values)
{
    if (*first > *last) return RC_NUMBER;
    // Both are needed: bit 4 of 6805 for long lives, and in 6802 bit 5 for info2 or bit 3 for
    // info3.
    if (!tlife_has_long_lives(record) || !param_bit(record, SWITCHES, bit)) return TLIFE_SWITCHED_OFF;
    const i32 result = read(record, record.path_index, *first, *last, values);
    if (result == BAD_ARGUMENT) return RC_NUMBER;
    // NOT_FOUND is caught before tlife_result, which would make RC_ATTRIBUTE of it.
    return result == NOT_FOUND ? TLIFE_SWITCHED_OFF : tlife_result(result);
}

} // namespace

i16 tlife_read_info2_range(HandleRecord& record, u16* first, u16* last, u32* values)
{
    return read_values<tlife_read_info2_values>(record, 5, first, last, values);
}

i16 tlife_read_info3_range(HandleRecord& record, u16* first, u16* last, u32* values)
{
    return read_values<tlife_read_info3_values>(record, 3, first, last, values);
}

} // namespace kalep
