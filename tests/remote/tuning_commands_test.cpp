#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

constexpr u32 MINUS_5 = 0xFFFFFFFB;

Bytes host_words(std::initializer_list<u8> low_bytes)
{
    Bytes bytes;
    for (const u8 low : low_bytes) bytes.insert(bytes.end(), {low, 0});
    return bytes;
}

} // namespace

TEST(TuningCommands, TuneCuttingConditions)
{
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x2255, answer_of<u32>({0x0102, 4}));
    controller.answer(0x2263, answer_of<u8>({1, 'A', 'B', 'C', 'D', 2, 'E', 'F', 'G', 'H'}));
    controller.answer(0x2267, answer_of<u32>({7, 8}));
    controller.answer(0x2268, {});
    const auto group = [](u16 number, u8 byte, std::string_view letters) {
        Bytes bytes = words({number}) + Bytes{byte, 0};
        for (const char letter : letters) bytes = bytes + text({&letter, 1}, 16);
        return bytes;
    };
    machine.expect({
        {{.command = 866, .a1 = 2, .data = words({3, 5})}, 0, words({0x0102, 4}), "2255() 3 5"},
        {{.command = 866, .a1 = 13, .data = Bytes(26)}, RC_DATA, {}, ""},
        {{.command = 867, .a1 = 2, .data = words({300, 301})},
         0,
         group(300, 1, "ABCD") + group(301, 2, "EFGH"),
         "2263() 300 301"},
        {{.command = 867, .a1 = 0}, 0, {}, ""},
        {{.command = 868, .a1 = 2, .data = words({300, 301})}, 0, words({300, 7, 301, 8}), "2267() 300 301"},
        {{.command = 869, .a1 = 2, .data = words({1, 2, 3, 4})}, 0, {}, "2268(2) 1 2 3 4"},
    });
    for (const u16 command : {866, 867, 868, 869})
        machine.expect_failure({.command = command, .a1 = 2, .data = words({3})}, PacketError::no_data);
}

TEST(TuningCommands, SetFineSurfaces)
{
    Connected<> machine({"i16"_record});
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x22B8, 0x2288, 0x22BC}) controller.answer(command, {});
    controller.answer(0x22B7, answer_of<u32>({1, 2, 3, MINUS_5}));
    controller.answer(0x2287, answer_of<u32>({1, 2, 3}));
    controller.answer(0x22B9, answer_of<u8>({1, 50, 0, 2}));
    controller.answer(0x22BA, answer_of<u16>({6, 7, 2}, DATA_BYTES));
    controller.answer(0x22BB, answer_of<u32>({1, 0x0102, 0, 1}));
    controller.set<u16>(322, 0, 0x0102, 110);
    controller.set_text(322, 8, "FINE");
    const Bytes names = words({300}) + Bytes{0, 60} + Bytes(28) + words({301}) + Bytes{0, 61} + Bytes(28);
    const auto answered = [](Bytes head, Bytes head2) {
        return words({2}) + head + Bytes(28) + head2 + Bytes(28);
    };
    machine.expect({
        {{.command = 940, .data = words({9, 9, 9, 9}) + Bytes{9, 10, 11}},
         0,
         words({9, 1, 2, 3}) + Bytes{0xFB, 10, 11, 0, 0, 0, 0, 0},
         "22B7()"},
        {{.command = 940}, 0, words({0, 1, 2, 3}) + Bytes{0xFB, 0, 0, 0, 0, 0, 0, 0}, "22B7()"},
        {{.command = 941, .data = words({9, 1, 2, 0xFFFE}) + Bytes{0xFB}}, 0, {}, "22B8() 9 1 -2 -5"},
        {{.command = 942}, 0, words({0x0102}) + Bytes{110, 0, 0, 0, 0, 0} + text("FINE", 24), ""},
        {{.command = 943, .a1 = MINUS_5}, 0, {}, "22BC() -5"},
        {{.command = 944, .data = words({2}) + names},
         0,
         answered({44, 1, 1, 50}, {45, 1, 0, 61}),
         "22B9() 300 301"},
        {{.command = 945, .data = words({2}) + names},
         0,
         answered({44, 1, 6, 60}, {45, 1, 7, 61}),
         "22BA(2) 300 60 301 61"},
        {{.command = 946, .a1 = 4}, 0, words({1, 2, 3}), "2287(0, 0, 4)"},
        {{.command = 947, .a1 = 4, .a2 = MINUS_5}, 0, {}, "2288(0, -5, 4)"},
        {{.command = 950, .data = host_words({2}) + words({300, 0, 0, 0, 301, 0, 0, 0})},
         0,
         host_words({1}) + words({300, 0x0102, 0x0100, 0}),
         "22BB() 300 301"},
    });
    for (const u16 command : {944, 945, 950})
        machine.expect_failure({.command = command, .data = words({0x0101}) + Bytes(31)},
                               PacketError::no_data);
    machine.expect_failure({.command = 941, .data = Bytes(8)}, PacketError::no_data);
}
