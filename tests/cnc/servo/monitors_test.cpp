#include "cnc/servo/monitors.h"

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(ServoMonitors, HaveTheDecimalsOfTheirKind)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(27, 0, 1, -10);
    controller.set<i32>(29, 0, 2, -20);
    controller.set<u16>(98, 0, 4, 5);
    controller.set<u16>(98, 8, -40, -50);
    ValuePair values[32];
    u32 count = 0;
    const auto expect = [&](i16 kind, ValuePair x, ValuePair y) {
        std::ranges::fill(values, ValuePair{7, 7});
        EXPECT_EQ(servo_monitor_by_kind(machine.record(), kind, values, count), RC_OK) << kind;
        EXPECT_EQ(count, 32u);
        EXPECT_EQ(values[0], x) << kind;
        EXPECT_EQ(values[1], y) << kind;
        EXPECT_EQ(values[3], (ValuePair{0, 0})) << kind; // the path has no such axis
    };
    expect(0, {1, 0}, {-10, 0});
    expect(2, {2, 0}, {-20, 0});
    expect(4, {4, 0}, {-40, 0});
    expect(5, {5, 0}, {-50, 0});

    controller.set<i32>(28, 0, 1299, 2, 123, 0, 1234, -1, -12399, 4);
    expect(1, {12, 0}, {1234, -1});
    expect(3, {12300, 2}, {-123, 2});
    controller.set<i32>(28, 0, INT32_MIN, INT32_MAX, 3, INT32_MIN); // nonsense takes no time
    expect(1, {0, 0}, {1234, -1});
    expect(3, {0, 2}, {-123, 2});

    for (const i16 kind : {-1, 6})
        EXPECT_EQ(servo_monitor_by_kind(machine.record(), kind, values, count), RC_ATTRIBUTE);
    EXPECT_EQ(servo_monitor_by_kind(machine.record(), 0, std::span(values).first(31), count), RC_LENGTH);
}

TEST(ServoMonitors, NeedTheirTables)
{
    Machine machine;
    ValuePair values[32];
    u32 count;
    for (i16 kind = 0; kind < 6; ++kind)
        EXPECT_EQ(servo_monitor_by_kind(machine.record(), kind, values, count), RC_UNKNOWN) << kind;
}
