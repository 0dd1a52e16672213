#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include <kalep/panel.h>

#include "cnc/status/panel.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

// A controller whose paths have the panel with 16 switches.
struct PanelMachine : Machine {
    PanelMachine()
    {
        controller.set_parameters({{7200, simulator::BYTE, {0x28}}, {9928, simulator::BYTE, {0xA0}}});
        handle();
        controller.answer_unknown({});
    }
};

} // namespace

TEST(PanelSignals, AreSeenInTheCallersUnits)
{
    PanelMachine machine;
    const u16 h = machine.handle();
    const struct {
        u32 signal, place; // the caller's and the controller's
        i32 value;
        i16 read;
        const char* written; // when the caller sends back what it read
    } cases[] = {
        {0, 0, 3, 0, "2018() 3"},           {0, 0, 7, 5, "2018() 7"},
        {0, 0, 8, -1, "2018() 65535"},      {0, 0, -1, -1, "2018() 65535"},
        {1, 11, 5, 4, "2018(11) 5"},        {2, 12, 6, 6, "2018(12) 6"},
        {3, 1, 1, 1, "2018(1) 1"},          {4, 8, 100, 8, "2018(8) 100"},
        {4, 8, -5, 0, "2018(8) 0"},         {4, 8, 13999, 22, "2018(8) 10000"},
        {4, 8, 30000, 24, "2018(8) 20000"}, {5, 9, 129, 12, "2018(9) 120"},
        {5, 9, -15, -1, "2018(9) -10"},     {6, 10, 50, 5, "2018(10) 50"},
        {7, 4, 1, 1, "2018(4) 1"},          {8, 3, 1, 1, "2018(3) 1"},
        {9, 5, 1, 1, "2018(5) 1"},          {10, 6, 1, 1, "2018(6) 1"},
        {11, 7, 1, 1, "2018(7) 1"},         {12, 2, 1, 1, "2018(2) 1"},
    };
    for (const auto& c : cases) {
        std::vector<i32> values(13, 99);
        values[c.place] = c.value;
        machine.controller.answer(0x101A, answer_of(values));
        OpnlSignalRecord signals;
        std::ranges::fill(signals.values, 77);
        const i16 mask = static_cast<i16>(1 << c.signal);
        machine.expect(cnc_rdopnlsgnl(h, mask, &signals), "101A()");
        EXPECT_EQ(signals.values[c.signal], c.read) << c.signal;
        EXPECT_EQ(std::ranges::count(signals.values, 77), 12);
        machine.expect(cnc_wropnlsgnl(h, mask, &signals), c.written);
    }
}

TEST(PanelSignals, TellWhichOneWasRefused)
{
    PanelMachine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x2018, [](const KernelQueueEntry& entry) {
        return entry.arg1 == 9 ? refused(RC_DATA) : simulator::Answer{};
    });
    const OpnlSignalRecord signals{{0, 0, 0, 0, 25, 7, 1}};
    machine.expect(cnc_wropnlsgnl(h, 0x71, &signals), "2018() 3; 2018(8) -1; 2018(9) 70", RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 5);
}

TEST(PanelSwitches, AreReadAndWrittenByTheirMask)
{
    PanelMachine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x101B, answer_of<i32>({1, 0, 2, -1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}));
    OpnlGeneralRecord general{};
    OpnlGeneralRecord2 general2{};
    machine.expect(cnc_rdopnlgnrl(h, 0x800F, &general), "101B(0, 15)");
    EXPECT_EQ(general.mask, 0x0F) << "the record has no others";
    EXPECT_EQ(general.switches, 0x05);
    machine.expect(cnc_rdopnlgnrl2(h, 0x800F, &general2), "101B(0, 15)");
    EXPECT_EQ(general2.mask, 0x800F);
    EXPECT_EQ(general2.switches, 0x8005);

    general = {.reserved = 0, .mask = 0x0180, .switches = -128}; // bit 7
    machine.expect(cnc_wropnlgnrl(h, &general), "2019(7, 7) 1; 2019(8, 8) 1");
    general2 = {.reserved = 0, .mask = 0x0180, .switches = 0x80};
    machine.expect(cnc_wropnlgnrl2(h, &general2), "2019(7, 7) 1; 2019(8, 8) 0");
}

TEST(PanelSwitches, HaveNames)
{
    PanelMachine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x1022, answer_of<char>({'C', 'O', 'O', 'L', 'A', 'N', 'T', '1'}));

    // Eight names hold no others, whatever the mask says.
    struct {
        OpnlNameRecord names;
        char behind[9] = "behind";
    } eight;
    std::ranges::fill(eight.names.names[0], 'x');
    machine.expect(cnc_rdopnlgsname(h, 0xFF82, &eight.names), "1022(1); 1022(7)");
    EXPECT_EQ(eight.names.mask, 0xFF82);
    EXPECT_STREQ(eight.names.names[0], "");
    EXPECT_STREQ(eight.names.names[1], "COOLANT1");
    EXPECT_STREQ(eight.names.names[7], "COOLANT1");
    EXPECT_STREQ(eight.behind, "behind");
    std::strcpy(eight.names.names[7], "LAMP"); // what followed it is not sent
    machine.expect(cnc_wropnlgsname(h, &eight.names),
                   "2028(1, type 4) COOLANT1; 2028(7, type 4) LAMP 00 00 00 00");

    OpnlNameRecord2 sixteen;
    EXPECT_EQ(cnc_rdopnlgsname2(h, 0x8000, &sixteen), RC_OK);
    EXPECT_STREQ(sixteen.names[15], "COOLANT1");
    machine.controller.answer(0x2028, refused(RC_PROTECTED));
    EXPECT_EQ(cnc_wropnlgsname2(h, &sixteen), RC_PROTECTED);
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
