#include "remote/connected.h"
#include "support/boards.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct FieldBusCommands : testing::Test {
    Connected<> machine;
    Boards boards;

    FieldBusCommands() { boards.answer = counting_answer(); }

    void answer_count(u32 offset, u16 count) { std::memcpy(boards.answer.data + offset, &count, 2); }
};

Bytes first(Bytes bytes, u32 size)
{
    bytes.resize(size);
    return bytes;
}

} // namespace

TEST_F(FieldBusCommands, ReadFlnetBoards)
{
    const std::string texts(68, 'b');
    const std::string param = texts + "wwwwbb..bbwbbwbbwwwbbwwwbbww..bbwbbwbbwwwbbww..bbww..ww";
    const std::string info = std::string(36, 'b') + "wwwwwwbbbb";
    machine.expect({
        {{.command = 617, .a1 = 3}, RC_OK, counted(param), "board 0301(3, path 0)"},
        {{.command = 618, .a1 = 254, .a2 = 2}, RC_OK, counted(info), "board 0304(2, path 0) FE"},
        {{.command = 618, .a1 = 256, .a2 = 2}, RC_DATA, {}, ""},
        {{.command = 619, .a1 = 1}, RC_OK, counted("bbwwww"), "board 0305(1, path 0)"},
        {{.command = 620, .a1 = 1}, RC_OK, counted("dddddddddddddddddw.."), "board 0307(1, path 0)"},
        {{.command = 620}, RC_OK, counted("ddddddddddddddddd...."), "board 0307(path 0)"},
        {{.command = 849, .a1 = 1}, RC_OK, counted("b...dddddddd"), "board 0303(1, path 0)"},
        {{.command = 851, .a1 = 0xFFFF}, RC_OK, counted("wbbd"), "board 0310(-1, path 0)"},
        {{.command = 852, .a1 = 2}, RC_OK, counted("bbb.bbb.w.."), "board 030E(2, path 0)"},
        {{.command = 852}, RC_DATA, {}, ""},
        {{.command = 848, .a1 = 3}, RC_OK, {}, "board 030A(3, path 0)"},
        {{.command = 854, .a1 = 2}, RC_OK, {}, "board 0308(2, path 0)"},
        {{.command = 855, .a1 = 1}, RC_OK, {}, "board 0306(1, path 0)"},
    });

    answer_count(4, 1);
    answer_count(6, 0);
    std::string errors = "b...d";
    for (u32 node = 0; node < 30; ++node) errors += "bb..bb..";
    Bytes nodes = counted(errors);
    std::ranges::copy(dwords({1}), nodes.begin() + 4);
    machine.expect({{{.command = 853, .a1 = 1}, RC_OK, nodes, "board 030F(1, path 0)"}});

    answer_count(0, 1);
    Bytes messages = counted("w.............." + ("w" + std::string(38, 'b')));
    messages[1] = 1, messages[0] = 0;
    machine.expect({{{.command = 847, .a1 = 1, .a2 = 249, .a3 = 1, .a4 = 2},
                     RC_OK,
                     first(messages, 616),
                     "board 0309(2, path 0) 01 00 F9 00 01 00"}});
}

TEST_F(FieldBusCommands, WriteFlnetBoards)
{
    Bytes sent = Bytes(29, 1) + Bytes(3, 9) + text("A", 40) + text("B", 12) + words({1, 2, 3, 4});
    sent = first(sent, 32 + 128) + words({5, 6});
    EXPECT_EQ(machine.client.ask({.command = 911, .a1 = 1, .data = sent}), (Response{911, RC_OK, {}}));
    ASSERT_EQ(boards.posted.size(), 1u);
    const BoardMessage& message = boards.posted.back();
    EXPECT_EQ(message.length, 180);
    const auto byte = [&](u32 offset) { return std::to_integer<u8>(message.data[offset]); };
    EXPECT_EQ(byte(28), 1);
    EXPECT_EQ(byte(29), 0);
    EXPECT_EQ(byte(48), 'A');
    EXPECT_EQ(byte(100), 1);
    EXPECT_EQ(byte(106), 4);
    EXPECT_EQ(byte(178), 6);
    machine.posted();
    sent.pop_back();
    machine.expect_failure({.command = 911, .a1 = 1, .data = sent}, PacketError::no_data);
}

TEST_F(FieldBusCommands, ReadAndWriteParametersOfTheProfibusMaster)
{
    machine.expect({
        {{.command = 623, .a1 = 0x107}, RC_OK, counted("b.w"), "board 0108(7, path 0)"},
        {{.command = 621, .a1 = 1}, RC_OK, counted("bbwb."), "board 0101(1, path 0)"},
        {{.command = 621, .a1 = 20, .data = {7, 8, 9}}, RC_OK, counted("bbbb"), "board 0101(20, 7, path 0)"},
        {{.command = 621, .a1 = 22, .data = {7}}, RC_OK, counted("bbbbwb."), "board 0101(22, 7, path 0)"},
        {{.command = 621, .a1 = 41, .data = {7, 8}},
         RC_OK,
         counted("bbbbbbwwbbb."),
         "board 0101(41, 7, 8, path 0)"},
        {{.command = 621, .a1 = 5}, RC_DATA, {}, ""},
        {{.command = 621, .a1 = 0}, RC_DATA, {}, "board 0101(path 0)"}, // counts too much
    });
    answer_count(64, 1);
    Bytes kind0 = counted("bbwwwbb..dbbbbwww......" + std::string(32, 'b') + "wb");
    std::ranges::copy(words({1}), kind0.begin() + 64);
    answer_count(2, 2);
    machine.expect({{{.command = 621, .a1 = 40, .data = {1, 2}},
                     RC_OK,
                     first({1, 2, 0, 2, 5, 6}, 132),
                     "board 0101(40, 1, 2, path 0)"}});
    boards.answer.data[2] = std::byte{3}, boards.answer.data[3] = std::byte{4};
    machine.expect({{{.command = 621}, RC_OK, first(kind0, 128), "board 0101(path 0)"}});
    for (const u32 offset : {24, 228, 358}) answer_count(offset, 1);
    const Response kind21 = machine.client.ask({.command = 621, .a1 = 21, .data = {1}});
    ASSERT_EQ(kind21.data.size(), 390u);
    EXPECT_EQ(word_at(kind21.data, 20), 0x1615);
    for (const u32 offset : {24, 228, 358}) EXPECT_EQ(word_at(kind21.data, offset), 1) << offset;
    machine.posted();

    const Bytes selection(28, 1);
    machine.expect({
        {{.command = 622, .a1 = 1, .data = selection + words({0x0102, 0x0304, 0x0500})},
         RC_OK,
         {},
         "board 0102(1, path 0) 01 01 01 00*13 01 02 04 03 00 00"},
        {{.command = 622, .a1 = 40, .data = selection + first(words({0x0102, 129}), 132)}, RC_DATA, {}, ""},
        {{.command = 622, .a1 = 5, .data = selection}, RC_DATA, {}, ""},
    });
    machine.expect_failure({.command = 622, .a1 = 1, .data = selection + Bytes(5)}, PacketError::no_data);
}
