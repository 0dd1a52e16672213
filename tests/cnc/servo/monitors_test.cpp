#include "cnc/servo/monitors.h"

#include <kalep/servo.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// Path 1 has the spindles 1 and 3 of the controller.
void add_spindle(simulator::Controller& controller)
{
    controller.set<i32>(40, 16, 2);
    controller.set<i32>(42, 0, 0, 2);
}

template <typename Value>
using ListCall = i16(KALEP_CALL*)(u16 handle, Value* values);

// The first `values.size()` elements, behind which the caller's memory stays as it was.
template <typename Value>
void expect_list(u16 handle, ListCall<Value> call, std::vector<int> values)
{
    Value list[8];
    std::ranges::fill(list, Value{77});
    EXPECT_EQ(call(handle, list), RC_OK);
    values.resize(8, 77);
    EXPECT_EQ(std::vector<int>(list, list + 8), values);
}

} // namespace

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
    for (const u32 symbol : {27, 28, 29, 98}) machine.controller.remove_table(symbol);
    ValuePair values[32];
    u32 count;
    for (i16 kind = 0; kind < 6; ++kind)
        EXPECT_EQ(servo_monitor_by_kind(machine.record(), kind, values, count), RC_UNKNOWN) << kind;
}

TEST(ServoMonitors, AreShownForTheAxesThatCallersSee)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(27, 0, 3000, -10, 100000);
    controller.set<i32>(28, 0, 1234, 2, 0, 0, -1234, 1, 0, 0, 7, 0, 0, 0);
    controller.set<i32>(29, 0, 1, -2, 100000);
    controller.set<i16>(98, 0, 1, 4, 0, 0, 2, -5, 0, 0, -3, 6);
    const u16 h = machine.handle();
    expect_list<i32>(h, cnc_rdloopgain, {3000, -10, 100000});
    expect_list<i16>(h, cnc_rdcurrent, {12, -123, 7});
    expect_list<i32>(h, cnc_rdsrvspeed, {1, -2, 100000});
    expect_list<i16>(h, cnc_rdsrvtsa, {1, 2, -3});
    expect_list<i16>(h, cnc_rdsrvtcmd, {4, -5, 6});

    machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
    machine.record().node_work_area->path_rows[0].servo_axes = 5; // more than the path has now
    expect_list<i32>(h, cnc_rdloopgain, {3000, -10, 100000, 0, 0});
}

TEST(ServoMonitors, KeepTheStandardOrderButForCurrents)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(264, 0, 2, 0, 1, -1); // Z, X and Y
    controller.set<u32>(265, 0, 3);
    for (const u32 table : {27, 29}) controller.set<i32>(table, 0, 1, 2, 3);
    for (u32 axis = 0; axis < 3; ++axis) {
        controller.set<i32>(28, 16 * axis, axis + 1, 0);
        controller.set<u16>(98, 8 * axis, axis + 1, axis + 1);
    }
    const u16 h = machine.handle();
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    expect_list<i16>(h, cnc_rdcurrent, {3, 1, 2}); // as cnc_rdaxisdata shows them
    for (const auto read : {cnc_rdloopgain, cnc_rdsrvspeed}) expect_list<i32>(h, read, {1, 2, 3});
    for (const auto read : {cnc_rdsrvtsa, cnc_rdsrvtcmd}) expect_list<i16>(h, read, {1, 2, 3});
}

TEST(SpindleMonitors, AreShownForEachSpindle)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    add_spindle(controller);
    controller.set<i32>(30, 0, 1, 99, 0x10002);
    controller.set<i32>(31, 0, 100000, 99, -2);
    controller.set<i32>(34, 0, 9, 99, 0x1FF);
    controller.set<u8>(35, 0, 17, 34, 51, 68, 1, 2, 3, 4);
    controller.set<u8>(35, 16, 5, 6, 7, 8, 255, 254, 253, 252);
    const u16 h = machine.handle();
    expect_list<i16>(h, cnc_rdnspdl, {2});
    expect_list<i16>(h, cnc_rdopmode, {1, 2});
    expect_list<i32>(h, cnc_rdposerrs, {100000, -2});
    expect_list<u8>(h, cnc_rdspdlalm, {9, 255});
    expect_list<u8>(h, cnc_rdctrldi, {17, 34, 51, 68, 5, 6, 7, 8});
    expect_list<u8>(h, cnc_rdctrldo, {1, 2, 3, 4, 255, 254, 253, 252});

    u32 words[32], count = 0;
    EXPECT_EQ(spindle_ctrldio_by_kind(machine.record(), 0, words, count), RC_OK);
    EXPECT_EQ(count, machine.record().node_work_area->system.max_spindles);
    EXPECT_EQ(words[0], 0x44332211u);
    EXPECT_EQ(words[2], 0u);
    EXPECT_EQ(spindle_ctrldio_by_kind(machine.record(), 2, words, count), RC_ATTRIBUTE);
    EXPECT_EQ(spindle_ctrldio_by_kind(machine.record(), 0, std::span(words).first(count - 1), count),
              RC_LENGTH);
}

TEST(SpindleMonitors, TellErrorsOfPairsAndOfTheSelectedSpindle)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    add_spindle(controller);
    controller.set<i32>(3, 0, 0, -1, 0, -1, 0, 0); // the third one follows the first
    controller.set<i32>(30, 0, 0, 0, 0);
    controller.set<i32>(32, 0, -5, 99, 6);
    controller.set<i32>(33, 0, -7, 99, 8);
    controller.set<i32>(53, 0, 11, 12, 0, 0, -21, 22);
    const u16 h = machine.handle();
    SyncPositionErrors pair{7, 7};
    EXPECT_EQ(cnc_rdposerrs2(h, &pair), RC_OK);
    EXPECT_EQ(std::pair(pair.master, pair.slave), std::pair(0, 0)) << "nothing is synchronised";
    expect_list<i32>(h, cnc_rdsynerrsy, {0});

    controller.set<i32>(30, 8, 3);
    EXPECT_EQ(cnc_rdposerrs2(h, &pair), RC_OK);
    EXPECT_EQ(std::pair(pair.master, pair.slave), std::pair(11, -21));
    expect_list<i32>(h, cnc_rdsynerrsy, {22});

    expect_list<i32>(h, cnc_rdposerrz, {-5});
    expect_list<i32>(h, cnc_rdsynerrrg, {-7});
    controller.set<i32>(40, 28, 1, 0);
    expect_list<i32>(h, cnc_rdposerrz, {6});
    expect_list<i32>(h, cnc_rdsynerrrg, {8});

    i32 errors[32];
    u32 count;
    EXPECT_EQ(spindle_poserr_by_kind(machine.record(), 7, errors, count), RC_ATTRIBUTE);
    EXPECT_EQ(spindle_poserr_by_kind(machine.record(), 7, {}, count), RC_LENGTH);
    EXPECT_EQ(spindle_synerr_by_kind(machine.record(), 2, errors), RC_ATTRIBUTE);
}

TEST(SpindleMonitors, NeedTheirTables)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u32 symbol : {30, 31, 32, 33, 34, 35, 53}) machine.controller.remove_table(symbol);
    for (const auto call : {cnc_rdposerrs, cnc_rdposerrz, cnc_rdsynerrrg}) {
        i32 error = 7;
        EXPECT_EQ(call(h, &error), RC_NO_OPTION);
        EXPECT_EQ(error, 7);
    }
    for (const auto call : {cnc_rdspdlalm, cnc_rdctrldi, cnc_rdctrldo}) {
        u8 bytes[4];
        EXPECT_EQ(call(h, bytes), RC_NO_OPTION);
    }
}

TEST(SelectableMonitors, TellOneOrAll)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    add_spindle(controller);
    controller.set<i32>(29, 0, 1, 2, 3);
    controller.set<i16>(25, 0, -4, 99, 5, 99, 6, 99);
    controller.set<i32>(37, 0, 7, 8, 9);
    controller.set<i32>(9, 0, 10, 3, 99, 99, 11, 3);
    controller.set<i32>(36, 0, 12, 99, 99, 99, 99, 99, 13);
    controller.set<i32>(38, 0, 14, 99, 15);
    const u16 h = machine.handle();
    using Call = i16(KALEP_CALL*)(u16, i16, i16, i16*, i32*);
    const Call servos = cnc_rdsvmonitor, spindles = cnc_rdspmonitor;
    const struct {
        Call call;
        i16 type, number, room;
        i16 result;
        std::vector<i32> values;
    } cases[] = {
        {servos, 0, -1, 32, RC_OK, {1, 2, 3}}, {servos, 1, -1, 2, RC_OK, {-4, 5}},
        {servos, 2, 3, 1, RC_OK, {9}},         {servos, 2, 4, 1, RC_OK, {}}, // the path doesn't have it
        {servos, 0, 0, 1, RC_ATTRIBUTE, {}},   {servos, 0, -2, 1, RC_ATTRIBUTE, {}},
        {servos, 0, 33, 1, RC_ATTRIBUTE, {}},  {servos, 3, -1, 1, RC_NUMBER, {}},
        {servos, 0, -1, 0, RC_LENGTH, {}},     {spindles, 0, -1, 32767, RC_OK, {10, 11}},
        {spindles, 1, 2, 1, RC_OK, {13}},      {spindles, 2, -1, 1, RC_OK, {14}},
        {spindles, -1, -1, 1, RC_NUMBER, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "type " << c.type << " of " << c.number);
        i16 count = c.room;
        i32 values[33];
        EXPECT_EQ(c.call(h, c.type, c.number, &count, values), c.result);
        if (c.result == RC_OK)
            EXPECT_EQ(std::vector(values, values + count), c.values);
        else
            EXPECT_EQ(count, c.room);
    }
}
