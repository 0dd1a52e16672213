#include <kalep/robot.h>

#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

TEST(RobotCommands, ReadRecords)
{
    Connected<> machine;
    machine.controller.answer(0x21D4, answer_of<RoboAlarmMessage>({{"Door"}}));
    machine.controller.answer(0x10E3, answer_of<RoboSelectedSignal>({{1, 2, 3}, {4, 5, 6}}));
    machine.controller.answer(0x21D3, answer_of<RoboSignalRecord>({{{1, 2}, 3, {4}}}));
    machine.expect({
        {{.command = 877, .a1 = 1, .a2 = 2}, 0, text("Door", 152), "21D4(1, 2)"},
        {{.command = 877, .a1 = 4, .a2 = 1}, RC_NUMBER, {}, ""},
        {{.command = 877, .a1 = 1, .a2 = 0}, RC_LENGTH, {}, ""},
        {{.command = 878, .a1 = 1, .a2 = 16}, 0, Bytes{1, 2, 0, 3, 4, 5, 0, 6}, "10E3(1, 16)"},
        {{.command = 878, .a1 = 1, .a2 = 17}, RC_LENGTH, {}, ""},
        {{.command = 879, .a1 = 1, .a2 = 6, .a3 = 7, .a4 = 32},
         0,
         Bytes{1, 2, 0, 3, 4} + Bytes(75),
         "21D3(7, 24, 65542)"},
        {{.command = 879, .a1 = 1, .a2 = 6, .a3 = 7, .a4 = 0}, 0, {}, ""},
        {{.command = 879, .a1 = 1, .a2 = 8, .a3 = 7, .a4 = 1}, RC_ATTRIBUTE, {}, ""},
        {{.command = 879, .a1 = 2, .a2 = 6, .a3 = 7, .a4 = 1}, RC_DATA, {}, ""},
    });
}

TEST(RobotCommands, WriteRecords)
{
    Connected<> machine;
    machine.controller.answer_unknown({});
    machine.controller.answer(0x21CD, {.type = DATA_BYTES, .length = 76});
    machine.controller.answer(0x21CE, {.type = DATA_BYTES, .length = 152});
    const Bytes names = text("Door", 76) + text("Lamp", 76), messages = text("Open", 152) + text("Dark", 152);
    const Bytes setting = Bytes{1, 2} + words({3}) + Bytes{1, 3} + words({4}) + Bytes{1, 3} + words({5}) +
                          Bytes{6, 7, 8, 9} + words({10, 11}) + Bytes{12, 13, 14, 15};
    machine.expect({
        {{.command = 560, .a1 = 2, .a2 = 3, .a3 = 2, .data = names},
         0,
         words({1}),
         "21CD(3, 2, 2) Door[76] Lamp[76]"},
        {{.command = 560, .a1 = 2, .a2 = 3, .a3 = 0}, 0, words({0}), ""},
        {{.command = 560, .a1 = 7, .a2 = 3, .a3 = 2, .data = names}, RC_ATTRIBUTE, {}, ""},
        {{.command = 561, .a1 = 1, .a2 = 2, .data = messages},
         0,
         words({1}),
         "21CE(1, 2) Open[152] Dark[152]"},
        {{.command = 561, .a1 = 4, .a2 = 2, .data = messages}, RC_NUMBER, {}, ""},
        {{.command = 691}, 0, {}, "227C()"},
    });
    machine.expect({{{.command = 562, .a1 = 0xFF, .data = setting},
                     0,
                     {},
                     "21D1(255) 1 2 3 1 3 4 1 3 5 6 7 8 9 10 11 12 13 14 15"}},
                   "3*(2*u8 u16) 4*u8 2*u16 4*u8"_record);
    machine.expect({{{.command = 690, .a1 = 2, .a2 = 3, .a3 = 1, .data = Bytes{1, 2, 0, 3, 4} + Bytes(75)},
                     0,
                     {},
                     "227B(2, 3, 1) 1 2 3 4"}},
                   "2*u8 u16 u8 75*x8"_record);
    Bytes wrong = setting;
    wrong[0] = 6; // no such kind
    machine.expect({
        {{.command = 562, .a1 = 0xFF, .data = wrong}, RC_DATA, {}, ""},
        {{.command = 690, .a1 = 3, .a3 = 1, .data = Bytes(80)}, RC_ATTRIBUTE, {}, ""},
        {{.command = 690, .a1 = 2, .a2 = 256, .a3 = 1, .data = Bytes(80)}, RC_NUMBER, {}, ""},
        {{.command = 690, .a1 = 2}, RC_LENGTH, {}, ""},
    });
    machine.expect_failure({.command = 560, .a1 = 2, .a3 = 3, .data = names}, PacketError::no_data);
    machine.expect_failure({.command = 561, .a2 = 3, .data = messages}, PacketError::no_data);
    machine.expect_failure({.command = 690, .a1 = 2, .a3 = 2, .data = Bytes(159)}, PacketError::no_data);
}
