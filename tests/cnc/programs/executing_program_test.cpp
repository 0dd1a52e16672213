#include "cnc/programs/executing_program.h"

#include <cstring>

#include <kalep/program_text.h>

#include "core/node_work_area.h"
#include "core/tables/program_tables.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// The text of what runs, or of what background editing runs.
void run(Machine& machine, const std::string& text, Table ring = EXEC_TEXT)
{
    const CncAddress texts = machine.controller.table(399);
    machine.controller.set<u32>(ring.symbol, 0, 2, 1, 2100, 0, texts, text.size());
    machine.controller.set_text(399, 0, text);
}

} // namespace

TEST(ExecutingProgram, HasNamesAndNumbers)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.set_text(78, 0, std::string(36, 'A'));
    controller.set<u32>(1, 0, 1234, 50);
    ExePrgNameRecord program;
    EXPECT_EQ(cnc_exeprgname(h, &program), RC_OK);
    EXPECT_EQ(program.name, std::string(35, 'A')) << "always ends";
    EXPECT_EQ(program.number, 1234);
    char path[257] = "";
    path[256] = '?';
    EXPECT_EQ(cnc_exeprgname2(h, path), RC_UNKNOWN);
    controller.set_text(136, 0, std::string(256, 'B'));
    EXPECT_EQ(cnc_exeprgname2(h, path), RC_OK);
    EXPECT_EQ(path, std::string(255, 'B'));
    EXPECT_EQ(path[256], '?');

    SeqNumRecord sequence;
    EXPECT_EQ(cnc_rdseqnum(h, &sequence), RC_OK);
    EXPECT_EQ(sequence.number, 50);
    i32 blocks;
    EXPECT_EQ(cnc_rdblkcount(h, &blocks), RC_UNKNOWN);
    controller.set<u32>(14, 0, 77);
    EXPECT_EQ(cnc_rdblkcount(h, &blocks), RC_OK);
    EXPECT_EQ(blocks, 77);

    const struct {
        u32 number;
        const char* name;
    } cases[] = {{0, ""}, {1, "O1"}, {99999999, "O99999999"}, {100000000, ""}, {0xFFFFFFFF, ""}};
    for (const auto& [number, name] : cases) {
        controller.set<u32>(110, 0, number, 60);
        EXPECT_EQ(cnc_exeprgname_bg(h, &program), RC_OK);
        EXPECT_STREQ(program.name, name);
        EXPECT_EQ(program.number, static_cast<i32>(number));
    }
    EXPECT_EQ(cnc_rdseqnum_bg(h, &sequence), RC_OK);
    EXPECT_EQ(sequence.number, 60);

    ExePrgInfoRecord info;
    EXPECT_EQ(cnc_exeprginf(h, &info), RC_UNKNOWN);
    controller.set<u16>(328, 0, 1, 2, 3, 4, 5, 6);
    controller.set<u32>(328, 16, 7);
    controller.set<u32>(328, 28, 8);
    controller.set_text(328, 32, "//STORAGE/O1");
    controller.set_text(328, 292, std::string(60, 'C')); // both fields are full
    controller.table(148);
    EXPECT_EQ(cnc_exeprginf(h, &info), RC_OK);
    EXPECT_EQ(info.words[5], 6);
    EXPECT_EQ(info.value1, 7u);
    EXPECT_EQ(info.value2, 8u);
    EXPECT_STREQ(info.text1, "//STORAGE/O1");
    EXPECT_EQ(info.text2, std::string(51, 'C'));
}

TEST(ExecutingProgram, MayComeByDnc)
{
    Machine machine;
    ExePrgNameRecord program;
    EXPECT_EQ(cnc_dncprgname(machine.handle(), &program), RC_NOT_AVAILABLE);
    const struct {
        i32 number;
        i16 result;
        u16 detail;
    } cases[] = {{0, RC_OK, 0}, {12, RC_OK, 0}, {-1, RC_DATA, 1}, {-2, RC_CNC_CODE_9, 0}, {-3, RC_DATA, 0}};
    for (const auto& c : cases) {
        machine.controller.set<i32>(184, 0, c.number);
        machine.controller.set_text(184, 4, "PART.NC");
        machine.record().detail_error = 0;
        program = {};
        EXPECT_EQ(cnc_dncprgname(machine.handle(), &program), c.result);
        EXPECT_EQ(machine.record().detail_error, c.detail);
        EXPECT_EQ(program.number, c.result ? 0 : c.number);
        EXPECT_STREQ(program.name, c.result ? "" : "PART.NC");
    }
}

// ---- The text around the running block ---------------------------------------------------------------

TEST(ExecText, IsCopiedInLines)
{
    using enum ExecTextForm;
    constexpr bool SPLIT = true;
    const struct {
        const char* source;
        ExecTextForm form;
        bool split;
        u32 room;
        const char* text;
        u16 blocks, current;
    } cases[] = {
        {" N1;>N2; N3;", whole, false, 99, "N1\nN2\nN3\n", 3, 2},
        {" N1;>N2; N3;", from_running, false, 99, "N2\nN3\n", 2, 1},
        {" N1;>N2; N3;", with_marks, false, 99, " N1\n>N2\n N3\n", 3, 2},
        {">N1; N2;", whole, false, 99, "N1\nN2\n", 2, 1},
        {" >N1; N2;", whole, false, 99, "N1\nN2\n", 2, 1}, // nothing ran before
        {" >N1; N2;", from_running, false, 99, "N1\nN2\n", 2, 1},
        // Nothing is marked: the running block should be the second.
        {" N1; N2;", whole, false, 99, "N1\nN2\n", 2, 2},
        {" N1; N2;", from_running, false, 99, "N2\n", 1, 1},
        {" N1; N2;", whole, SPLIT, 99, "N1\nN2\n", 2, 1},
        {" N1; N2;>N3;", from_running, SPLIT, 99, "N3\n", 1, 1},
        {" N1; N2;", from_running, SPLIT, 99, "", 0, 1},
        // Comments hide marks, and begin blocks.
        {" N1(A;>B);>(;)N2", whole, false, 99, "N1(A\n>B)\n(\n)N2", 2, 2},
        {" N1(A;>B);>(;)N2", from_running, false, 99, "(\n)N2", 1, 1},
        // As much as finds room.
        {" N1;>N2; N3;", whole, false, 6, "N1\nN2", 2, 2},
        {" N1;>N2; N3;", whole, false, 4, "N1\n", 1, 2},
        {" N1;>N2; N3;", whole, false, 1, "", 0, 1},
        {"", whole, false, 99, "", 0, 1},
    };
    for (const auto& c : cases) {
        std::vector<char> text(c.room, '?');
        const ExecBlocks blocks = copy_exec_text(c.source, c.form, c.split, text);
        EXPECT_STREQ(text.data(), c.text) << c.source;
        EXPECT_EQ(blocks.length, std::strlen(c.text)) << c.source;
        EXPECT_EQ(blocks.blocks, c.blocks) << c.source;
        EXPECT_EQ(blocks.current, c.current) << c.source;
    }
}

TEST(ExecText, IsReadFromItsRing)
{
    Machine machine;
    const u16 h = machine.handle();
    char text[100];
    u16 length = sizeof text;
    i16 blocks, current;
    EXPECT_EQ(cnc_rdexecprog(h, &length, &blocks, text), RC_UNKNOWN);
    run(machine, " N1;>N2; N3;");
    EXPECT_EQ(cnc_rdexecprog(h, &length, &blocks, text), RC_OK);
    EXPECT_STREQ(text, "N2\nN3\n");
    EXPECT_EQ(length, 6);
    EXPECT_EQ(blocks, 2);
    length = 6;
    EXPECT_EQ(cnc_rdexecprog2(h, &length, &blocks, &current, text), RC_OK);
    EXPECT_STREQ(text, "N1\nN2");
    EXPECT_EQ(length, 5);
    EXPECT_EQ(blocks, 2);
    EXPECT_EQ(current, 2);
    machine.record().options[OPTION_MARKED_BLOCKS] = 1;
    length = sizeof text;
    EXPECT_EQ(cnc_rdexecprog(h, &length, &blocks, text), RC_OK);
    EXPECT_STREQ(text, " N1\n>N2\n N3\n");
    length = 0;
    EXPECT_EQ(cnc_rdexecprog(h, &length, &blocks, text), RC_LENGTH);
    EXPECT_EQ(cnc_rdexecprog_bg(h, &length, &blocks, text), RC_LENGTH);

    run(machine, " N7;>N8;", EXEC_TEXT_BG);
    length = sizeof text;
    EXPECT_EQ(cnc_rdexecprog_bg(h, &length, &blocks, text), RC_OK);
    EXPECT_STREQ(text, "N8\n");
    EXPECT_EQ(blocks, 1);
}

TEST(ExecText, HasTwoPartsOnSomeControllers)
{
    constexpr char WHOLE[] = " N1;>N2(|); N3;", DIVIDED[] = " N1;>N2(|);|>N3; N4;";
    const struct {
        u8 known;
        const char* source;
        i16 parts;
        const char *a, *b, *alone;
    } cases[] = {
        {0, WHOLE, 0, "", "N2(|)\nN3\n", "N2(|)\nN3\n"},
        {0, DIVIDED, 2, "N3\nN4\n", "N1\nN2(|)\n", "N3\nN4\n"},
        {1, DIVIDED, 1, "N1\nN2(|)\n|>N3\nN4\n", "", "N2(|)\n|>N3\nN4\n"},
        {2, DIVIDED, 2, "N3\nN4\n", "N1\nN2(|)\n", "N3\nN4\n"},
    };
    for (const auto& c : cases) {
        Machine machine;
        const u16 h = machine.handle();
        machine.record().node_work_area->config.exec_text_parts = c.known;
        run(machine, c.source);
        ExecProgRecord3 program;
        i16 parts, blocks;
        EXPECT_EQ(cnc_rdexecprog3(h, &parts, &program), RC_OK);
        EXPECT_EQ(parts, c.parts);
        EXPECT_STREQ(program.a.text, c.a);
        EXPECT_STREQ(program.b.text, c.b);
        EXPECT_EQ(program.b.length, std::strlen(c.b));
        char text[100];
        u16 length = sizeof text;
        EXPECT_EQ(cnc_rdexecprog(h, &length, &blocks, text), RC_OK);
        EXPECT_STREQ(text, c.alone);
    }
}

// ---- What is asked for -------------------------------------------------------------------------------

TEST(MachiningTimes, AreListed)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.answer(0x1020,
                      simulator::answer_of<u32>({12, 0x10001, 0x102, 0x103, 34, 4, 5, 6}, DATA_QUADS));
    ProcTimeRecord times;
    const auto expect = [&](i16 result, const char* request) {
        EXPECT_EQ(controller.posted.back().entry.data_type, DATA_NONE);
        machine.expect(result, request);
    };
    expect(cnc_rdproctime(h, &times), "1020(0, 9)");
    EXPECT_EQ(times.count, 2);
    EXPECT_EQ(times.entries[0].program, 12);
    EXPECT_EQ(times.entries[0].time1, 1);
    EXPECT_EQ(times.entries[0].time2, 2);
    EXPECT_EQ(times.entries[0].time3, 3);
    EXPECT_EQ(times.entries[1].program, 34);
    EXPECT_EQ(times.entries[1].time3, 6);

    std::vector<u8> answer(11 * 42); // one more than there can be
    std::memcpy(&answer[42], "//STORAGE/O34", 13);
    answer[42 + 36] = 4;
    answer[42 + 40] = 6;
    controller.answer(0x10AE, simulator::answer_of(answer));
    ProcTimeRecord2 times2;
    expect(cnc_rdproctime2(h, &times2), "10AE(0, 9)");
    EXPECT_EQ(times2.count, 10);
    EXPECT_STREQ(times2.entries[1].program, "//STORAGE/O34");
    EXPECT_EQ(times2.entries[1].time1, 4);
    EXPECT_EQ(times2.entries[1].time3, 6);

    controller.answer(0x211E, simulator::answer_of<u16>({7, 8, 9, 10}));
    u16 time[3];
    machine.expect(cnc_rdproctime3(h, "//STORAGE/O34", time), "211E(type 4) //STORAGE/O34[256]");
    EXPECT_EQ(time[2], 9);
    machine.expect(cnc_rdproctime3(h, "", time), "", RC_DATA);
    machine.expect(cnc_rdproctime3(h, std::string(256, 'A').c_str(), time), "", RC_DATA);
}

TEST(ExecutingProgram, TellsWhereAnAlarmCame)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    i16 a;
    u16 b, c, d;
    EXPECT_EQ(cnc_rdalarmchar(h, &a, &b), RC_UNKNOWN);
    const struct {
        i16 a;
        u16 b;
        i16 told;
    } cases[] = {{5, 3, 5}, {5, 0, 0}, {-1, 0, -1}};
    for (const auto& position : cases) {
        controller.set<u16>(251, 0, position.a, position.b);
        EXPECT_EQ(cnc_rdalarmchar(h, &a, &b), RC_OK);
        EXPECT_EQ(a, position.told);
        EXPECT_EQ(b, position.b);
    }

    char text[250];
    u32 block;
    EXPECT_EQ(cnc_rdalmblkinfo(h, text, &block, &c, &d), RC_UNKNOWN);
    controller.set_text(316, 0, "//STORAGE/");
    controller.set_text(316, 212, "O12");
    controller.set<u32>(316, 248, 30);
    controller.set<u16>(316, 252, 4, 5);
    EXPECT_EQ(cnc_rdalmblkinfo(h, text, &block, &c, &d), RC_OK);
    EXPECT_STREQ(text, "//STORAGE/O12");
    EXPECT_EQ(block, 29u);
    EXPECT_EQ(c, 4);
    EXPECT_EQ(d, 5);
    controller.set_text(316, 0, std::string(248, 'A'));
    EXPECT_EQ(cnc_rdalmblkinfo(h, text, &block, &c, &d), RC_OK);
    EXPECT_EQ(text, std::string(248, 'A'));
}

TEST(Schedule, IsReadAndWritten)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.answer(0x10B8, simulator::answer_of(std::vector<u8>(48, 9)));
    controller.answer(0x10B9, {});
    ScheduleRecord entries[20] = {};
    entries[1].data[0] = 'A';
    entries[2].data[23] = 'B';
    machine.expect(cnc_wrscdldat(h, 2, 3, 0, entries), "10B9(2, 3) A[47] B");
    machine.expect(cnc_rdscdldat(h, 2, 3, 0, entries), "10B8(2, 3) A[47] B");
    EXPECT_EQ(entries[0].data[23], 0);
    EXPECT_EQ(entries[1].data[0], 9);
    EXPECT_EQ(entries[2].data[23], 9);
    EXPECT_EQ(entries[3].data[0], 0);
    machine.expect(cnc_rdscdldat(h, 3, 2, 0, entries), "");
    for (const auto& [first, last] : {std::pair{0, 1}, {1, 0}, {20, 21}, {21, 20}})
        machine.expect(cnc_rdscdldat(h, first, last, 0, entries), "", RC_DATA);

    std::vector<u8> answer(54);
    for (u32 i = 0; i < answer.size(); ++i) answer[i] = i;
    controller.answer(0x10BA, simulator::answer_of(answer));
    u16 a, b, c;
    u8 data[40];
    machine.expect(cnc_rdscdlinfo(h, &a, &b, &c, data), "10BA() 00*54");
    EXPECT_EQ(a, 0x0100);
    EXPECT_EQ(c, 0x0504);
    EXPECT_EQ(data[0], 12);
    EXPECT_EQ(data[39], 51);
    EXPECT_EQ(cnc_rdscdlinfo(h, nullptr, &b, nullptr, nullptr), RC_OK);
    EXPECT_EQ(b, 0x0302);
}
