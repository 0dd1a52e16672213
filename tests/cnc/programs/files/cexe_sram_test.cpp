#include "cnc/programs/files/cexe_sram.h"

#include <array>
#include <cstring>
#include <filesystem>

#include <kalep/files.h>

#include "cnc/programs/files/executor.h"
#include "support/machine.h"
#include "support/system.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 MEMORY = 126; // kernel table: a word, and the size

} // namespace

TEST(CexeSram, IsSharedWithTheModule)
{
    Machine machine;
    const u16 h = machine.handle();
    char text[8] = {};
    i32 count = 5, size;
    EXPECT_EQ(cnc_cexesramsize(h, &size), RC_NO_OPTION);
    machine.controller.set<u32>(MEMORY, 0, 0x1234, 0);
    EXPECT_EQ(cnc_cexesramsize(h, &size), RC_NOT_AVAILABLE);
    machine.controller.set<u32>(MEMORY, 0, 0x1234, 4000);
    EXPECT_EQ(cnc_cexesramsize(h, &size), RC_OK);
    EXPECT_EQ(size, 4000);
    EXPECT_EQ(cnc_rdcexesram(h, 0, text, &count), RC_NOT_AVAILABLE); // nothing runs
    machine.controller.run_executor("no such file");
    EXPECT_EQ(cnc_rdcexesram(h, 0, text, &count), RC_SYSTEM);

    const test::Executor executor(machine);
    EXPECT_EQ(cnc_wrcexesram(h, 100, "HELLO", &count), RC_OK);
    EXPECT_EQ(std::string(executor.sram(100), 5), "HELLO");
    executor.sram(102)[0] = 'Y';
    EXPECT_EQ(cnc_rdcexesram(h, 101, text, &count), RC_OK);
    EXPECT_STREQ(text, "EYLO");

    const struct {
        i32 offset, count;
        i16 result;
        i32 moved;
    } cases[] = {
        {3998, 5, RC_OK, 2},  {4000, 5, RC_NUMBER, 5}, {-1, 5, RC_NUMBER, 5},
        {0, 0, RC_LENGTH, 0}, {0, -5, RC_LENGTH, -5},
    };
    for (const auto& c : cases) {
        count = c.count;
        EXPECT_EQ(cnc_rdcexesram(h, c.offset, text, &count), c.result) << c.offset;
        EXPECT_EQ(count, c.moved) << c.offset;
    }
    machine.controller.set<u32>(MEMORY, 0, 0x1234, 0x7FFFFFFF); // more than the module has
    count = 5;
    EXPECT_EQ(cnc_rdcexesram(h, 4094, text, &count), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(cnc_wrcexesram(h, 4096, text, &count), RC_NUMBER);
    EXPECT_EQ(cnc_wrcexesram(h, 0x7FFFFFFF, text, &count), RC_NUMBER);
}

TEST(CexeSram, IsForgottenWithTheSimulatorsMemory)
{
    Machine machine;
    machine.controller.set<u32>(MEMORY, 0, 0x1234, 4000);
    for (const char letter : {'A', 'B'}) {
        const test::Executor executor(machine); // each has a file of its own
        *executor.sram(0) = letter;
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
        char read;
        i32 count = 1;
        EXPECT_EQ(cnc_rdcexesram(handle, 0, &read, &count), RC_OK);
        EXPECT_EQ(read, letter);
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    }
}

TEST(CexeSram, HasABlockForPanels)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(MEMORY, 0, 0x1234, 4096);
    const test::Executor executor(machine);
    std::byte bytes[8];
    const auto read = [&](u32 offset, u32 count) {
        const i16 result = cexe_hmi_read(record, offset, &count, bytes);
        return result ? std::to_string(result) : std::string(reinterpret_cast<char*>(bytes), count);
    };
    EXPECT_EQ(read(0, 1), "1"); // no signature
    std::strcpy(executor.sram(0), "ZAVOR Drovo HMI/T");
    EXPECT_EQ(read(0, 1), "1");  // no block
    executor.sram(38)[0] = 1;    // at 256
    EXPECT_EQ(read(0, 1), "-1"); // the request stays
    const auto answer = [&] {
        EXPECT_EQ(std::string(executor.sram(258), 2), std::string("\0\1", 2));
        std::strcpy(executor.sram(260), "BADCFEHG");
        executor.sram(259)[0] = 0;
    };
    const struct {
        u32 offset, count;
        std::string result;
    } cases[] = {{0, 4, "ABCD"}, {1, 4, "BCDE"}, {1, 1, "B"}, {2, 3, "CDE"}, {2600, 1, "3"}, {0, 0, "2"}};
    for (const auto& c : cases) {
        machine.at_next_sleep(answer);
        EXPECT_EQ(read(c.offset, c.count), c.result) << c.offset;
    }
    executor.sram(260 + 2598)[0] = 'Z';
    u32 count = 8;
    machine.at_next_sleep(answer);
    EXPECT_EQ(cexe_hmi_read(record, 2599, &count, bytes), RC_OK);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(bytes[0], std::byte{'Z'});

    for (const u32 place : {4090u, 0xFFFFFFFE}) { // beyond the end, also by its sum
        const u32 stored = __builtin_bswap32(place);
        std::memcpy(executor.sram(36), &stored, sizeof stored);
        EXPECT_EQ(read(0, 4), "-6");
    }
}

TEST(CexeSram, BelongsToAnExecutorThatTellsAboutItself)
{
    Machine machine;
    const u16 h = machine.handle();
    u32 info[4];
    EXPECT_EQ(cnc_read_cexeinfo(h, 5, info), RC_NO_OPTION);
    machine.controller.set<u32>(175, 0, machine.controller.table(399));
    machine.controller.set<u32>(399, 5 * 32, 1, 2, 3, 4);
    EXPECT_EQ(cnc_read_cexeinfo(h, 5, info), RC_OK);
    EXPECT_EQ(std::vector<u32>(info, info + 4), (std::vector<u32>{1, 2, 3, 4}));
    for (const i16 wrong : {-1, 6}) EXPECT_EQ(cnc_read_cexeinfo(h, wrong, info), RC_NUMBER);
}

// The module changes values between any two instructions of ours.
TEST(CexeSram, GivesWholeValuesForAnyBuffer)
{
    Machine machine;
    machine.controller.set<u32>(MEMORY, 0, 0x1234, 4000);
    const test::Executor executor(machine);
    std::array<u64, 20> values{};
    alignas(16) u32 read[1 + 2 * values.size()];
    const auto read_all = [&, h = machine.handle()] {
        i32 count = sizeof values;
        cnc_rdcexesram(h, 0, read + 1, &count);
    };
    read_all(); // the first one finds the module
    const auto change = [&] {
        for (u64& value : values) value += 0x1'0000'0001;
        std::memcpy(executor.sram(0), values.data(), sizeof values);
    };
    test::between_instructions(change, read_all);
    for (u32 i = 1; i < std::size(read); i += 2) EXPECT_EQ(read[i], read[i + 1]);
}
