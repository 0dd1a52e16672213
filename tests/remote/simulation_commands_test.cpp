#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;

TEST(SimulationCommands, AskAsTheirFunctionsDo)
{
    Connected<> machine;
    machine.controller.answer_unknown({});
    std::vector<u8> element(188);
    for (u32 i = 0; i < element.size(); ++i) element[i] = static_cast<u8>(i);
    machine.controller.answer(0x1126, simulator::answer_of(element));
    machine.expect({
        {{.command = 735}, 0, {}, "1120()"},
        {{.command = 736, .a1 = 0x100, .a2 = 70000, .data = text("PART")}, 0, {}, "111F() 70000"},
        {{.command = 736, .a1 = 1, .a2 = 70000, .data = text("PART")}, 0, {}, "111F(type 4) PART"},
        {{.command = 737}, 0, {}, "1124()"},
        {{.command = 738, .a1 = 2, .data = text("PART", 244)}, 0, {}, "1121(type 4) PART"},
        {{.command = 739}, 0, {}, "1125()"},
        {{.command = 740}, 0, {}, "1122()"},
        {{.command = 741}, 0, {}, "1123()"},
        {{.command = 863}, 0, {}, "2299()"},
        {{.command = 864}, 0, {}, "229A()"},
        {{.command = 865}, 0, {}, "229B()"},
    });
    machine.expect_failure({.command = 738, .data = text("PART", 243)}, PacketError::no_data);

    const Bytes read = machine.client.ask({.command = 734}).data;
    ASSERT_EQ(read.size(), 200u);
    const auto at = [&](u32 place) { return Bytes(&read[place], &read[place] + 4); };
    EXPECT_EQ(at(0), (Bytes{0, 1, 2, 3}));
    EXPECT_EQ(at(52), (Bytes{55, 54, 53, 52}));
    EXPECT_EQ(at(72), (Bytes{57, 160, 0, 0}));
    EXPECT_EQ(at(152), (Bytes{143, 142, 141, 140}));
    EXPECT_EQ(at(196), (Bytes{184, 185, 0, 0}));
}
