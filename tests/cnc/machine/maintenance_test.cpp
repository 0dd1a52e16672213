#include <gtest/gtest.h>

#include <cstring>

#include <kalep/maintenance.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

MaintItemRecord item(const char* name, i32 first = 0, i32 second = 0, i32 third = 0, i32 fourth = 0)
{
    MaintItemRecord item{.values = {first, second, third, fourth}};
    std::strcpy(item.name, name);
    return item;
}

} // namespace

TEST(Maintenance, ReadsItemsUpToTheLastOne)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x1061,
                              answer_of<MaintItemRecord>({item("Filter", 1, -2), item("Oil"), item("Fan")}));
    MaintItemRecord items[4] = {{.reserved = {7, 7}}, {}, {}, item("mine")};
    i16 count = 4;
    machine.expect(cnc_rdpm_item(h, 8, &count, items), "1061(8, 3)");
    EXPECT_EQ(count, 3);
    EXPECT_STREQ(items[0].name, "Filter");
    EXPECT_EQ(items[0].values[1], -2);
    EXPECT_EQ(items[0].reserved[1], 7);
    EXPECT_STREQ(items[3].name, "mine");

    // More than was asked for.
    machine.controller.answer(0x105F, answer_of<MaintItemName>({{"A"}, {"B"}, {"C"}}));
    MaintItemName names[3] = {{}, {}, {"mine"}};
    count = 2;
    machine.expect(cnc_rdpm_mcnitem(h, 1, &count, names), "105F(1, 2)");
    EXPECT_EQ(count, 2);
    EXPECT_STREQ(names[1].name, "B");
    EXPECT_STREQ(names[2].name, "mine");

    for (const auto& [first, wanted, result] :
         {std::tuple(0, 1, RC_NUMBER), {11, 1, RC_NUMBER}, {1, 0, RC_LENGTH}}) {
        count = wanted;
        machine.expect(cnc_rdpm_item(h, first, &count, items), "", result);
        machine.expect(cnc_rdpm_mcnitem(h, first, &count, names), "", result);
        machine.expect(cnc_wrpm_mcnitem(h, first, wanted, names), "", result);
        machine.expect(cnc_wrpm_item(h, first, 0, wanted, items), "", result);
        EXPECT_EQ(count, wanted);
    }
}

TEST(Maintenance, ChecksAllItemsBeforeItWritesOne)
{
    constexpr RecordLayout ITEM = "t62 2*x8 4*i32"_record;
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2085, {});
    machine.controller.answer(0x2084, {});
    const MaintItemRecord good[] = {item("Filter", 1, 2, 3, -4), item("Oil")};
    machine.expect(cnc_wrpm_item(h, 3, 0xFFFF, 2, good), "2085(3, -1, 2) Filter 1 2 3 -4 Oil 0 0 0 0", ITEM);
    machine.expect(cnc_wrpm_item(h, 10, 0, 2, good), "2085(10, -1, 1)   0 0 0 0; 2085(10, 1, 1)  0 0 0 0",
                   ITEM);

    MaintItemRecord endless = item("");
    std::memset(endless.name, 'x', sizeof endless.name);
    const struct {
        u16 kind;
        MaintItemRecord second;
        i16 field; // 0: it is written
    } cases[] = {
        {1, item(""), 1},
        {1, endless, 1},
        {3, item("", 0, -1), 3},
        {4, item("", 0, 0, -1), 4},
        {3, item("", 0, 0, -1), 0},
        {0xFFFF, item("a", 0, 0, -1), 4},
        {2, item("", 0, -1, -1), 0},
    };
    for (const auto& [kind, second, field] : cases) {
        const MaintItemRecord items[] = {item("good"), second};
        EXPECT_EQ(cnc_wrpm_item(h, 3, kind, 2, items), field ? RC_DATA : RC_OK);
        EXPECT_EQ(machine.posted().empty(), field != 0);
        if (!field) continue;
        EXPECT_EQ(machine.record().detail_error, field);
        EXPECT_EQ(machine.record().detail_error2, 4);
    }

    MaintItemName names[] = {{""}, {"B"}};
    EXPECT_EQ(cnc_wrpm_mcnitem(h, 1, 2, names), RC_OK);
    EXPECT_NE(machine.posted(), "");
    std::memset(names[1].name, 'x', sizeof names[1].name);
    machine.expect(cnc_wrpm_mcnitem(h, 1, 2, names), "", RC_DATA);
}

TEST(Maintenance, SavesAndClearsItsData)
{
    Machine machine;
    for (const u16 command : {0x2134, 0x2135}) machine.controller.answer(command, {});
    machine.expect(cnc_save_maint(machine.handle()), "2134()");
    machine.expect(cnc_clear_maint(machine.handle()), "2135()");
}
