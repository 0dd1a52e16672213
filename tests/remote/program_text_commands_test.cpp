#include "core/text/text.h"
#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

const Bytes PATH = text("//STORAGE/O12", 256);

simulator::Answer active_program(u32 block)
{
    struct {
        u32 block;
        char path[244];
    } active{block, "//STORAGE/O12"};
    return simulator::answer_of(std::vector{active});
}

} // namespace

TEST(ProgramTextCommands, ChangeALineAndReadItBack)
{
    Machine machine;
    machine.controller.programs[12] = "O12\nG00 X0\nM30\n";
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 242, .a1 = 1, .a2 = 1, .data = PATH}, 0, {}},
        {{.command = 241, .a1 = 1, .data = PATH + text("G01 X5\n")}, 0, {}},
        {{.command = 240, .a1 = 1, .a2 = 1, .data = PATH}, 0, text("G01 X5\n")},
        {{.command = 240, .a2 = 100, .data = PATH}, 0, text("O12\nG01 X5\nM30\n%")},
        {{.command = 694, .a2 = 100, .a3 = 8, .data = PATH}, 0, dwords({1}) + text("O12\nG01 ")},
    });
}

TEST(ProgramTextCommands, TellTheMainProgramWhileItRuns)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{11364, simulator::BYTE, {0x04}}});
    controller.set<u32>(1, 12, 2); // the mode
    controller.set<u32>(212, 0, 77);
    controller.set<u8>(212, 4, 2, 1);
    controller.set_text(212, 6, std::string("//STORAGE/O12") + '\0');
    NodeWorkArea& node = *machine.record().node_work_area;
    node.config.capability_bits = 2;
    node.system.program_feature_flags[0] = 1;
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({{{.command = 772}, 0, dwords({77}) + text("//STORAGE/O12", 256)}});
}

TEST(ProgramTextCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x2025, 0x20AE, 0x2113, 0x214F, 0x2168, 0x2169, 0x216A})
        controller.answer(command, {});
    for (const u16 command : {0x20B0, 0x20F7, 0x2115}) controller.answer(command, active_program(77));
    for (const u16 command : {0x20B1, 0x20F8, 0x2116, 0x20AF, 0x2114})
        controller.answer(command, simulator::answer_of<u32>({80}));
    controller.answer(0x202D, simulator::answer_of(text("M30;")));
    controller.on(0x2112, simulator::stream_of("M30\n%"));
    controller.set<u32>(1, 12, 0); // MDI mode
    controller.set<u16>(109, 0, 3);
    controller.set_parameters({{11364, simulator::BYTE, {0x04}}, {14853, simulator::BYTE, {0}}});
    Client client;
    ASSERT_GT(client.open(), 0);

    const Bytes word = text("X0");
    const Bytes search = dwords({5}) + words({1, 0}) + dwords({3, 2}); // line, kind, direction, count, length
    client.expect({
        {{.command = 54}, 0, text("M30;")},
        {{.command = 55, .data = text("M30;%")}, 0, {}},
        {{.command = 56}, 0, dwords({0xFFFFFFFF, 77, 0, 77})},
        {{.command = 57, .a1 = 5}, 0, {}},
        {{.command = 354}, 0, dwords({12, 77})},
        {{.command = 355, .a1 = 12, .a2 = 3, .a3 = 77}, 0, dwords({80})},
        {{.command = 442}, 0, dwords({77}) + text("//STORAGE/O12", 244)},
        {{.command = 443, .a1 = 3, .a2 = 77, .data = text("O12")}, 0, dwords({80})},
        {{.command = 461, .data = dwords({12}) + search + word}, 0, {}},
        {{.command = 462}, 0, dwords({80})},
        {{.command = 463, .data = search + text("O12", 244) + word}, 0, {}},
        {{.command = 464}, 0, dwords({80})},
        {{.command = 672}, 0, words({3})},
        {{.command = 766, .a1 = 1, .a2 = 2, .a3 = 3, .data = PATH}, 0, {}},
        {{.command = 769, .a1 = 1, .data = dwords({5, 2, 9, 3}) + PATH + text("X0", 128)}, 0, {}},
        {{.command = 770}, 0, dwords({77}) + PATH},
        {{.command = 771, .data = text("O5")}, 0, dwords({77}) + text("//STORAGE/O12", 244)},
        {{.command = 772}, RC_CNC_CODE_9, {}},
        {{.command = 774, .a1 = 1, .a2 = 2, .a3 = 3, .a4 = 2, .data = PATH + text("X0", 256)}, 0, {}},
        {{.command = 775, .a1 = 1, .a2 = 9, .a3 = 3, .data = PATH + text("X0", 28) + text("Y0", 28)}, 0, {}},
        {{.command = 776}, 0, dwords({80})},
        {{.command = 777, .a1 = 5, .a2 = 1, .a3 = 0, .a4 = 3, .data = PATH + text("X0", 28)}, 0, {}},
        {{.command = 778, .a1 = 3, .a2 = 77, .data = PATH}, 0, dwords({80})},
        {{.command = 779, .a1 = 3, .a2 = 77, .data = PATH}, 0, dwords({80})},
        {{.command = 792, .a2 = 9, .a3 = 100, .data = PATH}, 0, dwords({2, 5}) + text("M30\n%")},
        {{.command = 813, .a1 = 1, .a2 = 2, .a3 = 2, .data = PATH + word}, 0, {}},
    });

    // What was sent, of those that answer nothing.
    const auto sent = [&](const Request& request) {
        machine.posted();
        EXPECT_EQ(client.ask(request).result, 0);
        return machine.posted();
    };
    EXPECT_EQ(sent({.command = 461, .data = dwords({12}) + search + word}),
              "20AE(5, 1, 3, flags A0, type 4) O12[256] X0");
    EXPECT_EQ(sent({.command = 463, .data = search + text("O12", 244) + word}),
              "20AE(5, 1, 3, flags 80, type 4) O12[256] X0");
    EXPECT_EQ(sent({.command = 769, .a1 = 1, .data = dwords({5, 0, 1, 3}) + PATH + text("X0", 128)}),
              "20AE(5, 513, 3, flags 80, type 4) //STORAGE/O12[256] X0");
    EXPECT_EQ(sent({.command = 774, .a1 = 1, .a2 = 2, .a3 = 3, .a4 = 2, .data = PATH + text("X0", 256)}),
              "216A(1, 2, 3, flags 80, type 4) //STORAGE/O12[244] X0");
    EXPECT_EQ(sent({.command = 777, .a1 = 5, .a2 = 1, .a3 = 1, .a4 = 3, .data = PATH + text("X0", 28)}),
              "2113(5, 4, 3, flags 80, type 4) //STORAGE/O12[256] X0");
    EXPECT_EQ(sent({.command = 813, .a1 = 1, .a2 = 2, .a3 = 2, .data = PATH + word}),
              "2168(1, 2, flags 80, type 4) //STORAGE/O12[244] X0");
}

// No text reaches beyond what the client sent.
TEST(ProgramTextCommands, RefuseLengthsBeyondTheData)
{
    Machine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes search = dwords({5}) + words({1, 0}) + dwords({3, 3});
    const Request requests[] = {
        {.command = 240, .data = text("O12")},
        {.command = 461, .data = dwords({12}) + search + text("X0")},
        {.command = 463, .data = search + text("O12", 244) + text("X0")},
        {.command = 774, .a4 = 2, .data = PATH + text("X0")},
        {.command = 774, .a4 = 257, .data = PATH + text("X0", 256)},
        {.command = 777, .data = PATH + text("X0")},
        {.command = 813, .a3 = 0xFFFFFFFF, .data = PATH + text("X0")},
        {.command = 694, .a3 = 0xFFFFFFFF, .data = PATH},
    };
    for (const Request& request : requests)
        EXPECT_TRUE(client.send(packet_of({request})).empty()) << request.command;
}
