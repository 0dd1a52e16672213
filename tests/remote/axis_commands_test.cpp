#include "core/node_work_area.h"
#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

constexpr u32 ALL = 0xFFFFFFFF;

// A double, and then its decimals.
Bytes double_of(u32 upper_half, u32 decimals)
{
    return dwords({upper_half, 0, decimals, 0});
}

} // namespace

TEST(AxisCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(8, 0, -1200, 1);
    controller.set<i32>(9, 0, 500, 0);
    controller.set<i32>(43, 0, 0x10007, 10, 2);
    controller.set<i32>(72, 0, 1, 2, -3);
    controller.set<i32>(89, 0, 20, 3);
    controller.set<i32>(155, 0, 30, 4);
    controller.set<i32>(186, 0, 40);
    controller.set<u16>(186, 4, 5, 4);
    controller.answer_unknown({});
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 36}, 0, dwords({u32(-1200)}) + words({10, 1})},
        {{.command = 37}, 0, dwords({500}) + words({10, 0})},
        {{.command = 165, .a1 = 1}, 0, dwords({10}) + words({10, 2, 7, 0})},
        {{.command = 165, .a1 = 4}, RC_ATTRIBUTE, {}},
        {{.command = 344}, 0, dwords({1, 2, u32(-3)})},
        {{.command = 828}, 0, dwords({20}) + words({10, 3})},
        {{.command = 829}, 0, dwords({30}) + words({10, 4})},
        {{.command = 830}, 0, dwords({40}) + words({10, 5}) + Bytes{1, 0, 0, 0}},
        {{.command = 925, .path = 2}, 0, words({0, 1})},
        {{.command = 827, .a1 = 0, .a2 = ALL}, RC_NO_OPTION, {}},
        {{.command = 63, .a1 = ALL}, 0, {}},
        {{.command = 166, .a1 = 4}, RC_ATTRIBUTE, {}},
    });
    machine.posted();
    machine.expect(client.ask({.command = 63, .a1 = 2}).result, "201B(1, 1, type 5) 0 0");
    machine.expect(client.ask({.command = 166, .a1 = 3}).result, "2088(2, 2, type 5) 0 0");
}

TEST(AxisCommands, PresetPositions)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer_unknown({});
    for (const u16 command : {0x2001, 0x201A}) controller.answer(command, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes value = dwords({1500}) + words({10, 3}), two = value + value, three = two + value;
    const Bytes value64 = double_of(0x40080000, 2), three64 = value64 + value64 + value64;
    const struct {
        u16 number, number64;
        u16 sends;
    } commands[] = {{60, 815, 0x2001}, {61, 0, 0x2002}, {62, 780, 0x201A}};
    for (const auto& [number, number64, sends] : commands) {
        client.expect({
            {{.command = number, .a1 = ALL, .data = two}, RC_LENGTH, {}}, // each axis needs a value
            {{.command = number, .a1 = ALL, .data = three}, 0, {}},
        });
        EXPECT_EQ(controller.posted.back().entry.command, sends);
        EXPECT_EQ(controller.posted.back().data<i32>(), (std::vector<i32>{1500, 3, 1500, 3, 1500, 3}));
        if (!number64) continue;
        client.expect({{{.command = number64, .a1 = ALL, .a2 = 3, .data = three64}, RC_NO_OPTION, {}}});
    }
}

TEST(AxisCommands, ExchangeDoubles)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u8>(153, 5, 1);
    controller.set<f64>(5, 0, 3, 3, 3);
    for (const u16 command : {0x2001, 0x201A}) controller.answer(command, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes value = double_of(0x40080000, 2), three = value + value + value; // 3.0
    for (const u16 command : {815, 780}) {
        client.expect({
            {{.command = command, .a1 = ALL, .a2 = 2, .data = three}, RC_LENGTH, {}},
            {{.command = command, .a1 = ALL, .a2 = ALL, .data = value + value},
             RC_LENGTH,
             {}}, // there are but two
            {{.command = command, .a1 = ALL, .a2 = 3, .data = three}, 0, {}},
        });
        EXPECT_EQ(controller.posted.back().data<f64>()[3], 3);
    }
    client.expect({{{.command = 827, .a1 = 0, .a2 = 1}, 0, dwords({0x40080000, 0}) + words({3, 0, 0, 0})}});
}
