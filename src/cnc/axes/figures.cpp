#include "cnc/axes/figures.h"

#include <algorithm>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

constexpr u16 DIGITS = 9;

// Parameters, bit 0 each.
constexpr u16 MACHINE_AS_PROGRAMS = 3104;
constexpr u16 SHORT_MACROS = 6008;

// Whether the path's values have one more decimal place.
struct OneMore {
    u32 programs, machine;
};

i32 read_one_more(HandleRecord& record, OneMore& one_more)
{
    if (i32 absent = read_programs_in_inch(record, record.path_index, one_more.programs)) return absent;
    return read_machine_in_inch(record, record.path_index, one_more.machine);
}

i16 read_axis_figures(HandleRecord& record, i16 kind, std::span<u16> decimals,
                      std::span<u16> machine_decimals)
{
    OneMore one_more;
    u8 as_programs = 0;
    if (read_one_more(record, one_more) != 0) return RC_UNKNOWN;
    if (kind == FIGURES_OF_AXES_SHOWN && read_param_bit(record, MACHINE_AS_PROGRAMS, 1, as_programs) != RC_OK)
        return RC_UNKNOWN;
    const bool tenfold = corrects_tenfold_units(record) && !record.options[OPTION_ALL_FIGURES];

    const bool one_axis = kind < 0;
    const i32 first = one_axis ? -kind - 1 : 0;
    const i32 room = one_axis ? 1 : std::min(decimals.size(), machine_decimals.size());
    const i32 axes = read_existing(room, [&](i32 i) {
        u32 code;
        if (i32 missing =
                read_axis_unit_code_sel(record, record.path_index, first + i, axis_numbering(record), code))
            return missing;
        const u32 own = unit_decimals(code) - (tenfold && is_tenfold(code));
        const bool adds = !(code & 1);
        decimals[i] = static_cast<u16>(own + (adds && one_more.programs));
        machine_decimals[i] = as_programs ? decimals[i] : static_cast<u16>(own + (adds && one_more.machine));
        return 0;
    });
    if (axes < 0) return RC_UNKNOWN;
    return one_axis && axes == 0 ? RC_ATTRIBUTE : RC_OK;
}

i16 read_offset_figures(HandleRecord& record, u16& digits, u16& decimals)
{
    OneMore one_more;
    PathFigures figures;
    if (read_one_more(record, one_more) != 0 ||
        read_path_figure_info(record, record.path_index, figures) != 0)
        return RC_UNKNOWN;
    decimals = static_cast<u16>(figures.decimals);
    const u32 full = 5 + (one_more.programs != 0); // decimal places with which an offset has all digits
    digits = static_cast<u16>(DIGITS - (full - std::min(figures.decimals, full)));
    return RC_OK;
}

i16 read_macro_figures(HandleRecord& record, u16& digits, u16& decimals)
{
    OneMore one_more;
    u8 short_macros;
    if (read_one_more(record, one_more) != 0 ||
        read_param_bit(record, SHORT_MACROS, 1, short_macros) != RC_OK)
        return RC_UNKNOWN;
    decimals = one_more.programs ? 4 : 3;
    digits = short_macros ? 8 : 12;
    return RC_OK;
}

i16 read_reference_axis_figures(HandleRecord& record, u16& decimals, u16& machine_decimals)
{
    OneMore one_more;
    u32 code;
    if (read_one_more(record, one_more) != 0 || read_path_ref_unit_code(record, record.path_index, code) != 0)
        return RC_UNKNOWN;
    decimals = static_cast<u16>(unit_decimals(code) + (one_more.programs != 0));
    machine_decimals = static_cast<u16>(unit_decimals(code) + (one_more.machine != 0));
    return RC_OK;
}

i16 read_feed_figures(HandleRecord& record, u16& decimals)
{
    ValuePair feed;
    if (read_path_actual_feed(record, record.path_index, feed) != 0) return RC_UNKNOWN;
    decimals = static_cast<u16>(feed.decimals);
    return RC_OK;
}

} // namespace

i16 read_figure_data(HandleRecord& record, i16 kind, u16& digits, std::span<u16> decimals,
                     std::span<u16> machine_decimals)
{
    u16 own_digits = DIGITS;
    i16 result;
    switch (kind) {
    case FIGURES_OF_OFFSETS:
        result = read_offset_figures(record, own_digits, decimals[0]);
        break;
    case FIGURES_OF_MACROS:
        result = read_macro_figures(record, own_digits, decimals[0]);
        break;
    case FIGURES_OF_REFERENCE_AXIS:
        result = read_reference_axis_figures(record, decimals[0], machine_decimals[0]);
        break;
    case FIGURES_OF_FEED:
        result = read_feed_figures(record, decimals[0]);
        break;
    default:
        if (kind > FIGURES_OF_FEED) return RC_ATTRIBUTE;
        result = read_axis_figures(record, kind, decimals, machine_decimals);
    }
    if (result == RC_OK) digits = own_digits;
    return result;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// The kinds by the types that callers know.
constexpr i16 KINDS[] = {FIGURES_OF_AXES, FIGURES_OF_OFFSETS,    FIGURES_OF_MACROS,        FIGURES_OF_AXES2,
                         FIGURES_OF_FEED, FIGURES_OF_AXES_SHOWN, FIGURES_OF_REFERENCE_AXIS};

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_getfigure(u16 handle, i16 type, u16* digits, u16* decimals,
                                          u16* machine_decimals)
{
    return framed(handle, {digits, decimals, machine_decimals}, [&](HandleRecord& record) -> i16 {
        if (type >= static_cast<i16>(std::size(KINDS))) return RC_ATTRIBUTE;
        const i16 kind = type < 0 ? type : KINDS[type];
        const u32 room = record.node_work_area->system.max_axes;
        return read_figure_data(record, kind, *digits, {decimals, room}, {machine_decimals, room});
    });
}
