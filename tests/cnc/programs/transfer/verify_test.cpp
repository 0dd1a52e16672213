#include <kalep/programs.h>

#include "cnc/programs/transfer/moves.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(ProgramVerify, ComparesWithTheControllersPrograms)
{
    const std::string own = "O12(PART)\nG00X" + std::string(2000, '1') + "\nM30\n"; // longer than a stream
    for (const bool extended : {false, true})
        for (const bool same : {true, false}) {
            Machine machine;
            machine.controller.set<u16>(153, 0, extended);
            machine.controller.programs = {{12, own}};
            const u16 h = machine.handle();
            const std::string text = "%\n" + own + (same ? "" : "G01\n");
            const i16 result = same ? RC_OK : RC_DATA;

            ASSERT_EQ(cnc_vrfstart4(h, "//STORAGE/"), RC_OK);
            EXPECT_EQ(test::download(machine, text, 300, cnc_verify4, cnc_vrfend4), result);

            ASSERT_EQ(cnc_vrfstart(h), RC_OK);
            for (u32 sent = 0; sent < text.size(); sent += 256)
                EXPECT_EQ(cnc_verify(h, text.data() + sent, std::min<i16>(256, text.size() - sent)), RC_OK);
            EXPECT_EQ(cnc_vrfend(h), result);
        }
}

// Callers aren't told how much of a segment has gone, so all of it must.
TEST(ProgramVerify, SendsWholeSegments)
{
    Machine machine;
    const u16 h = machine.handle();
    const std::string data(256, 'X');
    EXPECT_EQ(cnc_cverify(h, data.data(), 10), RC_NOT_AVAILABLE);
    ASSERT_EQ(cnc_vrfstart(h), RC_OK);
    EXPECT_EQ(cnc_cverify(h, data.data(), 257), RC_LENGTH);
    for (const i16 wrong : {0, -1}) EXPECT_EQ(cnc_cverify(h, data.data(), wrong), RC_LENGTH);
    EXPECT_EQ(cnc_cverify(h, data.data(), 256), RC_OK);
    EXPECT_EQ(cnc_cverify(h, data.data(), 256), RC_OK); // has room for 255
    EXPECT_EQ(cnc_vrfend(h), RC_OK);

    machine.controller.answer(0x2013, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_vrfstart(h), RC_BUSY);
}

TEST(FileRead, BringsAFileByItsShortName)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x3082, simulator::stream_of("DATA"));
    machine.expect(cnc_fileread_start(h, 1, "A"), "", RC_ATTRIBUTE);
    machine.expect(cnc_fileread_start(h, 0, "ABCDEFGH.IJKL"), "", RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 1);
    machine.expect(cnc_fileread_start(h, 0, "ABCDEFGH.IJK"), "3082(queue 1, type 4) ABCDEFGH.IJK");
    char data[10];
    u32 count = 10;
    EXPECT_EQ(cnc_fileread(h, &count, data), RC_OK);
    EXPECT_EQ(std::string(data, count), "DATA");
    EXPECT_EQ(cnc_fileread(h, &count, data), RC_END_OF_DATA);
    EXPECT_EQ(count, 4u);
    EXPECT_EQ(cnc_fileread_end(h), RC_OK);
}

TEST(PathTable, IsDownloadedByTheExtendedCommands)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.expect(cnc_ptdwnstart(h), "", RC_ATTRIBUTE);
    machine.controller.set<u16>(153, 0, 1);
    machine.controller.on(0x306C, [](KernelQueueEntry& entry) { // takes all that is there whenever it looks
        const auto answer = test::open_stream(entry);
        entry.ring_read = entry.ring_write;
        return answer;
    });
    machine.expect(cnc_ptdwnstart(h), "306C()");
    const std::string data(600, 'X');
    u32 count = 600;
    EXPECT_EQ(cnc_ptdownload(h, &count, data.data()), RC_OK);
    EXPECT_EQ(count, 511u);
    machine.controller.hangs = true;
    EXPECT_EQ(cnc_ptdownload(h, &count, data.data()), RC_NOT_READY);
    EXPECT_EQ(count, 0u);
    machine.controller.hangs = false;
    EXPECT_EQ(cnc_ptdwnend(h), RC_OK);
}
