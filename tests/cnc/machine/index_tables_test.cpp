#include <kalep/machine.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(IndexTables, HaveTheirPartsSideBySide)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.set<u32>(227, 4, controller.table(399));
    const struct {
        u8 large;
        i16 data;
        u32 size, positions;
    } layouts[] = {{0, 60, 936, 744}, {1, 300, 3816, 3624}};
    for (const auto& [large, data_count, size, positions_at] : layouts) {
        SCOPED_TRACE(size);
        machine.record().node_work_area->paths[0].index_table_large = large;
        const u32 at = 7 * size; // the last one
        controller.set<u32>(399, at, 1, 2, 0x00040003, 0x07060005, 0x0B0A0908, -12);
        controller.set<u32>(399, at + 24 + 12 * (data_count - 2), 13, 14, 0x1110000F, 18, 19, 0x15140016);
        controller.set<u32>(399, at + positions_at + 12 * 14, 23, 24, 0x1C1B1A19, 29, 30, 0x2221201F);

        IndexPrmRecord parameters;
        i32 offset;
        IndexDataRecord data[2];
        IndexPosDataRecord positions[2];
        i16 count = 2;
        EXPECT_EQ(cnc_rdindexprm(h, 8, &parameters), RC_OK);
        EXPECT_EQ(parameters.values[1], 2u);
        EXPECT_EQ(parameters.words[2], 5);
        EXPECT_EQ(parameters.bytes[0], 6);
        EXPECT_EQ(parameters.bytes[5], 11);
        EXPECT_EQ(cnc_rdindexofs(h, 8, &offset), RC_OK);
        EXPECT_EQ(offset, -12);
        EXPECT_EQ(cnc_rdindexdata(h, 8, data_count - 2, &count, data), RC_OK);
        EXPECT_EQ(data[0].values[0], 13u);
        EXPECT_EQ(data[0].word, 15);
        EXPECT_EQ(data[1].bytes[1], 21);
        EXPECT_EQ(cnc_rdindexposdata(h, 8, 14, &count, positions), RC_OK);
        EXPECT_EQ(positions[0].values[0], 23u);
        EXPECT_EQ(positions[1].bytes[3], 34);
        EXPECT_EQ(count, 2);
    }

    IndexInfoRecord info;
    EXPECT_EQ(cnc_rdindexinfo(h, 8, &info), RC_NOT_AVAILABLE);
    controller.set<u32>(228, 4, controller.table(398));
    controller.set<u16>(398, 7 * 8, 1, 2, 3, 4);
    EXPECT_EQ(cnc_rdindexinfo(h, 8, &info), RC_OK);
    EXPECT_EQ(info.words[3], 4);
}

TEST(IndexTables, RefuseWhatTheyDoNotHave)
{
    Machine machine;
    const u16 h = machine.handle();
    PathBlock& path = machine.record().node_work_area->paths[0];
    IndexDataRecord data[300];
    IndexPosDataRecord positions[16];
    const auto expect_data = [&](i16 table, i16 start, i16 count, i16 wanted) {
        EXPECT_EQ(cnc_rdindexdata(h, table, start, &count, data), wanted) << start;
        EXPECT_EQ(count, 0);
    };
    const auto expect_positions = [&](i16 table, i16 start, i16 count, i16 wanted) {
        EXPECT_EQ(cnc_rdindexposdata(h, table, start, &count, positions), wanted) << start;
        EXPECT_EQ(count, 0);
    };
    expect_data(1, 0, 60, RC_NOT_AVAILABLE);
    machine.controller.set<u32>(227, 4, machine.controller.table(399));
    expect_data(9, 0, 1, RC_ATTRIBUTE);
    expect_data(0, 0, 1, RC_ATTRIBUTE);
    expect_data(1, -1, 1, RC_NUMBER);
    expect_data(1, 60, 1, RC_NUMBER);
    expect_data(1, 0, 0, RC_LENGTH);
    expect_data(1, 55, 10, RC_LENGTH);
    expect_positions(9, 0, 1, RC_ATTRIBUTE);
    expect_positions(1, 16, 1, RC_NUMBER);
    expect_positions(1, 15, 2, RC_LENGTH);
    path.index_table_large = 1;
    expect_data(1, 300, 1, RC_NUMBER);
    expect_data(1, 32767, 32767, RC_NUMBER);
    i16 count = 10;
    EXPECT_EQ(cnc_rdindexdata(h, 1, 55, &count, data), RC_OK);

    i32 offset = 0;
    machine.record().node_work_area->system.index_table_count = 4;
    for (const i16 table : {0, 5}) {
        IndexPrmRecord parameters{};
        IndexInfoRecord info;
        EXPECT_EQ(cnc_rdindexprm(h, table, &parameters), RC_ATTRIBUTE);
        EXPECT_EQ(cnc_rdindexofs(h, table, &offset), RC_ATTRIBUTE);
        EXPECT_EQ(cnc_rdindexinfo(h, table, &info), RC_ATTRIBUTE);
        machine.expect(cnc_wrindexprm(h, table, 0, &parameters), "", RC_ATTRIBUTE);
        machine.expect(cnc_wrindexofs(h, table, &offset), "", RC_ATTRIBUTE);
        machine.expect(cnc_wrindexdata(h, table, 0, 0, data), "", RC_ATTRIBUTE);
        machine.expect(cnc_wrindexposdata(h, table, 0, 0, positions), "", RC_ATTRIBUTE);
    }
    machine.expect(cnc_wrindexdata(h, 4, 0, 300, data), "", RC_NUMBER);
    machine.expect(cnc_wrindexposdata(h, 4, 0, -1, positions), "", RC_NUMBER);
}

TEST(IndexTables, AreWrittenByTheController)
{
    Machine machine;
    const u16 h = machine.handle();
    const IndexPrmRecord parameters{{1, 2}, {3, 4, 5}, {6, 7, 8, 9, 10, 11}};
    const IndexDataRecord data{{1, 2}, 3, {4, 5}};
    const IndexPosDataRecord position{{1, 2}, {3, 4, 5, 6}};
    const i32 offset = -7;
    const auto detail = [&] {
        DetailErrorRecord detail;
        cnc_getdtailerr(h, &detail);
        return detail.error;
    };
    const auto write_all = [&](i16 wanted, i16 wanted_detail) {
        machine.expect(cnc_wrindexprm(h, 1, 2, &parameters), "21F5(1, 2) 1 2 3 4 5 6 7 8 9 10 11",
                       "2*u32 3*u16 6*u8"_record, wanted);
        EXPECT_EQ(detail(), wanted_detail);
        machine.expect(cnc_wrindexdata(h, 1, -2, 59, &data), "21F6(1, -2, 59) 1 2 3 4 5",
                       "2*u32 u16 2*u8"_record, wanted);
        EXPECT_EQ(detail(), wanted_detail);
        machine.expect(cnc_wrindexposdata(h, 1, 2, 15, &position), "21F8(1, 2, 15) 1 2 3 4 5 6",
                       "2*u32 4*u8"_record, wanted);
        EXPECT_EQ(detail(), wanted_detail);
        machine.record().detail_error = 0;
        machine.expect(cnc_wrindexofs(h, 1, &offset), "21F7(1) -7", wanted);
        EXPECT_EQ(detail(), 0);
    };
    for (const u16 command : {0x21F5, 0x21F6, 0x21F7, 0x21F8}) machine.controller.answer(command, {});
    write_all(RC_OK, 0);
    for (const u16 command : {0x21F5, 0x21F6, 0x21F7, 0x21F8})
        machine.controller.answer(command, simulator::refused(RC_DATA, 9));
    write_all(RC_DATA, 9);
}
