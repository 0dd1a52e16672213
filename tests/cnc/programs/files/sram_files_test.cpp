#include "cnc/programs/files/sram_files.h"

#include <array>
#include <cstring>

#include <kalep/files.h>
#include <kalep/memory.h>

#include "cnc/programs/transfer/moves.h"
#include "support/system.h"

using namespace kalep;
using test::Machine;

TEST(SramFiles, AreReadAndWrittenInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    const CncAddress file = cnc_address(16, 0x100);
    machine.controller.set<u32>(129, 0, file, 1000, 0, 0); // files 24 and 35
    SramFileRecord info{.reserved = 7};
    SramFileAddressRecord place{.reserved = 7};
    EXPECT_EQ(cnc_rdfsraminfo(h, 24, &info), RC_OK);
    EXPECT_EQ((std::vector{info.reserved, info.size}), (std::vector<u32>{7, 1000}));
    EXPECT_EQ(cnc_rdfsraminfo2(h, 24, &place), RC_OK);
    EXPECT_EQ((std::vector{place.reserved, place.address, place.size}), (std::vector<u32>{7, file, 1000}));
    EXPECT_EQ(cnc_wrfile_sram(h, 24, 996, 4, "DATA"), RC_OK);
    char data[960];
    EXPECT_EQ(cnc_rdfile_sram(h, 24, 40, 960, data), RC_OK);
    EXPECT_EQ(std::string(data + 956, 4), "DATA");

    const struct {
        u32 file, offset;
        i32 length;
        i16 result;
    } cases[] = {
        {24, 40, 961, RC_LENGTH},    {24, 0, 0, RC_LENGTH}, {24, 997, 4, RC_LENGTH},
        {25, 0, 1, RC_DATA},         {35, 0, 1, RC_DATA},   {24, 0x80000000, 1, RC_DATA},
        {0x80000018, 0, 1, RC_DATA},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(cnc_rdfile_sram(h, c.file, c.offset, c.length, data), c.result);
        EXPECT_EQ(cnc_wrfile_sram(h, c.file, c.offset, c.length, data), c.result);
    }
    for (const CncAddress nowhere : {CncAddress{0}, cnc_address(63, 0)}) {
        machine.controller.set<u32>(129, 0, nowhere, 1000);
        for (const u32 offset : {0, 4}) {
            EXPECT_EQ(cnc_rdfile_sram(h, 24, offset, 4, data), RC_UNKNOWN);
            EXPECT_EQ(cnc_wrfile_sram(h, 24, offset, 4, data), RC_UNKNOWN);
        }
    }
    for (const u32 wrong : {25u, 35u, 0x80000018}) {
        EXPECT_EQ(cnc_rdfsraminfo(h, wrong, &info), RC_DATA);
        EXPECT_EQ(cnc_rdfsraminfo2(h, wrong, &place), RC_DATA);
    }
}

// The controller changes values between any two instructions of ours.
TEST(SramFiles, GiveWholeValuesForAnyBuffer)
{
    Machine machine;
    const u16 h = machine.handle();
    const CncAddress file = cnc_address(16, 0x100);
    machine.controller.set<u32>(129, 0, file, 1000);
    std::array<u64, 20> values{};
    alignas(16) u32 read[1 + 2 * values.size()];
    const auto read_all = [&] { cnc_rdfile_sram(h, 24, 0, sizeof values, read + 1); };
    read_all(); // the first one maps the memory
    const auto change = [&] {
        for (u64& value : values) value += 0x1'0000'0001;
        std::memcpy(machine.controller.memory(file, sizeof values), values.data(), sizeof values);
    };
    test::between_instructions(change, read_all);
    for (u32 i = 1; i < std::size(read); i += 2) EXPECT_EQ(read[i], read[i + 1]);
}

TEST(SramBackup, ComesInSegments)
{
    Machine machine;
    const u16 h = machine.handle();
    SramInfoRecord info;
    EXPECT_EQ(cnc_getsraminfo(h, &info), RC_NOT_AVAILABLE);
    machine.controller.set<u32>(129, 64, cnc_address(16, 0x100), 1000);
    EXPECT_EQ(cnc_getsraminfo(h, &info), RC_OK);
    EXPECT_EQ(info.size, 1000u);
    EXPECT_STREQ(info.name, "SRAM_BAK.001");

    std::string backup;
    machine.controller.on(0x216F, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        test::open_stream(entry);
        stream_ring_write(entry, std::as_bytes(std::span(backup)));
        stream_mark_end(entry);
        return simulator::Answer{};
    });
    const struct {
        std::string backup;
        std::vector<std::tuple<i16, int, std::string>> segments; // results, whether more follows, data
        i16 end;
    } cases[] = {
        {"BATTERY", {{RC_OK, 1, "BATT"}, {RC_OK, 0, "ERY"}, {RC_OK, 0, ""}}, RC_OK},
        {"BATTERY", {{RC_OK, 1, "BATT"}}, RC_DATA},
        {"", {{RC_REJECTED, 0, ""}}, RC_OK},
    };
    for (const auto& c : cases) {
        backup = c.backup;
        ASSERT_EQ(cnc_sramgetstart(h, 0), RC_OK);
        for (const auto& [result, more_follows, data] : c.segments) {
            char buffer[4];
            u32 count = sizeof buffer;
            u16 more = 2;
            EXPECT_EQ(cnc_sramget(h, &more, buffer, &count), result);
            EXPECT_EQ(more, more_follows);
            EXPECT_EQ(std::string(buffer, count), data);
        }
        EXPECT_EQ(cnc_sramgetend(h), c.end);
        EXPECT_EQ(std::exchange(machine.record().detail_error, 0), c.end == RC_OK ? 0 : 1);
    }
}

TEST(SramBackup, ComesWhenTheControllerIsReady)
{
    Machine machine;
    const u16 h = machine.handle();
    KernelQueueEntry* stream = nullptr;
    machine.controller.on(0x216F, [&](KernelQueueEntry& entry) {
        stream = &entry;
        return test::open_stream(entry);
    });
    ASSERT_EQ(cnc_sramgetstart(h, 0), RC_OK);
    ASSERT_NE(stream, nullptr);
    const auto expect = [&](i16 result, u16 more_follows, u32 bytes) {
        char buffer[4];
        u32 count = sizeof buffer;
        u16 more = 2;
        EXPECT_EQ(cnc_sramget(h, &more, buffer, &count), result);
        EXPECT_EQ(more, more_follows);
        EXPECT_EQ(count, bytes);
    };
    expect(RC_NOT_READY, 1, 0);
    const std::string data = "DATA";
    stream_ring_write(*stream, std::as_bytes(std::span(data)));
    expect(RC_OK, 1, 4);
    expect(RC_NOT_READY, 1, 0);
    stream_mark_end(*stream); // after the last bytes
    expect(RC_OK, 0, 0);
    EXPECT_EQ(cnc_sramgetend(h), RC_OK);
}

TEST(SramBackup, HasASecondForm)
{
    Machine machine;
    machine.controller.set<u16>(153, 0, 1); // the extended commands
    machine.controller.on(0x3053, simulator::stream_of("DATA"));
    const u16 h = machine.handle();
    machine.expect(cnc_sramgetstart(h, 7), "3053()");
    EXPECT_EQ(cnc_sramgetend(h), RC_DATA);
    machine.expect(cnc_sramgetstart2(h, 7), "3053(flags 01)");
    char buffer[8];
    u32 count = sizeof buffer;
    u16 more = 2;
    EXPECT_EQ(cnc_sramget2(h, &more, buffer, &count), RC_OK);
    EXPECT_EQ(more, 0);
    EXPECT_EQ(std::string(buffer, count), "DATA");
    EXPECT_EQ(cnc_sramgetend2(h), RC_OK);
}

TEST(CncMemory, HasTwoModes)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    machine.controller.answer(0x10D4, simulator::answer_of<u32>({0xFFFF1234}));
    machine.controller.answer(0x10D5, {});
    u16 word = 0;
    machine.expect(cnc_rdcncmem2(h, 1, 0x100, 1, &word, 0), "10D4(256, 1, 1)");
    EXPECT_EQ(word, 0x1234);
    machine.expect(cnc_wrcncmem2(h, 1, 0x100, 1, &word, 1), "10D5(256, 1, 1, flags 10) 4660");
    EXPECT_EQ(cnc_rdcncmem2(h, 3, 0, 1, &word, 2), RC_ATTRIBUTE);
    EXPECT_EQ(record.detail_error, 1);
    EXPECT_EQ(cnc_wrcncmem2(h, 1, 0, 1, &word, 2), RC_ATTRIBUTE);
    EXPECT_EQ(record.detail_error, 2);
}
