#include <cstdlib>
#include <cstring>

#include <kalep/alarms.h>
#include <kalep/positions.h>
#include <kalep/program_folders.h>
#include <kalep/program_text.h>
#include <kalep/status.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

std::string running_block(u16 handle)
{
    char text[500];
    u16 length = sizeof text;
    i16 blocks;
    EXPECT_EQ(cnc_rdexecprog(handle, &length, &blocks, text), RC_OK);
    return std::string(text, std::strcspn(text, "\n"));
}

} // namespace

TEST(RunningProgram, IsToldByNameAndBlock)
{
    Machine machine;
    machine.controller.store_programs();
    const u16 h = machine.handle();
    for (const auto& [path, program, number] :
         {std::tuple(1, "//STORAGE/JOBS/PATH1/O1000", 1000), {2, "//STORAGE/JOBS/PATH2/O2000", 2000}}) {
        EXPECT_EQ(cnc_setpath(h, path), RC_OK);
        char name[256];
        EXPECT_EQ(cnc_exeprgname2(h, name), RC_OK);
        EXPECT_STREQ(name, program);
        EXPECT_EQ(cnc_pdf_rdmain(h, name), RC_OK);
        EXPECT_STREQ(name, program);
        ExePrgNameRecord record;
        EXPECT_EQ(cnc_exeprgname(h, &record), RC_OK);
        EXPECT_EQ(record.name, 'O' + std::to_string(number));
        EXPECT_EQ(record.number, number);
    }
}

TEST(RunningProgram, StartsOnceItsAlarmsAreReset)
{
    Machine machine;
    machine.controller.raise_alarm(0, {.kind = 4, .number = 12, .text = "AT ITS LIMIT"});
    const u16 h = machine.handle();
    u32 alarms;
    EXPECT_EQ(cnc_start(h), 15);
    EXPECT_EQ(cnc_reset(h), RC_OK);
    EXPECT_EQ(cnc_alarm2(h, &alarms), RC_OK);
    EXPECT_EQ(alarms, 0u);
    EXPECT_EQ(cnc_start(h), RC_OK);
}

// Where the axes stop is what the block commands.
TEST(RunningProgram, CommandsWhatTheAxesDo)
{
    Machine machine;
    machine.controller.store_programs();
    const u16 h = machine.handle();
    for (const auto& [path, axes] : {std::pair(1, std::string("XYZ")), {2, "XZ"}}) {
        EXPECT_EQ(cnc_setpath(h, path), RC_OK);
        EXPECT_EQ(cnc_start(h), RC_OK);
        for (int i = 0; i < 9; ++i) {
            AxisPositionRecord now, left;
            EXPECT_EQ(cnc_absolute(h, -1, sizeof now, &now), RC_OK);
            EXPECT_EQ(cnc_distance(h, -1, sizeof left, &left), RC_OK);
            const std::string block = running_block(h);
            for (u32 axis = 0; axis < axes.size(); ++axis) {
                const std::size_t word = block.find(axes[axis]);
                const double end = (now.data[axis] + left.data[axis]) / 1000.0;
                if (word == block.npos)
                    EXPECT_EQ(left.data[axis], 0) << block;
                else
                    EXPECT_EQ(std::atof(&block[word + 1]), end) << block;
            }
            machine.controller.move_axes(4000);
        }
    }
}

TEST(RunningProgram, IsTheOneThatWasSelected)
{
    Machine machine;
    machine.controller.store_programs();
    machine.controller.folders["//STORAGE/JOBS/PATH1/"][7] = "O7\nN1 X1.\nN2 (X)\nN3 Y1.\n";
    const u16 h = machine.handle();
    EXPECT_EQ(cnc_search(h, 7), RC_OK);
    EXPECT_EQ(cnc_start(h), RC_OK);
    char name[256];
    EXPECT_EQ(cnc_exeprgname2(h, name), RC_OK);
    EXPECT_STREQ(name, "//STORAGE/JOBS/PATH1/O7");
    const auto expect_text = [&](const char* shown) { // the second block runs
        char text[500];
        u16 length = sizeof text;
        i16 blocks, current;
        EXPECT_EQ(cnc_rdexecprog2(h, &length, &blocks, &current, text), RC_OK);
        EXPECT_STREQ(text, shown);
        EXPECT_EQ(current, 2);
    };
    expect_text("O7\nN1 X1.\nN2 (X)\nN3 Y1.\n");
    machine.controller.move_axes(4000);
    EXPECT_EQ(cnc_search(h, 1000), RC_REJECTED) << "while it runs";
    expect_text("N2 (X)\nN3 Y1.\n");
    u32 pointer;
    EXPECT_EQ(cnc_pdf_rdactpt(h, name, &pointer), RC_REJECTED) << "while it runs";
    machine.controller.run_program(0, false);
    EXPECT_EQ(cnc_pdf_rdactpt(h, name, &pointer), RC_OK);
    EXPECT_EQ(pointer, 3u);
    machine.controller.run_program(0, true);
    SeqNumRecord sequence;
    EXPECT_EQ(cnc_rdseqnum(h, &sequence), RC_OK);
    EXPECT_EQ(sequence.number, 3);

    EXPECT_EQ(cnc_wrprogline(h, 7, 1, "N0 Z0.\n", 7), RC_OK);
    machine.controller.move_axes(4000);
    EXPECT_EQ(running_block(h), "N3 Y1.") << "now the third move";
    EXPECT_EQ(cnc_delall(h), RC_OK);
    machine.controller.move_axes(4000);
    EXPECT_EQ(running_block(h), "N3 Y1.") << "there is nothing else to show";
}

TEST(RunningProgram, BeginsAnew)
{
    Machine machine;
    machine.controller.store_programs();
    const u16 h = machine.handle();
    const auto find_x = [&] {
        AxisPositionRecord positions;
        EXPECT_EQ(cnc_absolute(h, -1, sizeof positions, &positions), RC_OK);
        return positions.data[0];
    };
    for (i16 (*const begin)(u16) : {+[](u16 h) { return cnc_reset(h); }, +[](u16 h) { return cnc_rewind(h); },
                                    +[](u16 h) { return cnc_search(h, 1000); }}) {
        EXPECT_EQ(cnc_start(h), RC_OK);
        machine.controller.move_axes(10'000);
        machine.controller.run_program(0, false);
        const i32 x = find_x();
        EXPECT_EQ(begin(h), RC_OK);
        EXPECT_EQ(running_block(h), "O1000(CONTOUR)");
        machine.controller.move_axes(0);
        EXPECT_EQ(find_x(), x) << "no axis has moved";
        EXPECT_EQ(cnc_start(h), RC_OK);
        machine.controller.move_axes(4000);
        EXPECT_EQ(find_x(), 80'000) << "where the first block leads";
    }
}

TEST(StoredPrograms, AreSearchedForWords)
{
    Machine machine;
    machine.controller.programs[7] = "O7\nX1.\nY2.\nX1.\n";
    const u16 h = machine.handle();
    const struct {
        u32 line;
        i16 direction;
        const char* word;
        i16 result;
        u32 found;
    } cases[] = {
        {0, 0, "X1.", RC_OK, 1}, {1, 0, "X1.", RC_OK, 1},    {2, 0, "X1.", RC_OK, 3},
        {3, 1, "X1.", RC_OK, 3}, {2, 1, "X1.", RC_OK, 1},    {0, 1, "X1.", RC_DATA, 1},
        {3, 0, "Y", RC_DATA, 1}, {99, 0, "X1.", RC_DATA, 1}, {99, 1, "Y", RC_OK, 2},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(cnc_searchword(h, 7, c.line, 0, c.direction, 1, c.word), c.result) << c.line << c.word;
        u32 found;
        EXPECT_EQ(cnc_searchresult(h, &found), RC_OK);
        EXPECT_EQ(found, c.found) << c.line << c.word;
    }
    EXPECT_EQ(cnc_searchword(h, 8, 0, 0, 0, 1, "X1."), RC_DATA);
}
