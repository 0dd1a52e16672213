#include <kalep/data_server.h>

#include "core/text/text.h"
#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

TEST(DataServerCommands, Change)
{
    Machine machine;
    machine.controller.answer_unknown({});
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes two = text("DATA_SV", 256) + text("/A/F");
    const struct {
        Request request;
        const char* posted;
    } changes[] = {
        {{.command = 457, .data = two}, "20CD(type 4) DATA_SV[256] /A/F[256]"},
        {{.command = 458, .data = two}, "20D3() DATA_SV[256] /A/F[256]"},
        {{.command = 459, .a1 = 1, .data = text("/A/F", 128) + text("/B/F")}, "20D7(1) /A/F[256] /B/F[256]"},
        {{.command = 460}, "20DE()"},
        {{.command = 666, .data = two}, "20D1() DATA_SV[256] /A/F[256]"},
        {{.command = 667, .data = two}, "20D2() DATA_SV[256] /A/F[256]"},
        {{.command = 679, .data = text("/A/F", 128) + text("/B/F")}, "20D8() /A/F[256] /B/F[256]"},
        {{.command = 680}, "20EB()"},
        {{.command = 686, .data = text("DATA_SV", 12) + text("/A/F", 128) + text("G")},
         "20D5() DATA_SV[20] /A/F[256] G[128]"},
        {{.command = 704, .data = text("F")}, "20D9(type 4) F[128]"},
        {{.command = 705, .data = text("F")}, "20DA(type 4) F[33]"},
        {{.command = 706, .data = text("F", 200)}, "20DB(type 4) F[128]"},
        {{.command = 707, .data = text("F")}, "20DC(type 4) F[33]"},
        {{.command = 708, .data = text("F")}, "20DD(type 4) F[33]"},
    };
    machine.posted();
    for (const auto& [request, posted] : changes) {
        EXPECT_EQ(client.ask(request), (Response{request.command, RC_OK, {}}));
        EXPECT_EQ(machine.posted(), posted);
    }
}

TEST(DataServerCommands, Read)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    std::vector<char> name(388);
    copy_text("/A/F", std::span(name).first(256));
    name[384] = 7;
    for (const u16 command : {0x20CC, 0x20CF}) controller.answer(command, answer_of(name));
    controller.answer(0x20CE, answer_of<u32>({1, 2, 3, 4}));
    const auto list = [](const KernelQueueEntry& asked) {
        if (asked.arg1 == 0)
            return answer_of<DsFolderEntry>(
                {{.value1 = 1, .value2 = 2, .files = 1, .value3 = 3, .value4 = 4, .name = "A"}});
        return answer_of<DsFileEntry>(
            {{.values = {1, 2, 3, 4, 5, 6}, .value1 = 7, .value2 = 8, .name = "F"}});
    };
    for (const u16 command : {0x20D0, 0x20D4}) controller.on(command, list);
    Client client;
    ASSERT_GT(client.open(), 0);

    const auto wanted = [](u32 count) { return text("/B/", 256) + dwords({21, 22}) + words({count, 3, 1}); };
    const Bytes device = text("DATA_SV", 12), no_file(184);
    const Bytes file = words({1, 2, 3, 4, 5, 6}) + dwords({7, 8}) + text("F", 164);
    machine.posted();
    client.expect({
        {{.command = 675, .data = text("DATA_SV")}, 0, words({7}) + text("/A/F", 5)},
        {{.command = 676, .data = text("DATA_SV")}, 0, words({7}) + text("/A/F", 5)},
        {{.command = 703, .a1 = 1}, 0, dwords({1, 2, 3, 4})},
        {{.command = 677, .data = device + text("/A/", 128) + wanted(2)},
         0,
         words({0, 0}) + dwords({2, 1, 0, 0}) + text("A", 256) + Bytes(20) + text("F", 164) + no_file},
        {{.command = 677, .data = device + text("/A/", 128) + wanted(0xFFFF)},
         0,
         words({0, 0}) + dwords({2, 1, 0, 0}) + text("A", 256)},
        {{.command = 678, .data = device + wanted(2)},
         0,
         words({1, 0}) + dwords({2, 1, 3, 4}) + text("A", 256) + file + no_file},
    });
    const std::string posted = machine.posted("t256 2*u32 3*u16 2*x8 t20"_record);
    EXPECT_NE(posted.find("20D4() /A/ 21 22 2 3 1 DATA_SV"), posted.npos) << posted;
    EXPECT_NE(posted.find("20D0() /B/ 21 22 2 3 1 DATA_SV"), posted.npos) << posted;
    EXPECT_EQ(client.ask({.command = 678, .data = device}), Response{});              // less than a record
    EXPECT_EQ(client.ask({.command = 678, .data = device + wanted(32)}), Response{}); // no room for so many
}
