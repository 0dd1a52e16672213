// Parameters of the current path, as most bodies need them. RC_OK, RC_UNKNOWN without parameter tables,
// RC_NUMBER when the parameter cannot be read; the output is written on RC_OK only.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/axes.h"

namespace kalep
{

// 1 when a bit of the mask is set in the parameter's value, else 0.
i16 read_param_bit(HandleRecord& record, u16 number, u8 mask, u8& set);
bool param_bit(HandleRecord& record, u16 number, int bit); // false when it can't be read
i16 read_param_bit_on(HandleRecord& record, u16 number, i32 axis, u8 mask, u8& set); // of an axis, from 1 on

// A value for each axis of the path, or the only one; zeros follow.
i16 read_param_axis_bytes(HandleRecord& record, u16 number, std::span<u8> values,
                          AxisNumbering numbering = AxisNumbering::standard);
i16 read_param_axis_words(HandleRecord& record, u16 number, std::span<u16> values);
i16 read_param_axis_dwords(HandleRecord& record, u16 number, std::span<u32> values);

// ---- Decimal places of an axis -----------------------------------------------------------------------
// Axes count from 0.

u32 axis_decimal_digits(HandleRecord& record, i32 axis);
u32 axis_decimal_digits_alt(HandleRecord& record, i32 axis);    // by the path's second flag
u32 axis_decimal_digits_mapped(HandleRecord& record, i32 axis); // of an axis in the alternative numbering

} // namespace kalep
