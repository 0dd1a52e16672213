#include "remote/connected.h"

#include "cnc/status/restart_points.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

TEST(RestartCommands, ReadPoints)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x10DA, answer_of<u16>({3}));
    controller.answer(0x10DB, answer_of<RestartListEntry>({{"O1", {}, {1, 2}}}));
    controller.answer(0x110C, answer_of<RestartListEntry2>({{"O1", 0, 1, 0, {2, 3, 4}, {5, 6, 7, 8}, 9}}));
    const RestartPointRecord point{{1, 2, 3, 4, 5}, {6, 7, 8, 9}, "O1", {}, "O2", {}, 10, 0, 11, 12};
    controller.answer(0x10DC, answer_of<RestartPointRecord>({point}));
    controller.answer(0x110E, answer_of<RestartPointRecord2>({{point, {13, 14, 15, 16}, 17}}));
    controller.answer(0x2253, answer_of<char>({'G', '1'}));
    controller.answer(0x1135, answer_of<i32>({10, 11, 12, 13, 14}));
    const Bytes wire_point = dwords({1, 2, 3, 4, 5}) + words({6, 7, 8, 9}) + text("O1", 248) +
                             text("O2", 248) + Bytes{10, 0} + words({11}) + dwords({12});
    const Bytes wire_point2 = wire_point + Bytes{13, 14, 15, 16} + dwords({17, 0, 0, 0});
    machine.expect({
        {{.command = 881}, 0, words({3}), "10DA()"},
        {{.command = 882, .a1 = 4, .a2 = 2}, 0, text("O1", 248) + dwords({1, 2}), "10DB(4, 2)"},
        {{.command = 882, .a1 = 4, .a2 = 0}, RC_NUMBER, {}, ""},
        {{.command = 889, .a1 = 4, .a2 = 2},
         0,
         text("O1", 246) + Bytes{1, 0} + dwords({2, 3, 4}) + Bytes{5, 6, 7, 8} + dwords({9, 0, 0, 0}),
         "110C(4, 2)"},
        {{.command = 883, .a1 = 4}, 0, wire_point, "10DC(5)"},
        {{.command = 890, .a1 = 0xFFFF}, 0, wire_point2, "110E(-1)"},
        {{.command = 892, .a1 = 4}, 0, text("G1", 100), "2253(5)"},
        {{.command = 893, .a1 = 4, .a2 = 2, .data = words({4, 0})}, 0, dwords({14, 10}), "1135(5, 37)"},
        {{.command = 893, .a1 = 4, .a2 = 1, .data = words({5})}, RC_ATTRIBUTE, {}, ""},
    });
    machine.expect_failure({.command = 893, .a2 = 2, .data = words({4})}, PacketError::no_data);
    machine.expect_failure({.command = 882, .a2 = 20}, PacketError::no_room);
}

TEST(RestartCommands, ReadModalData)
{
    Connected<> machine;
    machine.controller.answer(0x10DD, answer_of<GCodeNumberItem>({{1, 2, 3, 4}, {5, 6, 541, 1}}));
    machine.controller.answer(0x10DE, answer_of<CommandRecord>({{'F', 1, 2, 3, 4}}));
    const Bytes gcodes = words({1, 2}) + dwords({3, 4}) + words({5, 6}) + dwords({541, 1});
    machine.expect({
        {{.command = 884, .a1 = 4, .a2 = 50, .a3 = 1},
         0,
         words({2, 1}) + gcodes + Bytes{'F', 1} + words({2}) + dwords({3, 4}),
         "10DD(5, 37); 10DE(5, 1)"},
        {{.command = 884, .a1 = 4, .a2 = 2, .a3 = 0}, 0, words({2, 0}) + gcodes, "10DD(5, 2); 10DE(5)"},
    });
    machine.expect_failure({.command = 884, .a1 = 4, .a2 = 400, .a3 = 13}, PacketError::no_room);
}

TEST(RestartCommands, WriteAndSelectPoints)
{
    struct Laser : Machine {
        Laser()
        {
            controller.set_parameters({{9958, simulator::BYTE, {0x0C}}});
            for (const u16 command : {0x10DF, 0x21AF, 0x21B0, 0x21B1, 0x21BE, 0x2230, 0x2291})
                controller.answer(command, {});
        }
    };
    Connected<Laser> machine;
    const Bytes point = dwords({1, 2, 3, 4, 5}) + words({6, 7, 8, 9}) + text("O1", 248) + text("O2", 248) +
                        Bytes{10, 99} + words({11}) + dwords({12});
    machine.expect(
        {
            {{.command = 886, .a1 = 0, .data = point}, 0, {}, "21AF() 1 2 3 4 5 6 7 8 9 O1 O2 10 0 11 12"},
        },
        "5*u32 4*u16 2*t248 2*u8 u16 u32"_record);
    machine.expect(
        {
            {{.command = 891, .a1 = 3, .data = point + Bytes{13, 14, 15, 16} + dwords({17, 99, 99, 99})},
             0,
             {},
             "2230(3) 1 2 3 4 5 6 7 8 9 O1 O2 10 0 11 12 13 14 15 16 17 0 0 0"},
        },
        "5*u32 4*u16 2*t248 2*u8 u16 u32 4*u8 4*u32"_record);
    machine.expect(
        {
            {{.command = 904,
              .data = words({1, 99}) + text("N1", 36) + dwords({2}) + words({3, 99}) + Bytes(15 * 44)},
             0,
             {},
             "2291() 1 N1 2 3"},
        },
        "u16 2*x8 t36 u32 u16 662*x8"_record);
    machine.expect({
        {{.command = 885, .a1 = 1}, 0, {}, "10DF(2)"},
        {{.command = 887}, 0, {}, "21B0()"},
        {{.command = 888, .a1 = 0xFFFE}, 0, {}, "21B1(-2)"},
        {{.command = 913, .a1 = 0xFFFF, .a2 = 1}, 0, {}, "21BE(-1, 1)"},
        {{.command = 913, .a1 = 33, .a2 = 1}, RC_NUMBER, {}, ""},
    });
    machine.expect_failure({.command = 886, .data = Bytes(531)}, PacketError::no_data);
    machine.expect_failure({.command = 904, .data = Bytes(707)}, PacketError::no_data);
}

// The controller's own points.
TEST(RestartCommands, SelectAPointForAClient)
{
    Connected<> machine;
    EXPECT_EQ(machine.client.ask({.command = 885, .a1 = 2}).result, RC_OK);
    const Response selected = machine.client.ask({.command = 883, .a1 = 0xFFFF});
    EXPECT_EQ(selected.result, RC_OK);
    EXPECT_EQ(selected.data, machine.client.ask({.command = 883, .a1 = 2}).data);
    EXPECT_NE(selected.data, machine.client.ask({.command = 883, .a1 = 0}).data);
}
