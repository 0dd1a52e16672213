#include "core/node_work_area.h"
#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

constexpr u32 ALL = 0xFFFFFFFF;
constexpr u32 SLOTS = 32; // a value for each axis that this node could have

// Values with three decimals.
Bytes values(std::initializer_list<u32> numbers)
{
    Bytes bytes;
    for (const u32 number : numbers) bytes = bytes + dwords({number}) + words({10, 3});
    return bytes;
}
Bytes filled(Bytes bytes, u32 slots = SLOTS) // with empty ones
{
    while (bytes.size() < 8 * slots) bytes = bytes + dwords({0}) + words({10, 0});
    return bytes;
}

constexpr u32 ONE = 0x3FF00000, TWO = 0x40000000; // the upper halves of doubles

} // namespace

TEST(WorkOffsetCommands, ExchangeWorkOffsets)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes sixth = filled(values({1, 2, 3})), seventh = filled(values({4, 5, u32(-6)}));
    client.expect({
        {{.command = 13}, 0, dwords({55})},
        {{.command = 12, .a1 = 6, .a2 = 7, .a3 = ALL, .data = sixth}, RC_LENGTH, {}},
        {{.command = 12, .a1 = 6, .a2 = 7, .a3 = ALL, .data = sixth + seventh}, 0, {}},
        {{.command = 11, .a1 = 6, .a2 = 7, .a3 = ALL}, 0, sixth + seventh},
        {{.command = 11, .a1 = 6, .a2 = 7, .a3 = 3}, 0, values({3, u32(-6)})},
        {{.command = 12, .a1 = 54, .a2 = 99, .a3 = 1, .data = values({7})}, 0, {}},
        {{.command = 11, .a1 = 54, .a2 = 57, .a3 = 1}, 0, values({7})},
        {{.command = 11, .a1 = 7, .a2 = 6, .a3 = ALL}, RC_NUMBER, {}}, // an empty range
        {{.command = 12, .a1 = 7, .a2 = 6, .a3 = ALL}, RC_NUMBER, {}},
        {{.command = 11, .a1 = 0, .a2 = 0, .a3 = 0}, RC_ATTRIBUTE, {}},
    });
}

TEST(WorkOffsetCommands, TellInputLimits)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const auto pairs = simulator::answer_of<i32>({-100, 3, 1, 0, 200, 4, 2});
    const auto doubles = simulator::answer_of<u32>({0, ONE, 3, 0, 1, 0, 0, TWO, 4, 0, 2, 0}, DATA_MONITORS);
    for (const u16 command : {0x1079, 0x107B})
        controller.on(command, [=](const KernelQueueEntry& entry) {
            return entry.data_type == DATA_MONITORS ? doubles : pairs;
        });
    controller.set<u8>(153, 5, 1);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes limits = dwords({u32(-100)}) + words({10, 3}) + dwords({200}) + words({10, 4}) + dwords({3});
    const Bytes limits64 = dwords({ONE, 0, 3, 0, TWO, 0, 4, 0, 3, 0});
    client.expect({
        {{.command = 201, .a1 = 1, .a3 = 1}, 0, limits},
        {{.command = 202, .a1 = 1}, 0, limits},
        {{.command = 858, .a1 = 1, .a2 = 1}, 0, limits64},
        {{.command = 859, .a1 = 1}, 0, limits64},
        {{.command = 859, .a1 = 4}, RC_ATTRIBUTE, {}},
    });
}

TEST(WorkOffsetCommands, ExchangeShifts)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(93, 4, controller.table(93, 0x100), 0, controller.table(93, 0x200));
    controller.set<f64>(93, 0x100 + 8 * 3, 1e5, 2e5); // X and Z of path 2
    controller.set<f64>(93, 0x200 + 8 * 3, 3e5, 4e5);
    controller.set<u16>(170, 10, 0x100 / 8); // the second set
    controller.answer_unknown({});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes plain = dwords({3, 3, 4, 3}), all = filled(values({5, 6}));
    Bytes plain_all = plain;
    plain_all.resize(8 * SLOTS);
    client.expect({
        {{.command = 99, .a1 = ALL}, RC_NOT_AVAILABLE, {}}, // a mill
        {{.command = 99, .a1 = ALL, .path = 2}, 0, filled(values({1, 2}))},
        {{.command = 101, .a1 = 2, .path = 2}, 0, values({4})},
        {{.command = 802, .a1 = ALL, .a2 = 132, .a3 = 1, .a4 = SLOTS, .path = 2}, 0, plain_all},
        {{.command = 802, .a1 = 2, .a2 = 8, .a3 = 0, .a4 = 1, .path = 2}, 0, dwords({2, 3})},
        {{.command = 802, .a1 = ALL, .a2 = 8, .a3 = 0, .a4 = 1, .path = 2}, RC_LENGTH, {}},
    });
    EXPECT_EQ(client.ask({.command = 802, .a1 = 2, .a2 = 5000, .a4 = 1, .path = 2}), Response{}); // no room

    const struct {
        Request request;
        u16 command, flags;
        std::vector<i32> sent;
    } writes[] = {
        {{.command = 100, .a1 = ALL, .data = all}, 0x2073, 0, {5, 3, 0, 0, 6, 3, 0, 1}},
        {{.command = 102, .a1 = 2, .data = values({7})}, 0x20E8, 0, {7, 3, 0, 1}},
        {{.command = 817, .a1 = 1, .a2 = 2, .a3 = 9, .data = dwords({8, ALL})}, 0x2073, 0x20, {8, 3, 0, 1}},
    };
    for (auto [request, command, flags, sent] : writes) {
        request.path = 2;
        client.expect({{request, 0, {}}});
        const simulator::Posted& posted = controller.posted.back();
        EXPECT_EQ(posted.entry.command, command);
        EXPECT_EQ(posted.entry.flags & 0x60, flags);
        EXPECT_EQ(posted.data<i32>(), sent);
    }
    const Bytes too_few = values({5, 6});
    client.expect({
        {{.command = 100, .a1 = ALL, .data = too_few, .path = 2}, RC_LENGTH, {}},
        {{.command = 817, .a1 = 0, .a2 = ALL, .a3 = 2, .data = all, .path = 2}, RC_LENGTH, {}},
        {{.command = 817, .a1 = 2, .a2 = 1, .a3 = 1, .data = all, .path = 2}, RC_DATA, {}},
    });
}

TEST(WorkOffsetCommands, ExchangeFixtureOffsets)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x0025, simulator::answer_of<u32>({5}));
    controller.answer(0x0026, simulator::answer_of<i32>({1, 3, 2, 3, 3, 3}, DATA_PAIRS));
    controller.answer(0x101F, simulator::answer_of<i32>({1, 3, 8, 0, 2, 3, 8, 1, 3, 3, 8, 2}, DATA_QUADS));
    controller.answer(0x201F, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes all = filled(values({1, 2, 3}));
    client.expect({
        {{.command = 297, .a1 = ALL}, 0, Bytes{5, 0, 0, 0} + all}, // the number as the library has it
        {{.command = 298, .a1 = 8, .a2 = 9, .a3 = ALL}, 0, all},
        {{.command = 298, .a1 = 9, .a2 = 9, .a3 = ALL}, RC_NUMBER, {}},
        {{.command = 299, .a1 = 8, .a2 = 8, .a3 = ALL, .data = all}, 0, {}},
    });
    EXPECT_EQ(controller.posted.back().data<i32>(), (std::vector<i32>{1, 3, 8, 0, 2, 3, 8, 1, 3, 3, 8, 2}));
}
