// What the lines of the first generation's servo bus connect, and its settings. Rows are read whole, also the
// bytes between their fields, and `count` tells how far a read came that failed.
#pragma once

#include <kalep/servo_bus.h>

#include "core/handle_record.h"

namespace kalep
{

// The counts are of 8 lines; lines that are missing have none.
i16 cnc_rdvlnk_info_impl(HandleRecord& record, u32* lines, u32* amplifiers, u32* pulse_modules);

i16 cnc_rdvlnk_amp_impl(HandleRecord& record, u32 line, u32 start, u32* count, VlnkAmpRow* rows);
i16 cnc_rdvlnk_plsmod_impl(HandleRecord& record, u32 line, u32 start, u32* count, VlnkPlsmodRow* rows);
i16 cnc_rdvlnk_axis_impl(HandleRecord& record, u32 start, u32* count, VlnkAxisRow* rows);
i16 cnc_rdvlnk_mainte_impl(HandleRecord& record, u32 start, u32* count, VlnkMainteRow* rows);

// What would go beyond the last amplifier or axis is left out.
i16 cnc_wrvlnk_axis_num_impl(HandleRecord& record, u32 line, u32 start, u32 count, const u16* numbers);
i16 cnc_wrvlnk_axis_impl(HandleRecord& record, u32 start, i16 selector, u32 count, const VlnkAxisRow* rows);

i16 cnc_vlnk_autoset_impl(HandleRecord& record, i16 value);

} // namespace kalep
