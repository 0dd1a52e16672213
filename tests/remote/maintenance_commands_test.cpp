#include <kalep/maintenance.h>

#include "remote/call.h"
#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

struct MaintenanceCommands : testing::Test {
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
};

template <typename Width>
std::vector<Width> count_up(u32 last)
{
    std::vector<Width> numbers;
    for (u32 i = 1; i <= last; ++i) numbers.push_back(static_cast<Width>(i));
    return numbers;
}
Bytes sent(u32 from, u32 to, int size = 4)
{
    Bytes bytes;
    for (u32 i = from; i <= to; ++i) append(bytes, i, size);
    return bytes;
}

} // namespace

TEST_F(MaintenanceCommands, KeepItems)
{
    controller.answer(0x105F, answer_of<MaintItemName>({{"Filter"}, {"Oil"}}));
    controller.answer(0x1061, answer_of<MaintItemRecord>({{"Filter", {}, {1, -2, 3, 4}}, {"Oil", {}, {5}}}));
    for (const u16 command : {0x2084, 0x2085, 0x2134}) controller.answer(command, {});
    const Bytes names = text("Filter", 62) + text("Oil", 62);
    const Bytes items =
        text("Filter", 64) + dwords({1, 0xFFFFFFFE, 3, 4}) + text("Oil", 64) + dwords({5, 0, 0, 0});
    machine.expect({
        {{.command = 188, .a1 = 9, .a2 = 3}, 0, names, "105F(9, 2)"},
        {{.command = 188, .a1 = 11, .a2 = 1}, RC_NUMBER, {}, ""},
        {{.command = 188, .a1 = 1}, RC_LENGTH, {}, ""},
        {{.command = 190, .a1 = 9, .a2 = 3}, 0, items, "1061(9, 2)"},
        {{.command = 939}, 0, {}, "2134()"},
    });
    machine.expect({{{.command = 189, .a1 = 3, .data = names}, 0, {}, "2084(3, 2) Filter Oil"}},
                   "t62"_record);
    machine.expect({{{.command = 191, .a1 = 3, .a2 = 1, .data = items},
                     0,
                     {},
                     "2085(3, 1, 2) Filter 1 -2 3 4 Oil 5 0 0 0"},
                    {{.command = 191, .a1 = 3, .a2 = 3, .data = items}, RC_DATA, {}, ""}},
                   "t62 2*x8 4*i32"_record);
    machine.expect_failure({.command = 188, .a1 = 1, .a2 = 80}, PacketError::no_room);
    machine.expect_failure({.command = 190, .a1 = 1, .a2 = 0xFFFFFFFF}, PacketError::no_room);
}

TEST_F(MaintenanceCommands, MonitorThePower)
{
    std::vector<u32> history = count_up<u32>(121);
    history[120] = 2;
    controller.answer(0x2211, answer_of<u32>({1, 2, 3, 4}, DATA_BYTES));
    controller.answer(0x2213, answer_of<u32>({0x1020304}));
    controller.answer(0x2215,
                      answer_of<PowcOuterSetting>({{{1, 2, 3, 4, 5, 6, 7, 8}, 9, {10, 11}}}, DATA_BYTES));
    controller.answer(0x2226, answer_of(history, DATA_BYTES));
    for (const u16 command : {0x2212, 0x2214, 0x2225}) controller.answer(command, {});
    const Bytes setting = sent(1, 8) + words({9}) + Bytes{10, 11};
    machine.expect({
        {{.command = 926, .a1 = 7, .a2 = 1}, 0, sent(1, 4), "2211(7, 1) 00*16"},
        {{.command = 926, .a1 = 8}, RC_NUMBER, {}, ""},
        {{.command = 927, .a1 = 0xFFFF}, 0, {}, "2225(-1)"},
        {{.command = 928}, 0, {}, "2212()"},
        {{.command = 929}, 0, dwords({0x1020304}), "2213() 0"},
        {{.command = 931}, 0, setting, "2215() 00*36"},
        {{.command = 932, .a1 = 3, .a2 = 5}, 0, sent(1, 8), "2226(3, 5) 00*484"},
        {{.command = 932, .a1 = 3, .a2 = 1}, 0, sent(1, 4), "2226(3, 1) 00*484"},
        {{.command = 932, .a1 = 3, .a2 = 31}, RC_NUMBER, {}, ""},
    });
    machine.expect(
        {{{.command = 930, .a1 = 100, .data = setting}, 0, {}, "2214(100) 1 2 3 4 5 6 7 8 9 10 11"}},
        "8*u32 u16 2*u8"_record);
    machine.expect_failure({.command = 930, .a1 = 100, .data = Bytes(35)}, PacketError::no_data);
    machine.expect_failure({.command = 932, .a2 = 0xFFFF}, PacketError::no_room);
}

TEST_F(MaintenanceCommands, MeterThePower)
{
    PwcmConsumption consumption{1, {2, 3}, {}};
    PwcmConsumption2 consumption2{1, {2, 3, 4, 5}, {}};
    PwcmHistory totals{.head = 1};
    consumption.values[483] = consumption2.values[644] = 6;
    totals.entries[2].bytes[35] = 7;
    totals.entries[2].values[17] = 8;
    const std::vector<u8> names = count_up<u8>(168);
    controller.answer(0x2279, answer_of<PwcmConsumption>({consumption}));
    controller.answer(0x22CB, answer_of<PwcmConsumption2>({consumption2}));
    controller.answer(0x22D9, answer_of<PwcmHistory>({totals}));
    controller.answer(0x22CC, answer_of(names));
    for (const u16 command : {0x224B, 0x22CD}) controller.answer(command, {});
    machine.expect({
        {{.command = 933}, 0, {}, "224B()"},
        {{.command = 934}, 0, dwords({1}) + words({2, 3}) + Bytes(483 * 4) + dwords({6}), "2279()"},
        {{.command = 934, .a1 = 1}, RC_ATTRIBUTE, {}, ""},
        {{.command = 935}, 0, dwords({1}) + words({2, 3, 4, 5}) + Bytes(644 * 4) + dwords({6}), "22CB()"},
        {{.command = 936}, 0, names, "22CC()"},
        {{.command = 937, .a1 = 2, .a2 = 4, .data = text("PUMPS")}, 0, {}, "22CD(2, 4, type 4) PUMP"},
        {{.command = 937, .a1 = 2, .a2 = 21, .data = Bytes(21)}, RC_DATA, {}, ""},
        {{.command = 938, .a1 = 2}, 0, {}, "22CD(2, 0, 1)"},
        {{.command = 961},
         0,
         dwords({1}) + Bytes(2 * 108 + 35) + Bytes{7} + Bytes(17 * 4) + dwords({8}),
         "22D9()"},
    });
    machine.expect_failure({.command = 937, .a1 = 2, .a2 = 5, .data = text("PUMP")}, PacketError::no_data);
}
