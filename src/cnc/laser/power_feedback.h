// The power feedback of a laser unit.
#pragma once

#include <kalep/laser_conditions.h>

#include "core/handle_record.h"

namespace kalep
{

inline constexpr i32 PPFB_ENTRIES = 8;

// By their bits.
enum PpfbTables : u16 { PPFB_WORD = 1, PPFB_COLUMNS = 2, PPFB_ROWS = 4, PPFB_CELLS = 8, PPFB_ALL = 15 };

// Whether there are these entries, and the ranges that belong to the tested tables. A first place of -1
// becomes the whole range.
i16 check_ppfb_selector(HandleRecord& record, LaserPpfbSelector& selector, i16 count, u16 tested);

i16 cnc_rdlppfbdt_impl(HandleRecord& record, LaserPpfbSelector* selector, i16* count,
                       LaserPpfbRecord* records);
i16 cnc_wrlppfbdt_impl(HandleRecord& record, const LaserPpfbSelector* selector, i16* count,
                       const LaserPpfbRecord* records);

} // namespace kalep
