#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(AlarmCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.raise_alarm(0, {.kind = 2, .number = 500, .text = "AXIS LIMIT", .axis = 1});
    controller.raise_alarm(0, {.kind = 2, .number = 501, .text = "TOO HOT"});
    controller.raise_alarm(0, {.kind = 0, .number = 1});
    controller.show_message(0, 1, 2001, "DOOR IS OPEN");
    controller.set<u16>(23, 0, 11, 0, 0x8012);
    Client client;
    ASSERT_GT(client.open(), 0);

    const u32 ALL = 0xFFFFFFFF;
    const Bytes door = dwords({2001, 1, 13}) + text("DOOR IS OPEN", 256);
    const Bytes none = Bytes(256);
    client.expect({
        {{.command = 26}, 0, dwords({5})},
        // Their texts are as long as the client wants: 0, 7, 32 and 64 characters.
        {{.command = 35, .a1 = ALL, .a2 = 5}, 0, dwords({1, 0, 0, 0, 500, 2, 2, 0, 501, 2, 0, 0})},
        {{.command = 35, .a1 = 2, .a2 = 1, .a3 = 2, .a4 = 7}, 0, dwords({500, 2, 2, 7}) + text("(Y)AXIS", 7)},
        {{.command = 35, .a1 = 2, .a2 = 9, .a3 = 1, .a4 = 64},
         0,
         dwords({500, 2, 2, 10}) + text("AXIS LIMIT", 64) + dwords({501, 2, 0, 7}) + text("TOO HOT", 64)},
        {{.command = 35, .a1 = 2, .a2 = 0, .a3 = 2, .a4 = ALL}, 0, {}},
        {{.command = 35, .a1 = 32, .a2 = 1}, RC_ATTRIBUTE, {}},
        {{.command = 826, .a1 = 1, .a2 = 2, .a3 = 2},
         0,
         dwords({500, 2, 2, 10}) + text("AXIS LIMIT", 32) + dwords({501, 2, 0, 7}) + text("TOO HOT", 32)},
        {{.command = 826, .a1 = 1, .a2 = 2, .a3 = 1}, RC_LENGTH, {}},
        {{.command = 826, .a1 = 1, .a2 = 2, .a3 = 0x8000}, RC_LENGTH, {}},
        {{.command = 781, .a1 = 2, .a2 = 1},
         0,
         dwords({1, 500}) + words({2, 2, 0, 13}) + text("(Y)AXIS LIMIT", 256)},
        {{.command = 781, .a1 = 2, .a2 = 0xFFFF}, 0, dwords({0})},
        {{.command = 52, .a1 = 1}, 0, door},
        {{.command = 52, .a1 = 5}, RC_ATTRIBUTE, {}},
        {{.command = 208, .a1 = 1, .a2 = ALL, .a3 = 2}, 0, door + dwords({ALL, 2, 0}) + none},
        {{.command = 51, .a2 = ALL}, 0, dwords({11}) + words({10, 0}) + dwords({0x8012}) + words({10, 0})},
        {{.command = 135, .a1 = 2}, 0, {}},
        {{.command = 26}, 0, dwords({1})},
    });

    // Where there is no room for an answer, the packet fails.
    for (const Request& request :
         {Request{.command = 208, .a2 = 1}, Request{.command = 35, .a1 = 2, .a2 = 2, .a4 = 2500},
          Request{.command = 35, .a1 = 2, .a2 = 0x10000000, .a4 = 0xFFFFFFF0}}) {
        EXPECT_EQ(client.ask(request), Response{});
        EXPECT_EQ(client.detail, 1);
    }
}

// A client that asks for 64 alarms gets them, also when there are more.
TEST(AlarmCommands, AnswerTheFirst64AlarmsOfMany)
{
    Machine machine;
    for (u32 i = 0; i < 65; ++i) machine.controller.raise_alarm(0, {.kind = 2, .number = i});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Response response = client.ask({.command = 826, .a2 = 2, .a3 = 100});
    EXPECT_EQ(response.result, RC_OK);
    EXPECT_EQ(response.data.size(), 3072u);
}

TEST(AlarmCommands, RaiseThePowerOffAlarm)
{
    Machine machine;
    machine.handle();
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();
    for (const u16 command : {206, 426}) {
        machine.controller.answer(0x0060, {});
        client.expect({{{.command = command}, 0, {}}});
        EXPECT_EQ(machine.posted(), "0060()");
        machine.controller.answer(0x0060, simulator::refused(RC_REJECTED));
        client.expect({{{.command = command}, RC_REJECTED, {}}});
        machine.posted();
    }
}
