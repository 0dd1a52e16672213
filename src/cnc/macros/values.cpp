#include "cnc/macros/values.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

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
constexpr MacroMantissaValue ONE_HALF{0x40000000, 31};

constexpr i64 HIGHEST_BIT = i64{1} << 30;

MacroMantissaValue bfp_normalize(i64 mantissa, i32 exponent)
{
    if (mantissa == 0) return {0, 0};
    for (; mantissa < HIGHEST_BIT && mantissa >= -HIGHEST_BIT; ++exponent) mantissa *= 2;
    return {static_cast<i32>(mantissa), exponent};
}

MacroMantissaValue bfp_from_int(i32 value)
{
    return bfp_normalize(value, 0);
}

MacroMantissaValue bfp_mul(MacroMantissaValue a, MacroMantissaValue b)
{
    constexpr i64 PRODUCT_BIT = i64{1} << 62;
    i64 product = i64{a.mantissa} * b.mantissa;
    i32 exponent = a.exponent + b.exponent - 32;
    if (product >> 32 == 0) return {0, 0};
    for (; product < PRODUCT_BIT && product >= -PRODUCT_BIT; ++exponent) product *= 2;
    return bfp_normalize(product >> 32, exponent);
}

MacroMantissaValue bfp_div(MacroMantissaValue a, MacroMantissaValue b)
{
    i64 dividend = i64{a.mantissa} * (i64{1} << 31);
    i32 exponent = a.exponent - b.exponent + 31;
    if (std::abs(i64{a.mantissa}) >= std::abs(i64{b.mantissa})) {
        dividend /= 2;
        --exponent;
    }
    return bfp_normalize(dividend / b.mantissa, exponent);
}

// The rest serves positive values only.

MacroMantissaValue bfp_add(MacroMantissaValue a, MacroMantissaValue b)
{
    if (a.exponent > b.exponent) std::swap(a, b); // b is the smaller one
    const i32 distance = b.exponent - a.exponent;
    if (distance >= 32) return a;
    i64 sum = i64{a.mantissa} + (b.mantissa >> distance);
    if (sum <= 0x7FFFFFFF) return bfp_normalize(sum, a.exponent);
    return bfp_normalize(sum / 2, a.exponent - 1);
}

bool bfp_reaches(MacroMantissaValue a, MacroMantissaValue b)
{
    return a.exponent == b.exponent ? a.mantissa >= b.mantissa : a.exponent < b.exponent;
}

i32 bfp_to_int(MacroMantissaValue value) // below 2^31
{
    return value.exponent >= 32 ? 0 : value.mantissa >> value.exponent;
}

i32 digits_of(i32 value)
{
    i32 digits = 1;
    while (digits < 9 && value >= POWERS_OF_TEN[digits]) ++digits;
    return digits;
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
    MacroMantissaValue x = bfp_from_int(value.value);
    i32 decimals = std::clamp(value.decimals, -9999, 9999); // no controller has more
    if (decimals == 0) return x;
    if (decimals > 0 && decimals < 10) return bfp_div(x, bfp_from_int(POWERS_OF_TEN[decimals]));
    for (; decimals < -9; decimals += 9) x = bfp_mul(x, BILLION);
    for (; decimals >= 0; decimals -= 9) x = bfp_mul(x, BILLIONTH);
    return bfp_mul(x, bfp_from_int(POWERS_OF_TEN[-decimals]));
}

MacroValue macro_binary_to_fixed(MacroMantissaValue value)
{
    if (value.mantissa == 0) return {value.mantissa, value.exponent};
    MacroMantissaValue x = bfp_normalize(value.mantissa, value.exponent);
    const bool negative = x.mantissa < 0;
    if (x.mantissa == INT32_MIN)
        x = {0x40000000, x.exponent - 1};
    else if (negative)
        x.mantissa = -x.mantissa;

    const bool below_one = x.exponent > 30;
    i32 decimals = 0, scaled = 0;
    for (; x.exponent > 30; ++scaled, decimals += 9) x = bfp_mul(x, BILLION);
    for (; bfp_reaches(x, BILLION); decimals -= 9) x = bfp_mul(x, BILLIONTH);

    const i32 missing = 9 - digits_of(bfp_to_int(x));
    if (below_one) {
        for (; scaled > 0; --scaled) x = bfp_add(x, ONE_HALF);
        x = bfp_from_int(bfp_to_int(x));
    }
    decimals += missing;
    x = bfp_mul(x, bfp_from_int(POWERS_OF_TEN[missing]));
    if (!below_one) x = bfp_add(x, ONE_HALF);

    i32 digits = bfp_to_int(x);
    if (digits >= POWERS_OF_TEN[9]) {
        digits /= 10;
        --decimals;
    }
    return {negative ? -digits : digits, decimals};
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
    for (; !check_macro_value(value.value); --value.decimals) value.value /= 10;
    return value;
}

MacroValue macro_double_to_int16(f64 value)
{
    if (std::bit_cast<std::uint64_t>(value) == UINT64_MAX) return EMPTY_MACRO;
    return {std::clamp<i32>(f64_to_i32(round_half_away(value)), INT16_MIN, INT16_MAX), 0};
}

} // namespace kalep
