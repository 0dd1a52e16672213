#include "core/tables/file_tables.h"

#include <array>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(FileTables, SramFilesHaveNumbers)
{
    Machine machine;
    MemoryBlock block{};
    EXPECT_EQ(locate_sram_file(machine.record(), 24, block), TABLE_ABSENT);
    machine.controller.set<u32>(129, 0, 24, 240, 35, 350, 36, 360, 37, 370, 38, 380, 39, 390, 40, 400, 53,
                                530);
    machine.controller.set<u32>(240, 0, 130, 1300);
    const struct {
        u32 file;
        i32 result;
    } cases[] = {{24, 0},
                 {35, 0},
                 {36, 0},
                 {37, 0},
                 {38, 0},
                 {39, 0},
                 {40, 0},
                 {53, 0},
                 {130, 0},
                 {25, BAD_ARGUMENT},
                 {160, BAD_ARGUMENT},
                 {134, TABLE_ABSENT}};
    for (const auto& [file, result] : cases) {
        EXPECT_EQ(locate_sram_file(machine.record(), file, block), result) << file;
        if (result == 0) {
            EXPECT_EQ(block.address, file);
            EXPECT_EQ(block.size, 10 * file);
        }
    }
}

TEST(FileTables, FromFilesStandWhereTheirDirectorySays)
{
    Machine machine;
    const CncAddress files = machine.controller.table(399);
    machine.controller.set<u32>(159, 4, files, 9, 2);
    machine.controller.set<u16>(159, 16, 32, 2, 4, 0, 6, 7, 8, 30);
    machine.controller.set<u16>(399, 32, 30, 10, 20);
    machine.controller.set<u8>(399, 38, 40, 60, 'F', 'I', 'L', 'E');
    machine.controller.set<u16>(399, 62, 70);
    FromFileEntry entry{};
    for (const i32 wrong : {0, 3, -1})
        EXPECT_EQ(read_from_file_entry(machine.record(), wrong, entry), BAD_ARGUMENT);
    EXPECT_EQ(read_from_file_entry(machine.record(), 2, entry), 0);
    EXPECT_EQ((std::array<int, 6>{entry.word1, entry.word2, entry.blocks, entry.in_use, entry.kind,
                                  entry.attribute}),
              (std::array<int, 6>{10, 20, 30, 40, 60, 70}));
    EXPECT_STREQ(entry.name, "FILE");
}

TEST(FileTables, BoardMemoryTravelsInWholeUnits)
{
    Machine machine;
    const CncAddress usual = cnc_address(56, 0x100), whole = cnc_address(56, 0x200);
    machine.controller.set<u32>(149, 0, usual, 8);
    machine.controller.set<u32>(245, 0, whole, 100);
    machine.controller.set<u32>(246, 0, 0, 10);
    for (u8 i = 0; i < 16; ++i) machine.controller.write<u8>(usual + i, i + 1);
    const struct {
        u32 offset, type, length;
        std::vector<u8> read;
    } cases[] = {{0, 0, 3, {1, 2, 3}},
                 {2, 1, 5, {3, 4, 5, 6, 0}},
                 {0, 3, 7, {0, 0, 0, 0, 0, 0, 0}},
                 {0, 4, 2, {0xEE, 0xEE}},
                 {0, 200, 2, {0xEE, 0xEE}}};
    for (const auto& c : cases) {
        std::vector<u8> data(c.length, 0xEE);
        EXPECT_EQ(cbmem_read(machine.record(), c.offset, c.type, std::as_writable_bytes(std::span(data))), 0);
        EXPECT_EQ(data, c.read) << c.type;
    }
    std::byte data[120]{};
    EXPECT_EQ(cbmem_read(machine.record(), 6, 0, std::span(data).first(3)), BAD_ARGUMENT);
    EXPECT_EQ(cbmem_read(machine.record(), 0xFFFFFFFF, 0, std::span(data).first(3)), BAD_ARGUMENT);
    EXPECT_EQ(cbmem_write(machine.record(), 0, 101, std::span(data).first(119)), BAD_ARGUMENT);
    machine.controller.write<u8>(whole + 117, 7, 7);
    EXPECT_EQ(cbmem_write(machine.record(), 1, 101, std::span(data).first(117)), 0);
    EXPECT_EQ(machine.controller.read<u8>(whole + 116), 0);
    EXPECT_EQ(machine.controller.read<u8>(whole + 117), 7) << "half a unit";
}

} // namespace

} // namespace kalep
