#include <kalep/machine.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 CRAM = 204, SIZE = 0x20000;

} // namespace

TEST(EdmMemory, ItemsAreReadAndWrittenUpToItsEnd)
{
    Machine machine;
    machine.controller.set_parameters({{9821, simulator::BIT, {0x80}}});
    const u16 h = machine.handle();
    std::vector<u8> items(16, 0xEE);
    i32 count = 1;
    EXPECT_EQ(cnc_rdedmcram(h, 0, 0, &count, items.data()), RC_UNKNOWN);
    machine.controller.set<u32>(CRAM, 0, 0);
    count = 1;
    EXPECT_EQ(cnc_rdedmcram(h, 0, 0, &count, items.data()), RC_NOT_AVAILABLE);
    EXPECT_EQ(count, 0);

    // The area is in bits 28 to 31.
    const CncAddress place = cnc_address(12, 0x100);
    machine.controller.set<u32>(CRAM, 0, 0xC0000100);
    machine.controller.write<u8>(place + SIZE - 4, 1, 2, 3, 4, 5);
    const struct {
        u32 start;
        i16 type;
        i32 count;
        i16 result;
        i32 came;
        std::vector<u8> items;
    } cases[] = {
        {SIZE - 2, 1, 5, RC_LENGTH, 1, {3, 4}},
        {SIZE - 4, 1, 2, RC_OK, 2, {1, 2, 3, 4}},
        {SIZE - 3, 1, 2, RC_LENGTH, 1, {2, 3}},
        {SIZE - 1, 0, 0x7FFFFFFF, RC_LENGTH, 1, {4}},
        {SIZE - 4, 2, 1, RC_OK, 1, {1, 2, 3, 4}},
        {SIZE - 3, 2, 1, RC_NUMBER, 0, {}},
        {0xFFFFFFFF, 0, 1, RC_NUMBER, 0, {}},
        {0, 3, 1, RC_ATTRIBUTE, 0, {}},
        {0, -1, 1, RC_ATTRIBUTE, 0, {}},
        {0, 0, 0, RC_LENGTH, 0, {}},
        {0, 0, -1, RC_LENGTH, 0, {}},
    };
    for (const auto& c : cases) {
        std::ranges::fill(items, 0xEE);
        count = c.count;
        EXPECT_EQ(cnc_rdedmcram(h, c.start, c.type, &count, items.data()), c.result);
        EXPECT_EQ(count, c.came);
        std::vector<u8> wanted = c.items;
        wanted.resize(items.size(), 0xEE);
        EXPECT_EQ(items, wanted) << c.start;
    }
    const u16 words[] = {0x1234, 0x5678};
    count = 2;
    EXPECT_EQ(cnc_wredmcram(h, SIZE - 2, 1, &count, words), RC_LENGTH);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(machine.controller.read<u32>(place + SIZE - 4), 0x12340201u);
    EXPECT_EQ(machine.controller.read<u8>(place + SIZE), 5);
}

TEST(EdmMemory, BelongsToAnOption)
{
    Machine machine;
    i32 count = 1;
    u8 item;
    machine.controller.set<u32>(CRAM, 0, 0xC0000100);
    EXPECT_EQ(cnc_rdedmcram(machine.handle(), 0, 0, &count, &item), RC_NO_OPTION);
    EXPECT_EQ(count, 0);
}
