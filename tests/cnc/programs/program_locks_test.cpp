#include <kalep/program_folders.h>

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
    record.options[64] = 1;
    machine.expect(cnc_setpglock(h, 12), "211B(flags 60, type 4) O12[244]");
    machine.expect(cnc_setpdf_pglockexec(h, PATH), "211B(flags C0, type 4) //STORAGE/O12[244]");

    for (const i32 option : {25, 42, 43}) record.options[option] = 1;
    machine.expect(cnc_resetpglock(h, 12), "211C(7, flags 20, type 4) O12[244]");
    machine.expect(cnc_resetpglock(h, 12),
                   "211C(6, flags 20, type 4) O12[244]"); // option 25 is for one request

    // What can't be a program is not asked for.
    for (const u32 number : {0u, 10000u, 0xFFFFFFFFu}) {
        record.detail_error = 0;
        machine.expect(cnc_setpglock(h, number), "", RC_DATA);
        EXPECT_EQ(record.detail_error, 1);
    }
    machine.expect(cnc_setpdf_pglock(h, std::string(245, 'A').c_str()), "", RC_DATA);
    nwa_path_block(record).o8_programs = 1;
    machine.expect(cnc_setpglock(h, 10000), "211B(6, flags 60, type 4) O10000[244]");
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
