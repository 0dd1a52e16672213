#include <cstring>

#include "cnc/programs/files/executor.h"
#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(FileCommands, ReachMemoriesAndFiles)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x100A, simulator::answer_of<u32>({1, 0xFFFF0002}));
    controller.answer(0x100B, {});
    controller.set<u32>(126, 4, 4000);
    controller.set<u32>(129, 0, cnc_address(16, 0x100), 1000);
    const Executor executor(machine);
    Client client;
    ASSERT_GT(client.open(), 0);
    machine.posted();
    client.expect({
        {{.command = 171, .a2 = 256, .a3 = 0, .a4 = 2}, 0, {1, 2}},
        {{.command = 171, .a2 = 256, .a3 = 1, .a4 = 2}, 0, words({1, 2})},
        {{.command = 171, .a2 = 256, .a3 = 2, .a4 = 2}, 0, dwords({1, 0xFFFF0002})},
        {{.command = 171, .a2 = 256, .a3 = 3, .a4 = 2}, RC_ATTRIBUTE, {}},
        {{.command = 172, .a2 = 256, .a3 = 0, .data = {1, 2}}, 0, {}},
        {{.command = 172, .a2 = 256, .a3 = 1, .data = words({1, 2})}, 0, {}},
        {{.command = 172, .a2 = 256, .a3 = 2, .data = dwords({1, 2})}, 0, {}},
        {{.command = 172, .a2 = 256, .a3 = 35, .data = {1, 2}}, RC_ATTRIBUTE, {}},
    });
    EXPECT_EQ(machine.posted(), "100A(256, 2); 100A(256, 2, 1); 100A(256, 2, 2); 100B(256, 2) 1 2; "
                                "100B(256, 2, 1) 1 2; 100B(256, 2, 2) 1 2");
    client.expect({
        {{.command = 317, .a1 = 10, .data = text("HELLO")}, 0, dwords({5})},
        {{.command = 317, .a1 = 3998, .data = text("HELLO")}, 0, dwords({2})},
        {{.command = 316, .a1 = 3996, .a2 = 100}, 0, text(std::string_view("\0\0HE", 4))},
        {{.command = 316, .a1 = 4000, .a2 = 100}, RC_NUMBER, {}},
        {{.command = 318}, 0, dwords({4000})},
        {{.command = 613, .a2 = 10}, RC_NOT_AVAILABLE, {}},

        {{.command = 427, .a1 = 24}, 0, dwords({0, 1000})},
        {{.command = 427, .a1 = 25}, RC_DATA, {}},
        {{.command = 429, .a1 = 24, .a2 = 7, .a3 = 2, .data = text("XY")}, 0, {0, 0}},
        {{.command = 428, .a1 = 24, .a2 = 7, .a3 = 3}, 0, text("XY", 3)},
        {{.command = 428, .a1 = 24, .a2 = 7, .a3 = 961}, RC_LENGTH, {}},
    });
    EXPECT_TRUE(client.ask_all({{.command = 429, .a1 = 24, .a3 = 3, .data = text("XY")}}).empty());

    strcpy(executor.sram(0), "ZAVOR Drovo HMI/T");
    executor.sram(38)[0] = 1;
    strcpy(executor.sram(260), "BADC");
    machine.at_next_sleep([&] { executor.sram(259)[0] = 0; });
    client.expect({{{.command = 613, .a1 = 1, .a2 = 2}, 0, text("BC")}});
}

TEST(FileCommands, ReachTheMemoryCard)
{
    Machine machine;
    machine.controller.card().files = {{"A.NC", "%\nO1(PART)\n"}};
    Client client;
    ASSERT_GT(client.open(), 0);
    client.expect({
        {{.command = 727, .a1 = 0, .a2 = 1},
         0,
         dwords({11}) + Bytes{30, 9, 1, 1} + words({2025, 0}) + text("A.NC", 20)},
        {{.command = 727, .a1 = 0, .a2 = 0}, RC_NUMBER, {}},
        {{.command = 727, .a1 = 1}, 0, {}},
        {{.command = 727, .a1 = 2, .data = text("A.NC")}, 0, {1}},
        {{.command = 727, .a1 = 4, .data = text("A.NC")}, 0, text("PART", 64)},
        {{.command = 727, .a1 = 3, .data = text("A.NC")}, 0, {}},
        {{.command = 727, .a1 = 2, .data = text("A.NC")}, 0, {0}},
        {{.command = 727, .a1 = 5, .data = text("A.NC")}, RC_NOT_AVAILABLE, {}},
    });
}

TEST(FileCommands, ListFilesInFlashRomAndSram)
{
    Machine machine;
    machine.controller.from().files = {{"PART", std::string(0x20000, 'A')}};
    machine.controller.from().publish();
    machine.controller.set<u32>(129, 64, cnc_address(16, 0x100), 1000);
    Client client;
    ASSERT_GT(client.open(), 0);
    const Bytes device = text("MAIN            ");
    client.expect({
        {{.command = 306}, 0, dwords({1}) + device + dwords({1000, 1}) + text("SRAM_BAK.001", 16)},
        {{.command = 315, .a2 = 1, .a3 = 9},
         0,
         device + text("PART", 8) + text("        ") + dwords({0x20080, 2, 0})},
        {{.command = 315, .a1 = 1, .a2 = 1, .a3 = 9}, RC_DATA, {}},
        {{.command = 305, .data = text("PART", 16)}, 0, {}},
        {{.command = 831, .data = text("PART")}, RC_DATA, {}},
    });
    EXPECT_TRUE(machine.controller.from().files.empty());
    EXPECT_EQ(client.ask({.command = 315, .a2 = 1, .a3 = 129}), Response{}); // more than there can be

    std::string backup(0x20000, '\0');
    const u16 made[] = {2026, 12, 23, 9, 30, 15};
    std::memcpy(&backup[294], made, sizeof made);
    machine.controller.from().files = {{"AT1 BKUP", backup}};
    machine.controller.from().publish();
    client.expect({{{.command = 831, .data = text("AT1 BKUP")}, 0, words({2026, 12, 23, 9, 30, 15})}});
}
