#include <kalep/pmc_data.h>

#include <memory>

#include <kalep/pmc.h>

#include "pmc/data/data.h"
#include "support/pmc_machine.h"

using namespace kalep;
using simulator::answer_of;
using test::details;
using test::Details;
using test::divide;
using test::host::Bytes;

namespace
{

struct PmcDataFunctions : test::PmcMachine {
};
struct PmcDataOfTheSecondPath : test::SecondPmc {
};

} // namespace

TEST_F(PmcDataFunctions, DivideTablesIntoGroups)
{
    divide(h, pmc_wrcntldata, {{0, 10}, {1, 20}, {2, 40}, {3, 1}});
    u16 count = 0;
    EXPECT_EQ(pmc_rdcntlgrp(h, &count), RC_OK);
    EXPECT_EQ(count, 4);

    PmcDataGroups read{};
    EXPECT_EQ(pmc_rdcntldata(h, 3, 10, 6 + 8 * 8, &read), RC_OK);
    EXPECT_EQ(read.last, 4);
    EXPECT_EQ(read.groups[1].address, 70);
    EXPECT_EQ(pmc_rdcntldata(h, 3, 10, 6 + 7 * 8, &read), RC_LENGTH);
    EXPECT_EQ(pmc_rdcntldata(h, 0, 1, sizeof read, &read), RC_NUMBER);

    // Two new ones, before the second.
    const u32 editor = request(5, 16);
    const u32 reserved = pmc.read<u32>(pmc.path_directories[0] + 8) + 2 + 8 + 6; // bytes of the second one
    pmc.write<u16>(reserved, 7);
    const PmcDataGroup added[2] = {{.parameter = 2, .size = 5, .address = 100}, {.size = 5, .address = 105}};
    EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 1, 2, added, 1), RC_OK);
    PmcDataGroup all[6];
    EXPECT_EQ(pmc_read_data_table_group_data(h, 0, 0, 6, all), RC_OK);
    EXPECT_EQ(all[1].parameter, 2);
    EXPECT_EQ(all[1].address, 100);
    EXPECT_EQ(all[3].address, 10);
    EXPECT_EQ(all[5].type, 3);
    EXPECT_EQ(pmc.read<u16>(reserved), 7);
    EXPECT_EQ(pmc.read<u16>(reserved + 2 * 8), 0);
    EXPECT_EQ(pmc_read_data_table_group_data(h, 0, 0, 7, all), RC_NUMBER);
    EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 7, 1, added, 1), RC_NUMBER); // would leave a gap
    EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 9, 2, added, 0), RC_NUMBER); // there are 10 at most
    for (const i32 count : {-1, 101}) // more than a call can have
        EXPECT_EQ(pmc_write_data_table_group_data(h, editor, 0, count, added, 0), RC_NUMBER);
    EXPECT_EQ(pmc_delete_data_table_group_data(h, editor, 5, 2), RC_NUMBER);
    EXPECT_EQ(pmc_delete_data_table_group_data(h, editor, 1, 2), RC_OK);
    u32 groups = 0;
    EXPECT_EQ(pmc_get_data_table_group_count(h, 0, &groups), RC_OK);
    EXPECT_EQ(groups, 4u);
    EXPECT_EQ(pmc_delete_data_table_group_data(h, 0, 1, 2), RC_PMC_CODE_19);

    EXPECT_EQ(pmc_wrcntlgrp(h, 0), RC_DATA);
    EXPECT_EQ(pmc_set_data_table_group_count(h, editor, 0), RC_NUMBER);
}

TEST_F(PmcDataFunctions, DivideExtraRelaysForThemselves)
{
    divide(h, pmc_wrcntldata, {{0, 10}});
    divide(h, pmc_wrcntlexrelay, {{0, 10}, {1, 20}, {2, 40}});
    u16 count = 0;
    EXPECT_EQ(pmc_rdcntl_exrelay_grp(h, &count), RC_OK);
    EXPECT_EQ(count, 3);
    PmcDataGroups read{};
    EXPECT_EQ(pmc_rdcntlexrelay(h, 2, 9, sizeof read, &read), RC_OK);
    EXPECT_EQ(read.last, 3);
    EXPECT_EQ(read.groups[1].address, 30);

    const u32 editor = request(5, PMC_EXTRA_RELAYS), data_editor = request(5, PMC_DATA_TABLE); // 100, 101
    PmcDataGroup added{.size = 5, .address = 8000}; // there are as many
    EXPECT_EQ(pmc_write_extra_relay_group_data(h, editor, 1, 1, &added, 1), RC_DATA);
    EXPECT_EQ(details(h), Details(4, 1));
    added.address = 7995;
    EXPECT_EQ(pmc_write_extra_relay_group_data(h, data_editor, 1, 1, &added, 1), RC_PMC_CODE_19);
    EXPECT_EQ(pmc_write_extra_relay_group_data(h, editor, 1, 1, &added, 1), RC_OK);
    EXPECT_EQ(pmc_delete_extra_relay_group_data(h, editor, 2, 1), RC_OK);
    PmcDataGroup all[3];
    EXPECT_EQ(pmc_read_extra_relay_group_data(h, editor, 0, 3, all), RC_OK);
    EXPECT_EQ(all[1].address, 7995);
    EXPECT_EQ(all[2].address, 30);

    u32 groups = 0;
    EXPECT_EQ(pmc_get_extra_relay_max_group_count(h, &groups), RC_OK);
    EXPECT_EQ(groups, 5u);
    EXPECT_EQ(pmc_set_extra_relay_group_count(h, editor, 6), RC_NUMBER);
    EXPECT_EQ(pmc_set_extra_relay_group_count(h, editor, 5), RC_OK);
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, 0, &groups), RC_OK);
    EXPECT_EQ(groups, 5u);
    EXPECT_EQ(pmc_wrcntl_exrelay_grp(h, 6), RC_DATA);
    EXPECT_EQ(pmc_wrcntl_exrelay_grp(h, 2), RC_OK);
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, editor, &groups), RC_OK);
    EXPECT_EQ(groups, 2u);
    pmc.object_status(0, 10) = 1; // somebody changes them
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, 0, &groups), RC_REJECTED);

    EXPECT_EQ(pmc_get_data_table_max_group_count(h, &groups), RC_OK);
    EXPECT_EQ(groups, 10u);
    EXPECT_EQ(pmc_get_data_table_group_count(h, 0, &groups), RC_OK);
    EXPECT_EQ(groups, 1u);

    pmc.answer_unknown({});
    machine.posted();
    machine.expect(pmc_initialize_extra_relay_group(h, editor), "PMC A9(0, 100)");
    machine.expect(pmc_initialize_data_table_group(h, data_editor), "PMC 0C(0, 101)");
    machine.expect(pmc_initialize_data_table_group(h, editor), "", RC_PMC_CODE_19);
}

TEST(PmcDataTables, MayHaveSeveralAreas)
{
    test::Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    PmcAreaEntry& first = *std::ranges::find(pmc.areas, 'D', &PmcAreaEntry::letter);
    first.size = 1000;
    PmcAreaEntry second{};
    second.letter = 'D';
    second.letter_start = 1000;
    second.size = 500;
    pmc.areas.push_back(second);
    pmc.publish();
    const u16 h = machine.handle();
    PmcDataGroups groups{.first = 1, .last = 1, .groups = {{.size = 300, .address = 1200}}};
    EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &groups), RC_OK);
    groups.groups[0].size = 301;
    EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &groups), RC_DATA);
}

TEST(PmcExtraRelays, AreNotDividedOnEveryPmc)
{
    test::Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    pmc.item(pmc.path_directories[0], 7) = {};
    const u16 h = machine.handle();
    u16 count;
    u32 groups;
    PmcDataGroups read{};
    EXPECT_EQ(pmc_rdcntl_exrelay_grp(h, &count), RC_UNKNOWN);
    EXPECT_EQ(pmc_wrcntl_exrelay_grp(h, 1), RC_UNKNOWN);
    EXPECT_EQ(pmc_rdcntlexrelay(h, 1, 1, sizeof read, &read), RC_UNKNOWN);
    EXPECT_EQ(pmc_get_extra_relay_group_count(h, 0, &groups), RC_UNKNOWN);
    EXPECT_EQ(pmc_read_extra_relay_group_data(h, 0, 0, 1, read.groups), RC_UNKNOWN);
    EXPECT_EQ(pmc_get_extra_relay_max_group_count(h, &groups), RC_OK);
}

TEST_F(PmcDataFunctions, RefuseGroupsThatThePmcCannotUse)
{
    const struct {
        PmcDataGroup group;
        Details details;
    } rows[] = {
        {{.type = 6, .size = 1}, {2, 2}},
        {{.type = 4, .size = 4}, {2, 2}}, // real numbers, when the PMC has none
        {{.size = 1, .address = 3000}, {4, 2}},
        {{.size = 2, .address = 2999}, {3, 2}},
        {{.size = 1, .address = 2999}, {0, 0}},
    };
    for (const auto& [group, wanted] : rows) {
        PmcDataGroups groups{.first = 2, .last = 2, .groups = {group}};
        EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &groups), wanted.first ? RC_DATA : RC_OK);
        EXPECT_EQ(details(h), wanted);
    }
    const auto two_bytes = std::make_unique<i16>();
    EXPECT_EQ(pmc_wrcntldata(h, 2, reinterpret_cast<const PmcDataGroups*>(two_bytes.get())), RC_LENGTH);
    pmc.answer(0x0D, answer_of<u8>({1}));
    PmcDataGroups reals{.first = 2, .last = 2, .groups = {{.type = 4, .size = 4}}};
    EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &reals), RC_OK);
    ++*reinterpret_cast<u8*>(pmc.memory(pmc.mailbox, 1)); // works on a command that somebody gave up
    EXPECT_EQ(pmc_wrcntldata(h, 6 + 8, &reals), RC_SYSTEM);
}

TEST_F(PmcDataFunctions, ReadSettings)
{
    u32 value = 0;
    pmc.answer(0x0D, answer_of<u32>({7}));
    machine.expect(pmc_read_setting(h, 5, 3, &value), "PMC 0D(0, 5, 3)");
    EXPECT_EQ(value, 7u);
    machine.expect(pmc_read_setting(h, 5, 2, &value), "PMC 0D(0, 5, 2)", RC_LENGTH);
    machine.expect(pmc_read_setting(h, 5, 4, &value), "", RC_ATTRIBUTE);
    pmc.answer(0x0E, {});
    machine.expect(pmc_write_setting(h, 5, 2, &value), "PMC 0E(0, 5, 2) 07 00");
}

TEST_F(PmcDataOfTheSecondPath, HasSystemParameters)
{
    const u32 editor = request(5, PMC_SYSTEM_PARAMETERS);
    PmcSystemParameter parameter{};
    pmc.answer(0x44, answer_of(Bytes(64, 7)));
    machine.expect(pmc_read_system_parameter(h, 0, &parameter), "PMC 44(1)");
    machine.expect(pmc_read_system_parameter(h, editor, &parameter), "PMC 44(1, 100)");
    pmc.answer(0x45, {});
    machine.expect(pmc_write_system_parameter(h, editor, &parameter), "PMC 45(1, 100) 07*64");
    machine.expect(pmc_write_system_parameter(h, 0, &parameter), "", RC_PMC_CODE_19);
    pmc.answer(0x44, answer_of(Bytes(63)));
    machine.expect(pmc_read_system_parameter(h, 0, &parameter), "PMC 44(1)", RC_SYSTEM);
    pmc.object_status(1, 6) = 1; // somebody changes them
    machine.expect(pmc_read_system_parameter(h, 0, &parameter), "", RC_REJECTED);
}
