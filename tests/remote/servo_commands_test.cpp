#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u32 ALL = 0xFFFFFFFF;

Bytes values(std::initializer_list<i32> numbers, u32 decimals = 0)
{
    Bytes bytes;
    for (const i32 number : numbers) bytes = bytes + dwords({u32(number)}) + words({10, decimals});
    return bytes;
}

constexpr std::size_t AXES = 32, SPINDLES = 8; // that the node can have

Bytes filled(Bytes list, std::size_t count, const Bytes& missing)
{
    while (list.size() < count * missing.size()) list = list + missing;
    return list;
}

void let_servos_and_spindles_run(simulator::Controller& controller)
{
    controller.set<i32>(40, 16, 2); // spindles: the first and the third one of the controller
    controller.set<i32>(42, 0, 0, 2);
    controller.set<i32>(3, 0, 0, -1, 0);
    controller.set<i32>(28, 0, 0, 0, 1234, 2, 0, 0, -56, 2, 0, 0, 7, 2);
    controller.set<i32>(29, 0, 1000, -20, 3);
    controller.set<i32>(30, 0, 1, 99, 0x10002);
    controller.set<i32>(31, 0, 100000, 99, -2);
    controller.set<i32>(32, 0, -5);
    controller.set<i32>(33, 0, -7);
    controller.set<i32>(34, 0, 9, 99, 0x1FF);
    controller.set<u8>(35, 0, 17, 34, 51, 68, 1, 2, 3, 4);
    controller.set<i32>(37, 0, 10, -20, 30);
    controller.set<i32>(38, 0, 14, 99, 15);
}

} // namespace

TEST(ServoCommands, TellWhatServosAndSpindlesDo)
{
    Machine machine;
    let_servos_and_spindles_run(machine.controller);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes none = values({0}), word = words({0}), dword = dwords({0});
    client.expect({
        {{.command = 86, .a1 = 2}, 0, filled(values({1000, -20, 3}), AXES, none)},
        {{.command = 86, .a1 = 3}, 0, filled(values({1234, -56, 7}, 2), AXES, none)},
        {{.command = 86, .a1 = 6}, RC_ATTRIBUTE, {}},
        {{.command = 87}, 0, filled(words({1, 2}), SPINDLES, word)},
        {{.command = 88, .a1 = 0}, 0, filled(values({100000, -2}), SPINDLES, none)},
        {{.command = 88, .a1 = 3}, 0, values({-5})},
        {{.command = 88, .a1 = 4}, RC_ATTRIBUTE, {}},
        {{.command = 89, .a1 = 1}, 0, values({-7})},
        {{.command = 89, .a1 = 2}, RC_ATTRIBUTE, {}},
        {{.command = 90}, 0, filled(words({9, 0x1FF}), SPINDLES, word)},
        {{.command = 91, .a1 = 0}, 0, filled(dwords({0x44332211}), SPINDLES, dword)},
        {{.command = 91, .a1 = 1}, 0, filled(dwords({0x04030201}), SPINDLES, dword)},
        {{.command = 253, .a1 = 0, .a2 = ALL}, 0, filled(dwords({10, u32(-20), 30}), AXES, dword)},
        {{.command = 253, .a1 = 1, .a2 = 2}, 0, dwords({15})},
        {{.command = 253, .a1 = 2, .a2 = 1}, RC_ATTRIBUTE, {}},
    });
}

TEST(ServoCommands, FailTheirPacketWhereAListFindsNoRoom)
{
    Machine machine;
    let_servos_and_spindles_run(machine.controller);
    Client client;
    ASSERT_GT(client.open(), 0);
    const struct {
        Request request;
        u32 bytes;
    } cases[] = {
        {{.command = 86, .a1 = 2}, 8 * AXES}, {{.command = 87}, 2 * SPINDLES},
        {{.command = 88}, 8 * SPINDLES},      {{.command = 90}, 2 * SPINDLES},
        {{.command = 91}, 4 * SPINDLES},      {{.command = 253, .a2 = ALL}, 4 * AXES},
    };
    for (const auto& [request, bytes] : cases) {
        // Any other answer before it leaves just enough, and then a byte less.
        Request other{.command = 39, .a1 = 32, .a2 = 0x40000, .a4 = 4948 - 2 * 16 - bytes};
        const std::vector<Response> responses = client.ask_all({other, request});
        ASSERT_EQ(responses.size(), 2u) << request.command;
        EXPECT_EQ(responses[1].data.size(), bytes) << request.command;
        ++other.a4;
        EXPECT_TRUE(client.ask_all({other, request}).empty()) << request.command;
    }
}

TEST(ServoCommands, TellWhatDrivesAre)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const auto drive = [](std::size_t bytes) {
        std::vector<u8> sent(bytes);
        for (std::size_t i = 0; i < bytes; ++i) sent[i] = static_cast<u8>(i + 1);
        return sent;
    };
    const Bytes servo = drive(209), spindle = drive(137);
    for (const u16 command : {0x1098, 0x109A}) controller.answer(command, answer_of(servo));
    for (const u16 command : {0x1099, 0x109B}) controller.answer(command, answer_of(spindle));
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();
    client.expect({
        {{.command = 658, .a1 = 1, .a2 = 2}, 0, servo},
        {{.command = 659, .a1 = 3, .a2 = 4}, 0, spindle},
        {{.command = 660, .a1 = 5}, 0, servo},
        {{.command = 661, .a1 = 6}, 0, spindle},
    });
    EXPECT_EQ(machine.posted(),
              "1098(1, 2, 1) 00*209; 1099(3, 4, 1) 00*137; 109A(5, 0, 1) 00*209; 109B(6, 0, 1) 00*137");
    controller.answer(0x1098, simulator::refused(RC_NUMBER));
    client.expect({{{.command = 658, .a1 = 9}, RC_NUMBER, {}}});
}
