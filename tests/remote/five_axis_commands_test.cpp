#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct FiveAxes : Machine {
    FiveAxes() : Machine({.axes = "XYZBC"})
    {
        controller.set_parameters({{9908, simulator::BYTE, {0x40}}});
        controller.set<u16>(169, 0, 0, 1, 2, 3, 4, 4, 3, 2, 1, 0); // the axes of both kinds
        controller.set<i32>(84, 0, 10, 3, 11, 3, 12, 3, 20, 4, 21, 4, 22, 4);
        controller.set<i32>(85, 0, 30, 3, 31, 3, 32, 3, 33, 4);
        controller.set<i32>(86, 0, 40, 3, 41, 3, 42, 4);
        controller.set<i32>(87, 0, 50, 3, 51, 3, 52, 3, 53, 4);
        controller.set<i32>(88, 0, 60, 3, 61, 3, 62, 3, 63, 3, 64, 3, 65, 4);
        for (const u16 command : {0x0028, 0x0029, 0x002A})
            controller.on(command, [](const KernelQueueEntry& entry) {
                std::vector<i32> values;
                for (i32 i = 0; i <= static_cast<i32>(entry.arg2); ++i)
                    values.insert(values.end(), {-i, static_cast<i32>(entry.arg3)});
                return simulator::answer_of(values, DATA_PAIRS);
            });
        controller.answer(0x2026, {});
    }
};

// -0, -1 ... with their decimals
Bytes values(u32 count, u32 decimals)
{
    Bytes bytes;
    for (u32 i = 0; i < count; ++i) bytes = bytes + dwords({-i}) + words({10, decimals});
    return bytes;
}

Bytes pulse(const char* name, u32 value, u32 decimals = 3)
{
    return text(name, 4) + dwords({value}) + words({decimals, 0});
}

} // namespace

TEST(FiveAxisCommands, ReadWhatTheirFunctionsDo)
{
    Connected<FiveAxes> machine;
    machine.expect({
        {{.command = 272, .a1 = 2}, 0, words({4, 3, 2, 1, 0}), ""},
        {{.command = 272, .a1 = 3}, RC_ATTRIBUTE, {}, ""},
        {{.command = 273, .a1 = 2}, 0, values(5, 2), "0028(0, 4, 2)"},
        {{.command = 274, .a1 = 1}, 0, values(5, 1), "0029(0, 4, 1)"},
        {{.command = 275, .a1 = 1}, 0, values(6, 1), "002A(0, 5, 1)"},
        {{.command = 276, .a1 = 2, .a2 = 0xFFFF}, 0, {}, "2026(-1, 0, 2, type 5) 0 0"},
        {{.command = 818}, 0, {}, ""},
        {{.command = 203}, 0, dwords({0, 1, 2, 10, 11, 12, 40, 41, 0, 30, 31, 32, 50, 51, 52}), ""},
        {{.command = 204, .a1 = 3, .a2 = 4}, 0, dwords({62}), ""},
        {{.command = 204, .a1 = 3, .a2 = 3}, RC_LENGTH, {}, ""},
        {{.command = 204, .a1 = 0xFFFF, .a2 = 0xFFFF},
         0,
         dwords({60, 61, 62, 63, 64}) + Bytes(4 * (32 - 5)),
         ""},
        {{.command = 822, .a1 = 1}, 0, dwords({3}) + pulse("TD", 30) + pulse("R1", 31) + pulse("R2", 32), ""},
        {{.command = 823, .a1 = 1}, 0, dwords({2}) + pulse("C1", 40) + pulse("C2", 41), ""},
        {{.command = 824, .a1 = 2},
         0,
         dwords({3}) + pulse("VR", 53, 4) + pulse("H1", 0, 0) + pulse("H2", 0, 0),
         ""},
        {{.command = 205, .a1 = 32}, 0, {}, "2026(8, 0, 1, type 5) 0 0"},
        {{.command = 744, .a1 = 1, .a2 = 4}, 0, {}, "2026(4, 0, 1, type 5) 0 0"},
    });
}

// Clients tell the axes of which they want values.
TEST(FiveAxisCommands, ReadValuesOfAxesThatAreSent)
{
    Connected<FiveAxes> machine;
    machine.expect({
        {{.command = 825, .a1 = 2, .data = words({0, 0xFFFF, 2})},
         0,
         dwords({3, 20, 4, 0, 0xFFFFFFFF, 22, 4}),
         ""},
        {{.command = 821, .a1 = 1, .data = words({0, 1, 2, 3, 4})},
         0,
         dwords({5, 3, 60, 61, 3, 3, 62, 63, 3, 3, 64}) + Bytes(40), // every other pair is turned
         ""},
        {{.command = 821, .a1 = 3, .data = words({0, 1, 2, 3, 4})}, RC_ATTRIBUTE, {}, ""},
    });
    machine.expect_failure({.command = 825, .a1 = 1, .data = words({0, 1})}, PacketError::no_data);
    machine.expect_failure({.command = 821, .a1 = 1, .data = words({0, 1, 2, 3})}, PacketError::no_data);
}
