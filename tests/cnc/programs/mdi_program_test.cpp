#include <kalep/program_text.h>

#include "core/node_work_area.h"
#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(MdiProgram, HasAText)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    const std::string long_text(300, 'A');
    const std::pair<std::string, std::string> answers[] = {{"G00 X0;", "G00 X0;"},
                                                           {std::string("M30;\0", 5), "M30;"},
                                                           {long_text, long_text.substr(0, 255)},
                                                           {"", ""}};
    for (const auto& [answer, wanted] : answers) {
        controller.answer(0x202D, simulator::answer_of(std::vector<char>(answer.begin(), answer.end())));
        std::vector<char> text(255);
        i16 length = 255;
        EXPECT_EQ(cnc_rdmdiprog(h, &length, text.data()), RC_OK);
        EXPECT_EQ(std::string(text.data(), length), wanted);
    }
    char text[255];
    for (i16 length : {254, -1}) EXPECT_EQ(cnc_rdmdiprog(h, &length, text), RC_LENGTH);
    i16 length = 255;
    controller.answer(0x202D, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rdmdiprog(h, &length, text), RC_OK);
    EXPECT_EQ(length, 0);

    controller.answer(0x2025, {});
    machine.posted();
    machine.expect(cnc_wrmdiprog(h, 8, "G00 X0;%"), "2025(type 4) G00 X0; 00");
    machine.expect(cnc_wrmdiprog(h, 4, "M30;;;;"), "2025(type 4) M30; 00");
    for (const i16 wrong : {0, 256, -1})
        machine.expect(cnc_wrmdiprog(h, wrong, long_text.data()), "", RC_LENGTH);
    controller.set<u16>(153, 0, 1); // takes longer ones
    EXPECT_EQ(cnc_wrmdiprog(h, 300, long_text.data()), RC_OK);
    EXPECT_EQ(cnc_wrmdiprog(h, 501, long_text.data()), RC_LENGTH);
}

TEST(MdiProgram, ComesBackWhole)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u16>(153, 0, 1); // takes long ones
    controller.on(0x2025, [&](const KernelQueueEntry& entry) {
        const char* const text = reinterpret_cast<const char*>(entry.data);
        controller.answer(0x202D, simulator::answer_of(std::vector(text, text + entry.data_length)));
        return simulator::Answer{};
    });
    const u16 h = machine.handle();
    const std::string program = std::string(494, 'A') + "X123.4";
    ASSERT_EQ(cnc_wrmdiprog(h, 500, program.data()), RC_OK);
    for (const auto& [room, characters] :
         {std::pair(255, 255), {256, 255}, {300, 299}, {501, 500}, {1000, 500}}) {
        std::vector<char> text(room);
        i16 length = static_cast<i16>(room);
        EXPECT_EQ(cnc_rdmdiprog(h, &length, text.data()), RC_OK);
        EXPECT_EQ(std::string(text.data(), length), program.substr(0, characters)) << room;
    }
}

TEST(MdiProgram, HasAPointer)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    struct {
        u32 block;
        char path[244];
    } active = {77, "//STORAGE/O12"};
    const auto activate = [&](const char* path) {
        copy_text(path, active.path);
        controller.answer(0x20B0, simulator::answer_of(std::vector{active}));
    };
    controller.set<u32>(1, 12, 0); // MDI mode
    MdiPointerRecord8 pointer;
    activate("//STORAGE/O12");
    EXPECT_EQ(cnc_rdmdipntro8(h, &pointer), RC_OK);
    EXPECT_EQ(pointer.mdi_program, -1);
    EXPECT_EQ(pointer.pointer, 77u);
    activate("MDI");
    MdiPointerRecord narrow;
    EXPECT_EQ(cnc_rdmdipntr(h, &narrow), RC_OK);
    EXPECT_EQ(narrow.mdi_program, 0);
    EXPECT_EQ(narrow.mdi_pointer, 77u);
    u16 state;
    EXPECT_EQ(cnc_rdmdiprgstat(h, &state), RC_MODE);
    controller.set<u16>(109, 0, 4);
    EXPECT_EQ(cnc_rdmdiprgstat(h, &state), RC_OK);
    EXPECT_EQ(state, 4);
    EXPECT_EQ(cnc_rdmdipntro8(h, &pointer), RC_OK);
    EXPECT_EQ(pointer.mdi_pointer, 0u);
    EXPECT_EQ(pointer.pointer, 0u);

    controller.answer(0x20B1, simulator::answer_of<u32>({5}));
    machine.posted();
    machine.expect(cnc_wrmdipntr(h, 5), "20B1(0, 5, flags 80, type 4) MDI[244]");
    controller.set<u32>(1, 12, 2); // another mode
    EXPECT_EQ(cnc_wrmdipntr(h, 5), RC_MODE);
    EXPECT_EQ(cnc_rdmdipntr(h, &narrow), RC_MODE);
    EXPECT_EQ(cnc_rdmdiprgstat(h, &state), RC_MODE);
}
