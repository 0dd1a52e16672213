#include <cstring>

#include <kalep/servo.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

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
