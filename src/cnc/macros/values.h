// The forms of a macro variable's value. The controller keeps doubles and answers requests with decimal
// pairs; callers may also want a binary mantissa. These conversions give the same bits on every machine.
#pragma once

#include "core/tables/table.h"

namespace kalep
{

using MacroValue = ValuePair; // value * 10^-decimals
inline constexpr MacroValue EMPTY_MACRO{0, -1};

struct MacroMantissaValue { // mantissa * 2^-exponent
    i32 mantissa, exponent;
    bool operator==(const MacroMantissaValue&) const = default;
};

MacroValue macro_double_to_fixed(f64 value); // nine digits; empty for what is not a number

constexpr bool check_macro_value(i32 value) // at most nine digits
{
    return value >= -999'999'999 && value <= 999'999'999;
}

// Requests write an empty variable as {0, 1}, and a caller's {0, 1} is a zero.
constexpr MacroValue macro_to_wire(MacroValue value)
{
    if (value == EMPTY_MACRO) return {0, 1};
    return value == MacroValue{0, 1} ? MacroValue{0, 0} : value;
}
constexpr MacroValue macro_from_wire(MacroValue value)
{
    return value == MacroValue{0, 1} ? EMPTY_MACRO : value;
}

// A zero or empty value looks the same in both forms.
MacroMantissaValue macro_fixed_to_binary(MacroValue value);
MacroValue macro_binary_to_fixed(MacroMantissaValue value);

// ---- Integer variables of P-code macros --------------------------------------------------------------

bool macro_to_integer(MacroValue& value); // without its decimal places; false when they are negative
MacroValue macro_limit_nine_digits(MacroValue value);
MacroValue macro_double_to_int16(f64 value); // the nearest one

} // namespace kalep
