#include "cnc/programs/program_folders.h"
#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

const Bytes PATH = text("//A/O12", 256), OTHER = text("//A/O13", 256);

} // namespace

TEST(FolderCommands, Read)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const FolderEntryRecord entry{.type = 1,
                                  .values1 = {2, 3, 4, 5, 6, 7},
                                  .reserved = {1},
                                  .values2 = {8, 9},
                                  .name = "O12",
                                  .text1 = "TEXT",
                                  .text2 = "MORE"};
    controller.on(0x2074, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (entry.arg1 == 2) return simulator::refused(RC_NUMBER);
        return answer_of<u32>({entry.arg1, 1, 2}); // stay as they are
    });
    controller.answer(0x2075, answer_of<u32>({1, 2, 3, 4, 5}));
    controller.answer(0x2076, answer_of(text("//A/")));
    controller.answer(0x2078, answer_of<SubfolderEntry>({{0x10002, "SUB"}}));
    controller.answer(0x2079, answer_of<FolderEntryRecord>({entry}));
    controller.answer(0x208A, answer_of<u32>({3, 4}));
    controller.answer(0x208B, answer_of(text("//A/O12")));
    controller.answer(0x20FB, answer_of<FolderEntryRecord>({entry}));
    controller.answer(0x20FC, answer_of<u32>({1, 2, 3, 4}));
    controller.answer(0x10B5, answer_of(text("FILE")));
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();

    const Bytes values = words({2, 3, 4, 5, 6, 7}), texts = text("TEXT", 52) + text("MORE", 12);
    client.expect({
        {{.command = 174}, 0, {0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0}},
        {{.command = 175, .a1 = 1, .data = text("STORAGE", 12)}, 0, dwords({3, 2, 5, 4})},
        {{.command = 176, .a1 = 1}, 0, text("//A/", 256)},
        {{.command = 178, .a1 = 5, .a2 = 2, .data = PATH}, 0, dwords({0x10002}) + text("SUB", 36)},
        {{.command = 179, .a1 = 5, .a2 = 2, .a3 = 6, .a4 = 1, .data = PATH},
         0,
         words({1}) + values + Bytes(6) + dwords({8, 9}) + text("O12", 36) + texts},
        {{.command = 180, .data = PATH}, 0, dwords({3, 4})},
        {{.command = 185}, 0, text("//A/O12", 256)},
        {{.command = 444, .data = text("//A/O12")}, 0, words({2, 1, 3, 4})},
        {{.command = 689, .a1 = 1, .a2 = 6, .data = text("//A/O12")}, 0, values + dwords({8, 9}) + texts},
        {{.command = 689, .a1 = 2, .a2 = 6, .data = PATH}, RC_ATTRIBUTE, {}},
        {{.command = 767}, 0, text("FILE", 20)},
    });
    EXPECT_EQ(machine.posted(), "2074(); 2074(1); 2074(2); 2075(1, type 4) STORAGE 00 00; 2076(1); "
                                "2078(2, 5, type 4) //A/O12[212]; 2079(2, 5, 6, type 4) //A/O12[212]; "
                                "208A(type 4) //A/O12[212]; 208B(); 20FC(type 4) //A/O12[244]; "
                                "20FB(6, type 4) //A/O12[244]; 10B5()");
    EXPECT_EQ(client.ask({.command = 178, .a2 = 1, .data = text("//A/", 255)}), Response{});

    controller.on(0x2078, [](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
        if (entry.arg2 > 0) return simulator::refused(RC_NUMBER); // there are no more
        return answer_of(std::vector<SubfolderEntry>(24, {1, "SUB"}));
    });
    EXPECT_EQ(client.ask({.command = 178, .a2 = 30, .data = PATH}).data.size(), 24 * 40u);
}

TEST(FolderCommands, Change)
{
    Machine machine;
    for (const u16 command :
         {0x10B4, 0x2077, 0x207A, 0x207B, 0x2080, 0x2081, 0x2082, 0x2083, 0x2094, 0x2095, 0x212B, 0x21F4})
        machine.controller.answer(command, {});
    Client client;
    ASSERT_GT(client.open(), 0);
    const struct {
        Request request;
        const char* posted;
    } changes[] = {
        {{.command = 177, .a1 = 1, .data = PATH}, "2077(1, type 4) //A/O12[212]"},
        {{.command = 181, .data = PATH}, "207A(type 4) //A/O12[244]"},
        {{.command = 182, .data = PATH}, "207B(type 4) //A/O12[244]"},
        {{.command = 183, .data = PATH + text("O13", 36)}, "2080(type 4) O13[32] //A/O12[244]"},
        {{.command = 184, .a1 = 1, .a2 = 2, .data = PATH}, "2083(2, 1, type 4) //A/O12[244]"},
        {{.command = 186, .data = PATH}, "2081(type 4) //A/O12[244]"},
        {{.command = 187, .data = PATH}, "2082(type 4) //A/O12[244]"},
        {{.command = 392, .data = PATH + OTHER}, "2094(type 4) //A/O13[256] //A/O12[256]"},
        {{.command = 393, .data = PATH + OTHER}, "2095(type 4) //A/O13[256] //A/O12[256]"},
        {{.command = 761, .data = PATH}, "212B(type 4) //A/O12[244]"},
        {{.command = 768, .data = text("FILE", 20)}, "10B4(type 4) FILE[20]"},
        {{.command = 773}, "21F4()"},
    };
    machine.posted();
    for (const auto& [request, posted] : changes) {
        EXPECT_EQ(client.ask(request), (Response{request.command, RC_OK, {}}));
        EXPECT_EQ(machine.posted(), posted);
    }
}

TEST(FolderCommands, MountTheMemoryCard)
{
    Machine machine;
    for (const u16 command : {0x2103, 0x2104, 0x3087}) machine.controller.answer(command, {});
    machine.controller.set<u8>(127, 0, 1);
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();
    client.expect({
        {{.command = 753}, 0, {}},
        {{.command = 754}, 0, {1, 0, 0, 0}},
        {{.command = 755}, 0, {}},
        {{.command = 862, .a1 = 63, .a2 = 2}, 0, {}},
        {{.command = 862, .a1 = 62, .a2 = 2}, RC_DATA, {}},
    });
    EXPECT_EQ(machine.posted(), "2104(); 2103(); 3087(63, 2)");
}

TEST(FolderCommands, CopyAndMoveFiles)
{
    Machine machine;
    const struct {
        u16 command, start, poll, restart, end;
        const char* posted;
    } copies[] = {
        {0x3080, 750, 748, 749, 747, "3080(1, 4, 2, type 4) //A/O12[256] //A/O13[256]"},
        {0x307B, 765, 763, 764, 762, "307B(1, 3, type 4) //A/O12[256] //A/O13[256]"},
    };
    u32 chosen = 0; // how a job goes on
    Client client;
    ASSERT_GT(client.open(), 0);
    for (const auto& [command, start, poll, restart, end, posted] : copies) {
        // It tells a name with its first answer, and goes on until it is asked to end.
        machine.controller.on(command, [&](KernelQueueEntry& entry) -> std::optional<simulator::Answer> {
            if (entry.arg2 == 5) return simulator::Answer{};
            if (entry.flags & SESSION_BIT) {
                chosen = entry.arg1;
                return {};
            }
            entry.status = 0xFFFF;
            entry.data_length = 7;
            copy_text("//A/O12", {reinterpret_cast<char*>(entry.data), 7});
            entry.answer_byte = 0x20;
            return {};
        });
        machine.posted();
        const u32 choice = start == 750 ? 2 : 3;
        client.expect({
            {{.command = end}, RC_NOT_AVAILABLE, {}},
            {{.command = start, .a1 = 1, .a2 = choice, .data = PATH + OTHER}, 0, {}},
        });
        machine.controller.serve();
        EXPECT_EQ(machine.posted(), posted);
        client.expect({
            {{.command = poll}, 0, dwords({0xFFFFFFFF}) + text("//A/O12", 256)},
            {{.command = restart, .a1 = 5}, RC_ATTRIBUTE, {}},
            {{.command = restart, .a1 = 4}, 0, {}},
        });
        machine.controller.serve();
        EXPECT_EQ(chosen, 4u);
        client.expect({{{.command = end}, 0, {}}});
    }
}
