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

    for (const u16 command : {0x200D, 0x201C, 0x201D, 0x21A3}) machine.controller.answer(command, {});
    machine.controller.set<u16>(164, 2, 2);
    machine.posted();
    client.expect({
        {{.command = 30, .a1 = 20}, 0, {}},
        {{.command = 31}, 0, {}},
        {{.command = 243, .a1 = 1, .data = text("//A/", 256)}, 0, {}},
        {{.command = 954, .a1 = 1}, 0, {}},
    });
    EXPECT_EQ(machine.posted(), "201D(20); 201C(); 200D(1, type 4) //A/[244]; 21A3(1)");
}

TEST(ProgramCommands, TellWhichProgramsThereAreAndWhatRuns)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.programs = {{1, "O1\n"}, {12, "O12(PART)\nM30\n"}, {13, "O13\n"}};
    controller.answer(0x2021, simulator::answer_of<u32>({400, 380, 5120, 5000}));
    controller.set<u16>(165, 0, 4);
    for (const u32 status : {1, 110}) controller.set<u32>(status, 0, 12, 50, 13);
    controller.set<u32>(14, 0, 77);
    controller.set_text(78, 0, "O12");
    controller.set_text(136, 0, "//STORAGE/O12");
    controller.set<u32>(103, 0, 2, 1, 100, 0, controller.table(399), 12);
    controller.set_text(399, 0, " N1;>N2; N3;");
    controller.answer(0x1020, simulator::answer_of<u32>({12, 1, 2, 3}, DATA_QUADS));
    controller.answer(0x10AE, simulator::answer_of(text({"O12", 3}, 36) + Bytes{1, 0, 2, 0, 3, 0}));
    controller.answer(0x211E, simulator::answer_of<u16>({7, 8, 9, 0}));
    Client client;
    ASSERT_GT(client.open(), 0);

    const Bytes part = text("(PART)", 52);
    client.expect({
        {{.command = 6, .a1 = 2, .a2 = 1, .a3 = 3},
         0,
         dwords({12, 14}) + part + words({2024, 1, 2, 3, 4, 5})},
        {{.command = 6, .a1 = 13, .a2 = 9}, 0, dwords({13, 0}) + text("", 52 + 12)},
        {{.command = 6, .a1 = 14, .a2 = 9}, RC_NUMBER, {}},
        {{.command = 6, .a2 = 9, .a3 = 4}, RC_ATTRIBUTE, {}},
        {{.command = 7}, 0, dwords({20, 380, 120, 5000})},
        {{.command = 28}, 0, dwords({12, 13})},
        {{.command = 29}, 0, dwords({50})},
        {{.command = 32, .a1 = 100}, 0, dwords({2}) + text("N2\nN3\n")},
        {{.command = 32, .a1 = 3}, 0, dwords({1}) + text("N2")},
        {{.command = 32}, RC_LENGTH, {}},
        {{.command = 53}, 0, dwords({77})},
        {{.command = 117}, 0, dwords({12}) + words({1, 2, 3, 0})},
        {{.command = 118, .a1 = 2, .a2 = 1},
         0,
         dwords({12, 0}) + part + text("(1:02:03)", 16) + text("", 12)},
        {{.command = 207}, 0, dwords({12}) + text("O12", 36)},
        {{.command = 252}, 0, text("//STORAGE/O12", 256)},
        {{.command = 692}, 0, words({4})},
        {{.command = 693}, 0, text("O12", 36) + words({1, 2, 3})},
        {{.command = 786, .a1 = 100}, 0, words({9, 3, 2, 0}) + text("N1\nN2\nN3\n")},
        {{.command = 794, .data = text("//STORAGE/O12")}, 0, words({7, 8, 9, 0})},
        {{.command = 794}, RC_DATA, {}},
        {{.command = 796}, 0, dwords({50})},
    });

    // Times find too little room behind other answers, which come all the same.
    std::vector<Request> requests(17, {.command = 252});
    requests.push_back({.command = 693});
    const std::vector<Response> responses = client.ask_all(requests);
    ASSERT_EQ(responses.size(), 18u);
    EXPECT_EQ(responses[16].data, text("//STORAGE/O12", 256));
    EXPECT_EQ(responses[17], (Response{693, RC_LENGTH, {}}));
}
