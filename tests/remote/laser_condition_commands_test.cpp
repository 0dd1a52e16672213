#include "cnc/laser/conditions_machine.h"
#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

// A condition as a number with 25 values behind it.
Bytes numbered(u32 number, std::vector<i32> values)
{
    values.resize(25);
    Bytes bytes = dwords({number});
    for (const i32 value : values) bytes = bytes + dwords({static_cast<u32>(value)}) + words({10, 0});
    return bytes;
}

Bytes cutting(i32 more)
{
    const auto w = [&](i32 word) { return word + more; };
    return numbered(0x3FFF, {1500, w(24), w(26), w(28), w(30), w(32), w(34), 3500, -2500, w(36), w(38), w(40),
                             3500, 7, 3, 3, 3});
}

Bytes piercing(i32 more)
{
    const auto w = [&](i32 word) { return word + more; };
    return numbered(0x7FFF, {w(12), w(14), w(16), w(18), w(20), w(22), w(24), w(10) << 16 | w(8), w(26),
                             w(28), w(30), 1500, 1500, 7, 3, w(40)});
}

} // namespace

TEST(LaserConditionCommands, ReadAndWriteRepackedConditions)
{
    Connected<ConditionsMachine> machine;
    machine.client.expect({
        {{.command = 258, .a1 = 2, .a2 = 2}, RC_OK, cutting(100) + cutting(200)},
        {{.command = 259, .a1 = 1, .data = cutting(700) + cutting(800)}, RC_OK, words({2})},
        {{.command = 258, .a1 = 1, .a2 = 3}, RC_OK, cutting(700) + cutting(800) + cutting(200)},
        {{.command = 258, .a1 = 30, .a2 = 2}, RC_LENGTH, {}},
        {{.command = 258, .a1 = 31, .a2 = 1}, RC_NUMBER, {}},
        {{.command = 258, .a1 = 1}, RC_LENGTH, {}},
        {{.command = 259, .a1 = 1}, RC_LENGTH, {}},
        {{.command = 260, .a1 = 102, .a2 = 1}, RC_OK, piercing(100)},
        {{.command = 261, .a1 = 101, .data = piercing(700)}, RC_OK, words({1})},
        {{.command = 260, .a1 = 101, .a2 = 2}, RC_OK, piercing(700) + piercing(100)},
        {{.command = 260, .a1 = 111, .a2 = 2}, RC_NUMBER, {}},
    });
    machine.posted();
    machine.expect_failure({.command = 258, .a1 = 1, .a2 = 0xFFFF}, PacketError::no_room);
}

// Clients get the other records as callers do, and may send them back.
TEST(LaserConditionCommands, ReadAndWriteConditions)
{
    Connected<ConditionsMachine> machine;
    const struct {
        u16 read, write;
        u32 first, size;
        u32 place; // of a word
        u16 word;  // that stands there in the second condition
    } cases[] = {
        {719, 720, 1, 64, 44, 142},
        {583, 584, 201, 48, 42, 152},
        {599, 600, 901, 32, 26, 126},
        {918, 919, 901, 76, 46, 126},
    };
    for (const auto& [read, write, first, size, place, word] : cases) {
        const Bytes two = machine.client.ask({.command = read, .a1 = first, .a2 = 2}).data;
        ASSERT_EQ(two.size(), 2 * size) << read;
        EXPECT_EQ(word_at(two, size + place), word) << read;
        const Bytes second(two.begin() + size, two.end());
        machine.client.expect({
            {{.command = write, .a1 = first, .a2 = 1, .data = second}, RC_OK, words({1})},
            {{.command = read, .a1 = first, .a2 = 1}, RC_OK, second},
            {{.command = read, .a1 = first - 1, .a2 = 1}, RC_NUMBER, {}},
        });
        machine.posted();
        machine.expect_failure({.command = write, .a1 = first, .a2 = 2, .data = second},
                               PacketError::no_data);
        machine.expect_failure({.command = read, .a1 = first, .a2 = 0xFFFF}, PacketError::no_room);
    }
    const Bytes last = machine.client.ask({.command = 719, .a1 = 29, .a2 = 9}).data;
    EXPECT_EQ(last.size(), 2u * 64) << "cut at the table's end";
}
