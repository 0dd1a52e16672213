#include "cnc/axes/presets.h"

#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

const simulator::Setup TEN_AXES{.axes = "XYZABCUVWE"};

std::vector<i32> positions(Machine& machine, i16(KALEP_CALL* call)(u16, i16, i16, AxisPositionRecord*))
{
    AxisPositionRecord read;
    EXPECT_EQ(call(machine.handle(), -1, sizeof read, &read), RC_OK);
    return {read.data, read.data + 10};
}

} // namespace

// The caller names eight axes; the others stay where they are.
TEST(Presets, MoveTheAxesThatHaveValues)
{
    const struct {
        i16(KALEP_CALL* preset)(u16, i16, const AxisPresetRecord*);
        i16(KALEP_CALL* read)(u16, i16, i16, AxisPositionRecord*);
    } cases[] = {{cnc_wrrelpos, cnc_relative}, {cnc_prstwkcd, cnc_absolute}};
    for (const auto& [preset, read] : cases) {
        Machine machine(TEN_AXES);
        HandleRecord& record = machine.record();
        AxisPresetRecord values{.axis = -1, .data = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}};
        EXPECT_EQ(preset(machine.handle(), 4 + 4 * 10, &values), RC_OK);
        EXPECT_EQ(positions(machine, read), (std::vector<i32>{1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));

        record.options[LIBOPT_AXIS_LIMIT_8] = 1;
        values = {.axis = -1, .data = {10, 20, 30, 40, 50, 60, 70, 80, 666, 666}};
        EXPECT_EQ(preset(machine.handle(), 4 + 4 * 8, &values), RC_OK);
        record.options[LIBOPT_AXIS_LIMIT_8] = 0;
        EXPECT_EQ(positions(machine, read), (std::vector<i32>{10, 20, 30, 40, 50, 60, 70, 80, 9, 10}));
    }
}

TEST(Presets, SendAPairForEachAxis)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(264, 0, 4, 1, -1); // the alternative numbering: Z of path 2, then Y
    controller.set<u32>(265, 0, 2);
    controller.table(263);           // counts its changes
    controller.set<u32>(2, 4, 0x21); // Y has four decimals
    controller.answer_unknown({});
    for (const u16 command : {0x2001, 0x201A}) controller.answer(command, {});

    const AxisPresetRecord y{.axis = 2, .data = {1500}}, all{.axis = -1, .data = {1500, -2, 3}};
    machine.expect(cnc_wrrelpos(h, 8, &y), "2001(1, 1, type 5) 1500 4");
    machine.expect(cnc_wrrelpos(h, 16, &all), "2001(0, 2, type 5) 1500 3 -2 4 3 3");
    machine.expect(cnc_setfrp(h, -1), "2088(0, 2, type 5) 0*6");
    machine.expect(cnc_canmovrlap(h, 3), "201B(2, 2, type 5) 0 0");
    record.options[LIBOPT_ALT_AXIS_MODE] = 1;
    machine.expect(cnc_wrrelpos(h, 16, &all), "2233(0, 1, type 5) 1500 3 -2 4");
    machine.expect(cnc_prstwkcd(h, 16, &all), "", RC_ATTRIBUTE); // has no command for the other path's Z

    controller.set<i32>(264, 0, 2, 0, 1); // Z, X and Y
    controller.set<u32>(265, 0, 3);
    const AxisPresetRecord z{.axis = 1, .data = {1500}};
    machine.expect(cnc_prstwkcd(h, 8, &z), "201A(2, 2, type 5) 1500 3");
    machine.expect(cnc_prstwkcd(h, 16, &all), "201A(0, 2, type 5) -2 3 3 4 1500 3");
    machine.expect(cnc_canmovrlap(h, 3), "201B(1, 1, type 5) 0 0");
}

TEST(Presets, TakeDoublesWhereTheControllerHasThem)
{
    Machine machine;
    const u16 h = machine.handle();
    const AxisPreset64Record values{.axis = -1, .data = {{1e12, 2, 7}, {-0.5, -1, 7}, {3, -1, 7}}};
    machine.expect(cnc_wrrelpos64(h, 56, &values), "", RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    for (const u16 command : {0x2001, 0x201A}) machine.controller.answer(command, {});
    machine.expect(cnc_wrrelpos64(h, 55, &values), "", RC_LENGTH);
    machine.expect(cnc_wrrelpos64(h, 56, &values),
                   "2001(0, 2, type 9) 1000000000000 2 0 0 0 -0.5 3 0 0 0 3 3 0 0 0");
    machine.expect(cnc_prstwkcd64(h, 56, &values),
                   "201A(0, 2, type 9) 1000000000000 2 0 0 0 -0.5 3 0 0 0 3 3 0 0 0");
}

// A request has room for 82 doubles.
TEST(Presets, OfManyAxesTakeSeveralRequests)
{
    Machine machine({.axes = std::string(32, 'X')});
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(0, 4, 96); // that the controller could have
    controller.set<u32>(40, 8, 90);
    for (i32 i = 0; i < 96; ++i) controller.set<i32>(41, 4 * i, i < 90 ? i : -1);
    for (const u16 command : {0x2001, 0x201A}) controller.answer(command, {});
    AxisPreset64Record preset{.axis = -1};
    for (i32 i = 0; i < 90; ++i) preset.data[i] = {1000.0 + i, 3, 0};
    const u16 h = machine.handle();
    machine.record().node_work_area->config.function64_gate = 1;
    for (const auto write : {cnc_wrrelpos64, cnc_prstwkcd64}) {
        controller.posted.clear();
        EXPECT_EQ(write(h, 8 + 16 * 90, &preset), RC_OK);
        i32 sent = 0;
        for (const simulator::Posted& posted : controller.posted) {
            EXPECT_EQ(posted.entry.arg1, static_cast<u32>(sent));
            for (std::size_t i = 0; i < posted.data<f64>().size(); i += 3) // with decimals and zeros
                EXPECT_EQ(posted.data<f64>()[i], 1000 + sent++);
            EXPECT_EQ(posted.entry.arg2, static_cast<u32>(sent - 1));
        }
        EXPECT_EQ(sent, 90);
    }
}

TEST(Presets, CheckTheirArguments)
{
    Machine machine;
    const struct {
        i16 axis, length, result;
    } cases[] = {{4, 100, RC_ATTRIBUTE}, {0, 100, RC_ATTRIBUTE}, {-2, 100, RC_ATTRIBUTE},
                 {1, 7, RC_LENGTH},      {-1, 15, RC_LENGTH},    {-1, -1, RC_OK}};
    for (const auto& [axis, length, result] : cases) {
        const AxisPresetRecord values{.axis = axis};
        EXPECT_EQ(cnc_wrrelpos(machine.handle(), length, &values), result) << axis;
    }
    for (const i16 axis : {0, 4, -2}) EXPECT_EQ(cnc_setfrp(machine.handle(), axis), RC_ATTRIBUTE);

    // Other writers want a value for each axis.
    const ValuePair values[2] = {};
    EXPECT_EQ(cnc_wrrelpos_impl(machine.record(), ALL_AXES, values, AllAxes::of_path), RC_LENGTH);
    EXPECT_EQ(cnc_wrrelpos_impl(machine.record(), 1, {}, AllAxes::with_values), RC_LENGTH);
}
