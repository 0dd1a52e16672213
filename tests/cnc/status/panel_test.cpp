#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include <kalep/panel.h>

#include "cnc/status/panel.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

// A controller whose paths have the panel with 16 switches.
struct PanelMachine : Machine {
    PanelMachine()
    {
        controller.set_parameters({{7200, simulator::BYTE, {0x28}}, {9928, simulator::BYTE, {0xA0}}});
        for (const u16 command : {0x2018, 0x2019, 0x2028}) controller.answer(command, {});
    }
};

} // namespace

TEST(PanelSignals, AreSeenInTheCallersUnits)
{
    PanelMachine machine;
    const u16 handle = machine.handle();
    const struct {
        u32 signal, place; // the caller's and the controller's
        i32 value;
        i16 read;
        i32 written; // when the caller sends back what it read
    } cases[] = {
        {0, 0, 3, 0, 3},      {0, 0, 7, 5, 7},          {0, 0, 8, -1, 0xFFFF},    {0, 0, -1, -1, 0xFFFF},
        {1, 11, 5, 4, 5},     {2, 12, 6, 6, 6},         {3, 1, 1, 1, 1},          {4, 8, 100, 8, 100},
        {4, 8, -5, 0, 0},     {4, 8, 13999, 22, 10000}, {4, 8, 30000, 24, 20000}, {5, 9, 129, 12, 120},
        {5, 9, -15, -1, -10}, {6, 10, 50, 5, 50},       {7, 4, 1, 1, 1},          {8, 3, 1, 1, 1},
        {9, 5, 1, 1, 1},      {10, 6, 1, 1, 1},         {11, 7, 1, 1, 1},         {12, 2, 1, 1, 1},
    };
    for (const auto& c : cases) {
        std::vector<i32> values(13, 99);
        values[c.place] = c.value;
        machine.controller.answer(0x101A, answer_of(values));
        OpnlSignalRecord signals;
        std::ranges::fill(signals.signals, 77);
        const i16 mask = static_cast<i16>(1 << c.signal);
        EXPECT_EQ(cnc_rdopnlsgnl(handle, mask, &signals), RC_OK);
        EXPECT_EQ(signals.signals[c.signal], c.read) << c.signal;
        EXPECT_EQ(std::ranges::count(signals.signals, 77), 12);

        EXPECT_EQ(cnc_wropnlsgnl(handle, mask, &signals), RC_OK);
        const simulator::Posted& posted = machine.controller.posted.back();
        EXPECT_EQ(posted.entry.arg1, c.place);
        EXPECT_EQ(posted.data<i32>(), std::vector{c.written}) << c.signal;
    }
}

TEST(PanelSignals, TellWhichOneWasRefused)
{
    PanelMachine machine;
    const u16 handle = machine.handle();
    machine.controller.on(0x2018, [](const KernelQueueEntry& entry) {
        return entry.arg1 == 9 ? simulator::refused(RC_DATA) : simulator::Answer{};
    });
    const OpnlSignalRecord signals{{0, 0, 0, 0, 25, 7, 1}};
    EXPECT_EQ(cnc_wropnlsgnl(handle, 0x71, &signals), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 5);
    EXPECT_EQ(machine.posted(), "2018() 3; 2018(8) -1; 2018(9) 70");
}

TEST(PanelSwitches, AreReadAndWrittenByTheirMask)
{
    PanelMachine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x101B, answer_of<i32>({1, 0, 2, -1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}));
    OpnlGeneralRecord general{};
    OpnlGeneralRecord2 general2{};
    EXPECT_EQ(cnc_rdopnlgnrl(handle, 0x800F, &general), RC_OK);
    EXPECT_EQ(general.mask, 0x800F);
    EXPECT_EQ(general.switches, 0x05);
    EXPECT_EQ(cnc_rdopnlgnrl2(handle, 0x800F, &general2), RC_OK);
    EXPECT_EQ(general2.switches, 0x8005);
    EXPECT_EQ(machine.posted(), "101B(0, 15); 101B(0, 15)");

    general = {.reserved = 0, .mask = 0x0180, .switches = -128}; // bit 7
    EXPECT_EQ(cnc_wropnlgnrl(handle, &general), RC_OK);
    general2 = {.reserved = 0, .mask = 0x0180, .switches = 0x80};
    EXPECT_EQ(cnc_wropnlgnrl2(handle, &general2), RC_OK);
    EXPECT_EQ(machine.posted(), "2019(7, 7) 1; 2019(8, 8) 1; 2019(7, 7) 1; 2019(8, 8) 0");
}

TEST(PanelSwitches, HaveNames)
{
    PanelMachine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x1022, answer_of<char>({'C', 'O', 'O', 'L', 'A', 'N', 'T', '1'}));

    // Eight names hold no others, whatever the mask says.
    struct {
        OpnlNameRecord names;
        char behind[9] = "behind";
    } eight;
    std::ranges::fill(eight.names.names[0], 'x');
    EXPECT_EQ(cnc_rdopnlgsname(handle, 0xFF82, &eight.names), RC_OK);
    EXPECT_EQ(eight.names.mask, 0xFF82);
    EXPECT_STREQ(eight.names.names[0], "");
    EXPECT_STREQ(eight.names.names[1], "COOLANT1");
    EXPECT_STREQ(eight.names.names[7], "COOLANT1");
    EXPECT_STREQ(eight.behind, "behind");
    EXPECT_EQ(machine.posted(), "1022(1); 1022(7)");
    EXPECT_EQ(cnc_wropnlgsname(handle, &eight.names), RC_OK);
    EXPECT_EQ(machine.posted(), "2028(1, type 4) COOLANT1; 2028(7, type 4) COOLANT1");

    OpnlNameRecord2 sixteen;
    EXPECT_EQ(cnc_rdopnlgsname2(handle, 0x8000, &sixteen), RC_OK);
    EXPECT_STREQ(sixteen.names[15], "COOLANT1");
    machine.controller.answer(0x2028, simulator::refused(RC_PROTECTED));
    EXPECT_EQ(cnc_wropnlgsname2(handle, &sixteen), RC_PROTECTED);
}

TEST(Panel, IsDescribedForRemoteClients)
{
    PanelMachine machine;
    OpnlConfigRecord config;
    EXPECT_EQ(read_opnl_config(machine.record(), config), RC_OK);
    EXPECT_EQ(config.signals, 0x0878);
    EXPECT_EQ(config.switches, 16);
}

TEST(Panel, MayBeMissing)
{
    Machine machine;
    OpnlGeneralRecord general{.reserved = 0, .mask = 1, .switches = 1};
    OpnlNameRecord names{};
    OpnlConfigRecord config;
    EXPECT_EQ(cnc_rdopnlgnrl(machine.handle(), 1, &general), RC_NO_OPTION);
    EXPECT_EQ(cnc_wropnlgnrl(machine.handle(), &general), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdopnlgsname(machine.handle(), 1, &names), RC_NO_OPTION);
    EXPECT_EQ(read_opnl_config(machine.record(), config), RC_NO_OPTION);
}
