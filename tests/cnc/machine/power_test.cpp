#include <gtest/gtest.h>

#include <memory>

#include <kalep/maintenance.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

TEST(Power, KnowsWhatTheControllerHas)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x2211, 0x2214, 0x2225, 0x2279}) machine.controller.answer(command, {});
    PowcRecord data;
    PowcOuterSetting setting{};
    PwcmConsumption consumption;
    for (const auto& [cycle, form, result] : {std::tuple(7, 1, RC_OK), {8, 0, RC_NUMBER}, {0, 2, RC_NUMBER}})
        EXPECT_EQ(cnc_powc_rd_cycle_data(h, cycle, form, &data), result);
    for (const auto& [what, result] :
         {std::pair(7, RC_OK), {8, RC_NUMBER}, {99, RC_NUMBER}, {100, RC_OK}, {110, RC_OK}})
        EXPECT_EQ(cnc_powc_wr_outer_set(h, what, &setting), result) << what;
    for (const auto& [cycle, result] : {std::pair(-2, RC_NUMBER), {-1, RC_OK}, {7, RC_OK}, {8, RC_NUMBER}})
        EXPECT_EQ(cnc_powc_del_cycle_data(h, cycle), result) << cycle;
    EXPECT_EQ(cnc_pwcm_rd_consump(h, 0, &consumption), RC_OK);
    EXPECT_EQ(cnc_pwcm_rd_consump(h, 1, &consumption), RC_ATTRIBUTE);
}

TEST(Power, ReadsAndClearsWhatWasUsed)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    for (const u16 command : {0x2212, 0x224B}) controller.answer(command, {});
    machine.expect(cnc_powc_clear_inte(h), "2212()");
    machine.expect(cnc_pwcm_clear_consump(h), "224B()");

    controller.answer(0x2213, answer_of<u32>({1234}));
    u32 time;
    machine.expect(cnc_powc_rd_clear_time(h, &time), "2213() 0");
    EXPECT_EQ(time, 1234u);

    controller.answer(0x2215, answer_of<PowcOuterSetting>({{{1, 2, 3, 4, 5, 6, 7, 8}, 9, {10, 11}}}));
    PowcOuterSetting setting;
    EXPECT_EQ(cnc_powc_rd_outer_set(h, &setting), RC_OK);
    EXPECT_EQ(setting.values[7], 8u);
    EXPECT_EQ(setting.word, 9);
    EXPECT_EQ(setting.bytes[1], 11);
    controller.answer(0x2214, {});
    machine.posted();
    machine.expect(cnc_powc_wr_outer_set(h, 110, &setting), "2214(110) 1 2 3 4 5 6 7 8 9 10 11",
                   "8*u32 u16 2*u8"_record);

    const auto consumption = std::make_unique<PwcmConsumption2>();
    controller.answer(0x22CB, answer_of<u32>({1, 2, 3, 4}));
    machine.expect(cnc_pwcm_rd_consump2(h, 0, consumption.get()), "22CB()");
    EXPECT_EQ(consumption->values[0], 4u);
    machine.expect(cnc_pwcm_rd_consump2(h, 1, consumption.get()), "", RC_ATTRIBUTE);

    PwcmHistory history;
    controller.answer(0x22D9, answer_of<u32>({1, 0x02020202}));
    machine.expect(cnc_pwcm_rd_consump_his(h, &history), "22D9()");
    EXPECT_EQ(history.head, 1u);
    EXPECT_EQ(history.entries[0].bytes[0], 2);
}

TEST(Power, ReadsItsHistory)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u32> answer(121);
    answer[4 * 29] = 29;
    answer[120] = 5;
    machine.controller.answer(0x2226, answer_of(answer, DATA_BYTES));
    PowcRecord rows[31] = {};
    rows[30].values[0] = 77;
    for (const auto& [wanted, result] : {std::pair(0, RC_NUMBER), {31, RC_NUMBER}, {5, RC_OK}}) {
        i16 count = wanted;
        EXPECT_EQ(cnc_powc_rd_history(h, 3, &count, rows), result);
        EXPECT_EQ(count, wanted);
    }
    EXPECT_EQ(rows[29].values[0], 29u);
    EXPECT_EQ(rows[30].values[0], 77u);

    answer[120] = 40; // more than there can be
    machine.controller.answer(0x2226, answer_of(answer, DATA_BYTES));
    i16 count = 30;
    EXPECT_EQ(cnc_powc_rd_history(h, 0, &count, rows), RC_OK);
    EXPECT_EQ(count, 30);
}

TEST(Power, NamesPeripheralDevices)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22CD, {});
    machine.expect(cnc_wr_peripheral_name(h, 2, 4, "PUMP"), "22CD(2, 4, type 4) PUMP");
    machine.expect(cnc_clear_peripheral_name(h, 2), "22CD(2, 0, 1)");
    for (const u32 length : {0u, 21u, 0x10001u})
        machine.expect(cnc_wr_peripheral_name(h, 2, length, "X"), "", RC_DATA);
    char names[168] = {};
    machine.controller.answer(0x22CC, answer_of<char>({'P', 'U', 'M', 'P'}));
    machine.expect(cnc_rd_peripheral_name(h, names), "22CC()");
    EXPECT_STREQ(names, "PUMP");
    machine.controller.answer(0x22CD, refused(RC_MODE));
    EXPECT_EQ(cnc_clear_peripheral_name(h, 2), RC_DATA);
    machine.controller.answer(0x22CD, refused(RC_BUSY));
    EXPECT_EQ(cnc_clear_peripheral_name(h, 2), RC_BUSY);
}
