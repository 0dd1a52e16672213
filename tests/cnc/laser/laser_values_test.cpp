#include "cnc/laser/laser_values.h"

#include "support/laser.h"

using namespace kalep;
using namespace simulator;
using test::LaserMachine;

namespace
{

constexpr f64 MM = 1e8, INCH = 2.54e9;
constexpr u8 NONE = 0xFF;

constexpr LaserScale mm(i8 kind, bool axis_flag = false)
{
    return {.inch = false, .axis_flag = axis_flag, .unit_kind = kind, .increment_kind = kind};
}
constexpr LaserScale inch(i8 kind, bool axis_flag = false)
{
    return {.inch = true, .axis_flag = axis_flag, .unit_kind = kind, .increment_kind = kind};
}

} // namespace

TEST(LaserValues, HaveTheDecimalsAndLimitsOfTheirKind)
{
    const struct {
        LaserValue (LaserScale::*show)(f64 kernel) const;
        LaserScale scale;
        f64 kernel;
        i32 value;
        u8 decimals;
    } cases[] = {
        {&LaserScale::length, mm(0), 1.5 * MM, 1500, 3},
        {&LaserScale::length, mm(1), 0.125 * MM, 13, 2},
        {&LaserScale::length, mm(1), -0.125 * MM, -13, 2},
        {&LaserScale::length, mm(1), 999999.99 * MM, 99999999, 2},
        {&LaserScale::length, mm(1), 999999.991 * MM, 0, NONE},
        {&LaserScale::length, mm(1), -999999.991 * MM, 0, NONE},
        {&LaserScale::length, mm(2), 1 * MM, 10000, 4},
        {&LaserScale::length, mm(3), 1 * MM, 100000, 5},
        {&LaserScale::length, mm(4), 1 * MM, 1000000, 6},
        {&LaserScale::length, inch(0), 1.5 * INCH, 15000, 4},
        {&LaserScale::length, inch(4), 1 * INCH, 10000000, 7},
        {&LaserScale::length, mm(5), 1 * MM, 0, NONE},
        {&LaserScale::length, mm(-1), 1 * MM, 0, NONE},
        {&LaserScale::length, mm(0), std::numeric_limits<f64>::quiet_NaN(), 0, NONE},

        {&LaserScale::metric_length, inch(0), 1.5 * MM, 1500, 3},
        {&LaserScale::metric_length, inch(0), -1 * MM, 0, NONE},
        {&LaserScale::metric_length, inch(0), 99999.9999 * MM, 100000000, 3},
        {&LaserScale::metric_length, inch(0), 100001 * MM, 0, NONE},

        {&LaserScale::increment, mm(0), -9999.99 * MM, -999999, 2},
        {&LaserScale::increment, mm(0), 10000 * MM, 0, NONE},
        {&LaserScale::increment, mm(1), 1 * MM, 1000, 3},
        {&LaserScale::increment, inch(2), 1 * INCH, 100000, 5},
        {&LaserScale::increment, mm(-1), 1 * MM, 0, NONE},

        {&LaserScale::feed, mm(0), 999000 * MM, 999000000, 3},
        {&LaserScale::feed, mm(0), 999001 * MM, 0, NONE},
        {&LaserScale::feed, mm(0), -1 * MM, 0, NONE},
        {&LaserScale::feed, mm(3), 10 * MM, 1000000, 5},
        {&LaserScale::feed, mm(3), 10000 * MM, 0, NONE},
        {&LaserScale::feed, mm(3, true), 10000 * MM, 100000000, 4},
        {&LaserScale::feed, inch(2), 4000 * INCH, 400000000, 5},
        {&LaserScale::feed, inch(2), 4000.5 * INCH, 0, NONE},
        {&LaserScale::feed, inch(2, true), 4000.5 * INCH, 40005000, 4},
        {&LaserScale::feed, inch(2, true), 999000 * INCH, 0, NONE}, // 32 bits can't hold it
        {&LaserScale::feed, inch(5), 0, 0, NONE},
        {&LaserScale::metric_feed, inch(2), 4000 * MM, 400000000, 5},
    };
    for (const auto& [show, scale, kernel, value, decimals] : cases) {
        const LaserValue seen = (scale.*show)(kernel);
        EXPECT_EQ(seen.value, value) << kernel;
        EXPECT_EQ(seen.decimals, decimals) << kernel;
    }
}

TEST(LaserValues, AreShortWhere16BitsHoldThem)
{
    EXPECT_EQ(mm(0).short_length(-1.5 * MM), -1500);
    EXPECT_EQ(mm(0).short_length(1.2346 * MM), 1235);
    EXPECT_EQ(inch(0).short_length(1.5 * INCH), 15000);
    EXPECT_EQ(mm(0).short_length(32.767 * MM), 32767);
    EXPECT_EQ(mm(0).short_length(32.768 * MM), 0);
    EXPECT_EQ(mm(5).short_length(1 * MM), 0) << "the length itself can't be written";
}

TEST(LaserValues, AreScaledAsThePathIs)
{
    const struct {
        int increment_bits;
        i8 kind;
    } cases[] = {{0, 1}, {0x0A, 2}, {0x0F, 0}, {0x0C, 3}, {0x08, 4}, {0x10, -1}};
    for (const auto& [bits, kind] : cases) {
        LaserMachine machine({{1013, BIT | PER_AXIS, {0, 0x80, 0}}, {5042, BIT, {double(bits)}}});
        machine.controller.set<u8>(201, 4 * simulator::LASER_UNIT, 0, 3);
        EXPECT_EQ(laser_scale(machine.record()).increment_kind, kind) << bits;
        EXPECT_EQ(laser_scale(machine.record()).unit_kind, 3);
        EXPECT_FALSE(laser_scale(machine.record()).inch);
        EXPECT_FALSE(laser_scale(machine.record()).axis_flag);
        machine.controller.set<u32>(40, 20, 1);
        machine.controller.set<u32>(40, 36, 1); // the laser's axis
        EXPECT_TRUE(laser_scale(machine.record()).inch);
        EXPECT_TRUE(laser_scale(machine.record()).axis_flag);
        machine.controller.set<u32>(40, 36, 96);
        EXPECT_FALSE(laser_scale(machine.record()).axis_flag);
    }
    EXPECT_EQ(fixed_to_double(3, -1500), -1.5);
    EXPECT_EQ(fixed_to_double(-3, 1500), 1500);
}
