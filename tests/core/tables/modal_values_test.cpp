#include "core/tables/modal_values.h"

#include <string>

#include "core/tables/gcode_tables.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr ModalSet SETS[] = {ModalSet::foreground, ModalSet::background};

// Each block has tables of its own, in both sets.
TEST(ModalValues, StayInForceBlockByBlock)
{
    Machine machine;
    for (const ModalSet set : SETS)
        for (const u32 path : {0, 1})
            for (const u32 block : {0, 1, 2, 3}) {
                const i32 id = 100 * path + 10 * block + static_cast<i32>(set);
                const simulator::ProgramBlock programmed{path, block, set == ModalSet::background};
                machine.controller.keep_value(programmed, "G", 1);
                machine.controller.keep_value(programmed, "F", id);
                machine.controller.set_value(programmed, 'T', id);
            }
    for (const ModalSet set : SETS)
        for (const u32 path : {0, 1})
            for (const i32 block : {0, 1, 2, 3}) {
                const i32 id = 100 * path + 10 * block + static_cast<i32>(set);
                ModalValueItem values[5];
                u32 count;
                EXPECT_EQ(read_modal_value_table(machine.record(), set, path, block, values, count), 0);
                ASSERT_EQ(count, 1u);
                EXPECT_EQ(values[0].value, id);
                const CmdBufferItem item{.letter = 'T', .value_index = 4};
                EXPECT_EQ(read_item_values(machine.record(), set, path, block, {&item, 1}, values, count), 0);
                EXPECT_EQ(values[0].value, id);
            }
}

TEST(ModalValues, LeaveOutAddressesThatDoNotCount)
{
    constexpr u32 LAYOUTS[] = {54, 111}, SEVERAL_M_CODES = 61;
    Machine machine;
    HandleRecord& record = machine.record();
    const CmdBufferItem items[] = {{.letter = 'M', .number = 2},
                                   {.letter = 'B', .number = 6},
                                   {.letter = 255, .number = 1},
                                   {.letter = 'B', .number = 1},
                                   {.letter = 'L'}};
    const struct {
        ModalSet set;
        u8 several_m_codes;
        const char* letters;
    } cases[] = {{SETS[0], 0, "BBL"}, {SETS[0], 1, "MBBL"}, {SETS[1], 0, "BL"}, {SETS[1], 1, "MBBL"}};
    for (const auto& [set, several_m_codes, letters] : cases) {
        machine.controller.set<u8>(LAYOUTS[static_cast<u8>(set)], SEVERAL_M_CODES, several_m_codes);
        ModalValueItem values[std::size(items)];
        u32 count;
        EXPECT_EQ(read_item_values(record, set, 0, 1, items, values, count), 0);
        std::string read;
        for (u32 i = 0; i < count; ++i) read += static_cast<char>(values[i].letter);
        EXPECT_EQ(read, letters);
        EXPECT_EQ(read_item_values(record, set, 0, 1, {items + 2, 1}, values, count), NOT_FOUND);
    }
}

// 8 marks a value or a G code of the current block.
TEST(ModalValues, AreMarked)
{
    Machine machine;
    machine.controller.set<u8>(104, 80 + 2, 1);
    machine.controller.set<u8>(104, 80 + 50 + 4, 1);
    for (const i32 block : {0, 1, 2}) {
        ModalValueItem value[1];
        GCodeItem code[1];
        u32 count;
        const CmdBufferItem item{.letter = 'T', .value_index = 4};
        EXPECT_EQ(read_item_values(machine.record(), SETS[0], 1, block, {&item, 1}, value, count), 0);
        EXPECT_EQ(read_gcode_table(machine.record(), SETS[0], 1, block, 2, code, count), 0);
        EXPECT_EQ(value[0].flags, block == 1 ? 8u : 0u);
        EXPECT_EQ(code[0].flags, block == 1 ? 8u : 0u);
    }
}

TEST(ModalValues, OfAxesWithLongNames)
{
    constexpr u32 NAMES = 44;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(NAMES, 0, 2, 1); // X has 2 characters, Y only the first of its 2, Z all 5
    controller.set_text(NAMES, 8, "X1");
    controller.set<u32>(NAMES, 16, 2, 0);
    controller.set_text(NAMES, 24, "Y1");
    controller.set<u32>(NAMES, 32, 5, 1);
    controller.set_text(NAMES, 40, "ZMAIN");
    for (const auto& [name, value] : {std::pair("X", 1), std::pair("X1", 2), std::pair("Y", 3),
                                      std::pair("Y1", 4), std::pair("ZMAIN", 5), std::pair("X1", 6)})
        controller.keep_value({}, name, value);

    ModalValueItem values[3];
    u32 count;
    EXPECT_EQ(read_axis_modal_values(machine.record(), SETS[0], 0, 1, -1, values, count), 0);
    ASSERT_EQ(count, 3u);
    EXPECT_EQ(values[0].value, 6) << "the last one holds";
    EXPECT_EQ(values[1].value, 3);
    EXPECT_EQ(values[2].value, 5);
    EXPECT_EQ(read_axis_modal_values(machine.record(), SETS[0], 0, 1, -1, {values, 2}, count), BAD_ARGUMENT);
    EXPECT_EQ(read_axis_modal_values(machine.record(), SETS[0], 0, 1, 3, values, count), NOT_FOUND);
}

TEST(ModalValues, HoldCountsToTheirTables)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(64, 4, 0xFFFFFFFF);
    machine.controller.set<u32>(55, 0, 0xFFFFFFFF);
    std::vector<ModalValueItem> values(100);
    std::vector<GCodeItem> codes(100);
    u32 count;
    EXPECT_EQ(read_modal_value_table(record, SETS[0], 0, 1, values, count), 0);
    EXPECT_EQ(count, MAX_MODAL_VALUES);
    EXPECT_EQ(read_gcode_table(record, SETS[0], 0, 1, -1, codes, count), 0);
    EXPECT_EQ(count, MAX_GCODE_GROUPS - 1); // one is missing
    EXPECT_EQ(read_gcode_table(record, SETS[0], 0, 1, 50, codes, count), NOT_FOUND);
    EXPECT_EQ(read_gcode_table(record, SETS[0], 0, 4, -1, codes, count), INDEX_OUT_OF_RANGE);
}

} // namespace

} // namespace kalep
