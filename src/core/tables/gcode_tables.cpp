#include "core/tables/gcode_tables.h"

namespace kalep
{

namespace
{

constexpr u16 NO_CODE = 0xFFFF;
constexpr u16 WITH_DECIMAL = 0x8000;

// Some groups have more codes than their tables have elements.
u32 element_of(const GCodePlace& place)
{
    const u32 code = place.code;
    if (place.group == 13) {
        const u32 last = place.path_kind != 0 && place.six_in_group13 ? 6 : 5;
        return code <= last ? code : 0;
    }
    if (place.path_kind == 0) return place.group == 15 && code >= 10 && code <= 29 ? 10 : code;
    if (place.group == 22 || place.group == 29) return code < 9 ? 0 : code;
    if (place.group == 1 && code > 10) return 10;
    return code;
}

} // namespace

i32 read_gcode_group(HandleRecord& record, const GCodePlace& place, u32& number, u32& decimals)
{
    const u16 word = kread<u16>(record, place.table + 2 * (place.first + element_of(place)));
    if (word == NO_CODE) return 1;
    number = word & ~WITH_DECIMAL;
    decimals = (word & WITH_DECIMAL) != 0;
    if (place.path_kind == 1 && place.variant && place.group == 5 && (number == 20 || number == 21))
        number += 50;
    return 0;
}

} // namespace kalep
