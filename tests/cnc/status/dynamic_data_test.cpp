#include <kalep/axis_data.h>

#include <vector>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr i32 OLD = 77;
constexpr u32 MAX_AXES_HERE = 32;

// Tables in the order in which their positions stand in the record: absolute, machine, relative, distance to
// go.
constexpr u32 TABLES[] = {5, 6, 4, 7};

void set_up(Machine& machine)
{
    machine.controller.set<u32>(1, 0, 70001, 70002, 70003);
    machine.controller.set<u32>(1, 32, 0x10001); // alarms
    machine.controller.set<i32>(8, 0, 4, 1);
    machine.controller.set<i32>(9, 0, 5, 1);
    for (const u32 table : TABLES)
        for (u32 axis = 0; axis < 3; ++axis)
            machine.controller.set<i32>(table, 8 * axis, 10 * table + axis, 3);
}

template <typename Record>
Record old_record()
{
    Record record{};
    std::ranges::fill(record.pos, OLD);
    return record;
}

} // namespace

TEST(DynamicData, HaveThreeForms)
{
    Machine machine;
    set_up(machine);
    const u16 handle = machine.handle();
    const auto expect = [&](auto record, auto* call, i16 length, u32 alarm, i32 running, i32 main) {
        EXPECT_EQ(call(handle, 2, length - 1, &record), RC_LENGTH);
        EXPECT_EQ(call(handle, 2, -1, &record), RC_LENGTH);
        for (const i16 axis : {0, -2, 33})
            EXPECT_EQ(call(handle, axis, sizeof record, &record), RC_ATTRIBUTE);
        EXPECT_EQ(record.axis, 0);
        EXPECT_EQ(call(handle, 2, length, &record), RC_OK);
        EXPECT_EQ(record.axis, 2);
        EXPECT_EQ(record.alarm, alarm);
        EXPECT_EQ(record.prgnum, running);
        EXPECT_EQ(record.prgmnum, main);
        EXPECT_EQ(record.seqnum, 70002);
        EXPECT_EQ(record.actf, 4);
        EXPECT_EQ(record.acts, 5);
        EXPECT_EQ(std::vector(record.pos, record.pos + 5), (std::vector<i32>{51, 61, 41, 71, OLD}));
    };
    expect(old_record<DynamicRecord>(), &cnc_rddynamic, 40, 1, 70001 & 0xFFFF, 70003 & 0xFFFF);
    expect(old_record<DynamicO8Record>(), &cnc_rddynamico8, 44, 1, 70001, 70003);
    for (auto* call : {&cnc_rddynamic2, &cnc_rddynamic3, &cnc_rddynamic3m})
        expect(old_record<Dynamic2Record>(), call, 44, 0x10001, 70001, 70003);
}

TEST(DynamicData, HoldAsManyAxesAsTheCallerKnows)
{
    Machine machine;
    set_up(machine);
    HandleRecord& record = machine.record();
    const auto read = [&](i16 length) {
        Dynamic2Record data = old_record<Dynamic2Record>();
        EXPECT_EQ(cnc_rddynamic2(machine.handle(), -1, length - 1, &data), RC_LENGTH);
        EXPECT_EQ(cnc_rddynamic2(machine.handle(), -1, length, &data), RC_OK);
        return data;
    };
    const auto expect = [](const Dynamic2Record& data, u32 axes, u32 blocks) {
        for (u32 block = 0; block < blocks; ++block)
            for (u32 axis = 0; axis < axes; ++axis)
                EXPECT_EQ(data.pos[block * axes + axis], axis < 3 ? 10 * TABLES[block] + axis : 0);
        EXPECT_EQ(data.pos[blocks * axes], OLD);
    };
    expect(read(28 + 16 * MAX_AXES_HERE), MAX_AXES_HERE, 4);
    record.options[LIBOPT_AXIS_LIMIT_8] = 1;
    const Dynamic2Record eight = read(28 + 16 * 8);
    expect(eight, 8, 4);
    EXPECT_EQ(eight.alarm, 0x14001u); // bit 14 stands for the upper half
    record.node_work_area->path_rows[0].type_letters[0] = ' ';
    record.node_work_area->path_rows[0].type_letters[1] = 'W';
    expect(read(28 + 16 * 8), 8, 3); // without the distance to go
}
