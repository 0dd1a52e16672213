#include <gtest/gtest.h>

#include <algorithm>

#include "cnc/status/restart.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

TEST(Restart, TellsWhereTheProgramStopped)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(14, 0, 4711);
    controller.answer(0x1015, answer_of<u32>({11, 12, 13}));
    controller.answer(0x1016, answer_of<u32>({21, 22}));
    controller.answer(0x1017, answer_of<u32>({31}));
    controller.answer(0x1018, answer_of<u32>({41}));
    controller.set<i32>(12, 0, 100, 3, 200, 3, 300, 3); // of X, Y and Z
    controller.set<i32>(13, 0, 101, 3, 201, 3, 301, 3);
    controller.set<i32>(15, 0, 102, 3, 202, 3, 302, 3);
    controller.set<i32>(16, 0, 103, 3, 203, 3, 303, 3);
    const u16 h = machine.handle();

    RestartInfoRecord info{.reserved = -1};
    std::ranges::fill(info.values1, 77);
    machine.expect(cnc_rdprstrinfo(h, &info), "1015(0, 34); 1016(0, 1); 1017(); 1018()");
    EXPECT_EQ(std::vector(info.counts, info.counts + 5), (std::vector<u16>{1, 3, 2, 1, 1}));
    EXPECT_EQ(info.block_count, 4711u);
    EXPECT_EQ(info.values1[2], 13u);
    EXPECT_EQ(info.values1[3], 0u);
    EXPECT_EQ(info.values2[1], 22u);
    EXPECT_EQ(info.value3, 31u);
    EXPECT_EQ(info.value4, 41u);
    EXPECT_EQ(info.reserved, -1);
    EXPECT_EQ(std::vector(info.positions, info.positions + 4), (std::vector<i32>{100, 200, 300, 0}));
    EXPECT_EQ(info.positions[32], 101);

    info.value4 = 0;
    EXPECT_EQ(cnc_rdprstrinfom(h, &info), RC_OK);
    EXPECT_EQ(info.value4, 41u);

    // Callers of eight axes have no room for more.
    const u32 on = 1;
    EXPECT_EQ(cnc_setlibopt(h, LIBOPT_AXIS_LIMIT_8, &on, sizeof on), RC_OK);
    RestartPositionsRecord positions;
    std::ranges::fill(positions.positions, 77);
    EXPECT_EQ(cnc_rdbrstrinfo(h, &positions), RC_OK);
    EXPECT_EQ(positions.positions[2], 302);
    EXPECT_EQ(positions.positions[8], 103);
    EXPECT_EQ(positions.positions[16], 77);

    // More values than the record has room for.
    controller.answer(0x1016, answer_of<u32>({21, 22, 23}));
    info.value3 = 77;
    EXPECT_EQ(cnc_rdprstrinfo(h, &info), RC_LENGTH);
    EXPECT_EQ(info.value3, 77u);

    info.block_count = 0;
    EXPECT_EQ(cnc_rdblockcount(h, &info), RC_OK);
    EXPECT_EQ(info.block_count, 4711u);
    u32 count;
    EXPECT_EQ(read_restart_block_info(machine.record(), 0, {}, count), RC_LENGTH);
    EXPECT_EQ(read_restart_block_info(machine.record(), 5, {}, count), RC_ATTRIBUTE);
}

TEST(Restart, SearchesTheBlock)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    machine.expect(cnc_rstrseqsrch(h, 100, 7, 1, 1), "2020(3, 0, 7, flags 80) 100");
    machine.expect(cnc_rstrseqsrch2(h, 100, 7, 1, 0, 5), "2020(2, 5, 7) 100");
    machine.expect(cnc_rstrseqsrch2(h, 100, 7, 2, 0, 5), "", RC_NUMBER);
    machine.expect(cnc_rstrseqsrch2(h, 100, 7, 0, -1, 5), "", RC_ATTRIBUTE);
    machine.expect(cnc_setrstraxis(h, 3), "2198(0, 2)");
    machine.expect(cnc_clrrstraxis(h), "2198(1)");

    u16 state = 77;
    EXPECT_EQ(cnc_rstrdstatus(h, &state), RC_UNKNOWN);
    machine.controller.set<u16>(308, 0, 3);
    EXPECT_EQ(cnc_rstrdstatus(h, &state), RC_OK);
    EXPECT_EQ(state, 3);
}

TEST(Overstore, KeepsTheCodesOfTheCaller)
{
    constexpr RecordLayout CODES = "4*i32 4*u8"_record;
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    machine.controller.answer(
        0x1091, answer_of<u8>({1, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF, 3, 0, 0, 0, 4, 0, 0, 0, 11, 12, 13, 14}));
    OverstoreRecord overstore{{{99, {}, 77}, {}, {}, {}}};
    machine.expect(cnc_rdoverstore(h, &overstore), "1091() 0 0 0 0 99 0 0 0", CODES);
    machine.expect(cnc_wroverstore(h, &overstore), "20E4() 1 -2 3 4 99 12 13 14", CODES);

    machine.controller.answer(0x1091, refused(RC_MODE));
    overstore.entries[3] = {};
    EXPECT_EQ(cnc_rdoverstore(h, &overstore), RC_MODE);
    EXPECT_EQ(overstore.entries[3].code, 0);
    machine.posted();
    machine.expect(cnc_clroverstore(h), "20E5()");
    machine.expect(cnc_chgoverstore(h), "20E6()");
}

// The controller answers more words than callers have.
TEST(Overstore, TellsItsModeInOneWord)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x1092, answer_of<u32>({2, 3, 4, 5}));
    u32 mode[] = {1, 77};
    machine.expect(cnc_rdoverstoremode(h, mode), "1092() 1 0 0 0");
    EXPECT_EQ(mode[0], 2u);
    EXPECT_EQ(mode[1], 77u);
}

TEST(ResetCounter, BelongsToThePath)
{
    Machine machine;
    machine.controller.remove_table(314);
    u16 counters[] = {7, 7};
    EXPECT_EQ(cnc_resetcntr(machine.handle(), counters), RC_UNKNOWN);
    machine.controller.set<u16>(314, 0, 3, 4);
    EXPECT_EQ(cnc_resetcntr(machine.handle(), counters), RC_OK);
    EXPECT_EQ(counters[0], 3);
    EXPECT_EQ(counters[1], 4);
}
