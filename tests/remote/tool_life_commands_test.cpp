#include "cnc/tool_life/tool_groups.h"
#include "core/tables/tool_life_tables.h"
#include "remote/client.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

constexpr u32 IN_USE = TLIFE_REGISTERED | TLIFE_TOOL_IN_USE;

struct ToolLifeCommands : testing::Test {
    Machine machine;
    ToolGroups groups{machine, 200, 5};
    Client client;

    // Group 3 is in use, with the second of its two tools; group 7 has one.
    ToolLifeCommands()
    {
        groups.set(3, {IN_USE, 1, 100, 95, 5, {{31, 2, 131, 231}, {77, 1, 132, 232}}});
        groups.set(7, {TLIFE_REGISTERED | TLIFE_COUNT_TYPE1, 0, 1000, 400, 50, {{700000, 1, 171, 271}}});
        groups.set_divisor(10);
        groups.set_info2(3, 32);
        groups.set_info2(7, 72);
        groups.set_switches(0x28, 0x10);
        groups.use(3);
        EXPECT_GT(client.open(), 0);
    }
};

} // namespace

TEST_F(ToolLifeCommands, ReadAsTheirFunctionsDo)
{
    const u32 ALL_BITS = 0xFFFFFFFF;
    machine.controller.answer(0x10AF, simulator::answer_of<u32>({3, 7}));
    client.expect({
        {{.command = 74}, 0, dwords({2, 200, 5, 100000, 99999999})},
        {{.command = 74, .flags = 1}, 0, dwords({0, 200, 5, 0, 0})},
        {{.command = 452, .flags = 1}, 0, dwords({2, 200, 5, 100000, 99999999})},
        {{.command = 782}, 0, dwords({0})},

        {{.command = 71, .a1 = 700000}, 0, dwords({7})},
        {{.command = 71, .a1 = 78}, RC_ATTRIBUTE, {}},
        {{.command = 72}, 0, dwords({0, 3, 0})},
        {{.command = 73, .a1 = 2, .a2 = 4}, 0, dwords({2, 0, 2, 0})},
        {{.command = 73, .a1 = 199, .a2 = 205}, 0, dwords({199, 0, 0})},
        {{.command = 73, .a1 = 4, .a2 = 3}, RC_NUMBER, {}},
        {{.command = 139, .a1 = 3, .a2 = 3}, 0, dwords({3, 2, 1, 100, 0, 95, 2, 0, 0})},
        {{.command = 139}, 0, dwords({3, 2, 1, 100, 0, 95, 2, 0, 0})},
        {{.command = 139, .a1 = 6, .a2 = 7},
         0,
         dwords({6}) + Bytes(32) + dwords({1, 1, 100, 1, 40, 0, 0, 0})},
        {{.command = 212, .a1 = 5}, 0, dwords({3, 32, 7, 72})},
        {{.command = 212, .a1 = 1}, 0, dwords({3, 32})},
        {{.command = 212}, RC_LENGTH, {}},
        {{.command = 447, .a1 = 3, .a2 = 7}, 0, words({3, 7}) + dwords({32, 0, 0, 0, 72})},
        {{.command = 447, .a1 = 200, .a2 = 201}, RC_NUMBER, {}},
        {{.command = 448, .a1 = 7, .a2 = 7}, 0, words({7, 7}) + dwords({5})},
        {{.command = 448, .a1 = 3, .a2 = 7}, RC_CNC_CODE_9, {}}, // some of them have none
        {{.command = 449, .a1 = 1, .a3 = 5}, 0, dwords({3, 2, 100, 95, 0, 32, 5, 7, 1, 100, 40, 1, 72, 5})},
        {{.command = 449, .a1 = 7, .a2 = 1, .a3 = 1}, 0, dwords({7, 1, 100, 40, 1, 72, 5})},
        {{.command = 449, .a1 = 1, .a2 = 2, .a3 = 1}, RC_ATTRIBUTE, {}},
        {{.command = 453, .a1 = 3, .a2 = 3}, 0, dwords({2, 1, 100, 95, 2, 32, 5, 1, 0})},
        {{.command = 453, .a1 = 200, .a2 = 202}, 0, dwords({0, 0, 0, 0, 0, 0, ALL_BITS, 0, 0})},

        {{.command = 77, .a1 = 3, .a2 = 1, .a3 = 2}, 0, dwords({3, 1, 31, 131, 231, 2, 77, 132, 232, 1})},
        {{.command = 77}, 0, dwords({3, 2, 77, 132, 232, 1})},
        {{.command = 77, .a1 = 3, .a2 = 2, .a3 = ALL_BITS}, RC_ATTRIBUTE, {}},
        {{.command = 79, .a1 = 3, .a2 = 31}, 0, dwords({3, 31, 0, 131, 231, 2})},
        {{.command = 79}, 0, dwords({3, 77, 0, 132, 232, 1})},
        {{.command = 79, .a1 = 7, .a2 = 31}, RC_ATTRIBUTE, {}},
    });
}

TEST_F(ToolLifeCommands, WriteAsTheirFunctionsDo)
{
    const u32 SAME = 0xFFFFFFFF;
    const struct {
        Request request;
        std::string_view requests;
        i16 result = RC_OK;
    } cases[] = {
        {{.command = 76, .a1 = 3, .a2 = 3, .data = dwords({200, 1, 7, 0, 0})},
         "2034(3) 1; 2032(3) 200; 2033(3) 7"},
        {{.command = 76, .a1 = 6, .a2 = 7, .data = dwords({SAME, SAME, SAME, 0, 0, SAME, SAME, 8, 0, 0})},
         "2033(7) 8"},
        {{.command = 76, .a1 = 6, .a2 = 7, .data = dwords({1, 0, 1, 0, 0})}, "", RC_LENGTH},
        {{.command = 78, .a1 = 3, .a2 = 1, .a3 = 2, .data = dwords({31, 1, 231, 2, 78, 132, 2, 0})},
         "2035(3, 0, 1, flags 80) 1; 2036(3, 0, 2, flags 80) 2; 2037(3, 0, 2, flags 80) 0; 2038(3, 0, 2, "
         "flags 80) 78"},
        {{.command = 78, .a1 = 3, .a2 = 1, .a3 = 2, .data = dwords({31, 1, 231, 2})}, "", RC_LENGTH},
        {{.command = 80, .a1 = 3, .a2 = 77, .data = dwords({SAME, 5, SAME, 3})},
         "2035(3, 0, 77) 5; 2037(3, 0, 77) 3"},
        {{.command = 81, .a1 = 3, .a2 = 4, .data = dwords({5, 6})}, "2033(3) 5; 2033(4) 6"},
        {{.command = 81, .a1 = 3, .a2 = 4, .data = dwords({5})}, "", RC_LENGTH},
        {{.command = 82, .a1 = 3, .a2 = 4}, "10B0(3); 10B0(4)"},
        {{.command = 83, .a1 = 3}, "2039(3)"},
        {{.command = 84, .a1 = 3, .a2 = 31, .a3 = 900000}, "203A(3, 0, 31) 900000"},
        {{.command = 85, .a1 = 3, .a2 = 31}, "203B(3, 0, 31)"},
        {{.command = 450, .a1 = 3, .a2 = 5, .data = dwords({7, 8, 9})}, "2121(3, 0, 5) 7 8 9"},
        {{.command = 451, .a1 = 200, .a2 = 200, .data = dwords({7})}, "2122(200, 0, 200) 7"},
        {{.command = 451, .a1 = 5, .a2 = 3, .data = dwords({7})}, "", RC_NUMBER},
    };
    for (const u16 command : {0x2032, 0x2033, 0x2034, 0x2035, 0x2036, 0x2037, 0x2038, 0x2039, 0x203A, 0x203B,
                              0x2121, 0x2122, 0x10B0})
        machine.controller.answer(command, {});
    machine.posted();
    for (const auto& [request, requests, result] : cases) {
        SCOPED_TRACE(request.command);
        machine.expect(client.ask(request).result, requests, result);
    }
    // A value for each of the groups, or none is written.
    EXPECT_EQ(client.ask({.command = 450, .a1 = 3, .a2 = 5, .data = dwords({7, 8})}), Response{});
    machine.expect(client.detail, "", 2);
}
