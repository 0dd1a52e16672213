#include <kalep/program_folders.h>

#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(Programs, ComeAndGoByTheirNumbers)
{
    Machine machine;
    auto& programs = machine.controller.programs;
    programs.clear();
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();

    EXPECT_EQ(cnc_newprog(h, 12), RC_OK);
    EXPECT_EQ(cnc_newprog(h, 12), RC_DATA);
    EXPECT_EQ(record.detail_error, 4);
    programs[12] += "G00 X0\n";
    EXPECT_EQ(cnc_copyprog(h, 12, 13), RC_OK);
    EXPECT_EQ(cnc_copyprog(h, 12, 13), RC_DATA);
    EXPECT_EQ(record.detail_error, 14);
    EXPECT_EQ(cnc_renameprog(h, 12, 9999), RC_OK);
    EXPECT_EQ(programs, (std::map<u32, std::string>{{13, "O13\nG00 X0\n"}, {9999, "O9999\nG00 X0\n"}}));

    for (const auto select : {cnc_searcho8, cnc_search2}) EXPECT_EQ(select(h, 13), RC_OK);
    EXPECT_EQ(cnc_search(h, 13), RC_OK);
    EXPECT_EQ(cnc_search(h, 12), RC_DATA);
    EXPECT_EQ(cnc_deleteo8(h, 13), RC_OK);
    EXPECT_EQ(cnc_delete(h, 13), RC_DATA);
    EXPECT_EQ(programs.size(), 1u);
    EXPECT_EQ(cnc_delall(h), RC_OK);
    EXPECT_TRUE(programs.empty());
    machine.posted();
    machine.controller.answer(0x200B, {});
    machine.expect(cnc_search(h, -1), "200B(-1)");
}

TEST(Programs, RefuseNumbersThatTheirPathCantHave)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    for (const u32 number : {0u, 10000u}) {
        machine.expect(cnc_newprog(h, number), "", RC_NUMBER);
        for (const auto change : {cnc_copyprog, cnc_renameprog}) {
            record.detail_error = 0;
            machine.expect(change(h, 12, number), "", RC_DATA);
            EXPECT_EQ(record.detail_error, 2);
        }
    }
    path_block(record).o8_programs = 1;
    machine.controller.answer(0x207A, {});
    machine.expect(cnc_newprog(h, 10000), "207A(flags 20, type 4) O10000[244]");

    machine.controller.set<i32>(1, 12, 1); // another mode than MDI
    EXPECT_EQ(cnc_newprog(h, 0xFFFFFFFF), RC_MODE);
    machine.controller.set<i32>(1, 12, 0);
    EXPECT_EQ(cnc_newprog(h, 0xFFFFFFFF), RC_DATA);
    EXPECT_EQ(record.detail_error, 4);
}

TEST(Programs, AreCondensedDeletedAndMerged)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x200D, 0x2082, 0x20B2}) machine.controller.answer(command, {});

    machine.expect(cnc_condense(h, 0, 12), "");
    machine.expect(cnc_condense(h, 1, 12), "2082(flags 20, type 4) O12[244]");
    machine.expect(cnc_condense(h, 2, 12), "2082(1, flags 20, type 4) 00*244");
    machine.expect(cnc_condense(h, 3, 12), "", RC_ATTRIBUTE);

    machine.expect(cnc_delall(h), "200D(type 4) 00*244");
    machine.expect(cnc_pdf_delall(h, 7, "//A/"), "200D(1, type 4) //A/[244]");
    machine.expect(cnc_pdf_delall(h, 7, std::string(245, 'A').c_str()), "", RC_DATA);
    machine.expect(cnc_setsumdt(h, 3, "SUM"), "20B2(3, type 4) SUM 00");

    int refusals = 2;
    machine.controller.on(0x214A, [&](KernelQueueEntry&) -> simulator::Answer {
        return refusals-- > 0 ? simulator::Answer{.status = 41} : simulator::Answer{};
    });
    machine.expect(cnc_pdf_mergeprog(h, 1, "//A/O1", 2, 3, "//A/O2"),
                   "214A(1, 2, 3, flags 80) //A/O1[256] //A/O2[256]; "
                   "214A(1, 2, 3, flags 80) //A/O1[256] //A/O2[256]; "
                   "214A(1, 2, 3, flags 80) //A/O1[256] //A/O2[256]");
    machine.expect(cnc_pdf_mergeprog(h, 1, "//A/O1", 2, 3, std::string(257, 'A').c_str()), "", RC_DATA);

    u32 count;
    EXPECT_EQ(cnc_rdprgrmupdtcnt(h, &count), RC_UNKNOWN);
    machine.controller.set<u32>(260, 0, 12);
    EXPECT_EQ(cnc_rdprgrmupdtcnt(h, &count), RC_OK);
    EXPECT_EQ(count, 12u);
    EXPECT_EQ(cnc_buff(h, nullptr), RC_NOT_AVAILABLE);
}

TEST(Programs, AreSavedWhileTheCallerGoesOn)
{
    Machine machine;
    const u16 h = machine.handle(), other = machine.open();
    machine.controller.answer(0x3078, {.status = 17, .delay = 10});
    i16 outcome = 7;
    EXPECT_EQ(cnc_saveprog_end(h, &outcome), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_saveprog_start(h), RC_OK);
    EXPECT_EQ(cnc_saveprog_start(h), RC_REJECTED);
    EXPECT_EQ(cnc_saveprog_start(other), RC_BUSY);
    machine.controller.serve();
    machine.expect(cnc_saveprog_end(h, &outcome), "3078()", RC_BUSY);
    EXPECT_EQ(outcome, 7);
    platform::sleep(20);
    EXPECT_EQ(cnc_saveprog_end(h, &outcome), RC_OK);
    EXPECT_EQ(outcome, RC_REJECTED);
    EXPECT_EQ(cnc_saveprog_start(h), RC_OK);
}

TEST(Programs, AreSavedAnewByTheHandleThatFollowsOne)
{
    Machine machine;
    machine.open(); // the node stays open
    machine.controller.answer(0x3078, {.delay = 10'000});
    u16 h;
    ASSERT_EQ(cnc_allclibhndl2(0, &h), RC_OK);
    EXPECT_EQ(cnc_saveprog_start(h), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(h), RC_OK);
    h = machine.open(); // in its place
    machine.controller.serve();
    EXPECT_EQ(cnc_saveprog_start(h), RC_BUSY);
    platform::sleep(10'000);
    EXPECT_EQ(cnc_saveprog_start(h), RC_OK);
    EXPECT_EQ(cnc_saveprog_start(h), RC_REJECTED);
}

TEST(Programs, AreSavedForAHandleThatCloses)
{
    Machine machine;
    int looks = 0;
    machine.controller.on(0x3078, [&](const KernelQueueEntry&) -> std::optional<simulator::Answer> {
        return ++looks < 100 ? std::nullopt : std::optional(simulator::Answer{});
    });
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    EXPECT_EQ(cnc_saveprog_start(handle), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_EQ(looks, 100);
}

TEST(RunningProgram, GoesToASequenceNumber)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.set<u32>(103, 0, 5); // the kernel is writing
    machine.at_next_sleep([&] { controller.set<u32>(103, 0, 6); });
    u32 found_at = 0;
    controller.on(0x201D, [&](KernelQueueEntry&) -> simulator::Answer {
        EXPECT_EQ(controller.get<u32>(103, 0), 6u);
        machine.at_next_sleep([&] { controller.set<u32>(103, 0, 8), found_at = platform::ticks(); });
        return {};
    });
    machine.expect(cnc_seqsrch2(h, 20), "201D(20)");
    EXPECT_EQ(controller.get<u32>(103, 0), 8u);
    EXPECT_EQ(platform::ticks() - found_at, 64u);

    controller.answer(0x201D, simulator::refused(RC_DATA));
    EXPECT_EQ(cnc_seqsrch(h, 20), RC_DATA);
    machine.posted();
    controller.answer(0x201C, {});
    machine.expect(cnc_rewind(h), "201C()");
}

TEST(RunningProgram, IsRestartedWhenTheControllerAsks)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x21A3, {});
    const std::pair<u16, i16> states[] = {{0, RC_CNC_CODE_9}, {1, RC_REJECTED}, {2, RC_OK}};
    for (const auto& [state, result] : states) {
        machine.controller.set<u16>(164, 2, state);
        machine.expect(cnc_confirm_restart(h, 1), result == RC_OK ? "21A3(1)" : "", result);
    }
    machine.expect(cnc_confirm_restart(h, 2), "", RC_NUMBER);
}

TEST(RunningProgram, HasMCodesForWhichScrollingWaits)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u32> answer = {40};
    for (u32 value = 0; value < 60; ++value) answer.push_back(value);
    machine.controller.answer(0x226F, simulator::answer_of(answer));
    ScrollWaitMCodeRecord codes[40] = {};
    i16 count = 40;
    machine.expect(cnc_rd_scrlwaitmcode(h, 5, &count, codes), "226F(5, 40)");
    EXPECT_EQ(count, 30); // as many as find room in an answer
    EXPECT_EQ(codes[29].value2, 59u);
    count = 2;
    EXPECT_EQ(cnc_rd_scrlwaitmcode(h, 5, &count, codes), RC_OK);
    EXPECT_EQ(count, 2);

    machine.posted();
    machine.controller.answer(0x226E, simulator::answer_of<u32>({1}));
    machine.expect(cnc_wr_scrlwaitmcode(h, 5, &count, codes), "226E(5, 2) 0 1 2 3");
    EXPECT_EQ(count, 1);
    count = 31;
    EXPECT_EQ(cnc_wr_scrlwaitmcode(h, 5, &count, codes), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.arg2, 30u);
    count = 0;
    EXPECT_EQ(cnc_wr_scrlwaitmcode(h, 5, &count, codes), RC_LENGTH);
    EXPECT_EQ(cnc_rd_scrlwaitmcode(h, 5, &count, codes), RC_LENGTH);
    machine.controller.answer(0x2270, {});
    machine.posted();
    machine.expect(cnc_del_scrlwaitmcode(h), "2270()");
}
