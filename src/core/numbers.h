// Doubles of the controller as whole numbers.
#pragma once

#include <cmath>

#include "core/types.h"

namespace kalep
{

// To the nearest whole number, halves away from zero. A zero has no sign, as callers print it.
inline f64 round_half_away(f64 value)
{
    return std::round(value) + 0.0;
}

// Truncated toward zero. What an i32 can't hold becomes the nearest one that it can; not-a-number becomes 0.
i32 f64_to_i32(f64 value);

// 0; -2 below and -3 above the values of an i32. Not-a-number passes.
i32 f64_i32_range_check(f64 value);

// Divides the value by 10, with one decimal place less each time, until it has at most 9 digits.
void scale_to_9_digits(f64& value, u32& decimals);

// The same value with so many decimal places.
void set_decimals(f64& value, u32& decimals, u32 wanted);

} // namespace kalep
