#include <gtest/gtest.h>

#include <kalep/memory.h>

#include "support/machine.h"
#include "support/system.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

TEST(MemoryAreas, AreReachedInItems)
{
    Machine machine;
    const u16 h = machine.handle();
    const CncAddress memory = machine.controller.table(350);
    const u32 area = address_area(memory);
    const i32 offset = address_offset(memory);
    u16 written[] = {1, 2, 3}, read[] = {0, 0, 0, 77};
    EXPECT_EQ(cnc_wrfbusmem(h, 1, area, offset, 3, written), RC_OK);
    EXPECT_EQ(cnc_rdfbusmem(h, 1, area, offset, 3, read), RC_OK);
    EXPECT_EQ(std::vector(read, read + 4), (std::vector<u16>{1, 2, 3, 77}));

    constexpr i32 FAR = 0x3FFFFFF, MOST = 0x7FFFFFFF;
    const struct {
        i16 type;
        u32 area;
        i32 offset, count;
        i16 result;
    } cases[] = {
        {3, 99, -4, -1, RC_LENGTH},   {3, 99, -4, 1, RC_NUMBER},
        {3, 99, 0, 1, RC_ATTRIBUTE},  {-1, area, offset, 1, RC_ATTRIBUTE},
        {0, 99, 0, 0, RC_NUMBER},     {0, 0x10000 + area, offset, 1, RC_NUMBER},
        {0, area, FAR, 1, RC_NUMBER}, {2, area, 0, MOST, RC_LENGTH},
        {0, area, offset, 0, RC_OK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(cnc_rdfbusmem(h, c.type, c.area, c.offset, c.count, read), c.result) << &c - cases;
        EXPECT_EQ(cnc_wrfbusmem(h, c.type, c.area, c.offset, c.count, read), c.result) << &c - cases;
    }
}

// The controller changes a double word between any two instructions of ours.
TEST(MemoryAreas, GiveWholeItemsForAnyBuffer)
{
    Machine machine;
    const u16 h = machine.handle();
    const CncAddress memory = machine.controller.table(350);
    u8 byte = 0;
    const auto change = [&] { machine.controller.write<u32>(memory, 0x01010101u * ++byte); };
    alignas(4) u8 read[6];
    test::between_instructions(
        change, [&] { cnc_rdfbusmem(h, 2, address_area(memory), address_offset(memory), 1, read + 2); });
    EXPECT_EQ(std::vector(read + 2, read + 6), std::vector<u8>(4, read[2]));
}

TEST(ControllerMemory, TravelsInDoubleWords)
{
    Machine machine;
    const u16 h = machine.handle();
    // Holds its own addresses, up to 0x2000, and tells no more than 100 at once.
    machine.controller.on(0x100A, [](const KernelQueueEntry& entry) {
        std::vector<u32> items;
        for (u32 at = entry.arg1; items.size() < std::min(entry.arg2, 100u) && at < 0x2000;
             at += 1 << entry.arg3)
            items.push_back(0xAB000000 + at);
        return answer_of(items);
    });
    machine.controller.answer(0x100B, {});

    std::vector<u16> words(257);
    machine.expect(cnc_rdcncmem(h, 1, 0x1E00, 256, words.data()),
                   "100A(7680, 128, 1); 100A(7880, 128, 1); 100A(8080, 56, 1)");
    EXPECT_EQ(words[1], 0x1E02);
    EXPECT_EQ(words[255], 0x1FFE);
    EXPECT_EQ(words[256], 0);
    machine.expect(cnc_rdcncmem(h, 1, 0x1FFE, 2, words.data()), "100A(8190, 2, 1); 100A(8192, 1, 1)",
                   RC_SYSTEM);

    std::vector<u8> bytes(130, 0xFF);
    bytes[129] = 1;
    machine.expect(cnc_wrcncmem(h, 0, 0x100, 130, bytes.data()),
                   "100B(256, 128) 255*128; 100B(384, 2) 255 1");

    const struct {
        i16 type;
        u32 address, count;
        i16 result;
    } cases[] = {
        {3, 0, 1, RC_ATTRIBUTE},       {-1, 0, 1, RC_ATTRIBUTE},      {2, 0xFFFFFFFD, 0, RC_NUMBER},
        {2, 0xFFFFFFFC, 2, RC_LENGTH}, {1, 2, 0xFFFFFFFF, RC_LENGTH}, {0, 0xFFFFFFFF, 2, RC_LENGTH},
        {2, 0xFFFFFFFC, 0, RC_OK},
    };
    for (const auto& c : cases) {
        machine.expect(cnc_rdcncmem(h, c.type, c.address, c.count, bytes.data()), "", c.result);
        machine.expect(cnc_wrcncmem(h, c.type, c.address, c.count, bytes.data()), "", c.result);
    }
    machine.expect(cnc_wrcncmem(h, 2, 0xFFFFFFFC, 1, bytes.data()), "100B(-4, 1, 2) -1");
}
