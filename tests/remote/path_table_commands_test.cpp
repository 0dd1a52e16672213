#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

TEST(PathTableCommands, AnswerAsTheirFunctionsDo)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    controller.answer_unknown({});
    std::vector<u8> info(80), alarm(376);
    info[0] = 1;
    info[18] = 2;
    info[20] = 3;
    info[78] = 4;
    alarm[0] = 5;
    std::fill_n(&alarm[4], 241, 'A');
    std::fill_n(&alarm[246], 129, 'B');
    controller.answer(0x10C2, answer_of(info));
    controller.answer(0x10C3, answer_of(alarm));
    controller.answer(0x10C4, answer_of<u32>({70000}));
    controller.answer(0x1109, answer_of<f64>({1.5}));
    const Bytes time = dwords({0x3FF80000, 0}), negative = dwords({0xBFF80000, 0});
    Bytes paths = words({1, 0});
    paths.resize(20);
    Bytes read_info(80);
    read_info[1] = 1;
    read_info[19] = 2;
    read_info[23] = 3;
    read_info[79] = 4;
    machine.expect({
        {{.command = 468, .data = paths}, 0, {}, "10C1() 01 00*19"},
        {{.command = 469}, 0, read_info, "10C2() 00*80"},
        {{.command = 470},
         0,
         dwords({5}) + text(std::string(241, 'A'), 256) + text(std::string(128, 'B')),
         "10C3() 00*376"},
        {{.command = 474}, 0, dwords({70000}), "10C4() 00 00 00 00"},
        {{.command = 517}, 0, {}, "21A5()"},
        {{.command = 518, .a1 = 0xFFFE}, 0, {}, "21A6(-2)"},
        {{.command = 634}, 0, time, "1109(type 2) 0"},
        {{.command = 635, .data = time}, 0, {}, "110A(type 2) 1.5"},
        {{.command = 635, .data = negative}, RC_DATA, {}, ""},
    });
    paths.pop_back();
    machine.expect_failure({.command = 468, .data = paths}, PacketError::no_data);
}

// The records of both kinds are turned alike.
TEST(PathTableCommands, TellWhatRuns)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    for (const u32 symbol : {160, 161, 162})
        for (const u32 kind : {4, 12}) controller.set<u32>(symbol, kind, controller.table(399));
    controller.set<f64>(399, 0, 1.5);
    controller.set<u16>(399, 24, 1, 2, 0, 0, 3, 4);
    const auto record = [](u32 size, const Bytes& from_24) {
        Bytes bytes = dwords({0x3FF80000, 0, 0, 0, 0, 0}) + from_24;
        bytes.resize(size);
        return bytes;
    };
    const Bytes as_double = words({0, 0, 2, 1});
    machine.expect({
        {{.command = 471, .a1 = 0, .a2 = 1}, 0, record(48, as_double + words({3, 4})), ""},
        {{.command = 471, .a1 = 1, .a2 = 1}, 0, record(48, as_double + words({3, 4})), ""},
        {{.command = 471, .a1 = 1, .a2 = 4}, RC_DATA, {}, ""},
        {{.command = 472, .a1 = 0, .a2 = 1}, 0, record(56, as_double + words({4, 3})), ""},
        {{.command = 472, .a1 = 1, .a2 = 1}, 0, record(56, as_double + words({4, 3})), ""},
        {{.command = 473, .a1 = 0}, 0, record(56, words({2, 1, 0, 0, 4, 3})), ""},
        {{.command = 473, .a1 = 2}, RC_ATTRIBUTE, {}, ""},
    });
}
