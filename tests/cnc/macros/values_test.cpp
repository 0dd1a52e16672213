#include "cnc/macros/values.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>

namespace kalep
{

TEST(MacroValues, OfDoublesHaveNineDigits)
{
    const f64 INFINITE = std::numeric_limits<f64>::infinity();
    const struct {
        f64 value;
        MacroValue fixed;
    } cases[] = {
        {1.5, {150000000, 8}},
        {2.0, {200000000, 8}},
        {0.1, {100000000, 9}},
        {123456789.0, {123456789, 0}},
        {1234567890.0, {123456789, -1}},
        {-2.5, {-250000000, 8}},
        {0.0, {0, 0}},
        {-0.0, {0, 0}},
        {INFINITE, {INT32_MAX, -128}},
        {-INFINITE, {INT32_MIN, -128}},
        {std::bit_cast<f64>(~std::uint64_t{0}), EMPTY_MACRO},
        {std::bit_cast<f64>(~std::uint64_t{1}), EMPTY_MACRO},
    };
    for (const auto& [value, fixed] : cases) EXPECT_EQ(macro_double_to_fixed(value), fixed) << value;
}

TEST(MacroValues, BecomeMantissasAndComeBack)
{
    const struct {
        MacroValue fixed;
        MacroMantissaValue binary;
    } cases[] = {
        {{1, 0}, {0x40000000, 30}},
        {{-1, 0}, {INT32_MIN, 31}},
        {{0, 3}, {0, 3}}, // as it is
        {EMPTY_MACRO, {0, -1}},
        {{5, 1}, {0x40000000, 31}}, // one half
        {{1000000000, 0}, {2000000000, 1}},
        {{1, -9}, {2000000000, 1}},
    };
    for (const auto& [fixed, binary] : cases)
        EXPECT_EQ(macro_fixed_to_binary(fixed), binary) << fixed.value << ", " << fixed.decimals;

    for (const i32 digits : {1, -7, 123456789, -999999999, 300000001})
        for (const i32 decimals : {-30, -18, -9, -1, 0, 1, 5, 9, 10, 17, 18, 40}) {
            const MacroValue back = macro_binary_to_fixed(macro_fixed_to_binary({digits, decimals}));
            const f64 wanted = digits * std::pow(10.0, -decimals);
            const f64 precision = std::max(std::abs(wanted) * 2e-8, 1e-9);
            EXPECT_NEAR(back.value * std::pow(10.0, -back.decimals), wanted, precision)
                << digits << ", " << decimals;
            EXPECT_LE(std::abs(back.value), 999999999);
            EXPECT_GE(std::abs(back.value), 100000000);
        }
    EXPECT_EQ(macro_binary_to_fixed({INT32_MIN, 31}), (MacroValue{-100000000, 8}));
    EXPECT_EQ(macro_binary_to_fixed({0, -1}), EMPTY_MACRO);
}

TEST(MacroValues, ComeBackAsTheyWereRead)
{
    const f64 values[] = {0.001, 1.5e-9, 1.234567891e-6, 0.3, -9.67e-19, 7, 123456.789, -0.000999999997};
    for (const f64 value : values) {
        const MacroValue fixed = macro_double_to_fixed(value);
        EXPECT_EQ(macro_binary_to_fixed(macro_fixed_to_binary(fixed)), fixed) << value;
    }
    EXPECT_EQ(macro_binary_to_fixed({1431655766, 32}), (MacroValue{333333333, 9}))
        << "the nearest to a third";
    EXPECT_EQ(macro_binary_to_fixed({1, INT32_MAX}), (MacroValue{0, 0}));
}

TEST(MacroValues, OfIntegerVariables)
{
    MacroValue value{12345, 2};
    EXPECT_TRUE(macro_to_integer(value));
    EXPECT_EQ(value, (MacroValue{123, 0}));
    value = {-19, INT32_MAX};
    EXPECT_TRUE(macro_to_integer(value));
    EXPECT_EQ(value, (MacroValue{0, 0}));
    value = {5, -1};
    EXPECT_FALSE(macro_to_integer(value));

    EXPECT_EQ(macro_limit_nine_digits({1234567890, 3}), (MacroValue{123456789, 2}));
    EXPECT_EQ(macro_limit_nine_digits({INT32_MIN, 0}), (MacroValue{-214748364, -1}));

    const std::pair<f64, i32> doubles[] = {{40000, 32767}, {-40000, -32768}, {2.5, 3},         {-2.5, -3},
                                           {1e300, 32767}, {0.4, 0},         {std::nan(""), 0}};
    for (const auto& [number, integer] : doubles)
        EXPECT_EQ(macro_double_to_int16(number), (MacroValue{integer, 0})) << number;
    EXPECT_EQ(macro_double_to_int16(std::bit_cast<f64>(~std::uint64_t{0})), EMPTY_MACRO);
}

} // namespace kalep
