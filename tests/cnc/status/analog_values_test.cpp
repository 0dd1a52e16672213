#include <vector>

#include <kalep/alarms.h>

#include "cnc/status/analog_values.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr i16 ALL = -1;

// The values up to the last one that is not 0.
struct Found {
    i16 result;
    u32 count;
    std::vector<i32> values;
    bool operator==(const Found&) const = default;
};

Found read(Machine& machine, u32 kind, i16 number, u32 room = 96)
{
    std::vector<ValuePair> values(room, {-1, -1});
    Found found{};
    found.result = cnc_adcnv_impl(machine.record(), kind, number, values, found.count);
    for (u32 i = 0; i < found.count; ++i) {
        EXPECT_EQ(values[i].decimals, 0);
        found.values.push_back(values[i].value);
    }
    while (!found.values.empty() && found.values.back() == 0) found.values.pop_back();
    return found;
}

} // namespace

TEST(AnalogValues, AreInputsOrLoads)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u16>(23, 0, 11, 99, 0x8012, 99);
    controller.set<u16>(25, 0, 21, 99, 22, 99, 23, 99, 24, 99, 25);
    controller.set<u16>(24, 0, 31, 99, 32, 99);
    const struct {
        i16 kind, number, result, value;
    } cases[] = {
        {0, 0, RC_OK, 11},        {0, 1, RC_OK, static_cast<i16>(0x8012)},
        {0, 2, RC_ATTRIBUTE, 0},  {0, -1, RC_ATTRIBUTE, 0},
        {2, 3, RC_OK, 23},        {2, 4, RC_ATTRIBUTE, 0},
        {2, 0, RC_ATTRIBUTE, 0},  {1, 1, RC_NUMBER, 0},
        {0, 32767, RC_ATTRIBUTE}, {3, 1, RC_NUMBER, 0},
    };
    for (const auto& c : cases) {
        AdcnvRecord value{};
        EXPECT_EQ(cnc_adcnv(machine.handle(), c.kind, c.number, &value), c.result)
            << c.kind << ' ' << c.number;
        EXPECT_EQ(value.value, c.value) << c.kind << ' ' << c.number;
        EXPECT_EQ(value.number, c.result == RC_OK ? c.number : 0);
    }

    EXPECT_EQ(read(machine, ANALOG_INPUTS, ALL), (Found{RC_OK, 2, {11, 0x8012}}));
    EXPECT_EQ(read(machine, AXIS_LOADS, ALL), (Found{RC_OK, 32, {21, 22, 23}}));
    EXPECT_EQ(read(machine, AXIS_LOADS, ALL, 31), (Found{RC_LENGTH}));
    EXPECT_EQ(read(machine, AXIS_LOADS, 33), (Found{RC_ATTRIBUTE}));
    EXPECT_EQ(read(machine, SPINDLE_LOADS, ALL), (Found{RC_OK, 8, {31}}));
    EXPECT_EQ(read(machine, 4, 1), (Found{RC_NUMBER}));
    EXPECT_EQ(read(machine, SPECIAL_SPINDLE_LOAD, 1), (Found{RC_NO_OPTION}));
    controller.set<u32>(3, 0, 1);
    EXPECT_EQ(read(machine, SPECIAL_SPINDLE_LOAD, 1), (Found{RC_NUMBER}));
    controller.set<u32>(3, 0, 0xA);
    EXPECT_EQ(read(machine, SPECIAL_SPINDLE_LOAD, 50), (Found{RC_OK, 1, {31}}));
}
