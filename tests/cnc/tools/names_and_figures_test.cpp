#include <gtest/gtest.h>

#include <kalep/tools.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

static_assert(sizeof(SpindleWaitNames) == 400);

simulator::Answer letters(u32 count)
{
    return answer_of(std::vector<char>(count, 'A'), DATA_BYTES_4);
}

TEST(ToolNames, FillTheirFields)
{
    Machine machine;
    const u16 handle = machine.handle();
    const std::string full(20, 'x');
    for (const u16 command : {0x1084, 0x1085}) machine.controller.answer(command, letters(17));
    std::string name = full;
    machine.expect(cnc_rdctname(handle, 5, name.data()), "1084(5)");
    EXPECT_EQ(name, std::string(16, 'A') + "xxxx");
    name = full;
    machine.expect(cnc_rdtlname(handle, 6, name.data()), "1085(6)");
    EXPECT_EQ(name, std::string(13, 'A') + "xxxxxxx");

    machine.controller.answer(0x1084, answer_of<char>({'A', '\0', 'B'}, DATA_BYTES_4));
    EXPECT_EQ(cnc_rdctname(handle, 5, name.data()), RC_OK);
    EXPECT_EQ(name.substr(0, 16), 'A' + std::string(15, '\0'));
}

TEST(ToolNames, AreReadFromTheirLists)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x10CB, letters(900));
    const struct {
        i16 list, number, count;
        const char* request;
        i16 result, count_after;
        u32 bytes;
    } cases[] = {
        {0, 3, 12, "10CB(0, 3, 10)", RC_OK, 10, 170},
        {0, 3, 2, "10CB(0, 3, 2)", RC_OK, 2, 34},
        {6, 3, 12, "10CB(6, 3, 4)", RC_OK, 4, 16},
        {7, 3, 12, "10CB(7, 3, 8)", RC_OK, 8, 32},
        {6, -1, -1, "10CB(6, -1, -1)", RC_OK, 40, 160},
        {7, -1, -1, "10CB(7, -1, -1)", RC_OK, 80, 320},
        {7, 5, -1, "", RC_LENGTH, 0, 0},
        {0, -1, -1, "", RC_LENGTH, 0, 0},
        {6, -1, 0, "", RC_LENGTH, 0, 0},
        {6, -1, -2, "", RC_LENGTH, 0, 0},
    };
    for (const auto& c : cases) {
        std::string names(400, 'x');
        i16 count = c.count;
        machine.expect(cnc_rdtlmgr_name(handle, c.list, c.number, &count, names.data()), c.request, c.result);
        EXPECT_EQ(count, c.count_after);
        EXPECT_EQ(names.find('x'), c.bytes);
    }

    machine.controller.answer(0x10CB,
                              answer_of<char>({'A', '\0', 'B', 'C', 'D', 'E', 'F', 'G', 'H'}, DATA_BYTES_4));
    std::string names(12, 'x');
    i16 count = 3;
    EXPECT_EQ(cnc_rdtlmgr_name(handle, 6, 1, &count, names.data()), RC_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(names, std::string("A\0\0\0DEFGxxxx", 12));
}

TEST(ToolNames, OfWaitingPlacesAreThoseOfThePaths)
{
    Machine machine({.paths = 3});
    machine.controller.answer(0x109D, letters(320));
    SpindleWaitNames names;
    std::memset(&names, 'x', sizeof names);
    machine.expect(cnc_rdspdlwaitname(machine.handle(), &names), "109D()");
    EXPECT_STREQ(names.paths[0].names[0], "AAAA");
    EXPECT_STREQ(names.paths[2].names[7], "AAAA");
    EXPECT_EQ(names.paths[3].names[0][0], '\0');
    EXPECT_EQ(names.paths[9].names[7][4], '\0');
}

// ---- Figures and states ------------------------------------------------------------------------------

TEST(ToolFigures, AreReadAsFarAsTheyAreAnswered)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x109C, answer_of<u16>({1, 2, 3}));
    u16 words[200] = {9, 9, 9, 9};
    machine.expect(cnc_rdtldspcstms(handle, words), "109C()");
    EXPECT_EQ(words[2], 3);
    EXPECT_EQ(words[3], 9);

    u32 figures[11]{};
    machine.controller.answer(0x109E, answer_of(std::vector<u32>(11, 7), DATA_BYTES_4));
    machine.expect(cnc_rdcstmdecfig(handle, figures), "109E()");
    EXPECT_EQ(figures[9], 7u);
    EXPECT_EQ(figures[10], 0u);

    const struct {
        i16 count;
        u32 answered;
        i16 asked, count_after;
    } cases[] = {{50, 60, 40, 40}, {3, 60, 3, 3}, {50, 12, 40, 12}};
    for (const auto& c : cases) {
        machine.controller.answer(0x10CC, answer_of(std::vector<u8>(c.answered, 5), DATA_BYTES_4));
        std::vector<u8> bytes(60);
        i16 count = c.count;
        EXPECT_EQ(cnc_rdcstm_decfig(handle, 1, 2, &count, bytes.data()), RC_OK);
        EXPECT_EQ(machine.controller.posted.back().entry.arg3, static_cast<u32>(c.asked));
        EXPECT_EQ(count, c.count_after);
        EXPECT_EQ(std::ranges::count(bytes, 5), c.count_after);
    }
    i16 none = -1;
    EXPECT_EQ(cnc_rdcstm_decfig(handle, 1, 2, &none, nullptr), RC_DATA);
    u8 byte;
    EXPECT_EQ(cnc_rdcstm_decfig(handle, 1, 2, &none, &byte), RC_LENGTH);
    EXPECT_EQ(none, 0);
}

TEST(ToolGeometry, IsReadAndWritten)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.record().call.capability = 0; // it needs none
    machine.controller.answer(0x10A7, answer_of(std::vector<ToolGeometryEntry>(3, {{1, 2, 3, 4, 5}})));
    machine.controller.answer(0x2107, {.type = DATA_BYTES, .length = 5, .result = RC_NUMBER});
    ToolGeometryEntry entries[4]{};
    i16 count = 4;
    machine.expect(cnc_rdtoolgeom_tlm(handle, 7, &count, entries), "10A7(7, 4) 00*5");
    EXPECT_EQ(count, 3);
    EXPECT_EQ(entries[2].bytes[4], 5);
    count = 2;
    EXPECT_EQ(cnc_rdtoolgeom_tlm(handle, 7, &count, entries), RC_OK);
    EXPECT_EQ(count, 2);
    machine.posted();
    machine.expect(cnc_wrtoolgeom_tlm(handle, 7, &count, entries), "2107(7, 2) 1 2 3 4 5 1 2 3 4 5",
                   "u8"_record, RC_NUMBER);
    EXPECT_EQ(count, 1);
    for (const i16 wrong : {0, 101}) {
        i16 counts[] = {wrong, wrong};
        machine.expect(cnc_rdtoolgeom_tlm(handle, 7, &counts[0], entries), "", RC_LENGTH);
        machine.expect(cnc_wrtoolgeom_tlm(handle, 7, &counts[1], entries), "", RC_LENGTH);
        EXPECT_EQ(counts[0] + counts[1], 0);
    }
}

TEST(ToolStates, AreWords)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x109F, answer_of<u32>({0x12345678}));
    machine.controller.answer(0x10AD, answer_of<u16>({1, 2, 3}));
    machine.controller.answer(0x2120, answer_of<u16>({1, 2, 3, 4}));
    u32 status = 0;
    machine.expect(cnc_rdtlnewstatus(handle, &status), "109F()");
    EXPECT_EQ(status, 0x12345678u);
    u16 words[3]{};
    machine.expect(cnc_rdinterference(handle, words), "10AD() 00*5");
    EXPECT_EQ(words[1], 2);
    EXPECT_EQ(words[2], 0);
    u16 check[4] = {9, 9, 9, 9};
    machine.expect(cnc_rdtlmgr_check(handle, reinterpret_cast<ToolCheckResult*>(check)), "2120() 00*8");
    EXPECT_EQ(check[2], 3);
    EXPECT_EQ(check[3], 9); // callers have no room for it
}

} // namespace
