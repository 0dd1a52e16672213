#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using namespace kalep::simulator;

namespace
{

constexpr u32 ALL = 0xFFFFFFFF;
constexpr u32 GROUP =
    8 + 8 * 32; // bytes of a number with its values: as many as the controller can have axes

// A number with its values, as {value, decimals}.
Bytes group(u32 number, u32 axis, u32 type, std::initializer_list<std::pair<u32, u32>> values)
{
    Bytes bytes = dwords({number}) + words({axis, type});
    for (const auto& [value, decimals] : values) bytes = bytes + dwords({value}) + words({10, decimals});
    while (bytes.size() < GROUP) bytes = bytes + words({0, 0, 10, 0});
    return bytes;
}

} // namespace

TEST(ParamCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    machine.controller.set_parameters({{10, WORD | PER_AXIS, {1, -2, 3}},
                                       {20, REAL | SETTING, {12.3456e9}},
                                       {21, BYTE | PER_PATH, {6, 7}},
                                       {22, TWO_WORD | SETTING | PER_AXIS, {8}}});
    machine.controller.set_diagnoses({{30, 3, 1, {-4, 5, 6}}, {31, 7, 0, {-128}}});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes axes = group(10, 0xFFFF, 2, {{1, 0}, {ALL - 1, 0}, {3, 0}});
    const Bytes setting = group(20, 0, 4, {{12345, 3}});
    const Bytes of_path = group(21, 0, 1, {{6, 0}});
    const u32 last = 9968; // the stand-in always has it
    client.expect({
        // Numbers
        {{.command = 17}, 0, dwords({10, last, 5})},
        {{.command = 44}, 0, dwords({20, 22, 2})},
        {{.command = 50}, 0, dwords({30, 31, 2})},
        {{.command = 16, .a1 = 11, .a2 = 2}, 0, dwords({10, 22, 20, 0x1013, 21, 1})},
        {{.command = 43, .a1 = 21, .a2 = 9}, 0, dwords({20, 20, 22, 0x17})},
        {{.command = 49, .a2 = 9}, 0, dwords({31, 30, 30, 0x16, 31, 0})},
        {{.command = 143, .a1 = 21, .a2 = 1}, 0, dwords({20, 22, 21}) + words({1, 0, 0, 0, 0, 0, 0, 0})},
        {{.command = 160, .a1 = 21, .a2 = 1, .flags = 1},
         0,
         dwords({20, 22, 21}) + words({1, 3, 0, 0, 0, 0, 0, 0})},
        {{.command = 160, .a1 = 21, .a2 = 1}, 0, dwords({20, 22, 21}) + words({1, 0, 0, 0, 0, 0, 0, 0})},
        {{.command = 146, .a1 = 21, .a2 = 1}, 0, dwords({20, 20, 22}) + words({3, 1, 0, 0, 1, 0, 0, 0})},
        {{.command = 161, .a1 = 21, .a2 = 1}, 0, dwords({20, 20, 22}) + words({3, 1, 0, 0, 1, 0, 0, 0})},
        {{.command = 148, .a1 = 30, .a2 = 1}, 0, dwords({31, 31, 30}) + words({2, 1, 0, 0, 0, 0, 1, 0})},
        {{.command = 162, .a1 = 30, .a2 = 1}, 0, dwords({31, 31, 30}) + words({2, 1, 0, 0, 0, 0, 1, 0})},
        {{.command = 16, .a1 = last + 1, .a2 = 1}, RC_NUMBER, {}},
        {{.command = 148}, RC_LENGTH, {}},
        // Values
        {{.command = 141, .a1 = 0, .a2 = 21, .a3 = ALL}, 0, axes + setting + of_path},
        {{.command = 141, .a1 = 10, .a2 = 10, .a3 = 2}, 0, group(10, 2, 2, {{ALL - 1, 0}})},
        {{.command = 141, .a1 = 21, .a2 = 21, .a3 = ALL, .flags = 1},
         0,
         group(21, 0xFFFF, 1, {{6, 0}, {7, 0}})},
        {{.command = 141, .a1 = 21, .a2 = 21, .a3 = ALL}, 0, of_path},
        {{.command = 144, .a1 = 0, .a2 = 21, .a3 = 0}, 0, setting},
        {{.command = 147, .a1 = 30, .a2 = 40, .a3 = ALL},
         0,
         group(30, 0xFFFF, 1, {{ALL - 3, 0}, {5, 0}, {6, 0}}) + group(31, 0, 3, {{ALL - 127, 0}})},
        {{.command = 141, .a1 = 21, .a2 = 10, .a3 = ALL}, RC_NUMBER, {}},
        {{.command = 141, .a1 = 10, .a2 = 21, .a3 = 1}, RC_ATTRIBUTE, {}},
    });
}

// Bit 0 of a command's flags counts for this command alone, also when it fails.
TEST(ParamCommands, AskForTheWholeControllerOnlyOnce)
{
    Machine machine;
    machine.controller.set_parameters({{21, BYTE | PER_PATH, {6, 7}}});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Request of_path{.command = 143, .a1 = 21, .a2 = 1};
    const Response answer = client.ask(of_path);
    const Bytes value = group(21, 1, 1, {{6, 0}}), no_such = group(22, 1, 1, {{6, 0}});
    for (const auto& [request, result] : {std::pair<Request, i16>{{.command = 160, .a1 = 21, .a2 = 1}, RC_OK},
                                          {{.command = 160, .a1 = 10000, .a2 = 1}, RC_NUMBER},
                                          {{.command = 141, .a1 = 21, .a2 = 21, .a3 = ALL}, RC_OK},
                                          {{.command = 141, .a1 = 21, .a2 = 10, .a3 = ALL}, RC_NUMBER},
                                          {{.command = 142, .data = value}, RC_OK},
                                          {{.command = 142, .data = no_such}, RC_NUMBER}}) {
        Request of_all = request;
        of_all.flags = 1;
        EXPECT_EQ(client.ask(of_all).result, result) << request.command;
        EXPECT_EQ(client.ask(of_path), answer) << request.command;
    }
}

// Whoever gets the result 2 asks for the rest.
TEST(ParamCommands, AnswerAsManyNumbersAsFit)
{
    Machine machine;
    std::vector<Parameter> parameters;
    std::vector<Diagnosis> diagnoses;
    constexpr u32 FIT = (4948 - 2040 - 16) / GROUP;
    for (u16 number = 100; number < 100 + FIT + 3; ++number) {
        parameters.push_back({number, BYTE | SETTING, {double(number)}});
        diagnoses.push_back({number, 5, 0, {number}});
    }
    diagnoses.push_back({200, 5, 1}); // has no value 0
    machine.controller.set_parameters(parameters);
    machine.controller.set_diagnoses(diagnoses);
    Client client;
    ASSERT_GT(client.open(), 0);
    for (const u16 command : {141, 144, 147}) {
        const Response response = client.ask({.command = command, .a1 = 0, .a2 = 9000});
        EXPECT_EQ(response.result, RC_LENGTH) << command;
        ASSERT_EQ(response.data.size(), FIT * GROUP) << command;
        EXPECT_EQ(word_at(response.data, (FIT - 1) * GROUP + 2), 100 + FIT - 1) << command;
        EXPECT_EQ(client.ask({.command = command, .a1 = 100 + FIT, .a2 = 110 + FIT}).data.size(), 3 * GROUP);
    }
}
