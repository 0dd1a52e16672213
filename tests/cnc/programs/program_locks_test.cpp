#include <kalep/program_folders.h>

#include <thread>

#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr char PATH[] = "//STORAGE/O12";

} // namespace

TEST(ProgramLocks, AreSetAndResetByPathAndNumber)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x211B, 0x211C}) machine.controller.answer(command, {});
    HandleRecord& record = machine.record();

    machine.expect(cnc_setpdf_pglock(h, PATH), "211B(type 4) //STORAGE/O12[244]");
    machine.expect(cnc_setpglock(h, 12), "211B(flags 20, type 4) O12[244]");
    machine.expect(cnc_resetpdf_pglock(h, PATH), "211C(type 4) //STORAGE/O12[244]");
    machine.expect(cnc_resetpglock(h, 12), "211C(flags 20, type 4) O12[244]");
    record.options[OPTION_LOCK_FLAG] = 1;
    machine.expect(cnc_setpglock(h, 12), "211B(flags 60, type 4) O12[244]");
    machine.expect(cnc_setpdf_pglockexec(h, PATH), "211B(flags C0, type 4) //STORAGE/O12[244]");

    for (const i32 option : {OPTION_LOCK_ONCE, OPTION_LOCK_ARGUMENT2, OPTION_LOCK_ARGUMENT4})
        record.options[option] = 1;
    machine.expect(cnc_resetpglock(h, 12), "211C(7, flags 20, type 4) O12[244]");
    machine.expect(cnc_resetpglock(h, 12),
                   "211C(6, flags 20, type 4) O12[244]"); // OPTION_LOCK_ONCE is for one request

    // What can't be a program is not asked for.
    for (const u32 number : {0u, 10000u, 0xFFFFFFFFu}) {
        record.detail_error = 0;
        machine.expect(cnc_setpglock(h, number), "", RC_DATA);
        EXPECT_EQ(record.detail_error, 1);
    }
    machine.expect(cnc_setpdf_pglock(h, std::string(245, 'A').c_str()), "", RC_DATA);
    path_block(record).o8_programs = 1;
    machine.expect(cnc_setpglock(h, 10000), "211B(6, flags 60, type 4) O10000[244]");
}

// The controller sets them after the call has given up. The next call of any handle of the node takes them
// back.
TEST(ProgramLocks, SetTooLateAreTakenBack)
{
    Machine machine;
    const u16 h = machine.handle(), other = machine.open();
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    machine.controller.answer(0x211B, {.silent = true});
    machine.controller.answer(0x211C, simulator::refused(RC_BUSY));
    const auto give_up = [&](i16(KALEP_CALL * lock)(u16, const char*)) {
        machine.expect(lock(h, PATH),
                       lock == cnc_setpdf_pglock ? "211B(type 4) //STORAGE/O12[244]"
                                                 : "211B(flags C0, type 4) //STORAGE/O12[244]",
                       RC_TIMEOUT);
    };
    const auto call = [](u16 handle) {
        u16 path, paths;
        return cnc_getpath(handle, &path, &paths);
    };
    const char* const unlocked = "211C(type 4) //STORAGE/O12[244]";
    give_up(cnc_setpdf_pglockexec);
    machine.record().detail_error = 7; // tells of the last call, as this does
    machine.record().lane_busy_state = 1;
    machine.expect(call(h), unlocked); // but the controller is busy
    EXPECT_EQ(machine.record().detail_error, 7);
    EXPECT_EQ(machine.record().lane_busy_state, 1);
    machine.controller.answer(0x211C, {});
    machine.expect(call(other), unlocked);
    machine.expect(call(other), "");

    // What the caller has locked anew stays locked.
    give_up(cnc_setpdf_pglock);
    machine.controller.answer(0x211C, simulator::refused(RC_BUSY));
    machine.controller.answer(0x211B, {});
    EXPECT_EQ(cnc_setpdf_pglock(h, PATH), RC_OK);
    machine.posted();
    machine.expect(call(other), "");

    // A handle that closes pays, too.
    machine.controller.answer(0x211B, {.silent = true});
    machine.controller.answer(0x211C, {});
    std::thread([&] {
        u16 leaving;
        ASSERT_EQ(cnc_allclibhndl2(0, &leaving), RC_OK);
        HandleRecord& record = *get_handle_record(leaving);
        record.options[LIBOPT_REQUEST_TIMING] = record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
        EXPECT_EQ(cnc_setpglock(leaving, 12), RC_TIMEOUT);
        machine.posted();
        machine.expect(cnc_freelibhndl(leaving), "211C(flags 20, type 4) O12[244]");
    }).join();
}

TEST(ProgramLocks, AreListed)
{
    Machine machine;
    const u16 h = machine.handle();
    i16 end = RC_NUMBER;
    machine.controller.on(0x211D, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        const std::string programs[] = {"//STORAGE/O12", "MDI", std::string(256, 'A')};
        if (entry.arg1 == 3) return simulator::refused(end);
        std::vector<char> path(256);
        copy_text(programs[entry.arg1], path);
        return simulator::answer_of(path);
    });

    char paths[12][256];
    i32 count = 0;
    EXPECT_EQ(cnc_rdpdf_pglockstat(h, &count, paths), RC_OK);
    EXPECT_EQ(count, 3);
    EXPECT_STREQ(paths[0], PATH);
    EXPECT_EQ(paths[2], std::string(255, 'A')) << "always ends";

    u32 numbers[4] = {};
    count = 3;
    EXPECT_EQ(cnc_rdpglockstat(h, &count, numbers), RC_LENGTH);
    count = 4;
    machine.posted();
    machine.expect(cnc_rdpglockstat(h, &count, numbers),
                   "211D(flags 20); 211D(1, flags 20); 211D(2, flags 20); 211D(3, flags 20)");
    EXPECT_EQ(count, 3);
    EXPECT_EQ(numbers[0], 12u);
    EXPECT_EQ(numbers[1], 0xFFFFFFFF);
    EXPECT_EQ(numbers[2], 0u);

    end = RC_BUSY; // a busy controller has locks all the same
    EXPECT_EQ(cnc_rdpdf_pglockstat(h, &count, paths), RC_BUSY);
}
