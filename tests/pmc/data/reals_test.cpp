#include "pmc/data/reals.h"

#include <limits>

#include <gtest/gtest.h>

using namespace kalep;

TEST(PmcReals, LookTheSameEverywhere)
{
    using Limits = std::numeric_limits<double>;
    const struct {
        double value;
        int digits;
        const char* text;
    } rows[] = {{1.5, 7, "1.5"},
                {-0.0, 7, "-0"},
                {1e10, 7, "1E+010"},
                {1.25e-7, 7, "1.25E-007"},
                {1e300, 15, "1E+300"},
                {Limits::infinity(), 7, "1.#INF"},
                {Limits::quiet_NaN(), 7, "1.#QNAN"},
                {-Limits::quiet_NaN(), 7, "-1.#IND"}};
    for (const auto& [value, digits, text] : rows) EXPECT_EQ(real_to_text(value, digits), text);
    EXPECT_EQ(text_to_real("1E+010"), 1e10);
    EXPECT_EQ(text_to_real("1E-999"), 0);
    EXPECT_EQ(text_to_real("-1E+999"), -Limits::infinity());
    EXPECT_EQ(text_to_real("1.5x"), std::nullopt);
    EXPECT_EQ(text_to_real(""), std::nullopt);
}
