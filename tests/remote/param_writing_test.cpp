#include <kalep/params.h>

#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::append;
using test::Bytes;
using test::Client;
using test::Machine;
using test::operator+;

namespace
{

constexpr u32 MAX_AXES_HERE = 32;

// A parameter's record: a value with 3 decimals for each axis that the node can have.
Bytes record_of(u32 number, i16 axis, u16 type, std::vector<i32> values)
{
    Bytes bytes;
    append(bytes, number, 4);
    append(bytes, axis, 2);
    append(bytes, type, 2);
    values.resize(MAX_AXES_HERE, 666);
    for (const i32 value : values) {
        append(bytes, value, 4);
        append(bytes, 10, 2);
        append(bytes, 3, 2);
    }
    return bytes;
}

i32 read_value(Machine& machine, i16 number, i16 axis, i16 common = 0)
{
    ParamDataRecord record{};
    EXPECT_EQ(cnc_rdparam3(machine.handle(), number, axis, 12, common, &record), RC_OK);
    return record.values.two_words[0];
}

} // namespace

TEST(RemoteParameters, AreWrittenAsTheClientSendsThem)
{
    Machine machine;
    machine.controller.set_parameters({{1, REAL | PER_AXIS, {}},
                                       {2, TWO_WORD | SETTING, {}},
                                       {3, TWO_WORD | PER_AXIS, {}},
                                       {7182, REAL | PER_AXIS, {}},
                                       {9825, BIT, {8}}});
    machine.controller.answer(0x21C2, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes real = record_of(1, -1, 4, {1500, -2, 3}), setting = record_of(2, 0, 3, {-9});
    machine.posted();
    client.expect({
        {{.command = 142, .data = real + setting}, 0, {}},
        {{.command = 145, .data = setting}, 0, {}},
        {{.command = 145, .data = real}, RC_NUMBER, {}},
        {{.command = 142}, RC_LENGTH, {}},
        {{.command = 142, .data = Bytes(real.begin(), real.end() - 1)}, RC_LENGTH, {}},
        {{.command = 303, .a1 = 2, .data = test::dwords({77}) + test::words({10, 3})}, 0, {}},
        {{.command = 303, .a1 = 0xFFFF, .data = test::dwords({77}) + test::words({10, 3})}, RC_LENGTH, {}},
    });
    EXPECT_EQ(machine.controller.posted[0].entry.data_length, 4); // both parameters
    EXPECT_EQ(read_value(machine, 1, 1), 1500);
    EXPECT_EQ(read_value(machine, 1, 3), 3);
    EXPECT_EQ(read_value(machine, 2, 0), -9);
    EXPECT_EQ(read_value(machine, 7182, 2), 77);
}

// With bit 0 of the flags, until the command has ended.
TEST(RemoteParameters, OfTheWholeController)
{
    Machine machine;
    machine.controller.set_parameters({{1, TWO_WORD | PER_AXIS, {}}});
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 142, .data = record_of(1, -1, 3, {1, 2, 3, 4, 5}), .flags = 1}, 0, {}},
        {{.command = 142, .data = record_of(1, 1, 3, {9}), .path = 2}, 0, {}},
        {{.command = 142, .data = record_of(1, 5, 3, {9})}, RC_ATTRIBUTE, {}},
    });
    for (const i16 axis : {1, 2, 3, 4, 5}) EXPECT_EQ(read_value(machine, 1, axis, 1), axis == 4 ? 9 : axis);
}

TEST(RemoteController, AnswersAsItsFunctionsDo)
{
    Machine machine;
    machine.controller.answer(0x2188, answer_of<u32>({1, 2, 3, 4}));
    machine.controller.answer(0x218E, answer_of(std::vector<u8>(32, 7)));
    machine.controller.answer(0x218F, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 232}, 0, test::dwords({1, 2, 3, 4})},
        {{.command = 233, .a1 = 0, .a2 = 3}, 0, Bytes(32, 7)},
        {{.command = 233, .a1 = 0xFFFF, .a2 = 3}, RC_DATA, {}},
        {{.command = 234, .a1 = 1}, 0, {}},
        {{.command = 234, .a1 = 2}, RC_DATA, {}},
    });
}
