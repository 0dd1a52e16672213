#include "cnc/machine/conditions.h"

#include <algorithm>

#include <kalep/machine.h>

#include "cnc/axes/positions.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

i16 cnc_allowcnd_impl(HandleRecord& record, i16 axis, std::span<u16> words, u32& count)
{
    AxisRange axes;
    if (i16 wrong = check_axis_argument(record, axis, words.size(), axes)) return wrong;
    count = axes.count;
    for (u32 i = 0; i < count; ++i) {
        words[i] = 0;
        const i32 missing = read_allowable_cond(record, record.path_index, axes.first + i, words[i]);
        if (missing && missing != INDEX_OUT_OF_RANGE) return RC_NO_OPTION;
    }
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_allowcnd(u16 handle, i16 axis, i16 length, AllowCndRecord* conditions)
{
    return framed(handle, {conditions}, [&](HandleRecord& record) -> i16 {
        const i32 axes = std::clamp(shown_axis_count(record), 0, MAX_AXES);
        const i32 shown = (axes + 3) / 4 * 4;
        if (axis > shown) return RC_ATTRIBUTE;
        u16 words[MAX_AXES];
        u32 count;
        if (i16 failed = cnc_allowcnd_impl(record, axis, words, count)) return failed;

        const i32 copied = std::min<i32>(count, shown);
        if (length < copied + 4) return RC_LENGTH;
        conditions->axis = axis;
        for (i32 i = 0; i < copied; ++i) conditions->data[i] = static_cast<u8>(words[i]);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtcodemsg(u16 handle, char* message)
{
    return framed(handle, {message}, [&](HandleRecord& record) -> i16 {
        char text[27];
        if (read_tcode_message(record, record.path_index, text) != 0) return RC_NOT_AVAILABLE;
        std::ranges::copy(text, message);
        return RC_OK;
    });
}
