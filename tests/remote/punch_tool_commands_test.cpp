#include "cnc/punch_tools/punch_data.h"

#include "cnc/punch_tools/punch_press.h"
#include "remote/client.h"

using namespace kalep;
using namespace kalep::test;
using namespace kalep::simulator;

namespace
{

Bytes decimal_number(i32 value)
{
    return dwords({static_cast<u32>(value)}) + words({10, 0});
}

// A number with decimal numbers behind it, up to so many.
Bytes record(u32 number, std::initializer_list<i32> values, u32 count)
{
    Bytes bytes = dwords({number});
    for (const i32 value : values) bytes = bytes + decimal_number(value);
    for (auto i = values.size(); i < count; ++i) bytes = bytes + decimal_number(0);
    return bytes;
}
Bytes tool_record(u32 items, std::initializer_list<i32> values)
{
    return record(items, values, 25);
}

const std::vector<Parameter> PARAMETERS = {
    {16265, WORD, {11}},         {16266, WORD, {12}},
    {16267, TWO_WORD, {13}},     {1260, REAL | PER_AXIS, {14e9}},
    {16269, TWO_WORD, {15}},     {16270, TWO_WORD, {16}},
    {16282, BYTE, {BOTH_KINDS}},
};
const PunchTool TOOL = {70001, 2e9, 3e9, -4e9, 5, 6, 7, 8e9, 9e9, 100, 11e8, 12e8, 13e8};
const PunchTool MULTI_TOOL = {17, 8e9, 9e9, 20e9, 21e9, 22, 23e8, 24e8, 25e8};

} // namespace

TEST(PunchToolCommands, ReadWhatCallersRead)
{
    PunchPress machine(PARAMETERS, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, {TOOL, {2}, {3}}, {MULTI_TOOL});
    const u16 h = machine.handle();
    Client client;
    ASSERT_GT(client.open(), 0);

    ToolDataRecord tool;
    i16 count = 1;
    ASSERT_EQ(cnc_rdtooldata(h, 1, &count, &tool), RC_OK);
    const i8* const places = tool.decimals;
    const Bytes first = tool_record(
        0x1FFF, {tool.item1, tool.item2, tool.item3,  tool.item4,  tool.item5,  tool.item6,  tool.item7,
                 tool.item8, tool.item9, tool.item10, tool.item11, tool.item12, tool.item13, places[0],
                 places[1],  places[2],  places[3],   places[4],   places[5],   places[6],   places[7]});
    EXPECT_EQ(tool.item1, 70001);
    EXPECT_EQ(tool.item9, 9000);

    // Their items take the places of those of tools.
    const Bytes multi = tool_record(
        0x1FF, {17, 20000, 21000, 0, 0, 0, 0, 8000, 9000, 22, 23000, 24000, 25000, 3, 3, 0, 3, 3, 3, 3, 3});
    client.expect({
        {{.command = 156, .a2 = 1, .a3 = 1}, 0, first},
        {{.command = 156, .a1 = 1, .a2 = 1, .a3 = 1}, 0, multi},
        {{.command = 156, .a1 = 2, .a2 = 1, .a3 = 1}, RC_UNKNOWN, {}},
        {{.command = 156, .a2 = 2, .a3 = 3}, RC_LENGTH, {}},
        {{.command = 156, .a2 = 2, .a3 = 0xFFFF}, RC_LENGTH, {}},
        {{.command = 156, .a2 = 0, .a3 = 1}, RC_NUMBER, {}},
        {{.command = 156, .a1 = 1, .a2 = 2, .a3 = 1}, RC_NUMBER, {}},
    });
    const Response two = client.ask({.command = 156, .a2 = 2, .a3 = 2});
    ASSERT_EQ(two.data.size(), 2u * 204);
    EXPECT_EQ(word_at(two.data, 204 + 6), 3);
    EXPECT_EQ(client.ask({.command = 156, .a2 = 1, .a3 = 25}).command, 0) << "no packet has room for them";

    // Item by item
    PunchToolItem item{.number = 1, .item = 2};
    ASSERT_EQ(cnc_rd1punchtl_ex(h, &item), RC_OK);
    EXPECT_EQ(item.first.value, tool.item2);
    EXPECT_EQ(item.decimals, tool.decimals[0]);
    machine.controller.answer(0x220C, answer_of<u32>({1, 0, 0, 0, 0}));
    client.expect({
        {{.command = 630, .a1 = 1, .a2 = 2},
         0,
         dwords({4}) + words({1, 2}) + dwords({2000, 0}) + words({3, 0})},
        {{.command = 630, .a1 = 0, .a2 = 4},
         0,
         dwords({64}) + words({0, 4}) + dwords({15, 16}) + words({0, 0})},
        {{.command = 630, .a1 = 4, .a2 = 0}, RC_NUMBER, {}},
        {{.command = 631, .a1 = 70007, .a2 = 2},
         0,
         dwords({4, 70007}) + words({2, 0}) + dwords({2000, 0}) + words({3, 0})},
    });
}

TEST(PunchToolCommands, WriteTools)
{
    PunchPress machine(PARAMETERS, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, std::vector<PunchTool>(30), std::vector<PunchTool>(30));
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes sent =
        tool_record(0x1FFF, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21});
    Bytes twenty;
    for (int i = 0; i < 20; ++i) twenty = twenty + sent;
    for (const u16 command : {0x21B4, 0x21B5})
        machine.controller.on(command, [](const KernelQueueEntry& entry) {
            return Answer{.length = static_cast<i16>(entry.arg2)};
        });

    machine.controller.posted.clear();
    EXPECT_EQ(client.ask({.command = 157, .a2 = 3, .data = twenty}), (Response{157, 0, words({20})}));
    EXPECT_EQ(machine.controller.posted.back().entry.arg1, 17u);
    const auto tool = machine.controller.posted.back().data<ToolDataRecord>().back();
    EXPECT_EQ(tool.items, 0x1FFF);
    EXPECT_EQ(tool.item1, 1);
    EXPECT_EQ(tool.item10, 10);
    EXPECT_EQ(tool.item13, 13);
    EXPECT_EQ(tool.decimals[7], 21);

    EXPECT_EQ(client.ask({.command = 157, .a1 = 1, .a2 = 3, .data = sent}), (Response{157, 0, words({1})}));
    const auto multi = machine.controller.posted.back().data<MultiToolRecord>().front();
    const i32 items[] = {multi.item17, multi.item20, multi.item21, multi.item8, multi.item9,
                         multi.item22, multi.item23, multi.item24, multi.item25};
    EXPECT_EQ(std::vector(std::begin(items), std::end(items)),
              (std::vector<i32>{1, 2, 3, 8, 9, 10, 11, 12, 13}));
    EXPECT_EQ(std::vector(std::begin(multi.decimals), std::end(multi.decimals)),
              (std::vector<i8>{17, 18, 14, 15, 19, 20, 21}));

    client.expect({
        {{.command = 157, .a1 = 2, .a2 = 3, .data = sent}, RC_UNKNOWN, {}},
        {{.command = 157, .a2 = 31, .data = sent}, RC_NUMBER, words({0})},
        {{.command = 157, .a2 = 30, .data = sent + sent}, RC_LENGTH, words({0})},
        {{.command = 632, .a1 = PUNCH_VALUE, .data = words({1, 2}) + dwords({5, 6}) + words({3})}, 0, {}},
    });
    const auto item = machine.controller.posted.back().data<ToolDataRecord>().front();
    EXPECT_EQ(item.items, 2);
    EXPECT_EQ(item.item2, 5);
    EXPECT_EQ(item.decimals[0], 3);
}

TEST(PunchToolCommands, TellHowToolsAreKept)
{
    PunchPress machine(PARAMETERS, TOOL_DATA | MULTI_TOOL_DATA);
    set_punch_tools(machine.controller, {TOOL, {2}, {3}}, {MULTI_TOOL});
    machine.set_axis_word(2, 1);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes sizes = words({4, 8, 8, 8, 4, 4, 4, 8, 8, 1, 8, 8, 8, 0, 0, 0, 2, 8, 8, 8, 8, 1, 8, 8, 8});
    client.expect({
        {{.command = 153}, 0, dwords({3, 1, 0}) + sizes + Bytes(96 - sizes.size())},
        {{.command = 154}, 0, dwords({0x1F, 11, 12, 13, 15, 16, 14000, 0, 3})},
        {{.command = 155, .data = dwords({0x1F, 21, 22, 23, 25, 26, 24, 99, 1})}, 0, {}},
        {{.command = 154}, 0, dwords({0x1F, 21, 22, 23, 25, 26, 2400, 0, 3})},
        {{.command = 632, .a1 = PUNCH_TWO_VALUES, .data = words({0, 4}) + dwords({35, 36}) + words({0})},
         0,
         {}},
        {{.command = 154}, 0, dwords({0x1F, 21, 22, 23, 35, 36, 2400, 0, 3})},
    });
    EXPECT_EQ(client.ask({.command = 155, .data = dwords({1, 21})}).command, 0);
    path_block(machine.record()).has_punch_tool_data = 0;
    EXPECT_EQ(client.ask({.command = 153}).result, RC_NO_OPTION) << "only multi-tools";
}

TEST(PunchToolCommands, ReadAndWriteZones)
{
    std::vector<Parameter> parameters = {{16534, BYTE, {4}}};
    for (u16 number = 16505; number <= 16532; ++number) parameters.push_back({number, REAL, {number * 1e6}});
    PunchPress machine(parameters);
    machine.set_axis_word(4, 0);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes second = record(7, {16509, 16508, 16510}, 3), third = record(7, {16512, 16511, 16513}, 3);
    client.expect({
        {{.command = 158, .a1 = 2, .a2 = 2}, 0, second + third},
        {{.command = 159, .a1 = 2, .data = record(7, {1, 2, 3}, 3) + record(4, {4, 5, -6}, 3)},
         0,
         words({2})},
        {{.command = 158, .a1 = 2, .a2 = 2}, 0, record(7, {1, 2, 3}, 3) + record(7, {16512, 16511, -6}, 3)},
        {{.command = 159, .a1 = 5, .data = second}, RC_NUMBER, {}},

        {{.command = 256, .a1 = 1, .a2 = 2}, 0, record(3, {16517, 16518}, 2) + record(3, {16519, 16520}, 2)},
        {{.command = 257, .a1 = 2, .data = record(2, {7, 8}, 2)}, 0, words({1})},
        {{.command = 256, .a1 = 2, .a2 = 1}, 0, record(3, {16519, 8}, 2)},
        {{.command = 604}, 0, words({4})},
        {{.command = 605, .a1 = 2}, 0, {}},
        {{.command = 604}, 0, words({2})},
        {{.command = 256}, RC_NOT_AVAILABLE, {}},
    });

    const CncAddress active = machine.controller.table(198, 0x800);
    machine.controller.set<u32>(198, 20, active);
    machine.controller.write<u16>(active, 1);
    client.expect({{{.command = 256}, 0, record(2, {16519, 8}, 2)}});
}

TEST(PunchToolCommands, TellTheActivePointOfTheUvAxes)
{
    PunchPress machine({{16202, BYTE, {0x40}}});
    constexpr u32 EXECUTED = 137, UV_WORDS = 262;
    machine.controller.set<u32>(EXECUTED, 0, 77);
    machine.controller.set<u8>(EXECUTED, 4, 2, 1);
    machine.controller.set_text(EXECUTED, 8, std::string("//STORAGE/O12") + '\0');
    machine.controller.set<u32>(UV_WORDS, 0, 5, 6);
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({{{.command = 652}, 0, text("//STORAGE/O12", 248) + dwords({77, 5, 6, 0})}});
}
