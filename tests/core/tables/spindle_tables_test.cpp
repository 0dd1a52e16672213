#include "core/tables/spindle_tables.h"

#include <string_view>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u32 PATH = 1;

TEST(SpindleTables, WhereASpindleIs)
{
    Machine machine;
    HandleRecord& record = machine.record();
    i32 index = 7, path = 7;
    machine.controller.set<i32>(40, 56 * PATH + 28, 0, 0); // the first path's spindle
    EXPECT_EQ(active_spindle_checked(record, PATH, index, path), 0);
    EXPECT_EQ(index, 0);
    EXPECT_EQ(path, 0);
    machine.controller.set<i32>(40, 56 * PATH + 28, 1, 0);
    EXPECT_EQ(active_spindle_checked(record, PATH, index, path), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(index, 0);

    machine.controller.set<u32>(0, 16, 2);
    EXPECT_EQ(locate_node_spindle(record, 1, path, index), 0);
    EXPECT_EQ(path, 1);
    EXPECT_EQ(index, 0);
    EXPECT_EQ(locate_node_spindle(record, 2, path, index), TABLE_ABSENT);
}

TEST(SpindleTables, OnlySynchronisedSpindlesHaveAPartner)
{
    Machine machine;
    HandleRecord& record = machine.record();
    i32 partner = 7;
    EXPECT_EQ(read_spindle_sync_partner(record, 1, partner), TABLE_ABSENT);
    EXPECT_EQ(partner, -1);
    machine.controller.set<i32>(3, 8, 5, 0);
    machine.controller.set<u32>(30, 4, 2);
    EXPECT_EQ(read_spindle_sync_partner(record, 1, partner), 0);
    EXPECT_EQ(partner, -1);
    machine.controller.set<u32>(30, 4, 3);
    EXPECT_EQ(read_spindle_sync_partner(record, 1, partner), 0);
    EXPECT_EQ(partner, 0);
}

TEST(SpindleTables, ASignalChoosesTheName)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u32>(77, 36 + 4, 2, 3);
    machine.controller.set_text(77, 36 + 20, "S1......MILL");
    KernelName name;
    EXPECT_EQ(read_spindle_name(record, PATH, 0, name), 0);
    EXPECT_EQ(std::string_view(name.text), "S1");
    machine.controller.set<u8>(35, 8 + 5, 2);
    EXPECT_EQ(read_spindle_name(record, PATH, 0, name), 0);
    EXPECT_EQ(name.length, 3u);
    EXPECT_EQ(std::string_view(name.text), "MILL"); // with the byte that fills the word
}

TEST(SpindleTables, SmrtlmItemsStandInATableOfTheirOwn)
{
    Machine machine;
    machine.controller.set<u32>(336, 4, machine.controller.table(337));
    machine.controller.set<u32>(337, 96 + 8 * 11, 70000, 0x00020001);
    SmrtlmItem items[12];
    EXPECT_EQ(read_smrtlm_spindle_data(machine.record(), PATH, 0, items), 0);
    EXPECT_EQ(items[11].value, 70000u);
    EXPECT_EQ(items[11].words[1], 2);
    EXPECT_EQ(read_smrtlm_spindle_data(machine.record(), PATH, 1, items), INDEX_OUT_OF_RANGE);
}

} // namespace

} // namespace kalep
