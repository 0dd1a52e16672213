// The tool table of SOC. Its calls work on a window of it, whose counts they cut to what a request can carry.
#pragma once

#include <kalep/waves.h>

#include "core/handle_record.h"

namespace kalep
{

struct SocToolWindow {
    i16 row_start, column_start, row_count, column_count;
    i16 row_max, column_max; // of the table
};

constexpr u32 cell_count(const SocToolWindow& window)
{
    return window.row_count * window.column_count;
}

// What a call can reach.
struct SocLimits {
    i32 rows, columns; // of the table
    i32 cells;         // of a request
    i32 wide;          // columns of a request
};
inline constexpr i32 SOC_ROWS = 65, SOC_COLUMNS = 26, NO_SOC_LIMIT = 0x10000;
inline constexpr SocLimits SOC_ATTRIBUTES{SOC_ROWS, SOC_COLUMNS, 496, SOC_COLUMNS};
inline constexpr SocLimits SOC_DATA{SOC_ROWS, SOC_COLUMNS, 248, SOC_COLUMNS};
inline constexpr SocLimits SOC_ATTRIBUTES2{NO_SOC_LIMIT, NO_SOC_LIMIT, 486, NO_SOC_LIMIT};
inline constexpr SocLimits SOC_READ_DATA2{NO_SOC_LIMIT, NO_SOC_LIMIT, 238, 68};
inline constexpr SocLimits SOC_WRITE_DATA2{NO_SOC_LIMIT, NO_SOC_LIMIT, 248, NO_SOC_LIMIT};

// Cuts the counts. The bodies below do it themselves; for callers who must know before how many cells go.
// RC_NUMBER for a window that begins outside the table, RC_LENGTH for a negative count.
i16 cut_soc_window(HandleRecord& record, const SocLimits& limits, SocToolWindow& window);

i16 cnc_rdsoc_tlatrr_impl(HandleRecord& record, SocToolWindow& window, SocAttrCell* cells);
i16 cnc_rdsoc_tldat_impl(HandleRecord& record, SocToolWindow& window, SocDataCell* cells);
// Takes the cells of the whole window, also of the columns that it cuts.
i16 cnc_wrsoc_tldat_impl(HandleRecord& record, SocToolWindow& window, const SocDataCell* cells);

// The controller answers the window.
i16 cnc_rdsoc_tlattr2_impl(HandleRecord& record, SocToolWindow& window, SocAttrCell* cells);
i16 cnc_rdsoc_tldat2_impl(HandleRecord& record, SocToolWindow& window, SocDataCell* cells);
i16 cnc_wrsoc_tldat2_impl(HandleRecord& record, SocToolWindow& window, const i8* column_types,
                          const SocDataCell* cells);

} // namespace kalep
