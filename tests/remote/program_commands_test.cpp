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
