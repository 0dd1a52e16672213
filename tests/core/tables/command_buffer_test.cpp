#include "core/tables/command_buffer.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 MILL_BUFFER = 66, LATHE_BUFFER = 67, VALUE_LAYOUT = 54, PATHS = 40, SECOND_LETTERS = 325;

std::vector<CmdBufferItem> read_items(HandleRecord& record, u32 path, u32 room)
{
    std::vector<CmdBufferItem> items(room);
    u32 count = 7;
    EXPECT_EQ(read_cmd_buffer_items(record, path, items, count), 0);
    EXPECT_LE(count, room);
    items.resize(count);
    return items;
}

TEST(CommandBuffer, TellsAddressesOfTheSameLetterApart)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Controller& controller = machine.controller;
    // The address with value 31 is the first of three that the kernel may change.
    controller.set<u32>(MILL_BUFFER, 0, 8, 31, 'M', 20, 'M', 21, 'X', 31, 'M', 32, 'Y', 33, 'M', 22, 'F', 23,
                        'F', 31);
    const CncAddress first = controller.table(MILL_BUFFER, 8);

    struct Item {
        char letter;
        i32 number;
        char second_letter = 0;
        u32 place = 0; // of those that may change
    };
    const std::pair<i32, Item> cases[] = {
        {0, {'X', 1, 0, 2}},
        {'B', {'X', 'B', 'B', 2}},
    };
    for (const auto& [second_letter, changed] : cases) {
        if (second_letter) controller.set<u32>(SECOND_LETTERS, 0, second_letter);
        const Item expected[] = {{'M', 0},       {'M', 2}, changed,  {'M', 6, 0, 3},
                                 {'Y', 7, 0, 4}, {'M', 3}, {'F', 0}, {'F', 8, 0, 7}};
        const std::vector<CmdBufferItem> items = read_items(record, 0, 20);
        ASSERT_EQ(items.size(), std::size(expected));
        for (u32 i = 0; i < items.size(); ++i) {
            SCOPED_TRACE(i);
            EXPECT_EQ(items[i].letter, expected[i].letter);
            EXPECT_EQ(items[i].second_letter, expected[i].second_letter);
            EXPECT_EQ(items[i].number, expected[i].number);
            EXPECT_EQ(items[i].value_index, controller.read<u32>(first + 8 * i + 4));
            EXPECT_EQ(items[i].address, expected[i].place ? first + 8 * expected[i].place : 0);
        }
    }
    EXPECT_EQ(read_items(record, 0, 3).size(), 3u);
}

TEST(CommandBuffer, HoldsItsCountToItsRow)
{
    Machine machine;
    machine.controller.set<u32>(MILL_BUFFER, 0, 1000);
    machine.controller.set<u32>(LATHE_BUFFER, 160, 1000);
    EXPECT_EQ(read_items(machine.record(), 0, 50).size(), 20u);
    EXPECT_EQ(read_items(machine.record(), 1, 50).size(), 19u);
}

TEST(CommandBuffer, KnowsWhereTheValuesOfOAndNLie)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(VALUE_LAYOUT, 68 + 12, 8);
    controller.set<u32>(VALUE_LAYOUT, 68 + 24, 16);
    controller.set<u32>(VALUE_LAYOUT, 68 + 64, 0x1000);

    u32 offsets[2] = {7, 7};
    controller.set<u32>(LATHE_BUFFER, 160, 3, 0, 'N', 5, 'X', 1, 'P', 3);
    EXPECT_EQ(read_cmd_on_numbers(record, 1, offsets), TABLE_ABSENT) << "no O";
    EXPECT_EQ(offsets[0], 7u);
    controller.set<u32>(LATHE_BUFFER, 160 + 24, 'O');
    EXPECT_EQ(read_cmd_on_numbers(record, 1, offsets), 0);
    EXPECT_EQ(offsets[0], 0x1000u + 8 + 3 * 16);
    EXPECT_EQ(offsets[1], 0x1000u + 8 + 5 * 16);
}

// The letters are those of this moment. The addresses are read anew when the path has changed between mill
// and lathe, and all of them come back after a shorter block.
TEST(CommandBuffer, IsRememberedByItsNode)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{9820, simulator::BYTE, {0x40}}});
    controller.answer(0x0012, simulator::answer_of<u32>({10})); // with the parameter: the path can change
    controller.set<u32>(MILL_BUFFER, 4, 1);                     // N and the next two may change
    controller.set<u32>(LATHE_BUFFER, 0, 2);
    HandleRecord& record = machine.record();
    const u32 all = simulator::PROGRAM_ADDRESSES.size();

    EXPECT_EQ(current_cmd_items(record, 0).count, all);
    controller.set<u32>(SECOND_LETTERS, 0, 'A');
    controller.set<u32>(MILL_BUFFER, 16, 'B');
    const CmdBufferItem item = current_cmd_items(record, 0).items[1];
    EXPECT_EQ(item.letter, 'B');
    EXPECT_EQ(item.second_letter, 'A');
    EXPECT_EQ(item.number, 'A');
    controller.set<u32>(SECOND_LETTERS, 0, 0);
    EXPECT_EQ(current_cmd_items(record, 0).items[1].number, 1);

    controller.set<u32>(MILL_BUFFER, 16, 'N');
    controller.set_value({}, 'N', 30);
    i32 value = 0;
    for (const u32 kind : {0, 1}) {
        controller.set<u32>(PATHS, 0, kind);
        EXPECT_EQ(current_cmd_items(record, 0).count, kind ? all : 2u);
        EXPECT_EQ(read_on_value(record, 0, OnAddress::n, value), 0);
        EXPECT_EQ(value, 30);
    }
    controller.set<u32>(PATHS, 0, 0);
    controller.set<u32>(LATHE_BUFFER, 0, 1);
    EXPECT_EQ(read_on_value(record, 0, OnAddress::n, value), TABLE_ABSENT) << "no N";
}

} // namespace

} // namespace kalep
