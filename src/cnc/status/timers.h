// Clock, run-time timers, start, reset and menu switches.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

inline constexpr i16 DATE = 0;
inline constexpr i16 TIME = 1;
inline constexpr i16 DATE_AND_TIME = -1;

// {year, month, day, hour, minute, second}; only those of the type are read or set.
i16 read_date_time(HandleRecord& record, i16 type, u16 (&clock)[6]);
i16 cnc_settimer_impl(HandleRecord& record, i16 type, const u16 (&clock)[6]);

i16 cnc_rdtimer_impl(HandleRecord& record, i16 type, u32* values);
i16 cnc_wrtimer_impl(HandleRecord& record, i16 type, const u32* values);

i16 cnc_start_impl(HandleRecord& record);
i16 cnc_reset_impl(HandleRecord& record);
i16 cnc_reset2_impl(HandleRecord& record);

i16 cnc_rdmenuswitch_impl(HandleRecord& record, u32* switches);
i16 cnc_wrmenuswitch_impl(HandleRecord& record, u32 mask, u32 switches);

} // namespace kalep
