#include <kalep/path_tables.h>

#include <cmath>
#include <cstring>
#include <numeric>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

struct TableOperation : testing::Test {
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
};

std::vector<u8> numbered(u32 bytes)
{
    std::vector<u8> data(bytes);
    std::iota(data.begin(), data.end(), 0);
    return data;
}

template <typename Record>
std::vector<u8> bytes_of(const Record& record)
{
    const auto* first = reinterpret_cast<const u8*>(&record);
    return {first, first + sizeof record};
}

} // namespace

// ---- Conversion --------------------------------------------------------------------------------------

TEST_F(TableOperation, AreConvertedForThePathsThatThereAre)
{
    u16 paths[11] = {1, 0, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    machine.expect(cnc_startptcnv(h, paths), "10C1() 1 0 7 8 9 10 11 12 13 14", "u16"_record,
                   RC_NOT_AVAILABLE);
    EXPECT_EQ(paths[2], 7);
    controller.answer(0x10C1, {});
    EXPECT_EQ(cnc_startptcnv(h, paths), RC_OK);
    EXPECT_EQ(paths[2], 7) << "an empty answer leaves them";
    controller.answer(0x10C1, answer_of<u16>({5, 6}));
    EXPECT_EQ(cnc_startptcnv(h, paths), RC_OK);
    EXPECT_EQ((std::vector(paths, paths + 3)), (std::vector<u16>{5, 6, 7}));
    EXPECT_EQ(paths[10], 15);
    machine.posted();
    paths[0] = 0;
    paths[1] = 2;
    machine.expect(cnc_startptcnv(h, paths), "", RC_ATTRIBUTE);
}

// A node has up to 15 paths.
TEST_F(TableOperation, HaveFlagsForTenPathsAtMost)
{
    controller.answer(0x10C1, {});
    machine.record().node_work_area->system.path_count = 15;
    u16 paths[15] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2, 2};
    EXPECT_EQ(cnc_startptcnv(h, paths), RC_OK);
    paths[9] = 2;
    EXPECT_EQ(cnc_startptcnv(h, paths), RC_ATTRIBUTE);
    machine.record().node_work_area->system.path_count = 2;
}

TEST_F(TableOperation, TellHowFarTheConversionIs)
{
    u16 words1[10] = {9}, words2[10];
    u32 values[10];
    machine.expect(cnc_rdptcnvinfo(h, words1, values, words2), "10C2() 00*80", RC_NOT_AVAILABLE);
    EXPECT_EQ(words1[0], 9);
    controller.answer(0x10C2, answer_of(numbered(80)));
    EXPECT_EQ(cnc_rdptcnvinfo(h, words1, values, words2), RC_OK);
    EXPECT_EQ(words1[9], 0x1312);
    EXPECT_EQ(values[0], 0x17161514u);
    EXPECT_EQ(words2[0], 0x3D3C);
    EXPECT_EQ(words2[9], 0x4F4E);

    PtConversionInfo2 info;
    controller.answer(0x10E9, answer_of(numbered(160)));
    machine.posted();
    machine.expect(cnc_rdptcnvinfo2(h, &info), "10E9()");
    EXPECT_EQ(bytes_of(info), numbered(160));
}

TEST_F(TableOperation, TellWhatStoppedThem)
{
    u32 alarm = 9;
    std::string text1(243, 'x'), text2(131, 'x');
    machine.expect(cnc_rdptcnvalm(h, &alarm, text1.data(), text2.data()), "10C3() 00*376", RC_NOT_AVAILABLE);
    EXPECT_EQ(alarm, 9u);

    std::vector<u8> answer(376, 'T'); // both texts fill their fields
    controller.answer(0x10C3, answer_of(answer));
    EXPECT_EQ(cnc_rdptcnvalm(h, &alarm, text1.data(), text2.data()), RC_OK);
    EXPECT_EQ(text1, std::string(241, 'T') + '\0' + 'x');
    EXPECT_EQ(text2, std::string(129, 'T') + '\0' + 'x');
    answer = {1, 2, 0, 0, 'A', 0};
    answer.resize(4 + 242);
    answer.insert(answer.end(), {'B', 'C', 0});
    controller.answer(0x10C3, answer_of(answer));
    EXPECT_EQ(cnc_rdptcnvalm(h, &alarm, text1.data(), text2.data()), RC_OK);
    EXPECT_EQ(alarm, 0x0201u);
    EXPECT_STREQ(text1.c_str(), "A");
    EXPECT_STREQ(text2.c_str(), "BC");

    controller.answer(0x10C4, answer_of<u32>({70000}));
    machine.posted();
    machine.expect(cnc_rdptexedistalm(h, &alarm), "10C4() 00 00 00 00");
    EXPECT_EQ(alarm, 70000u);
}

// ---- Tables ------------------------------------------------------------------------------------------

TEST_F(TableOperation, AreSelectedAndLinkedAlsoWithoutTheCapability)
{
    controller.answer_unknown({});
    machine.record().call.capability = 0;
    machine.expect(cnc_clrptdata(h), "21A5()");
    EXPECT_EQ(cnc_ptlink(h, -2), RC_OK);
    EXPECT_EQ(controller.posted.back().entry.data_length, 2); // without data
    EXPECT_EQ(machine.posted(), "21A6(-2)");
    machine.expect(cnc_slctptdata(h, -3), "21EA(-3)");
    machine.expect(cnc_ptlink2(h), "21EB()");
    machine.expect(cnc_slctpttype(h, 4), "21EC(4)");
    double time;
    machine.expect(cnc_rdptstoptime(h, &time), "", RC_NO_OPTION);
}

TEST_F(TableOperation, StopAtATime)
{
    double time = 5;
    machine.expect(cnc_rdptstoptime(h, &time), "1109(type 2) 0", RC_NOT_AVAILABLE);
    EXPECT_EQ(time, 5);
    controller.answer(0x1109, answer_of<double>({1.5}));
    EXPECT_EQ(cnc_rdptstoptime(h, &time), RC_OK);
    EXPECT_EQ(time, 1.5);

    controller.answer(0x110A, {});
    machine.posted();
    for (const double wrong : {-0.001, 99999999.9999991, HUGE_VAL, std::nan("")})
        machine.expect(cnc_wrptstoptime(h, wrong), "", RC_DATA);
    for (const double right : {0., 99999999.999999}) {
        EXPECT_EQ(cnc_wrptstoptime(h, right), RC_OK);
        EXPECT_EQ(controller.posted.back().data<double>(), std::vector{right});
    }
}

TEST_F(TableOperation, HaveASizeOfAnyLength)
{
    std::vector<u8> size(1984 + 1, 0xEE), expected = size;
    machine.expect(cnc_rdptcmdsize(h, -1, size.data()), "110B(-1)", RC_NOT_AVAILABLE);
    controller.answer(0x110B, answer_of<u32>({0x04030201}));
    EXPECT_EQ(cnc_rdptcmdsize(h, -1, size.data()), RC_OK);
    std::iota(expected.begin(), expected.begin() + 4, 1);
    EXPECT_EQ(size, expected);
}

TEST_F(TableOperation, HaveComments)
{
    PtCommentRecord comment{.count = 2};
    EXPECT_EQ(cnc_rdptcomment(h, &comment), RC_NO_OPTION);
    controller.set<u32>(221, 4, controller.table(399));
    controller.set<u32>(399, 0, 7);
    controller.set<u8>(399, 4, 1, 9, 2);
    controller.set_text(399, 8, "FIRST");
    for (const i8 wrong : {-1, 11}) {
        comment.count = wrong;
        EXPECT_EQ(cnc_rdptcomment(h, &comment), RC_DATA);
        EXPECT_EQ(comment.word, 0u);
    }
    comment.count = 0;
    EXPECT_EQ(cnc_rdptcomment(h, &comment), RC_OK);
    EXPECT_EQ(comment.word, 7u);
    EXPECT_EQ(comment.byte, 9);
    EXPECT_STREQ(comment.lines[0], "");
    comment.count = 10;
    controller.set<u8>(399, 6, 3); // it is changed
    EXPECT_EQ(cnc_rdptcomment(h, &comment), RC_BUSY);
    EXPECT_EQ(comment.count, 10);
    controller.set<u8>(399, 6, 4);
    EXPECT_EQ(cnc_rdptcomment(h, &comment), RC_OK);
    EXPECT_EQ(comment.count, 1);
    EXPECT_STREQ(comment.lines[0], "FIRST");
}

// ---- What runs ---------------------------------------------------------------------------------------

TEST_F(TableOperation, TellWhatRuns)
{
    PtAxisStatus axis;
    PtSpindleStatus spindle;
    PtFunctionStatus function;
    std::memset(&axis, 0xEE, sizeof axis);
    std::memset(&spindle, 0xEE, sizeof spindle);
    std::memset(&function, 0xEE, sizeof function);
    EXPECT_EQ(cnc_rdptaxitablestatus(h, 0, 1, &axis), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdptsptablestatus(h, 0, 1, &spindle), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdptaxfunctablestatus(h, 0, &function), RC_NO_OPTION);

    for (const u32 symbol : {160, 161, 162}) {
        controller.set<u32>(symbol, 4, controller.table(399));
        controller.set<u32>(symbol, 12, controller.table(398));
    }
    for (u32 i = 0; i < 200; ++i) {
        controller.set<u8>(399, i, i);
        controller.set<u8>(398, i, i + 1);
    }
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK); // its axes are the controller's fourth and fifth

    EXPECT_EQ(cnc_rdptaxitablestatus(h, 0, 1, &axis), RC_OK);
    EXPECT_EQ(axis.kind0.words[0], 0xB1B0); // 3 * 48 + 32
    EXPECT_EQ(axis.kind0.words[6], 0xBDBC);
    EXPECT_EQ(axis.kind0.reserved, 0xEEEE);
    for (const i16 missing : {0, 3, -1}) EXPECT_EQ(cnc_rdptaxitablestatus(h, 0, missing, &axis), RC_DATA);

    EXPECT_EQ(cnc_rdptsptablestatus(h, 0, 1, &spindle), RC_OK);
    EXPECT_EQ(spindle.kind0.dwords[0], 0x5B5A5958u); // 56 + 32
    EXPECT_EQ(spindle.kind0.byte1, 56 + 52);
    EXPECT_EQ(spindle.kind0.byte2, 56 + 54);
    EXPECT_EQ(spindle.kind0.reserved1, 0xEE);
    EXPECT_EQ(cnc_rdptsptablestatus(h, 1, 1, &spindle), RC_OK);
    EXPECT_EQ(spindle.kind1.words[3], 0x504F); // 40 + 38 + 1
    for (const i16 missing : {0, 2}) EXPECT_EQ(cnc_rdptsptablestatus(h, 1, missing, &spindle), RC_DATA);

    EXPECT_EQ(cnc_rdptaxfunctablestatus(h, 0, &function), RC_OK);
    EXPECT_EQ(function.kind0.words[7], 0x6B6A); // 56 + 50
    EXPECT_EQ(cnc_rdptaxfunctablestatus(h, 1, &function), RC_OK);
    EXPECT_EQ(function.kind1.words[5], 0x4C4B); // 40 + 34 + 1

    EXPECT_EQ(cnc_rdptaxitablestatus(h, 2, 1, &axis), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdptsptablestatus(h, 2, 1, &spindle), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdptaxfunctablestatus(h, 2, &function), RC_ATTRIBUTE);
}
