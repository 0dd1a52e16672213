#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(DeviceCommands, TellHowDncOperationGoes)
{
    Machine machine;
    simulator::Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("//STORAGE/O12");
    dnc.header().times_empty = 4;
    dnc.header().bytes_written = 70000;
    Client client;
    ASSERT_GT(client.open(), 0);
    dnc.indices() = {2, 3}; // the controller reads the slot as soon as it is served
    client.expect(
        {{{.command = 58}, 0, words({1, 0}) + text("//STORAGE/O12", 64) + dwords({2, 3, 4, 70000})}});
}

TEST(DeviceCommands, TransferDataAndPrograms)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u16 command :
         {0x209D, 0x209E, 0x20A0, 0x20A1, 0x20A2, 0x20A3, 0x20EF, 0x20F0, 0x21AA, 0x305B, 0x305C, 0x0072})
        controller.answer(command, {});
    controller.answer(0x20F0, simulator::answer_of<char>({'O', '1', '2'}));
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();

    const auto field = [](std::string_view characters) {
        Bytes bytes = text(characters);
        bytes.resize(256);
        return bytes;
    };
    const Bytes device = text("DEV"), ended = words({0, 0});
    const struct {
        Request request;
        Bytes answer;
        const char* posted;
    } rows[] = {
        {{.command = 430, .a1 = 2, .data = device}, {}, "20A2(0, 0, 1, type 4) DEV 00"},
        {{.command = 431, .a1 = 2, .data = device}, {}, "20A3(0, 0, 1, type 4) DEV 00"},
        {{.command = 412, .a1 = 12, .data = device}, Bytes(4), "20A0(12, 0, 1, type 4) DEV 00"},
        {{.command = 413, .a1 = 12, .data = device}, Bytes(4), "209D(12, 0, 1, type 4) DEV 00"},
        {{.command = 682, .a1 = 2, .data = device}, {}, "20A2(0, 0, 1, type 4) DEV 00"},
        {{.command = 683, .a1 = 2}, words({0}), ""},
        {{.command = 684, .a1 = 2, .data = device}, {}, "20A3(0, 0, 1, type 4) DEV 00"},
        {{.command = 685, .a1 = 2}, words({0}), ""},
        {{.command = 638, .data = field("") + device}, {}, "20A1(0, 0, 1, type 4) DEV 00"},
        {{.command = 639}, ended, ""},
        {{.command = 640, .data = field("A") + device}, {}, "20EF(0, 0, 1, type 4) <A>,\"DEV\" 00"},
        {{.command = 641, .data = field("A")}, ended, ""},
        {{.command = 642, .data = field("A") + text("B")}, {}, "20F0(0, 1, 1, type 4) <A>,\"B\" 00"},
        {{.command = 643, .data = field("A")}, field("O12") + ended, ""},
        {{.command = 644, .data = field("") + device}, {}, "209E(0, 1, 1, type 4) DEV 00"},
        {{.command = 645}, ended, ""},
        {{.command = 646, .data = field("A") + text("B")}, {}, "21AA(path 2); 305C(type 4) <A>,\"B\" 00"},
        {{.command = 894}, {}, "0072()"},
        {{.command = 647}, ended, "21AA(1, path 2)"},
        {{.command = 648, .a1 = 2, .data = field("A") + text("B")}, {}, "305B(2, type 4) <A>,\"B\" 00"},
        {{.command = 649}, ended, ""},
    };
    for (const auto& [request, answer, posted] : rows) {
        EXPECT_EQ(client.ask(request), (Response{request.command, 0, answer}));
        controller.serve();
        EXPECT_EQ(machine.posted(), posted) << request.command;
    }
}
