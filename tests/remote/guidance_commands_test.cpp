#include <numeric>
#include <string>

#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

TEST(GuidanceCommands, EnterAndSetProtectionLevels)
{
    Connected<> machine("u8"_record);
    simulator::Controller& controller = machine.controller;
    controller.answer(0x106F, answer_of<u16>({5}));
    for (const u16 command : {0x1070, 0x1071, 0x1072, 0x1073, 0x1075, 0x112F, 0x1130})
        controller.answer(command, {});
    controller.answer(0x1074, answer_of<u32>({0x10002, 0x10003}));
    controller.answer(0x1076, answer_of<u16>({4}));
    controller.answer(0x1131, answer_of<u32>({9}));

    const Bytes three = text("old", 12) + text("1234567890", 12) + text("new", 12);
    machine.expect({
        {{.command = 192}, RC_OK, words({5}), "106F()"},
        {{.command = 194}, RC_OK, {}, "1071()"},
        {{.command = 196, .a1 = 3}, RC_OK, {}, "1073(3)"},
        {{.command = 197, .a1 = 3}, RC_OK, words({2, 3}), "1074(3)"},
        {{.command = 198, .a1 = 3, .a2 = 4, .a3 = 0xFFFF}, RC_OK, {}, "1075(3, 4, -1)"},
        {{.command = 199, .a1 = 3}, RC_OK, words({4}), "1076(3)"},
        {{.command = 723, .a1 = 3}, RC_OK, dwords({9}), "1131(3)"},
    });
    machine.expect({{{.command = 193, .data = text("1234567890", 12)}, RC_OK, {}, "1070(type 4) 12345678 0"}},
                   "t8 u8"_record);
    machine.expect(
        {{{.command = 195, .a1 = 2, .data = three}, RC_OK, {}, "1072(2, type 4) old 12345678 new"}},
        "t8"_record);
    machine.expect(
        {
            {{.command = 721, .a1 = 3, .a2 = 70000, .data = text("T")},
             RC_OK,
             {},
             "112F(3, 70000, type 4) T 0"},
            {{.command = 722, .a1 = 3, .data = text("T")}, RC_OK, {}, "1130(3, type 4) T 0"},
            {{.command = 721, .a1 = 3}, RC_DATA, {}, ""},
            {{.command = 722, .data = Bytes(33, 'T')}, RC_DATA, {}, ""},
        },
        "t32 u8"_record);
    machine.expect_failure({.command = 193, .data = Bytes(11)}, PacketError::no_data);
    machine.expect_failure({.command = 195, .data = Bytes(35)}, PacketError::no_data);
}

TEST(GuidanceCommands, ReadGuidance)
{
    Connected<> machine("u32 4*u16 1604*u8"_record);
    simulator::Controller& controller = machine.controller;
    std::vector<u8> answer(1616);
    std::iota(answer.begin() + 12, answer.end(), 'A');
    for (const u16 command : {0x21DD, 0x21DE, 0x21E6}) controller.answer(command, answer_of(answer));
    controller.answer(0x21E9, {});

    const Bytes key = dwords({70000}) + words({1, 2, 3, 4});
    const std::string letters("ABCDEFGHIJKLMNOPQRSTUVWXYZ");
    const Response flow = machine.client.ask({.command = 759, .a1 = 5, .a2 = 0xFFFF, .data = key});
    EXPECT_EQ(machine.posted("u32 4*u16 1604*u8"_record), "21DE(5, -1) 70000 1 2 3 4 0*1604");
    ASSERT_EQ(flow.data.size(), 412u);
    EXPECT_EQ(Bytes(flow.data.begin(), flow.data.begin() + 10), text("BADCFE") + words({0}) + text("IJ"));
    EXPECT_EQ(Bytes(flow.data.end() - 4, flow.data.end()), words({0xDAD9, 0xDCDB}));

    const Response message = machine.client.ask({.command = 760, .data = key});
    EXPECT_EQ(machine.posted("u32 4*u16 1604*u8"_record), "21DD() 70000 1 2 3 4 0*1604");
    ASSERT_EQ(message.data.size(), 444u);
    EXPECT_EQ(Bytes(message.data.begin(), message.data.begin() + 12),
              text("DCBAFE") + words({0}) + text("IJKL"));

    std::iota(answer.begin(), answer.end(), 1);
    controller.answer(0x21E6, answer_of(answer));
    const Bytes view = {2, 1, 0, 0, 6, 5, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
    Bytes whole = view;
    whole.resize(48);
    machine.expect({
        {{.command = 756}, RC_OK, {}, "21E9()"},
        {{.command = 757}, RC_OK, dwords({0}), ""},
        {{.command = 758, .a1 = 4, .a2 = 1, .a3 = 2}, RC_OK, whole, "21E6(4, 1, 1)"},
        {{.command = 758, .a1 = 8, .a2 = 1, .a3 = 2}, RC_NUMBER, {}, ""},
    });
    machine.expect_failure({.command = 760, .data = Bytes(11)}, PacketError::no_data);
}

} // namespace
