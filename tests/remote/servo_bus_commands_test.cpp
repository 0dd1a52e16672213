#include <numeric>

#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

// Line 1 has 3 amplifiers and 2 pulse modules, line 2 has 4 and none.
class ServoBusCommands : public testing::Test
{
protected:
    Machine machine;
    simulator::Controller& controller = machine.controller;
    Client client;

    void SetUp() override
    {
        std::vector<u16> lines = {2, 3, 2, 4, 0};
        lines.resize(17);
        controller.answer(0x1067, answer_of(lines, DATA_BYTES));
        machine.handle();
        ASSERT_GT(client.open(), 0);
        machine.posted();
    }
};

Bytes counted(u32 size)
{
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), 1);
    return bytes;
}

} // namespace

TEST_F(ServoBusCommands, ReadTheRowsOfLinesAndAxes)
{
    const struct {
        Request request;
        u16 asked;
        u32 row;
        std::vector<u32> words; // of a row, that are turned
        const char* requests;
    } cases[] = {
        {{.command = 417, .a1 = 1, .a2 = 2, .a3 = 9}, 0x1063, 42, {}, "1063(2, 2, 1)"},
        {{.command = 419, .a1 = 1, .a2 = 1, .a3 = 9}, 0x1064, 60, {0, 2}, "1064(1, 2, 1)"},
        {{.command = 420, .a1 = 1, .a2 = 2}, 0x1065, 32, {0, 16, 18, 20, 22, 24, 26, 28}, "1065(1, 2)"},
        {{.command = 422, .a1 = 1, .a2 = 2}, 0x1066, 58, {}, "1066(1, 2)"},
    };
    for (const auto& [request, asked, row, turned, requests] : cases) {
        Bytes rows = counted(2 * row);
        controller.answer(asked, answer_of(rows));
        for (const u32 first : {0u, row})
            for (const u32 at : turned) std::swap(rows[first + at], rows[first + at + 1]);
        EXPECT_EQ(client.ask(request), (Response{request.command, 0, dwords({2}) + rows}));
        EXPECT_EQ(machine.posted(), requests);
    }
    client.expect({
        {{.command = 417, .a1 = 3, .a2 = 1, .a3 = 1}, RC_ATTRIBUTE, {}},
        {{.command = 419, .a1 = 2, .a2 = 1, .a3 = 1}, RC_NUMBER, {}},
        {{.command = 423}, 0, dwords({2, 3, 4, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0})},
    });
    // 82 rows of 60 bytes find room behind their count, but not 83.
    EXPECT_EQ(client.ask({.command = 419, .a1 = 1, .a2 = 1, .a3 = 83}).command, 0);
    EXPECT_EQ(client.ask({.command = 419, .a1 = 1, .a2 = 1, .a3 = 82}).command, 419);
}

TEST_F(ServoBusCommands, WriteSettingsInTheHostsByteOrder)
{
    for (const u16 command : {0x207C, 0x207D, 0x207E}) controller.answer(command, {});
    const struct {
        Request request;
        const char* requests;
    } cases[] = {
        {{.command = 418, .a1 = 1, .a2 = 2, .a3 = 2, .data = {5, 0, 6, 1}}, "207C(2, 2, 1) 5 262"},
        {{.command = 421, .a1 = 1, .a2 = 0xFFFF, .a3 = 1, .data = counted(32)},
         "207D(1, -1, 1) 0*8 4625 5139 5653 6167 6681 7195 7709 0"},
        {{.command = 424, .a1 = 0xFFFF}, "207E(-1)"},
    };
    for (const auto& [request, requests] : cases) {
        EXPECT_EQ(client.ask(request), (Response{request.command, 0, {}}));
        EXPECT_EQ(machine.posted("i16"_record), requests);
    }
    EXPECT_EQ(client.ask({.command = 418, .a1 = 1, .a2 = 1, .a3 = 2, .data = {5, 0, 6}}).command, 0);
    EXPECT_EQ(client.ask({.command = 421, .a1 = 1, .a3 = 2, .data = counted(63)}).command, 0);
    EXPECT_EQ(machine.posted(), "");
}
