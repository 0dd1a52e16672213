#include "core/tables/paged.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 PAGE_TABLE = 131, PAGE_SIZES = 135;
constexpr u32 ENTRIES = 16, BITMAP = 24;
constexpr u32 PAGES = 40, PAGE_BYTES = 0x100;

// A table of 8 pages, of which the pages 3 and 4 were moved to places 1 and 2, each of 0x200 bytes,
// elsewhere.
struct Paged : testing::Test {
    Machine machine;
    const CncAddress table = machine.controller.table(138);
    const CncAddress moved = machine.controller.table(139);

    Paged()
    {
        machine.controller.set<u32>(PAGE_SIZES, 4, moved, 0x200, table, PAGE_BYTES, PAGES);
        machine.controller.set<u32>(PAGE_SIZES, BITMAP, 1u << 5, 1u << 1 | 1u << 2 | 1u << 31);

        move_page(33, 3, 1); // page 3 of the table, in place 1
        move_page(34, 4, 2);
        for (u32 i = 0; i < 8 * PAGE_BYTES; i += 4) {
            machine.controller.write<u32>(table + i, 1000 + i);
            machine.controller.write<u32>(moved + i, 50000 + i);
        }
    }

    void move_page(u32 entry, u32 page, u32 place)
    {
        machine.controller.set<u32>(PAGE_TABLE, ENTRIES + 4 * entry, place << 20 | (page + 1));
    }

    u32 read(PagedReader& reader, u32 offset)
    {
        u32 words[2];
        paged_read(reader, table + offset, words, 2);
        EXPECT_EQ(words[1], words[0] + 4);
        return words[0];
    }
};

TEST_F(Paged, FindsPagesThatWereMoved)
{
    PagedReader reader = paged_reader_init(machine.record());
    EXPECT_EQ(read(reader, 0x310), 50000u + 0x210);
    EXPECT_EQ(read(reader, 0x320), 50000u + 0x220); // the same page
    EXPECT_EQ(read(reader, 0x410), 50000u + 0x410);
    EXPECT_EQ(read(reader, 0x210), 1000u + 0x210);
    EXPECT_EQ(read(reader, 0x220), 1000u + 0x220);
    EXPECT_EQ(read(reader, 0x310), 50000u + 0x210);

    PagedReader direct = paged_reader_init_direct(machine.record());
    EXPECT_EQ(read(direct, 0x310), 1000u + 0x310);
}

TEST_F(Paged, APageThatMovesIsReadAtItsAddress)
{
    PagedReader reader = paged_reader_init(machine.record());
    EXPECT_EQ(read(reader, 0x310), 50000u + 0x210);
    machine.controller.set<u32>(PAGE_TABLE, ENTRIES + 4 * 33, 0);
    EXPECT_EQ(read(reader, 0x310), 1000u + 0x310);
    EXPECT_EQ(read(reader, 0x320), 1000u + 0x320);
    EXPECT_EQ(read(reader, 0x410), 50000u + 0x410);
}

TEST_F(Paged, PagesWithoutSizeAreNoPages)
{
    machine.controller.set<u32>(PAGE_SIZES, 16, 0);
    PagedReader reader = paged_reader_init(machine.record());
    EXPECT_EQ(read(reader, 0x310), 1000u + 0x310);
}

} // namespace

} // namespace kalep
