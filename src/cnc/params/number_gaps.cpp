#include "cnc/params/number_gaps.h"

#include <algorithm>

#include "core/handle/param_readers.h"
#include "core/handle/path.h"

namespace kalep
{

namespace
{

constexpr NumberGap PARAM_GAPS[] = {{982, 982}, {3700, 4999}};
constexpr NumberGap DIAG_GAPS[] = {{400, 469}, {710, 725}, {1502, 1599}};

constexpr u16 NO_GAPS = 26201; // parameter, bit 7

constexpr i32 FIRST_GLVN_PARAM = 982;
constexpr i32 GLVN_OFFSET = 3600; // of all others

bool has_gaps(HandleRecord& record)
{
    if (model_code_word(record) != letters_word({'G', 'L'}) || record.options[LIBOPT_NO_GAP_SKIP])
        return false;
    u8 switches = 0;
    read_param_axis_bytes(record, NO_GAPS, std::span(&switches, 1));
    return !(switches & 0x80);
}

} // namespace

std::span<const NumberGap> param_gaps(HandleRecord& record)
{
    return has_gaps(record) ? std::span(PARAM_GAPS) : std::span<const NumberGap>();
}

std::span<const NumberGap> diag_gaps(HandleRecord& record)
{
    return has_gaps(record) ? std::span(DIAG_GAPS) : std::span<const NumberGap>();
}

i32 param_of_glvn(i32 number)
{
    return number == 0 ? FIRST_GLVN_PARAM : std::max(number, 1) + GLVN_OFFSET;
}

u32 glvn_of_param(u32 param)
{
    return param == FIRST_GLVN_PARAM ? 0 : param - GLVN_OFFSET;
}

} // namespace kalep
