#include <gtest/gtest.h>

#include <cstring>

#include <kalep/offsets.h>

#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::refused;
using test::Machine;

namespace
{

// The controller keeps what is written, from number 1 on, up to a last one.
template <typename Size>
struct Sizes {
    std::vector<Size> kept;

    Sizes(Machine& machine, u16 read, u16 write, u32 count) : kept(count)
    {
        machine.controller.on(read, [this](const KernelQueueEntry& entry) -> Answer {
            const u32 first = entry.arg2 - 1, wanted = entry.data_length / sizeof(Size);
            if (first >= kept.size()) return refused(RC_NUMBER);
            const auto from = kept.begin() + first;
            return simulator::answer_of<Size>({from, from + std::min<u32>(wanted, kept.end() - from)});
        });
        machine.controller.on(write, [this](const KernelQueueEntry& entry) -> Answer {
            const u32 first = entry.arg2 - 1;
            if (first >= kept.size()) return refused(RC_NUMBER, entry.arg3 == 9 ? 2 : 1);
            const u32 taken = std::min<u32>(entry.data_length / sizeof(Size), kept.size() - first);
            std::memcpy(&kept[first], entry.data, taken * sizeof(Size));
            return {.type = DATA_BYTES, .length = static_cast<i16>(taken * sizeof(Size))};
        });
    }
};

constexpr RecordLayout SHORT = "i32 16*x8"_record, LONGER = "i32 24*x8"_record, LONGEST = "i32 48*x8"_record;

template <typename Size>
std::vector<Size> numbered(u32 count)
{
    std::vector<Size> sizes(count);
    for (u32 i = 0; i < count; ++i) {
        std::memset(&sizes[i], 0x55, sizeof(Size));
        sizes[i].values[0] = i + 1;
    }
    return sizes;
}

template <typename Size>
bool same(const std::vector<Size>& a, const std::vector<Size>& b)
{
    return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(Size)) == 0;
}

} // namespace

TEST(ToolSizes, TravelInPieces)
{
    Machine machine;
    const u16 h = machine.handle();
    Sizes<ToolGeomSizeRecord> controllers(machine, 0x10CE, 0x2170, 100);
    auto sizes = numbered<ToolGeomSizeRecord>(100);
    i16 count = 50;
    EXPECT_EQ(cnc_wrtlgeomsize(h, 7, 8, 1, &count, sizes.data()), RC_OK);
    EXPECT_EQ(count, 50);
    EXPECT_EQ(machine.controller.posted[0].entry.data_length, 48 * 20);
    EXPECT_EQ(machine.controller.posted[1].entry.arg1, 7u);
    EXPECT_EQ(machine.controller.posted[1].entry.arg2, 49u);
    EXPECT_EQ(machine.controller.posted[1].entry.arg3, 8u);
    EXPECT_EQ(controllers.kept[49].values[0], 50);
    EXPECT_EQ(controllers.kept[49].bytes[10], 0x55);
    EXPECT_EQ(controllers.kept[49].reserved, 0); // the callers' own

    machine.posted();
    for (ToolGeomSizeRecord& size : sizes) size.reserved = 0x77;
    count = 100;
    machine.expect(cnc_rdtlgeomsize(h, 7, 1, &count, sizes.data()),
                   "10CE(7, 1) 0*48; 10CE(7, 49) 0*48; 10CE(7, 97) 0 0 0 0", SHORT);
    EXPECT_EQ(count, 100);
    EXPECT_EQ(sizes[49].values[0], 50);
    EXPECT_EQ(sizes[50].values[0], 0);
    EXPECT_EQ(sizes[99].reserved, 0x77);
}

TEST(ToolSizes, HaveLongerForms)
{
    Machine machine;
    const u16 h = machine.handle();
    Sizes<ToolGeomSizeExtRecord> longer(machine, 0x10CF, 0x2187, 40);
    Sizes<ToolGeomSizeExt2Record> longest(machine, 0x1102, 0x21FC, 40);
    const auto sizes = numbered<ToolGeomSizeExtRecord>(35);
    const auto sizes2 = numbered<ToolGeomSizeExt2Record>(35);
    std::vector<ToolGeomSizeExtRecord> read(35);
    std::vector<ToolGeomSizeExt2Record> read2(35);
    i16 count = 35;
    EXPECT_EQ(cnc_wrtlgeomsize_ext(h, 7, 8, 2, &count, sizes.data()), RC_OK);
    EXPECT_EQ(cnc_wrtlgeomsize_ext2(h, 7, 8, 2, &count, sizes2.data()), RC_OK);
    machine.posted();
    machine.expect(cnc_rdtlgeomsize_ext(h, 7, 2, &count, read.data()), "10CF(7, 2) 0*34; 10CF(7, 36) 0",
                   LONGER);
    machine.expect(cnc_rdtlgeomsize_ext2(h, 7, 2, &count, read2.data()), "1102(7, 2) 0*18; 1102(7, 20) 0*17",
                   LONGEST);
    EXPECT_TRUE(same(read, sizes));
    EXPECT_TRUE(same(read2, sizes2));
}

TEST(ToolSizes, EndWhereTheControllerHasNoMore)
{
    Machine machine;
    const u16 h = machine.handle();
    Sizes<ToolGeomSizeExt2Record> controllers(machine, 0x1102, 0x21FC, 36); // two full requests
    std::vector<ToolGeomSizeExt2Record> sizes(60);
    const struct {
        const char* what;
        i16 start, option, count;
        i16 result, done, result_writing;
    } cases[] = {
        {"none wanted", 1, 0, 0, RC_LENGTH, 0, RC_LENGTH},
        {"none there", 37, 0, 9, RC_NUMBER, 0, RC_NUMBER},
        {"a short answer", 10, 0, 60, RC_OK, 27, RC_OK},
        {"no more after full requests", 1, 0, 60, RC_OK, 36, RC_OK},
        {"another fault after full requests", 1, 9, 60, RC_OK, 36, RC_NUMBER},
    };
    for (const auto& c : cases) {
        i16 count = c.count;
        EXPECT_EQ(cnc_rdtlgeomsize_ext2(h, 1, c.start, &count, sizes.data()), c.result) << c.what;
        EXPECT_EQ(count, c.done) << c.what;
        count = c.count;
        EXPECT_EQ(cnc_wrtlgeomsize_ext2(h, 1, c.option, c.start, &count, sizes.data()), c.result_writing)
            << c.what;
        EXPECT_EQ(count, c.done) << c.what;
    }
}

TEST(AnimatedTools, HaveRadiiInTheirPathsList)
{
    Machine machine;
    const u16 h = machine.handle();
    AnmToolRadiusRecord tools[24] = {};
    i16 count = 1;
    EXPECT_EQ(cnc_rd_anmtlradius(h, 0, 1, &count, tools), RC_UNKNOWN);
    const CncAddress lists = machine.controller.table(399);
    machine.controller.set<u32>(334, 4, lists);
    for (u32 place = 0; place < 48; ++place) // every second tool is of path 1
        machine.controller.write<u16>(lists + 12 * place, place % 2 * 1000 + place + 1, 7);

    count = 10;
    EXPECT_EQ(cnc_rd_anmtlradius(h, 0, 21, &count, tools), RC_OK);
    ASSERT_EQ(count, 2); // the list of the other kind follows
    EXPECT_EQ(tools[1].number, 23);
    EXPECT_EQ(tools[1].word, 7);
    count = 24;
    EXPECT_EQ(cnc_rd_anmtlradius(h, 1, 1, &count, tools), RC_OK);
    EXPECT_EQ(count, 12);
    EXPECT_EQ(tools[0].number, 25);

    machine.controller.answer(0x22CA, {});
    count = 2;
    machine.expect(cnc_wr_anmtlradius(h, 1, &count, tools), "22CA(1, 2) 25 7 0 0 27 7 0 0",
                   "2*u16 2*u32"_record);
    const struct {
        u16 kind;
        i16 start, count, result;
    } cases[] = {
        {2, 0, 0, RC_ATTRIBUTE}, {1, 0, 0, RC_NUMBER},  {1, 25, 1, RC_NUMBER},
        {1, 24, 0, RC_LENGTH},   {1, 1, 25, RC_LENGTH},
    };
    for (const auto& c : cases) {
        count = c.count;
        machine.expect(cnc_rd_anmtlradius(h, c.kind, c.start, &count, tools), "", c.result);
        if (c.result != RC_NUMBER) machine.expect(cnc_wr_anmtlradius(h, c.kind, &count, tools), "", c.result);
    }
}
