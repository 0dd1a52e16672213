#include <kalep/machine.h>

#include "core/handle/path.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::Machine;

TEST(AxisVectors, AreReadWhereTheMachineHasThem)
{
    constexpr u32 SU = 194, NUTATOR = 195;
    const struct {
        decltype(&cnc_rdsuofs_vect) read;
        Parameter option;
        u32 table;
    } cases[] = {{cnc_rdsuofs_vect, {9860, BIT, {0x20}}, SU},
                 {cnc_rdnutatortofs_vect, {9861, BIT, {0x40}}, NUTATOR}};
    for (const auto& [read, option, table] : cases) {
        Machine machine({.axes = "XYZAB"});
        machine.controller.set_parameters({option});
        const u16 h = machine.handle();
        OffsetVectorRecord vector[5] = {};
        i16 count = 24;
        EXPECT_EQ(read(h, 3, &count, vector), RC_NO_OPTION) << "without a table";
        for (u32 axis = 0; axis < 5; ++axis) {
            machine.controller.set<f64>(table, 16 * axis, -1500.5 * axis);
            machine.controller.set<i32>(table, 16 * axis + 8, 3);
        }
        EXPECT_EQ(read(h, 3, &count, vector), RC_OK);
        EXPECT_EQ(count, 3);
        EXPECT_EQ(vector[0].value, -3001);
        EXPECT_EQ(vector[2].value, -6002);
        EXPECT_EQ(vector[2].decimals, 3);
        EXPECT_EQ(vector[3].decimals, 0);
        EXPECT_EQ(read(h, 6, &count, vector), RC_DATA);
        count = 25;
        EXPECT_EQ(read(h, 1, &count, vector), RC_LENGTH);
        machine.controller.set<f64>(table, 16, 1e9);
        vector[0].value = 7;
        EXPECT_EQ(read(h, 0, &count, vector), RC_DATA);
        EXPECT_EQ(vector[0].value, 7);

        EXPECT_EQ(cnc_setpath(h, 2), RC_OK); // a lathe
        EXPECT_EQ(read(h, 0, &count, vector), RC_NOT_AVAILABLE);
    }
    Machine machine;
    OffsetVectorRecord vector;
    i16 count = 1;
    EXPECT_EQ(cnc_rdsuofs_vect(machine.handle(), 1, &count, &vector), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdnutatortofs_vect(machine.handle(), 1, &count, &vector), RC_NO_OPTION);
}

TEST(SuOffsetNames, FillTheirRoomAtMost)
{
    Machine machine;
    const u16 h = machine.handle();
    char names[338] = {};
    const struct {
        i16 index, length, result;
        u32 answered;
        i16 came;
    } cases[] = {
        {27, 12, RC_OK, 12, 12},   {-1, 336, RC_OK, 100, 100},  {0, 24, RC_OK, 400, 24},
        {0, 12, RC_OK, 0, 0},      {28, 12, RC_DATA, 0, 12},    {-2, 12, RC_DATA, 0, 12},
        {0, 11, RC_LENGTH, 0, 11}, {0, 337, RC_LENGTH, 0, 337},
    };
    for (const auto& c : cases) {
        machine.controller.answer(0x10D9, answer_of(std::vector<char>(c.answered, 'N')));
        i16 length = c.length;
        std::ranges::fill(names, '#');
        EXPECT_EQ(cnc_rdsuo_prm_name(h, c.index, names, &length), c.result);
        EXPECT_EQ(length, c.came);
        EXPECT_EQ(names[c.length], '#');
        EXPECT_EQ(std::ranges::count(names, 'N'), c.result == RC_OK ? c.came : 0);
    }
    machine.posted();
    i16 length = 24;
    machine.expect(cnc_rdsuo_prm_name(h, -1, names, &length), "10D9(-1, 24)");
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    EXPECT_EQ(cnc_rdsuo_prm_name(h, 0, names, &length), RC_NOT_AVAILABLE);
}

TEST(AxisPressures, AreReadByAxis)
{
    constexpr u32 PRESSURES = 270;
    Machine machine;
    const u16 h = machine.handle();
    PressureRecord pressures[3] = {};
    u16 count = 9;
    EXPECT_EQ(cnc_rdpressure(h, 1, &count, pressures), RC_NO_OPTION);
    EXPECT_EQ(count, 0);
    for (u32 axis = 0; axis < 3; ++axis)
        machine.controller.set<u32>(PRESSURES, 12 * axis, 10 + axis, 20 + axis, 0);
    const struct {
        i16 axis, result;
        u16 count;
        u32 first;
    } cases[] = {{0, RC_OK, 1, 20},  {1, RC_OK, 1, 20},        {3, RC_OK, 1, 22},
                 {-1, RC_OK, 3, 20}, {4, RC_ATTRIBUTE, 0, 20}, {-2, RC_ATTRIBUTE, 0, 20}};
    for (const auto& c : cases) {
        EXPECT_EQ(cnc_rdpressure(h, c.axis, &count, pressures), c.result);
        EXPECT_EQ(count, c.count) << c.axis;
        EXPECT_EQ(pressures[0].values[1], c.first) << c.axis;
    }
    EXPECT_EQ(pressures[2].values[0], 12u);
    machine.controller.set<u8>(PRESSURES, 8, 1); // the kernel writes
    EXPECT_EQ(cnc_rdpressure(h, -1, &count, pressures), RC_BUSY);
}
