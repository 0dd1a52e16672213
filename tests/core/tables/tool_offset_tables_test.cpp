#include "core/tables/tool_offset_tables.h"

#include <cmath>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(ToolOffsetTables, LayoutsWithoutTheirUnusedWords)
{
    Machine machine;
    machine.controller.remove_table(120);
    HandleRecord& record = machine.record();
    ToolOffsetLayout layout{}, background{};
    EXPECT_EQ(read_tofs_layout_table_bg(record, background), TABLE_ABSENT);
    machine.controller.set<u32>(79, 0, 800, 1000, 99, 8, 64, 100);
    machine.controller.set<u32>(79, 4 + 20 * 11, 2000, 99, 1, 32, 50);
    machine.controller.set<u32>(120, 4, 3000);
    EXPECT_EQ(read_tofs_layout_table(record, layout), 0);
    EXPECT_EQ(layout.group_stride, 800u);
    EXPECT_EQ(layout.rows[0].base, 1000u);
    EXPECT_EQ(layout.rows[0].element_size, 8u);
    EXPECT_EQ(layout.rows[0].number_stride, 64u);
    EXPECT_EQ(layout.rows[0].per_group, 100u);
    EXPECT_EQ(layout.rows[11].base, 2000u);
    EXPECT_EQ(layout.rows[11].per_group, 50u);
    EXPECT_EQ(read_tofs_layout_table_bg(record, background), 0);
    EXPECT_EQ(background.rows[0].base, 3000u);
}

TEST(ToolOffsetTables, WhatAPathUses)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Controller& controller = machine.controller;
    constexpr u32 PATH = 1, ROW = 140;
    controller.set<u32>(17, 12 * PATH, 1, 400, 3);
    controller.set<u32>(80, 0, 700);
    controller.set<u32>(80, ROW * PATH, 100, 50, 0);
    controller.set<u8>(80, ROW * PATH + 12 + 4 * 7, 1, 11, 0x34, 0x12);
    controller.set<u8>(80, ROW * PATH + 12 + 4 * 31, 0, 5, 6, 7); // not present

    ToolOffsetPathDescriptor descriptor{};
    EXPECT_EQ(load_path_offset_layout(record, PATH, descriptor), 0);
    EXPECT_EQ(descriptor.inch_address, controller.table(40, 56 * PATH + 20));
    EXPECT_EQ(descriptor.decimals_address, controller.table(17, 12 * PATH + 8));
    EXPECT_EQ(descriptor.max_number, 400u);
    EXPECT_EQ(descriptor.slot_base, 100u);
    EXPECT_EQ(descriptor.split, 50u);
    EXPECT_EQ(descriptor.low_slot_base, 700u);
    EXPECT_EQ(descriptor.items[7].present, 1);
    EXPECT_EQ(descriptor.items[7].layout_row, 11);
    EXPECT_EQ(descriptor.items[7].position, 0x1234);
    EXPECT_EQ(descriptor.items[31].layout_row, 0);

    controller.set<u32>(80, ROW * PATH + 4, 50, 15); // no such path
    EXPECT_EQ(load_path_offset_layout(record, PATH, descriptor), 0);
    EXPECT_EQ(descriptor.low_slot_base, 100u);
    controller.set<u32>(80, ROW * PATH + 4, 0, 0);
    EXPECT_EQ(load_path_offset_layout(record, PATH, descriptor), 0);
    EXPECT_EQ(descriptor.low_slot_base, 100u);
}

TEST(OffsetReader, ShowsWholeUnitsOfTheLastDecimalPlace)
{
    const struct {
        u32 inch, decimals;
        f64 stored;
        i32 shown;
    } cases[] = {
        {0, 3, 125, 3},        {0, 3, -125, -3},        {0, 3, 124.9, 2},        {0, 3, 0, 0},
        {1, 4, 127 * 5, 5},    {0, 3, 1e12, 9999999},   {0, 3, -1e12, -9999999}, {0, 2, 1e12, 999999},
        {1, 3, 1e12, 999999},  {0, 4, 1e12, 99999999},  {0, 5, 1e12, 999999999}, {1, 7, 1e12, 999999999},
        {0, 7, 1e12, 9999999}, {0, 3, std::nan(""), 0},
    };
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const ToolOffsetPathDescriptor path{.inch_address = controller.table(40, 20),
                                        .decimals_address = controller.table(17, 8)};
    const CncAddress value = controller.table(138);
    for (const auto& c : cases) {
        controller.write<u32>(path.inch_address, c.inch);
        controller.write<u32>(path.decimals_address, c.decimals);
        controller.write<f64>(value, c.stored);
        OffsetReader reader(paged_reader_init(machine.record()), path);
        EXPECT_EQ(reader.read(value, 8), (ValuePair{c.shown, static_cast<i32>(c.decimals)})) << c.stored;
    }
    controller.write<u8>(value, 200);
    EXPECT_EQ(OffsetReader(paged_reader_init(machine.record()), path).read(value, 1), (ValuePair{200, 0}));
}

// Slots lie in groups, and some paths have their first offsets in the slots of another.
TEST(ToolOffsetItems, LieInTheirSlots)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    HandleRecord& record = machine.record();
    const CncAddress base = controller.table(138);
    ToolOffsetLayout& layout = record.node_work_area->config.tofs_layout;
    layout = {.group_stride = 100, .rows = {{base, 1, 10, 3}, {base, 1, 10, 0}}};
    ToolOffsetPathDescriptor& path = record.node_work_area->paths[0].tofs_path_desc;
    path.max_number = 4;
    path.slot_base = 11;
    path.split = 2;
    path.low_slot_base = 101;
    path.items[0] = path.items[19] = {1, 0, 5};
    path.items[1] = {1, 1, 5};
    path.items[2] = {1, 12, 5};
    path.items[3] = {0, 0, 5};
    u8 value = 0;
    for (const u32 place : {3315, 3325, 405, 415}) controller.write<u8>(base + place, ++value); // of 1 to 4
    controller.write<u8>(base + 325, 9);                                                        // behind them

    ValuePair values[5] = {{}, {}, {}, {}, {-1, -1}};
    EXPECT_EQ(read_tofs_items(record, 0, false, 1, values), 0);
    for (i32 i = 0; i < 4; ++i) EXPECT_EQ(values[i], (ValuePair{i + 1, 0}));
    EXPECT_EQ(values[4], (ValuePair{-1, -1}));

    for (const u32 number : {0, 5}) EXPECT_EQ(read_tofs_items(record, 0, false, number, values), NOT_FOUND);
    for (const u32 item : {1, 2}) EXPECT_EQ(read_tofs_items(record, item, false, 1, values), TABLE_ABSENT);
    for (const u32 item : {3, 32})
        EXPECT_EQ(read_tofs_items(record, item, false, 1, values), INDEX_OUT_OF_RANGE);

    // Second copies
    controller.set<u16>(170, 0, 0, 0, 0, 10);
    EXPECT_EQ(read_tofs_items(record, 19, true, 3, std::span(values, 1)), 0);
    EXPECT_EQ(values[0].value, 4);
    EXPECT_EQ(read_tofs_items(record, 0, true, 3, values), INDEX_OUT_OF_RANGE);
    controller.set<u16>(170, 6, 0xFFFF);
    EXPECT_EQ(read_tofs_items(record, 19, true, 3, values), TABLE_ABSENT);
}

} // namespace

} // namespace kalep
