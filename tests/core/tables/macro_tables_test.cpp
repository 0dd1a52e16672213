#include "core/tables/macro_tables.h"

#include <cmath>
#include <vector>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;
using Doubles = std::vector<f64>;

constexpr u32 MACROS = 83;
constexpr u32 MEMORY = 250; // a table that the library doesn't know: variables lie there

// Values that tell where they were read.
CncAddress fill(Machine& machine, u32 offset, f64 first, u32 count)
{
    for (u32 i = 0; i < count; ++i) machine.controller.set<f64>(MEMORY, offset + 8 * i, first + i);
    return machine.controller.table(MEMORY, offset);
}

struct Reading {
    i32 result;
    Doubles values;
    bool operator==(const Reading&) const = default;
};

Reading read(Machine& machine, u32 start, u32 count, MacroArea area = MacroArea::variables, u32 path = 0)
{
    Doubles values(count, -1);
    const i32 result = read_macro_values_direct(machine.record(), path, area, start, count, values.data());
    values.resize(result == 0 ? count : 0);
    return {result, values};
}

} // namespace

TEST(MacroTables, PathsShareTheFirstVariables)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u32 second = 52; // path
    controller.set<u32>(MACROS, 32, fill(machine, 0, 1000, 100));
    controller.set<u32>(MACROS, second + 32, fill(machine, 0x1000, 2000, 100), 199);
    controller.set<u32>(MACROS, second + 4, 20, 2);
    controller.set<u32>(MACROS, 44, fill(machine, 0x2000, 5000, 10));
    controller.set<u32>(MACROS, second + 44, fill(machine, 0x3000, 6000, 10), 503);

    const Reading from_100 = read(machine, 100, 60, MacroArea::variables, 1);
    ASSERT_EQ(from_100.values.size(), 60u);
    EXPECT_EQ(from_100.values[19], 1019);
    EXPECT_EQ(from_100.values[20], 2020);
    EXPECT_EQ(read(machine, 501, 10, MacroArea::variables, 1), (Reading{0, {5001, 6002, 6003}}));
    EXPECT_EQ(read(machine, 504, 1, MacroArea::variables, 1).result, NOT_FOUND);

    controller.set<u8>(MACROS, second + 13, 0); // only up to #149
    EXPECT_EQ(read(machine, 148, 5, MacroArea::variables, 1), (Reading{0, {2048, 2049}}));
    EXPECT_EQ(read(machine, 150, 1, MacroArea::variables, 1).result, NOT_FOUND);
}

TEST(MacroTables, ExtensionsHaveTablesOfTheirOwn)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(337, 4, fill(machine, 0, 100, 20), 4819);
    EXPECT_EQ(read(machine, 4818, 2), (Reading{0, {118, 119}}));
    EXPECT_EQ(read(machine, 4818, 3).result, TABLE_ABSENT);
    controller.set<u32>(338, 4, fill(machine, 0x100, 200, 50), 4869);
    EXPECT_EQ(read(machine, 4815, 10), (Reading{0, {115, 116, 117, 118, 119, 200, 201, 202, 203, 204}}));
    EXPECT_EQ(read(machine, 4869, 10), (Reading{0, {249}}));

    controller.set<u32>(341, 4, fill(machine, 0x300, 300, 5), 184004);
    EXPECT_EQ(read(machine, 184000, 9), (Reading{0, {300, 301, 302, 303, 304}}));
    controller.set<u32>(229, 4, 1);
    controller.set<u32>(229, 12, fill(machine, 0x400, 400, 5), 98002);
    EXPECT_EQ(read(machine, 98000, 5), (Reading{0, {400, 401, 402}}));

    controller.set<u32>(338, 4, 0, 0); // the path has none
    for (const u32 number : {0u, 34u, 1000u, 4815u, 4820u, 4870u, 186120u, ~0u})
        EXPECT_EQ(read(machine, number, 10).result, NOT_FOUND) << number;
    EXPECT_EQ(read(machine, 1, 0).result, BAD_ARGUMENT);
    controller.set<u8>(MACROS, 12, 0);
    EXPECT_EQ(read(machine, 100, 1).result, TABLE_ABSENT);
}

TEST(MacroTables, LocalVariablesAreScaledAndReadWhole)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const CncAddress locals = controller.get<u32>(MACROS, 20);
    controller.write<f64>(locals + 16 * 29, 12500);
    controller.write<u8>(locals + 16 * 29 + 8, 3);
    EXPECT_EQ(read(machine, 30, 10), (Reading{0, {12.5, 0, 0, 0}}));

    controller.set<u8>(148, 12, 1); // the kernel writes, and then has written
    machine.at_next_sleep([&] {
        controller.write<f64>(locals + 16 * 29, 7000);
        controller.set<u8>(148, 12, 2);
    });
    EXPECT_EQ(read(machine, 30, 1), (Reading{0, {7}}));
    controller.set<u8>(148, 12, 1);
    EXPECT_EQ(read(machine, 30, 1).result, NOT_CONSISTENT);

    EXPECT_EQ(read(machine, 30, 1, MacroArea::other_locals).result, TABLE_ABSENT);
    controller.set<u32>(259, 4, fill(machine, 0, 1, 10));
    EXPECT_EQ(read(machine, 2, 1, MacroArea::other_locals), (Reading{0, {3}})); // nobody writes there
    const Reading none = read(machine, 32, 5, MacroArea::pmacro_locals);
    ASSERT_EQ(none.values.size(), 2u);
    EXPECT_EQ(std::bit_cast<std::uint64_t>(none.values[1]), 0xFFFF'FFFF'FFFF'FFFE);
}

} // namespace kalep
