#include "cnc/axes/positions64.h"

#include <map>
#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 MAX_AXES_HERE = 32;
constexpr u32 HALVES = 1u << 28 | 1u << 30;

struct Read {
    i16 result;
    std::vector<DoublePosition> positions;
};

Read read(Machine& machine, i16 kind, i16 axis, u32 room = MAX_AXES_HERE)
{
    Read read{.positions = std::vector<DoublePosition>(room, {77, 77})};
    u32 count = 0;
    read.result = read_positions64(machine.record(), kind, axis, read.positions, count);
    read.positions.resize(read.result == RC_OK ? count : 0);
    return read;
}

} // namespace

TEST(Positions64, ComeFromTheTablesOfTheirKinds)
{
    Machine machine;
    HandleRecord& record = machine.record();
    EXPECT_EQ(read(machine, 0, 1).result, RC_NO_OPTION);
    record.node_work_area->config.function64_gate = 1;
    const std::map<i16, u32> tables = {{0, 5},   {1, 6},   {2, 4},   {3, 7},   {4, 5},    {5, 6},
                                       {6, 4},   {8, 51},  {9, 10},  {10, 11}, {11, 18},  {12, 18},
                                       {13, 12}, {14, 13}, {17, 75}, {18, 74}, {23, 151}, {37, 22}};
    const std::map<i16, u32> other_tables = {{0, 294}, {4, 294}, {17, 295}};
    const std::vector<i16> never_scaled = {5, 8, 9, 10, 11, 12, 13, 14, 23, 37};
    for (const u32 table : {4, 5, 6, 7, 10, 11, 12, 13, 18, 22, 51, 74, 75, 151, 294, 295})
        machine.controller.set<f64>(table, 0, 10 * table, 10 * table + 2);
    machine.controller.set<u32>(65, 0, HALVES);
    for (i16 kind = -1; kind < 48; ++kind) {
        SCOPED_TRACE(kind);
        if (!tables.contains(kind)) {
            EXPECT_EQ(read(machine, kind, 1).result, RC_NUMBER);
            continue;
        }
        for (const i32 option : {0, 1}) {
            record.options[OPTION_OTHER_ABSOLUTES] = option;
            const u32 table = option && other_tables.contains(kind) ? other_tables.at(kind) : tables.at(kind);
            const bool scaled = std::ranges::count(never_scaled, kind) == 0;
            const Read all = read(machine, kind, ALL_AXES);
            ASSERT_EQ(all.positions.size(), MAX_AXES_HERE);
            EXPECT_EQ(all.positions[0].value, scaled ? 5 * table : 10 * table);
            EXPECT_EQ(all.positions[1].value, 10 * table + 2);
            EXPECT_EQ(all.positions[1].decimals, 3);
            EXPECT_EQ(all.positions[3].value, 0);
            EXPECT_EQ(read(machine, kind, 2).positions.at(0).value, 10 * table + 2);
            record.options[OPTION_UNSCALED_POSITIONS] = 1;
            EXPECT_EQ(read(machine, kind, 1).positions.at(0).value, 10 * table);
            record.options[OPTION_UNSCALED_POSITIONS] = 0;
        }
    }
}

TEST(Positions64, AreConvertedBetweenInchAndMetric)
{
    Machine machine;
    machine.record().node_work_area->config.function64_gate = 1;
    machine.controller.set<f64>(18, 0, 1001, 1001, -1001);
    machine.controller.set<u32>(2, 4, 0x11); // Y turns
    const struct {
        u32 a, b;
        f64 x, z;
        i32 decimals;
    } cases[] = {
        {1, 0, 2543, -2543, 3}, {0, 1, 394, -394, 4}, {1, 1, 1001, -1001, 4}, {0, 0, 1001, -1001, 3}};
    for (const auto& c : cases) {
        machine.controller.set<u32>(40, 20, c.a, c.b);
        const Read all = read(machine, 12, ALL_AXES);
        EXPECT_EQ(all.positions.at(0).value, c.x);
        EXPECT_EQ(all.positions[0].decimals, c.decimals);
        EXPECT_EQ(all.positions[1].value, 1001);
        EXPECT_EQ(all.positions[2].value, c.z);
        EXPECT_EQ(read(machine, 12, 3).positions.at(0).value, c.z);
    }
}

TEST(Positions64, ComeFromAnotherTableWhereTheAxisSaysSo)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.node_work_area->config.function64_gate = 1;
    record.options[OPTION_OTHER_MACHINE_POSITIONS] = 1;
    machine.controller.set<f64>(6, 0, 1, 2, 3);
    machine.controller.set<f64>(173, 0, 10, 20, 30);
    machine.controller.set<u32>(65, 4, 1u << 22);
    const Read all = read(machine, POS_MACHINE, ALL_AXES);
    EXPECT_EQ(all.positions.at(0).value, 1);
    EXPECT_EQ(all.positions[1].value, 20);
    EXPECT_EQ(all.positions[2].value, 3);
    EXPECT_EQ(read(machine, POS_MACHINE, 2).positions.at(0).value, 20);
}

TEST(Positions64, CheckTheirArguments)
{
    Machine machine;
    machine.record().node_work_area->config.function64_gate = 1;
    for (const i16 axis : {0, -2, 33}) EXPECT_EQ(read(machine, 0, axis).result, RC_ATTRIBUTE);
    EXPECT_EQ(read(machine, 0, 1, 0).result, RC_LENGTH);
    EXPECT_EQ(read(machine, 0, ALL_AXES, 31).result, RC_LENGTH);
    EXPECT_EQ(read(machine, 0, 4).result, RC_CNC_CODE_9); // the path has no such axis
    EXPECT_EQ(read(machine, 23, 1).result, RC_SYSTEM);
}
