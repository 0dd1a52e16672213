#include "core/numbers.h"

#include <algorithm>
#include <limits>

namespace kalep
{

namespace
{
constexpr f64 LOWEST = std::numeric_limits<i32>::min();
constexpr f64 HIGHEST = std::numeric_limits<i32>::max();
} // namespace

i32 f64_to_i32(f64 value)
{
    return std::isnan(value) ? 0 : static_cast<i32>(std::clamp(value, LOWEST, HIGHEST));
}

i32 f64_i32_range_check(f64 value)
{
    if (value < LOWEST) return -2;
    if (value > HIGHEST) return -3;
    return 0;
}

void scale_to_9_digits(f64& value, u32& decimals)
{
    while (std::isfinite(value) && std::abs(value) > 999'999'999) {
        value /= 10;
        --decimals;
    }
}

void set_decimals(f64& value, u32& decimals, u32 wanted)
{
    const i32 missing = static_cast<i32>(wanted - decimals);
    const f64 power = std::pow(10.0, std::abs(static_cast<f64>(missing)));
    value = missing < 0 ? value / power : value * power;
    decimals = wanted;
}

} // namespace kalep
