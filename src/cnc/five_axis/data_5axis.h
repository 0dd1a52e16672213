// 5-axis machining data. They are of the two kinds of data_3d.h; exported functions show the first.
#pragma once

#include "cnc/five_axis/data_3d.h"

namespace kalep
{

i16 check_5axis_option(HandleRecord& record);

// `count` becomes the number of values, and `axes` are those of read_3d_axis_numbers, as many as there are
// values. Where there is no axis, the value is 0 with -1 decimal places.
i16 cnc_rd5dtooltip_impl(HandleRecord& record, i16 kind, u32& count, const u16* axes, ValuePair* tips); // 3
i16 cnc_rd5dmacmov_impl(HandleRecord& record, i16 kind, u32& count, const u16* axes, ValuePair* moves); // 5

i16 rd5dpulse_td_r1_r2(HandleRecord& record, i16 kind, u32& count, Pulse5Entry* pulses); // 3
i16 rd5dpulse_c1_c2(HandleRecord& record, i16 kind, u32& count, Pulse5Entry* pulses);    // 2
i16 rd5dpulse_vr_h1_h2(HandleRecord& record, i16 kind, u32& count, Pulse5Entry* pulses); // 3

i16 cnc_rd5axmandt_impl(HandleRecord& record, i32 (&axes)[3], Manual5Values& values);

// Of one axis, from 1 on, or of all with -1. `count` becomes the values written.
i16 cnc_rd5axovrlap_impl(HandleRecord& record, i16 axis, std::span<i32> overlaps, u32& count);

// Clears the pulses of an axis, which has a bit of its own, or with 255 of all.
i16 cnc_clr5axpls_impl(HandleRecord& record, i16 bits);

} // namespace kalep
