#include "core/pmc/memory.h"

#include <gtest/gtest.h>

#include "simulator/pmc.h"
#include "support/pmc_handle.h"

namespace kalep::test
{
namespace
{

TEST(PmcMemory, OnlyBytesWithinTheCommonMemoryHaveAPointer)
{
    simulator::Pmc pmc(0, 1);
    ASSERT_TRUE(pmc_map_common_ram(0));

    SimulatorAddress start = pmc.node_directory, end = start;
    while (pmc_common_ram_pointer(start - 1, 1)) --start;
    while (pmc_common_ram_pointer(end, 1)) ++end;
    EXPECT_EQ(end - start, 0x20000u);

    const struct {
        SimulatorAddress address;
        std::uint64_t bytes;
        bool inside;
    } cases[] = {
        {start, end - start, true},
        {end - 4, 4, true},
        {start, end - start + 1ull, false},
        {end - 4, 5, false},
        {start - 4, 8, false},
        {end, 1, false},
        {start + 8, 0xFFFFFFFF, false}, // wraps in 32 bits
        {start + 8, 0x100000004, false},
        {0, 1, false},
    };
    for (const auto& [address, bytes, inside] : cases)
        EXPECT_EQ(pmc_common_ram_pointer(address, bytes) != nullptr, inside) << address << " " << bytes;

    pmc.write<u32>(pmc.mailbox, 0x12345678);
    EXPECT_EQ(*reinterpret_cast<u32*>(pmc_common_ram_pointer(pmc.mailbox, 4)), 0x12345678u);

    pmc_unmap_common_ram();
    EXPECT_EQ(pmc_common_ram_pointer(start, 1), nullptr);
    EXPECT_EQ(pmc_common_ram_pointer(0, 0), nullptr);
}

// The value of a byte that the stand-in wrote, as the library sees it from a path.
int seen_from(PmcHandle& handle, u16 path, SimulatorAddress address)
{
    const u32 unit_type = handle.area.node->paths[path].unit_type;
    const std::byte* place = pmc_ioram_pointer(handle.record, unit_type, address, 1);
    return place ? std::to_integer<int>(*place) : -1;
}

TEST(PmcMemory, ASafetyPmcHasItsOwnSignalsWhereThereIsMemoryForThem)
{
    simulator::Pmc pmc(0, 2);
    pmc.paths[1].unit_type = SAFETY_PMC;
    for (const bool own_memory : {false, true}) {
        SCOPED_TRACE(own_memory);
        pmc.safety_memory = own_memory;
        pmc.publish();
        const SimulatorAddress usual = pmc.area(0, 'R').address, safety = pmc.area(1, 'R').address;
        pmc.write<u8>(usual, 11);
        pmc.write<u8>(safety, 22);

        PmcHandle handle;
        ASSERT_EQ(handle.connect(), RC_OK);
        EXPECT_EQ(pmc_has_safety_pmc(handle.record), own_memory);
        EXPECT_EQ(seen_from(handle, 0, usual), 11);
        EXPECT_EQ(seen_from(handle, 1, safety), 22);
        EXPECT_EQ(seen_from(handle, 0, safety), own_memory ? -1 : 22);
        EXPECT_EQ(seen_from(handle, 1, usual), own_memory ? -1 : 11);
    }
}

TEST(PmcMemory, TheSignalsMayAppearLater)
{
    PmcHandle handle;
    pmc_initialize_handle_work_area(&handle.record);
    EXPECT_FALSE(pmc_has_safety_pmc(handle.record));
    EXPECT_EQ(pmc_ioram_pointer(handle.record, 0, 0, 0), nullptr);

    simulator::Pmc pmc(0, 1);
    const SimulatorAddress address = pmc.area(0, 'X').address;
    pmc.write<u8>(address, 33);
    EXPECT_EQ(seen_from(handle, 0, address), 33);
}

} // namespace
} // namespace kalep::test
