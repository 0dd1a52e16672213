#include "core/tables/diagnosis_tables.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(DiagnosisTables, TheNextNumberFromARowOn)
{
    Machine machine;
    constexpr u32 NUMBERS[] = {0, 200, 308, 4900};
    machine.controller.set<u32>(68, 0, std::size(NUMBERS));
    for (u32 row = 0; row < std::size(NUMBERS); ++row)
        machine.controller.set<u32>(68, 28 + 72 * row, NUMBERS[row]);

    const struct {
        u32 number, row;
        i32 result, found;
        u32 found_row;
    } cases[] = {
        {0, 0, 0, 0, 0},       {1, 0, 0, 200, 1},           {200, 1, 0, 200, 1},      {200, 2, 0, 308, 2},
        {4900, 0, 0, 4900, 3}, {4901, 0, NOT_FOUND, -1, 7}, {0, 4, NOT_FOUND, -1, 7},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.number << " from row " << expected.row);
        DiagDescriptor descriptor{.number = 7, .row = 7};
        EXPECT_EQ(find_diag_descriptor(machine.record(), expected.number, expected.row, descriptor),
                  expected.result);
        EXPECT_EQ(descriptor.number, expected.found);
        EXPECT_EQ(descriptor.row, expected.found_row);
    }
}

// Whether a controller names the number behind a row first, or the one before it, shows in the numbers.
TEST(DiagnosisTables, NameTheirNeighboursInEitherOrder)
{
    constexpr u32 NUMBERS[] = {0, 200, 308, 4900}, ROWS = std::size(NUMBERS);
    for (const bool previous_first : {false, true}) {
        SCOPED_TRACE(previous_first);
        Machine machine;
        machine.controller.set<u32>(68, 0, ROWS);
        for (u32 row = 0; row < ROWS; ++row) {
            const u32 next = NUMBERS[(row + 1) % ROWS], previous = NUMBERS[(row + ROWS - 1) % ROWS];
            machine.controller.set<u32>(68, 28 + 72 * row, NUMBERS[row], previous_first ? previous : next,
                                        previous_first ? next : previous);
        }
        for (u32 row = 0; row < ROWS; ++row) {
            DiagDescriptor descriptor;
            EXPECT_EQ(find_diag_descriptor(machine.record(), NUMBERS[row], row, descriptor), 0);
            EXPECT_EQ(descriptor.next, NUMBERS[(row + 1) % ROWS]);
            EXPECT_EQ(descriptor.previous, NUMBERS[(row + ROWS - 1) % ROWS]);
        }
    }
}

TEST(DiagnosisTables, WhatADiagnosisIs)
{
    Machine machine;
    const struct {
        u8 code;
        u32 flags;
        u16 type, group4, group5;
    } cases[] = {
        {0, 0, 4, 0, 0},  {1, 1, 3, 1, 1},  {2, 2, 3, 2, 0},   {3, 4, 2, 4, 1},          {4, 8, 2, 0, 2},
        {5, 16, 1, 8, 1}, {6, 32, 1, 0, 4}, {7, 63, 0, 15, 6}, {8, 0xFFFFFFC0, 5, 0, 0}, {9, 0, 4, 0, 0},
    };
    machine.controller.set<u32>(68, 0, 1);
    machine.controller.set<u32>(68, 28, 308, 309, 200);
    for (const auto& expected : cases) {
        SCOPED_TRACE(int{expected.code});
        machine.controller.set<u8>(68, 28 + 49, 3, expected.code, 2);
        machine.controller.set<u32>(68, 28 + 52, expected.flags);
        DiagDescriptor descriptor;
        EXPECT_EQ(find_diag_descriptor(machine.record(), 0, 0, descriptor), 0);
        EXPECT_EQ(descriptor.next, 309u);
        EXPECT_EQ(descriptor.previous, 200u);
        EXPECT_EQ(descriptor.type, expected.type);
        EXPECT_EQ(descriptor.axis_kind, 2);
        EXPECT_EQ(descriptor.group2, 3);
        EXPECT_EQ(descriptor.group4, expected.group4);
        EXPECT_EQ(descriptor.group5, expected.group5);
    }
}

} // namespace

} // namespace kalep
