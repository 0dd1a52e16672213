#include "cnc/macros/values.h"

#include <algorithm>
#include <bit>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "core/numbers.h"

namespace kalep
{

namespace
{

constexpr i32 NINE_DIGITS = 999'999'999;
constexpr i32 POWERS_OF_TEN[] = {1,       10,        100,        1'000,       10'000,
                                 100'000, 1'000'000, 10'000'000, 100'000'000, 1'000'000'000};

// ---- Mantissa arithmetic -----------------------------------------------------------------------------
// All in integers. A mantissa has its highest bit set: from 2^30 on, or below -2^30.

constexpr MacroMantissaValue BILLION{2'000'000'000, 1};
constexpr MacroMantissaValue BILLIONTH{1'152'921'504, 60};

constexpr i64 HIGHEST_BIT = i64{1} << 30;

MacroMantissaValue normalized(i64 mantissa, i32 exponent)
{
    if (mantissa == 0) return {0, 0};
    for (; mantissa < HIGHEST_BIT && mantissa >= -HIGHEST_BIT; ++exponent) mantissa *= 2;
    return {static_cast<i32>(mantissa), exponent};
}

MacroMantissaValue integer_to_binary(i32 value)
{
    return normalized(value, 0);
}

MacroMantissaValue multiply(MacroMantissaValue a, MacroMantissaValue b)
{
    constexpr i64 PRODUCT_BIT = i64{1} << 62;
    i64 product = i64{a.mantissa} * b.mantissa;
    i32 exponent = a.exponent + b.exponent - 32;
    if (product >> 32 == 0) return {0, 0};
    for (; product < PRODUCT_BIT && product >= -PRODUCT_BIT; ++exponent) product *= 2;
    return normalized(product >> 32, exponent);
}

MacroMantissaValue divide(MacroMantissaValue a, MacroMantissaValue b)
{
    i64 dividend = i64{a.mantissa} * (i64{1} << 31);
    i32 exponent = a.exponent - b.exponent + 31;
    if (std::abs(i64{a.mantissa}) >= std::abs(i64{b.mantissa})) {
        dividend /= 2;
        --exponent;
    }
    return normalized(dividend / b.mantissa, exponent);
}

} // namespace

// ---- Conversions -------------------------------------------------------------------------------------

MacroValue macro_double_to_fixed(f64 value)
{
    if (std::isnan(value)) return EMPTY_MACRO;
    if (value == 0) return {0, 0};
    i32 decimals = 0;
    for (; std::abs(value * 10) <= NINE_DIGITS && decimals < 127; ++decimals) value *= 10;
    for (; std::abs(value) > NINE_DIGITS; value /= 10)
        if (--decimals < -128) return {value > 0 ? INT32_MAX : INT32_MIN, -128};
    return {static_cast<i32>(value + (value > 0 ? 0.5 : -0.5)), decimals};
}

MacroMantissaValue macro_fixed_to_binary(MacroValue value)
{
    if (value.value == 0) return {value.value, value.decimals};
    MacroMantissaValue x = integer_to_binary(value.value);
    i32 decimals = std::clamp(value.decimals, -9999, 9999); // no controller has more
    if (decimals == 0) return x;
    if (decimals > 0 && decimals < 10) return divide(x, integer_to_binary(POWERS_OF_TEN[decimals]));
    for (; decimals < -9; decimals += 9) x = multiply(x, BILLION);
    for (; decimals >= 0; decimals -= 9) x = multiply(x, BILLIONTH);
    return multiply(x, integer_to_binary(POWERS_OF_TEN[-decimals]));
}

namespace
{

// So many digits, and zeros up to the ninth.
MacroValue round_to(int digits, MacroMantissaValue x)
{
    const f64 exact = std::ldexp(f64{static_cast<f64>(x.mantissa)}, -x.exponent);
    if (exact == 0) return {0, 0};
    char text[32]; // "-1.234e-05"
    std::snprintf(text, sizeof text, "%.*e", digits - 1, std::clamp(exact, -1e300, 1e300));
    const char* const exponent = std::strchr(text, 'e') + 1;
    i32 value = 0;
    for (const char* next = text; next != exponent; ++next)
        if (std::isdigit(*next)) value = 10 * value + (*next - '0');
    value *= POWERS_OF_TEN[9 - digits];
    return {x.mantissa < 0 ? -value : value, 8 - std::atoi(exponent)};
}

bool reads_as(MacroValue fixed, MacroMantissaValue x)
{
    // The controller may have told it with fewer zeros.
    for (;; fixed = {fixed.value / 10, fixed.decimals - 1}) {
        const MacroMantissaValue read = macro_fixed_to_binary(fixed);
        if (read.mantissa == x.mantissa && read.exponent == x.exponent) return true;
        if (fixed.value % 10 != 0 || fixed.value == 0) return false;
    }
}

} // namespace

// Reading has lost some bits: what comes back is the value that reads as this mantissa, the roundest if there
// are several, and else the nearest.
MacroValue macro_binary_to_fixed(MacroMantissaValue value)
{
    if (value.mantissa == 0) return {value.mantissa, value.exponent};
    constexpr i32 LOST = 8; // units of the ninth digit, at most
    const MacroMantissaValue x = normalized(value.mantissa, std::clamp(value.exponent, -9999, 9999));
    MacroValue nearest;
    for (int digits = 1; digits <= 9; ++digits) {
        nearest = round_to(digits, x);
        if (reads_as(nearest, x)) return nearest;
    }
    for (i32 away = 1; away <= LOST; ++away)
        for (const i32 step : {away, -away}) {
            const MacroValue other{nearest.value + step, nearest.decimals};
            if (check_macro_value(other.value) && reads_as(other, x)) return other;
        }
    return nearest;
}

// ---- Integer variables of P-code macros --------------------------------------------------------------

bool macro_to_integer(MacroValue& value)
{
    if (value.decimals < 0) return false;
    for (; value.decimals > 0 && value.value != 0; --value.decimals) value.value /= 10;
    value.decimals = 0;
    return true;
}

MacroValue macro_limit_nine_digits(MacroValue value)
{
    if (check_macro_value(value.value)) return value;
    return {value.value / 10, std::max(value.decimals, -9999) - 1}; // no controller has fewer
}

MacroValue macro_double_to_int16(f64 value)
{
    if (std::bit_cast<std::uint64_t>(value) == UINT64_MAX) return EMPTY_MACRO;
    return {std::clamp<i32>(f64_to_i32(round_half_away(value)), INT16_MIN, INT16_MAX), 0};
}

} // namespace kalep
