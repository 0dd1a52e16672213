#include "core/link/symbols.h"

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 CACHED = 300;
constexpr u32 UNCACHED = 350; // the library keeps the addresses of the first 342 tables
constexpr u32 BEYOND = 400;   // of the simulator's directory

TEST(Symbols, ATableMayComeAtAnyTime)
{
    Machine machine;
    HandleRecord& record = machine.record();
    for (const u32 symbol : {CACHED, UNCACHED}) {
        SCOPED_TRACE(symbol);
        EXPECT_EQ(kernel_symbol_address(record, symbol), 0u);
        const CncAddress address = machine.controller.table(symbol);
        EXPECT_EQ(kernel_symbol_address(record, symbol), address);
        EXPECT_EQ(kernel_symbol_address(record, symbol), address);
    }
    EXPECT_EQ(kernel_symbol_address(record, BEYOND), 0u);
    EXPECT_EQ(kernel_symbol_address(record, 0xFFFFFFFF), 0u);
}

TEST(Symbols, NegativeEntriesAndUnusableDirectoriesHaveNoTables)
{
    Machine machine;
    HandleRecord& record = machine.record();
    SymbolDirectory& directory = record.node_work_area->symbols;
    const CncAddress entry = directory.address + 128 + 4 * CACHED;
    machine.controller.write<i32>(entry, -5);
    EXPECT_EQ(kernel_symbol_address(record, CACHED), 0u);
    machine.controller.write<i32>(entry, 0x1000);
    EXPECT_EQ(kernel_symbol_address(record, CACHED), directory.address + 0x1000);

    directory.disabled = 1;
    EXPECT_EQ(kernel_symbol_address(record, CACHED), 0u);
    directory.disabled = -1;
    EXPECT_NE(kernel_symbol_address(record, CACHED), 0u);
}

TEST(Symbols, OnlyAKernelWithoutAMemoryImageChangesItsCount)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.table(CACHED);
    machine.controller.write<i32>(record.node_work_area->symbols.address + 4, CACHED);
    EXPECT_EQ(kernel_symbol_address(record, CACHED), 0u);
    record.node_work_area->image.mode = 1;
    EXPECT_NE(kernel_symbol_address(record, CACHED), 0u);
}

TEST(Symbols, ReadsAndWritesStayInTheMappedAreas)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const CncAddress place = cnc_address(16, 0xFFFF8); // the last bytes of the area
    const u16 sent[] = {1, 2, 3, 4};
    u16 read[] = {7, 7, 7, 7};
    kwrite(place, sent, 4);
    kread(record, place, read, 4);
    EXPECT_EQ(read[3], 4);
    kwrite(place + 2, sent, 4);
    EXPECT_EQ(kread<u16>(record, place + 2), 2);
    kread(record, place + 2, read, 4);
    EXPECT_EQ(read[0], 0);

    const u16 first_word = kread<u16>(record, 0);
    kwrite(0, sent, 1); // no table
    EXPECT_EQ(kread<u16>(record, 0), first_word);
}

TEST(Symbols, PackedAddressesHaveAFourBitArea)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const u32 packed = 12u << 28 | 0x2000;
    const u32 sent = 0x12345678;
    u32 read = 0;
    kwrite_packed(packed, &sent, 1);
    EXPECT_EQ(kread<u32>(record, cnc_address(12, 0x2000)), sent);
    kread_packed(packed, &read, 1);
    EXPECT_EQ(read, sent);

    const u32 first_word = kread<u32>(record, 0);
    kwrite_packed(0, &sent, 1);
    EXPECT_EQ(kread<u32>(record, 0), first_word);
}

TEST(Symbols, ACountIsReadOnceUntilItIsStale)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const CncAddress address = machine.controller.table(CACHED);
    i32 count = -1;
    machine.controller.write<u32>(address, 5);
    EXPECT_EQ(kread_cached(record, address, count), 5);
    machine.controller.write<u32>(address, 6);
    EXPECT_EQ(kread_cached(record, address, count), 5);
    count = -1;
    EXPECT_EQ(kread_cached(record, address, count), 6);
}

} // namespace

} // namespace kalep
