/*
 * Changes bytes in the simulated controller's memory and reads them back through kread, to find
 * which kernel tables the library answers from its own copy. The byte at offset 3 of WISHES picks
 * how the copies are chosen: mode 1 takes a fixed set of symbols, mode 2 follows lists whose
 * addresses and lengths stand at offset 8. Each test sets the mode and its tables before it first
 * calls machine.record(), as later writes do not refresh a copy.
 */
#include "core/link/image.h"

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using simulator::Controller;
using test::Machine;

constexpr u32 WISHES = 292; // the kernel's table of them

void set_mode(Controller& controller, u8 mode)
{
    controller.set<u8>(WISHES, 3, mode);
}

// Changes a byte behind the library's back. What it reads tells whether it has a copy.
bool is_copied(Machine& machine, CncAddress address, u32 bytes = 1)
{
    HandleRecord& record = machine.record();
    Controller& controller = machine.controller;
    // The record is fetched before this, so that a copy made on the way holds the old byte. Adding
    // 1 gives another byte in any case, as 255 wraps to 0.
    const u8 before = controller.read<u8>(address);
    std::vector<u8> read(bytes);
    controller.write<u8>(address, before + 1);
    kread(record, address, read.data(), bytes);
    controller.write<u8>(address, before);
    // Only the first byte is compared, but the length matters: a read that reaches past a copy
    // goes to the controller as a whole and brings the changed byte.
    return read[0] == before;
}

// ---- Mode 1 ------------------------------------------------------------------------------------------

TEST(Image, CopiesAFixedSetOfTables)
{
    Machine machine;
    set_mode(machine.controller, 1);
    // More than the 12000 entries of 8 bytes at which the copy of symbol 46 ends: byte 95999 is
    // still copied, byte 96000 is not.
    machine.controller.set<u32>(WISHES, 4, 13000);
    const struct {
        u32 symbol, offset, bytes;
        bool copied;
    } cases[] = {
        {0, 0, 20, true},
        {0, 16, 4, true},
        {0, 18, 4, false}, // across the end of a copy
        {0, 20, 4, false},
        {0, 24, 32, true},
        {0, 56, 1, false},
        {153, 0, 8, true},
        {166, 0, 32, true},
        {166, 28, 8, false},
        {45, 0, 80000, true},
        {46, 8 * 12000 - 1, 1, true},
        {46, 8 * 12000, 1, false},
        {47, 0, 64, true},
        {42, 2 * 8 * 4 - 1, 1, true},
        {42, 2 * 8 * 4, 1, false},
        {90, 2 * 8 * 4 - 1, 1, true},
        {91, 7, 1, true},
        {91, 8, 1, false},
        {1, 0, 4, false},
    };
    for (const auto& [symbol, offset, bytes, copied] : cases)
        EXPECT_EQ(is_copied(machine, machine.controller.table(symbol, offset), bytes), copied)
            << symbol << ' ' << offset << ' ' << bytes;
}

TEST(Image, LeavesOutWhatIsTooManyOrNegative)
{
    Machine machine;
    set_mode(machine.controller, 1);
    machine.controller.set<i32>(WISHES, 4, -1);
    machine.controller.set<u32>(166, 20, 32); // spindles
    const std::pair<u32, bool> cases[] = {{46, false}, {42, false}, {90, false}, {91, true}};
    for (const auto& [symbol, copied] : cases)
        EXPECT_EQ(is_copied(machine, machine.controller.table(symbol)), copied) << symbol;
}

// ---- Mode 2 ------------------------------------------------------------------------------------------

constexpr CncAddress RECORD_LIST = cnc_address(40, 0);
constexpr CncAddress SYMBOL_LIST = cnc_address(40, 0x8000);

// The lists hold addresses and lengths with their halves exchanged, 0x12345678 as 0x56781234; the
// words at WISHES stay plain.
constexpr u32 swapped(u32 word)
{
    return word << 16 | word >> 16;
}

// Tables that the kernel lists: to be copied, or only with their address.
struct Lists {
    Controller& controller;
    // Each is both the index of the next entry and the length that publish() tells. A test may
    // overwrite them to claim entries that it never wrote.
    u32 records = 0, symbols = 0;

    explicit Lists(Controller& controller) : controller(controller) { set_mode(controller, 2); }
    void copy(u16 symbol, CncAddress address, u32 bytes)
    {
        const CncAddress entry = RECORD_LIST + 12 * records++;
        controller.write<u16>(entry, symbol);
        controller.write<u32>(entry + 4, swapped(address), swapped(bytes));
        publish();
    }
    // These entries have 8 bytes and no length, so the library learns where the table lies but
    // copies nothing.
    void name(u16 symbol, CncAddress address)
    {
        const CncAddress entry = SYMBOL_LIST + 8 * symbols++;
        controller.write<u16>(entry, symbol);
        controller.write<u32>(entry + 4, swapped(address));
        publish();
    }
    void publish() { controller.set<u32>(WISHES, 8, SYMBOL_LIST, symbols, RECORD_LIST, records); }
};

TEST(Image, CopiesTheTablesThatTheKernelLists)
{
    constexpr CncAddress COPIED = cnc_address(56, 0x100), NAMED = cnc_address(56, 0x200);
    Machine machine;
    Controller& controller = machine.controller;
    Lists lists(controller);
    controller.write<u32>(COPIED, 11, 12, 13);
    // A length that is no multiple of 4 is kept to the byte: a read of 10 comes from the copy, one
    // of 11 does not.
    lists.copy(300, COPIED, 10);
    lists.name(301, NAMED);
    lists.copy(342, cnc_address(56, 0x300), 4); // the library knows no such table

    HandleRecord& record = machine.record();
    EXPECT_EQ(kernel_symbol_address(record, 300), COPIED);
    EXPECT_EQ(kernel_symbol_address(record, 301), NAMED);
    EXPECT_EQ(kernel_symbol_address(record, 342), 0u);
    EXPECT_TRUE(is_copied(machine, COPIED, 10));
    EXPECT_FALSE(is_copied(machine, COPIED, 11));
    EXPECT_FALSE(is_copied(machine, NAMED));
    EXPECT_FALSE(is_copied(machine, cnc_address(56, 0x300)));

    const u32 value = 99;
    kwrite(COPIED, &value, 1);
    EXPECT_EQ(controller.read<u32>(COPIED), 99u);
    EXPECT_EQ(kread<u32>(record, COPIED), 11u) << "the copy stays as it was";
}

TEST(Image, CopiesNoMoreThanItHoldsAndTheSimulatorHas)
{
    constexpr CncAddress FIRST = cnc_address(0, 0x10000), SECOND = cnc_address(0, 0xA0000);
    constexpr CncAddress AT_THE_END = cnc_address(16, 0xFFFF0);
    Machine machine;
    Lists lists(machine.controller);
    // From 0xFFFF0 only 16 bytes remain up to 0x100000, so 17 are one too many.
    lists.copy(300, AT_THE_END, 17);
    // Copies take up whole words, so this one leaves 4 bytes: the 5 at SECOND no longer fit, the 4
    // after them do, and then not even 1. A table without room is passed over and does not stop
    // the later ones.
    lists.copy(301, FIRST, IMAGE_DATA_BYTES - 7);
    lists.copy(302, SECOND, 5);
    lists.copy(303, SECOND + 8, 4);
    lists.copy(304, SECOND + 16, 1);
    lists.copy(305, SECOND + 24, 0xFFFFFFFF);
    EXPECT_FALSE(is_copied(machine, AT_THE_END));
    EXPECT_TRUE(is_copied(machine, FIRST));
    EXPECT_TRUE(is_copied(machine, FIRST + IMAGE_DATA_BYTES - 8));
    EXPECT_FALSE(is_copied(machine, SECOND));
    EXPECT_TRUE(is_copied(machine, SECOND + 8)) << "the last word of the image";
    EXPECT_FALSE(is_copied(machine, SECOND + 16));
    EXPECT_FALSE(is_copied(machine, SECOND + 24));
    EXPECT_EQ(kernel_symbol_address(machine.record(), 304), SECOND + 16) << "it is read where it lies";
}

TEST(Image, IgnoresListsThatAreTooLong)
{
    const struct {
        u32 symbols, records;
        bool taken;
    } cases[] = {{128, 170, true}, {129, 170, false}, {128, 171, false}};
    for (const auto& expected : cases) {
        Machine machine;
        Lists lists(machine.controller);
        lists.copy(300, cnc_address(56, 0x100), 4);
        // copy() has published a single record; these counts replace that. A symbol list of 129
        // makes the library ignore the record list too, though 170 is allowed there.
        lists.records = expected.records;
        lists.symbols = expected.symbols;
        lists.publish();
        EXPECT_EQ(is_copied(machine, cnc_address(56, 0x100)), expected.taken);
    }
}

} // namespace

} // namespace kalep
