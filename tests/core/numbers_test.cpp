#include "core/numbers.h"

#include <limits>

#include <gtest/gtest.h>

namespace kalep
{
namespace
{

constexpr f64 INFINITE = std::numeric_limits<f64>::infinity();
constexpr f64 NOT_A_NUMBER = std::numeric_limits<f64>::quiet_NaN();

TEST(Numbers, RoundHalvesAwayFromZero)
{
    const f64 cases[][2] = {{2.5, 3},  {-2.5, -3}, {2.4, 2},
                            {-0.4, 0}, {0.5, 1},   {4503599627370497.0, 4503599627370497.0}};
    for (const auto& [value, rounded] : cases) EXPECT_EQ(round_half_away(value), rounded) << value;
    EXPECT_FALSE(std::signbit(round_half_away(-0.4)));
}

TEST(Numbers, BecomeIntegersTowardZeroWithinTheirRange)
{
    const struct {
        f64 value;
        i32 integer, range;
    } cases[] = {
        {2.9, 2, 0},
        {-2.9, -2, 0},
        {2147483647.0, INT32_MAX, 0},
        {-2147483648.0, INT32_MIN, 0},
        {2147483647.5, INT32_MAX, -3},
        {-2147483648.5, INT32_MIN, -2},
        {INFINITE, INT32_MAX, -3},
        {NOT_A_NUMBER, 0, 0},
    };
    for (const auto& [value, integer, range] : cases) {
        EXPECT_EQ(f64_to_i32(value), integer) << value;
        EXPECT_EQ(f64_i32_range_check(value), range) << value;
    }
}

TEST(Numbers, ScaleToNineDigits)
{
    const struct {
        f64 value, scaled;
        u32 decimals, left;
    } cases[] = {
        {12345678901.0, 123456789.01, 2, 0},
        {-1000000000.0, -100000000.0, 3, 2},
        {999999999.0, 999999999.0, 3, 3},
        {INFINITE, INFINITE, 3, 3},
    };
    for (auto [value, scaled, decimals, left] : cases) {
        scale_to_9_digits(value, decimals);
        EXPECT_DOUBLE_EQ(value, scaled);
        EXPECT_EQ(decimals, left) << scaled;
    }
}

TEST(Numbers, GetOtherDecimalPlaces)
{
    const struct {
        f64 value;
        u32 decimals, wanted;
        f64 expected;
    } cases[] = {{12, 1, 3, 1200}, {-12'345, 3, 1, -123.45}, {7, 2, 2, 7}, {5, static_cast<u32>(-1), 1, 500}};
    for (auto [value, decimals, wanted, expected] : cases) {
        set_decimals(value, decimals, wanted);
        EXPECT_DOUBLE_EQ(value, expected);
        EXPECT_EQ(decimals, wanted);
    }
}

} // namespace
} // namespace kalep
