#include "remote/connected.h"
#include "support/boards.h"

using namespace kalep;
using namespace kalep::test;

TEST(BoardCommands, SetUpTheEthernetBoard)
{
    Connected<> machine;
    Boards boards;
    boards.answer = counting_answer();
    machine.expect({
        {{.command = 687, .a1 = 2}, RC_OK, counted("w"), "board 0012(2)"},
        {{.command = 688, .a1 = 2, .a2 = 7}, RC_OK, {}, "board 0013(2) 07 00"},
        {{.command = 688, .a1 = 6, .a2 = 7}, RC_DATA, {}, ""},
        {{.command = 699}, RC_OK, counted("wwwwwwwwww"), "board 0006()"},
        {{.command = 906}, RC_OK, counted("w"), "board 0003()"},
        {{.command = 674, .a1 = 2, .data = text("DIR")}, RC_OK, {}, "board 0015(path 2) DIR"},
        {{.command = 702, .a1 = 2, .a2 = 5, .data = text("AB")}, RC_OK, {}, "board 0017(path 2) 05 00 41 42"},
        {{.command = 908, .a1 = 2, .a2 = 5, .data = text("A", 9)},
         RC_OK,
         {},
         "board 004C(path 2) 05 00 41 00"},
    });

    boards.answer = board_answer<char>({5, 1, 'H', 'O', 'S', 'T'});
    machine.expect({
        {{.command = 701, .a1 = 2}, RC_OK, words({0x0105}) + text("HOST", 256), "board 0016(path 2)"},
        {{.command = 907, .a1 = 2}, RC_OK, words({0x0105}) + text("HOST", 256), "board 004B(path 2)"},
        {{.command = 673, .a1 = 2}, RC_OK, text("\x05\x01HOST", 7), "board 0014(path 2)"},
    });
    boards.answer = board_answer(std::vector<char>(BOARD_DATA_BYTES, 'L'));
    machine.expect({{{.command = 701, .a1 = 2},
                     RC_OK,
                     text("LL") + text(std::string(255, 'L'), 256),
                     "board 0016(path 2)"}});
    boards.answer = reject_board_message({});
    machine.expect({{{.command = 673, .a1 = 2}, RC_REJECTED, {}, "board 0014(path 2)"},
                    {{.command = 701, .a1 = 2}, RC_REJECTED, {}, "board 0016(path 2)"}});
}

TEST(BoardCommands, ReadAndWriteEthernetParameters)
{
    Connected<> machine;
    Boards boards;
    boards.answer = board_answer<u16>({0, 2, 0, 0, 0, 0, 0, 0, 5001, 5002, 10});
    const Bytes param = words({0, 2, 0, 0, 0, 0}) + dwords({5001, 5002, 10});
    machine.expect({{{.command = 728, .a1 = 2}, RC_OK, param + Bytes(996 - param.size()), "board 0001(2)"},
                    {{.command = 728, .a1 = 4}, RC_DATA, {}, ""}});

    Bytes mask(88);
    mask[1] = 1;
    machine.expect({{{.command = 729, .a1 = 2, .data = mask + param},
                     RC_OK,
                     {},
                     "board 0002(2) 256 0*16 2 0*6 5001 5002 10"},
                    {{.command = 729, .a1 = 2, .data = mask + words({0, 2, 0, 0, 0, 0}) + dwords({0, 9})},
                     RC_DATA,
                     {},
                     ""}},
                   "u16"_record);
    machine.expect_failure({.command = 729, .a1 = 2, .data = Bytes(87)}, PacketError::no_data);
}

TEST(BoardCommands, ReadTheEthernetLog)
{
    Connected<> machine;
    Boards boards;
    boards.answer = counting_answer();
    boards.answer.data[0] = std::byte{2};
    boards.answer.data[1] = {};
    const std::string entry = "wwbbbbbb.." + std::string(83, 'b') + '.';
    machine.expect({
        {{.command = 700, .a1 = 0, .a2 = 290, .a3 = 10},
         RC_OK,
         words({2}) + Bytes(14) + counted(entry, 16) + counted(entry, 112),
         "board 000E(0, 290, 10)"},
        {{.command = 700, .a3 = 0xFFFF}, RC_DATA, {}, ""},
    });
}
