#include <cstring>

#include <kalep/servo.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

// ---- Heat --------------------------------------------------------------------------------------------

TEST(SpindleHeat, HasTwoSetsOfValues)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(336, 4, controller.table(399));
    for (u32 item = 0; item < 12; ++item) controller.set<u16>(399, 8 * item, item, 0, 100 + item, 200 + item);
    const u16 h = machine.handle();
    SmrtlmData data{};
    const auto expect = [&](i16 type, i16 spindle, i32 mode, i16 result, std::vector<u32> values,
                            u16 detail = 0) {
        std::memset(&data, 0x77, sizeof data);
        data.mode = mode;
        EXPECT_EQ(cnc_smrtlm_rddata(h, type, spindle, &data), result);
        EXPECT_EQ(machine.record().detail_error, detail);
        EXPECT_EQ((std::vector<u32>{data.values1[0].value, data.values1[3].state, data.values2[0].value,
                                    data.values2[3].word}),
                  values);
    };
    expect(0, 0, 0, RC_NO_OPTION, {0, 0, 0, 0});
    controller.set_parameters({{9937, simulator::BYTE, {2}}});
    expect(0, 0, 0, RC_OK, {0, 103, 4, 207});
    expect(1, 1, 1, RC_OK, {0, 103, 8, 211});
    expect(1, 2, 0, RC_ATTRIBUTE, {0, 0, 0, 0}, 1);
    expect(1, 0, 0, RC_ATTRIBUTE, {0, 0, 0, 0}, 1);
    expect(0, 0, 2, RC_ATTRIBUTE, {0, 0, 0, 0}, 2);
    expect(0, 0, -1, RC_ATTRIBUTE, {0, 0, 0, 0}, 2);
    expect(2, 0, 0, RC_NUMBER, {0, 0, 0, 0});
    controller.set<i32>(40, 28, -1, -1);
    expect(0, 0, 0, RC_OK, {0, 3, 0, 0}); // no spindle is selected
    EXPECT_EQ(data.values2[3].state, 3);
}

TEST(SpindleHeat, HasGraphs)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> answered(228);
    for (u32 i = 0; i < answered.size(); ++i) answered[i] = static_cast<u8>(i);
    machine.controller.answer(0x22CE, simulator::answer_of(answered));
    for (const u16 command : {0x22CF, 0x22D4}) machine.controller.answer(command, {});
    SmrtlmGraph graph;
    std::memset(&graph, 0xEE, sizeof graph);
    graph.select1 = 5;
    graph.select2 = 6;
    machine.expect(cnc_smrtlm_rdspchrgrh(h, 1, 2, &graph), "22CE(1, 2) 5 6 0*112", "u16"_record);
    EXPECT_EQ(graph.select1, 5);
    EXPECT_EQ(graph.value, 0x07060504u);
    EXPECT_EQ(graph.word, 0x0908);
    EXPECT_EQ(graph.reserved, 0xEEEE);
    EXPECT_EQ(graph.points2[8].value1, 0xDBDAD9D8u);
    EXPECT_EQ(graph.points2[8].word, 0xE1E0);

    SmrtlmGraphWrite written;
    std::memset(&written, 0x01, sizeof written);
    machine.expect(cnc_smrtlm_wrspchrgrh(h, 3, &written),
                   "22CF(3, flags 08) 257 257 257 0 16843009 16843009 257 0 16843009 16843009 257 0",
                   "4*u16 2*u32 2*u16 2*u32 2*u16 84*x8"_record);
    written.has_points = 0;
    machine.expect(cnc_smrtlm_wrspchrgrh(h, 3, &written), "22CF(3, flags 08) 257 257 0 0 16843009 257 0*51",
                   "4*u16 u32 52*u16"_record);
    machine.expect(cnc_smrtlm_wrfromspchrgrh(h), "22D4()");
}

// ---- Load data ---------------------------------------------------------------------------------------

TEST(SpindleLoad, PassesThrough)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22D0, {});
    machine.expect(cnc_wrslodata(h, -1, 0x80000000, 3), "22D0(-1, -2147483648, 3)");
    machine.controller.answer(0x22D1, simulator::answer_of(std::vector<u8>(120, 9)));
    SpindleLoadData data{};
    machine.expect(cnc_rdslodata(h, &data), "22D1() 00*120");
    EXPECT_EQ(data.bytes[119], 9);
}

TEST(SpindleLoad, HasAsManyPlotsAsTheControllerSays)
{
    Machine machine;
    const u16 h = machine.handle();
    const auto plots_of = [](i16 records, i16 result, u16 detail) {
        simulator::Answer answer = simulator::answer_of(std::vector<u8>(110 * records, 9), DATA_BYTES_4);
        answer.result = result;
        answer.detail = detail;
        return answer;
    };
    const struct {
        i16 wanted, answered, result;
        u16 detail;
        i16 called, count;
    } cases[] = {
        {8, 8, RC_OK, 0, RC_OK, 8},     {8, 3, RC_DATA, 3, RC_OK, 3},   {2, 2, RC_DATA, 60000, RC_OK, 2},
        {8, 0, RC_DATA, 0, RC_DATA, 8}, {1, 0, RC_BUSY, 3, RC_BUSY, 1}, {0, 0, RC_OK, 0, RC_LENGTH, 0},
        {9, 0, RC_OK, 0, RC_LENGTH, 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.wanted << " plots, detail " << c.detail);
        machine.controller.answer(0x22D2, plots_of(c.answered, c.result, c.detail));
        SpindleLoadPlot plots[9];
        std::memset(plots, 0x77, sizeof plots);
        i16 count = c.wanted;
        EXPECT_EQ(cnc_rdsloplot(h, plots, &count), c.called);
        EXPECT_EQ(count, c.count);
        const i16 read = c.called == RC_OK ? count : 0;
        for (i16 i = 0; i < read; ++i) EXPECT_EQ(plots[i].bytes[109], 9);
        EXPECT_EQ(plots[read < 9 ? read : 8].bytes[0], 0x77);
    }
}
