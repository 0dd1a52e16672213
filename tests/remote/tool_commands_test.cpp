#include <numeric>

#include "cnc/tools/tool_data.h"
#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;

namespace
{

struct ToolCommands : testing::Test {
    Connected<> machine{"i16"_record};
    simulator::Controller& controller = machine.controller;
    Client& client = machine.client;

    NodeConfig& config() { return machine.record().node_work_area->config; }
};

Bytes numbers(u32 from, u32 to, int size)
{
    Bytes bytes;
    for (u32 i = from; i <= to; ++i) append(bytes, i, size);
    return bytes;
}

// Tool data with fields that count up.
Bytes tool(u32 words_behind, u32 first = 1)
{
    return numbers(first, first + 15, 4) + numbers(first + 16, first + 17, 2) +
           numbers(first + 18, first + 19 + words_behind, 4);
}

} // namespace

// ---- Tools -------------------------------------------------------------------------------------------

TEST_F(ToolCommands, KeepToolData)
{
    controller.answer(0x20B7, {});
    const Bytes one = dwords({1}), two = dwords({2});
    client.expect({
        {{.command = 329, .a1 = 5, .data = two + tool(20) + tool(20, 31)}, 0, two},
        {{.command = 331, .a1 = 5, .a2 = 9}, 0, two + tool(20) + tool(20, 31)},
        {{.command = 332, .a1 = 6, .data = tool(20, 2)}, 0, {}},
        {{.command = 331, .a1 = 6, .a2 = 1}, 0, one + tool(20, 2)},
        {{.command = 331, .a1 = 7, .a2 = 1}, RC_NUMBER, {}},
        {{.command = 329, .a1 = 4, .data = two + tool(20) + tool(20)}, RC_NUMBER, {}},
        {{.command = 330, .a1 = 4, .a2 = 2}, 0, two},

        {{.command = 389, .a1 = 8, .data = one + tool(40)}, 0, one},
        {{.command = 390, .a1 = 8, .a2 = 1}, 0, one + tool(40)},
        {{.command = 391, .a1 = 8, .data = tool(40, 3)}, 0, {}},
        {{.command = 390, .a1 = 8, .a2 = 1}, 0, one + tool(40, 3)},
    });
    machine.posted();
    machine.expect({{{.command = 333, .a1 = 12, .data = dwords({10, 70000})}, 0, {}, "20B7(12) 10 70000"}},
                   "i32"_record);
}

TEST_F(ToolCommands, ReadItemsOfARangeOrOfNamedTools)
{
    controller.answer(0x2232, answer_of<ToolItemEntry>({{21, 5, {0x10002}}, {22, 5, {0x30004}}}));
    const Bytes named = words({7, 0}) + dwords({0x10002}) + words({8, 0}) + dwords({0x30004});
    machine.expect({
        {{.command = 874, .a1 = 7, .a2 = 21, .a3 = 2},
         0,
         words({21, 0}) + dwords({2}) + words({22, 0}) + dwords({4}),
         "2232(7, 21, 2)"},
        {{.command = 874, .a1 = 1, .a3 = 2, .data = words({7, 8})},
         0,
         named,
         "2232(1, 0, 2) 7 0 0 0 8 0 0 0"},
    });
    EXPECT_EQ(client.ask({.command = 874, .a1 = 1, .a3 = 2, .data = words({7})}).command, 0);
}

TEST_F(ToolCommands, AnswerWhatTheToolManagementFinds)
{
    controller.answer(0x2120, answer_of<u16>({1, 2, 3, 4}, DATA_BYTES));
    controller.answer(0x10BE, answer_of<u16>({0xFFFE}));
    controller.answer(0x2110, answer_of<u16>({7, 8}));
    controller.answer(0x10AD, answer_of<u16>({1, 2}, DATA_BYTES));
    machine.expect({
        {{.command = 798}, 0, dwords({0x20001}) + words({3, 4}), "2120() 0 0 0 0"},
        {{.command = 806, .a1 = 1, .a2 = 2, .a3 = 3}, 0, dwords({0xFFFE}), "10BE(0, 0, 1) 2 3"},
        {{.command = 239, .a1 = 0xFFFF, .a2 = 5, .a3 = 2, .a4 = 6},
         0,
         words({8}),
         "2110(-1, 2, flags 20) 5 6 -1 -1"},
        {{.command = 239, .a1 = 2}, RC_NUMBER, {}, ""},
        {{.command = 236}, 0, words({1, 2}), "10AD() 0 0 00"},
    });
}

// ---- Their way in and out ----------------------------------------------------------------------------

TEST_F(ToolCommands, MoveTools)
{
    for (const u16 command : {0x21BC, 0x2126, 0x2171, 0x2193, 0x10D2}) controller.answer(command, {});
    controller.answer(0x10B3, answer_of(text("ABCDEFG", 40), DATA_BYTES_4));
    machine.expect({
        {{.command = 808, .a1 = 1, .a2 = 2, .a3 = 3}, 0, {}, "21BC() 1 2 3"},
        {{.command = 810, .a1 = 5, .a2 = 2, .a3 = 3}, 0, {}, "2126(5) 2 3"},
        {{.command = 810, .a1 = 6, .a2 = 2, .a3 = 3}, RC_DATA, {}, ""},
        {{.command = 811, .a1 = 1, .a2 = 2}, 0, {}, "2171() 1 2"},
        {{.command = 895, .a1 = 1, .a2 = 2}, 0, {}, "2126(101) 1 2"},
        {{.command = 544, .data = words({1, 2, 3, 4})}, 0, {}, "2193() 1 2 3 4"},
        {{.command = 547, .a1 = 1, .data = dwords({1, 2, 3})}, 0, {}, "10D2(1) 1 2 -1"},
        {{.command = 799}, 0, text("ABCDEFG", 40), "10B3()"},
    });
}

// A tool in the caller's form, with its edges.
TEST_F(ToolCommands, PutToolsInWithTheirEdges)
{
    const auto tool_with = [](u8 edges) {
        return numbers(1, 4, 4) + Bytes{5, 6} + numbers(7, 9, 2) + numbers(10, 11, 4) + numbers(12, 20, 2) +
               Bytes{edges, 0} + dwords({0, 0}) + numbers(1, 40, 4);
    };
    const Bytes edge = numbers(1, 3, 4) + Bytes{4, 5} + words({0, 6, 7}) + numbers(8, 9, 4) +
                       numbers(10, 11, 2) + numbers(12, 15, 4);
    controller.answer(0x21DA, answer_of<u16>({0xFFFE}));
    const Bytes number = dwords({0xFFFFFFFE});

    const struct {
        bool edge_data;
        u32 all_words;
        Bytes data;
        u32 bytes, last_word;
    } cases[] = {
        {false, 1, tool_with(2), 220, 40},
        {false, 0, tool_with(0), 220, 0},
        {true, 1, tool_with(2) + edge + edge, 316, 40},
    };
    for (const auto& c : cases) {
        config().tool_edge_data_flag = c.edge_data;
        EXPECT_EQ(client.ask({.command = 809, .a1 = c.all_words, .data = c.data}),
                  (Response{809, 0, number}));
        const auto sent = controller.posted.back().data<std::byte>();
        ASSERT_EQ(sent.size(), c.bytes);
        ToolMngExtRecord tool;
        std::memcpy(&tool, sent.data(), sizeof tool);
        EXPECT_EQ(tool.fields.field9, 9);
        EXPECT_EQ(tool.fields.field18, c.edge_data ? 0 : 18);
        EXPECT_EQ(tool.words[19], 20u);
        EXPECT_EQ(tool.words[39], c.last_word);
        if (c.bytes == 220) continue;
        ToolEdgeRecord second;
        std::memcpy(&second, sent.data() + sizeof tool + sizeof second, sizeof second);
        EXPECT_EQ(second.field5, 5);
        EXPECT_EQ(second.field11, 11);
        EXPECT_EQ(second.field15, 15u);
    }

    EXPECT_EQ(client.ask({.command = 809, .a1 = 1, .data = tool_with(2) + edge}).command, 0);
    const Bytes too_many = client.send(packet_of({{.command = 809, .a1 = 1, .data = tool_with(255)}}));
    EXPECT_EQ(word_at(too_many, 2 + 8), RC_DATA);
    EXPECT_EQ(word_at(too_many, 2 + 10), 19);
}

TEST_F(ToolCommands, ReadTheHistoriesOfTools)
{
    constexpr u32 LAST = 20;
    for (const u16 command : {0x10B1, 0x10B2})
        controller.on(command, [](const KernelQueueEntry& entry) -> Answer {
            if (entry.arg1 > LAST) return refused(RC_NUMBER);
            std::vector<ToolOutHisEntry> entries(std::min(entry.arg2, LAST + 1 - entry.arg1));
            for (u32 i = 0; i < entries.size(); ++i) {
                entries[i] = {static_cast<u16>(entry.arg1 + i), 2, 0x40003, 0x60005, 0x80007, {}};
                entries[i].tool.fields.field7 = 9;
                entries[i].tool.words[39] = 40;
            }
            return answer_of(entries);
        });
    const auto entry = [](u16 number, u16 second) {
        return words({number, second, 3, 4, 5, 6, 7, 8}) + Bytes(18) + words({9}) + Bytes(196) + dwords({40});
    };
    for (const auto& [command, second] : {std::pair<u16, u16>{800, 0}, {801, 2}}) {
        Bytes all = dwords({LAST});
        for (u16 i = 1; i <= LAST; ++i) all = all + entry(i, second);
        EXPECT_EQ(client.ask({.command = command, .a1 = 1, .a2 = LAST}), (Response{command, 0, all}));
        EXPECT_EQ(client.ask({.command = command, .a1 = LAST, .a2 = 2}),
                  (Response{command, 0, dwords({1}) + entry(LAST, second)}));
        EXPECT_EQ(client.ask({.command = command, .a1 = LAST + 1, .a2 = 2}),
                  (Response{command, RC_NUMBER, {}}));
    }
}

// ---- Magazines ---------------------------------------------------------------------------------------

TEST_F(ToolCommands, KeepMagazines)
{
    for (const u16 command : {0x20B8, 0x20B9, 0x20BA}) controller.answer(command, {});
    controller.answer(0x1083, answer_of<u16>({7, 8, 9}));
    const Bytes two = dwords({2}), places = dwords({1, 2, 3, 4, 5, 6});
    machine.expect({
        {{.command = 334, .data = places}, 0, two, "20B8(2) 1 2 3 4 5 6"},
        {{.command = 335, .data = dwords({1, 2, 3, 4})}, 0, two, "20B9(2) 1 2 3 4"},
        {{.command = 336, .data = places}, 0, dwords({1, 7, 8, 9}), "1083(2) 1 2 3 4 5 6"},
        {{.command = 337, .a1 = 1, .a2 = 2, .a3 = 3}, 0, {}, "20BA(1, 2, 3)"},
    });
    controller.answer(0x1083, refused(RC_NUMBER));
    machine.expect({{{.command = 336, .data = places}, RC_NUMBER, dwords({0}), "1083(2) 1 2 3 4 5 6"}});
}

TEST_F(ToolCommands, KeepThePropertiesOfMagazinesAndPots)
{
    const MagPropertyEntry magazine{11, 0, 1, {}, 2, 3, 4, 5, 6, 7};
    const Bytes magazine_sent = words({11, 0}) + Bytes{1, 0, 0, 0} + words({2, 3}) + dwords({4, 5, 6, 7});
    const PotPropertyEntry pot{1, 2, 3, 4, {}, {5, 6, 7, 8, 9, 10, 11, 12, 13, 14}};
    const Bytes pot_sent = words({1, 2}) + Bytes{3, 4, 0, 0} + numbers(5, 14, 4);
    const auto taken = [](i32 length) {
        return Answer{.type = DATA_BYTES, .length = static_cast<i16>(length)};
    };
    controller.answer(0x10C9, answer_of<MagPropertyEntry>({magazine, magazine}));
    controller.answer(0x2164, taken(2 * sizeof magazine));
    controller.answer(0x2166, taken(-3));
    controller.answer(0x10CA, answer_of<PotPropertyEntry>({pot, pot}));
    controller.answer(0x2165, taken(sizeof pot));
    controller.answer(0x2167, taken(-1));

    const Bytes magazines = magazine_sent + magazine_sent, pots = pot_sent + pot_sent;
    const Bytes numbers_of_two = words({11, 12, 0, 0, 0, 0, 0, 0});
    machine.expect({
        {{.command = 536, .a1 = 2, .data = numbers_of_two}, 0, magazines, "10C9(0, 2) 11 0*13 12 0*97"},
        {{.command = 536, .a1 = 0xFFFF}, 0, magazines, "10C9(0, -1) 0*112"},
        {{.command = 536, .a1 = 9, .data = numbers_of_two}, RC_LENGTH, {}, ""},
        {{.command = 537, .a1 = 2, .data = magazines + Bytes(6 * 28)},
         0,
         words({2}),
         "2164(0, 2) 11 0 1 0 0 0 4 0 5 0 6 0 7 0 11 0 1 0 0 0 4 0 5 0 6 0 7 0*85"},
        {{.command = 538, .a1 = 2, .data = words({11, 0, 12, 0}) + Bytes(24)},
         0,
         words({3}),
         "2166(0, 2) 11 0 12 0*13"},
        {{.command = 539, .a1 = 1, .a2 = 3, .a3 = 2}, 0, pots, "10CA(1, 2, 3) 0*48"},
        {{.command = 540, .a1 = 1, .a2 = 3, .a3 = 2, .data = pots},
         0,
         words({1}),
         "2165(1, 2, 3) 1 2 1027 0 5 0 6 0 7 0 8 0 9 0 10 0 11 0 12 0 13 0 14 0 "
         "1 2 1027 0 5 0 6 0 7 0 8 0 9 0 10 0 11 0 12 0 13 0 14 0"},
        {{.command = 541, .a1 = 1, .a2 = 3, .a3 = 2}, 0, words({1}), "2167(1, 2, 3)"},
    });
    EXPECT_EQ(client.ask({.command = 536, .a1 = 2, .data = words({11, 12})}).command, 0);
    EXPECT_EQ(client.ask({.command = 537, .a1 = 2, .data = magazines}).command, 0);
}

// ---- Edges -------------------------------------------------------------------------------------------

TEST_F(ToolCommands, ReadEdgesInTheFormOfTheirKind)
{
    constexpr u32 NUMBER_AND_FIELD = 0x20001;
    const struct {
        u32 kind;
        std::vector<u32> stored;
        Bytes data;
    } cases[] = {
        {0,
         {NUMBER_AND_FIELD, 0, 1, 2, 3, 0x0504, 0x70006, 8, 9, 0xB000A, 12, 13, 14, 15},
         words({1, 2}) + numbers(1, 15, 4)},
        {2,
         {NUMBER_AND_FIELD, 0, 1, 2, 3, 4, 5, 0x08070006},
         words({1, 2}) + numbers(1, 5, 4) + words({6}) + Bytes{7, 8} + Bytes(36)},
        {3,
         {NUMBER_AND_FIELD, 0, 0x40003, 5, 6, 7, 8, 0x0A09},
         numbers(1, 4, 2) + numbers(5, 8, 4) + Bytes{9, 10} + Bytes(38)},
    };
    for (const auto& [kind, stored, data] : cases) {
        controller.answer(0x10E6, answer_of(stored, DATA_BYTES));
        EXPECT_EQ(client.ask({.command = 922, .a1 = kind, .a2 = 1, .a3 = 1}),
                  (Response{922, 0, dwords({0}) + data}));
    }
    EXPECT_EQ(client.ask({.command = 922, .a1 = 6, .a2 = 1, .a3 = 1}).result, RC_ATTRIBUTE);
}

TEST_F(ToolCommands, WriteEdgesAndTellTheActiveOne)
{
    for (const u16 command : {0x21D8, 0x21D9}) controller.answer(command, {});
    controller.answer(0x10E8, answer_of<u8>({1, 2, 3, 4}, DATA_BYTES_4));
    controller.set<u8>(220, 0, 77);
    config().tool_mng_flag = config().tool_edge_data_flag = 1;
    machine.expect({
        {{.command = 837, .data = words({7, 8}) + numbers(1, 15, 4)},
         0,
         {},
         "21D8(7, 8) 1 0 2 0 3 0 1284 0 6 7 8 0 9 0 10 11 12 0 13 0 14 0 15 0"},
        {{.command = 651, .a1 = 7, .a2 = 8, .data = dwords({8, 5})}, 0, {}, "21D9(7, 8) 8 0 5 0"},
        {{.command = 785}, 0, {77, 1, 2, 3}, "10E8()"},
        {{.command = 785, .a1 = 1}, 0, {77, 0, 0, 0}, ""},
    });
}

// ---- Names and figures -------------------------------------------------------------------------------

TEST_F(ToolCommands, AnswerNamesAndFigures)
{
    std::vector<u8> figures(40);
    std::iota(figures.begin(), figures.end(), 1);
    controller.answer(0x1084, answer_of(text("ABCDEFGHIJKLMNOP"), DATA_BYTES_4));
    controller.answer(0x1085, answer_of(text("DRILL", 16), DATA_BYTES_4));
    controller.answer(0x109E, answer_of(figures, DATA_BYTES_4));
    controller.answer(0x10CC, answer_of<u8>({1, 2, 3, 4}, DATA_BYTES_4));
    controller.answer(0x10A7, answer_of<u8>({1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
    controller.answer(0x2107, {.type = DATA_BYTES, .length = 5});
    controller.answer(0x10CB, answer_of(text("T1", 4) + text("T234"), DATA_BYTES_4));
    const Bytes geometry{1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    machine.expect({
        {{.command = 414, .a1 = 3}, 0, text("ABCDEFGHIJKLMNOP", 17), "1084(3)"},
        {{.command = 415, .a1 = 3}, 0, text("DRILL", 6), "1085(3)"},
        {{.command = 784}, 0, figures, "109E()"},
        {{.command = 870, .a1 = 1, .a2 = 2, .a3 = 3}, 0, {1, 2, 3}, "10CC(1, 2, 3, type 4) 0*20"},
        {{.command = 238, .a1 = 1, .a2 = 2}, 0, geometry, "10A7(1, 2) 0 0 00"},
        {{.command = 237, .a1 = 1, .a2 = 2, .data = geometry},
         0,
         words({1}),
         "2107(1, 2) 513 1027 1541 2055 2569"},
        {{.command = 873, .a1 = 6, .a2 = 1, .a3 = 2, .a4 = 99},
         0,
         text("T1", 4) + text("T234"),
         "10CB(6, 1, 2)"},
        {{.command = 873, .a1 = 7, .a2 = 0xFFFF, .a3 = 0xFFFF},
         0,
         text("T1", 4) + text("T234"),
         "10CB(7, -1, -1)"},
        {{.command = 873, .a1 = 1, .a2 = 0xFFFF, .a3 = 0xFFFF}, RC_LENGTH, {}, ""},
    });
    controller.answer(0x10CB, answer_of(text("LONG NAME", 17), DATA_BYTES));
    machine.expect(
        {{{.command = 873, .a1 = 1, .a2 = 1, .a3 = 1}, 0, text("LONG NAME", 17), "10CB(1, 1, 1)"}});
}
