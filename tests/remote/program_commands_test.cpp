#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(ProgramCommands, AnswerAsTheirFunctionsDo)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x211B, 0x211C}) controller.answer(command, {});
    controller.on(0x211D, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (entry.arg1 > 0) return simulator::refused(RC_NUMBER);
        return simulator::answer_of(text("//STORAGE/O12", 256));
    });
    Client client;
    ASSERT_GT(client.open(), 0);

    client.expect({
        {{.command = 695, .data = text("//STORAGE/O12")}, 0, {}}, // the text ends with the data
        {{.command = 696, .data = text("//STORAGE/O12", 256)}, 0, {}},
        {{.command = 697}, 0, text("//STORAGE/O12", 256)},
        {{.command = 803, .data = text("//STORAGE/O12")}, 0, {}},
    });
}

TEST(ProgramCommands, ChangeProgramsByTheirNumbers)
{
    Machine machine;
    auto& programs = machine.controller.programs;
    programs = {{12, "O12\nG00 X0\n"}};
    machine.controller.answer(0x2082, {});
    machine.controller.answer(0x3078, {});
    machine.controller.set<u16>(164, 2, 1);
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 454, .a1 = 12, .a2 = 13}, 0, {}},
        {{.command = 455, .a1 = 12, .a2 = 14}, 0, {}},
        {{.command = 455, .a1 = 12, .a2 = 10000}, RC_DATA, {}},
        {{.command = 3, .a1 = 14}, 0, {}},
        {{.command = 5, .a1 = 14}, 0, {}},
        {{.command = 456, .a1 = 2}, 0, {}},
        {{.command = 456, .a1 = 3}, RC_ATTRIBUTE, {}},
        {{.command = 556}, 0, {}},
        {{.command = 954}, RC_REJECTED, {}},
    });
    EXPECT_EQ(programs, (std::map<u32, std::string>{{13, "O13\nG00 X0\n"}}));
    machine.controller.serve();
    client.expect({{{.command = 557}, 0, words({0})}, {{.command = 4}, 0, {}}});
    EXPECT_TRUE(programs.empty());

    for (const u16 command : {0x200D, 0x201C, 0x201D}) machine.controller.answer(command, {});
    machine.posted();
    client.expect({
        {{.command = 30, .a1 = 20}, 0, {}},
        {{.command = 31}, 0, {}},
        {{.command = 243, .a1 = 1, .data = text("//A/", 256)}, 0, {}},
    });
    EXPECT_EQ(machine.posted(), "201D(20); 201C(); 200D(1, type 4) //A/[244]");
}
