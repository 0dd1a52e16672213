#include <gtest/gtest.h>

#include <kalep/modal.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

TEST(TiltedPlane, TellsItsFeatureCoordinates)
{
    constexpr u32 FEATURES = 243;
    Machine machine;
    const u16 h = machine.handle();
    TwpFeatureRecord feature{.values = {7}};
    EXPECT_EQ(cnc_twp_rdfcoord(h, 0, &feature), RC_NO_OPTION);
    machine.controller.set<u32>(FEATURES, 12, 1, 2, 3);
    machine.controller.set<u16>(FEATURES, 24 + 16, 9);
    EXPECT_EQ(cnc_twp_rdfcoord(h, 2, &feature), RC_ATTRIBUTE);
    EXPECT_EQ(feature.values[0], 7u);
    EXPECT_EQ(cnc_twp_rdfcoord(h, 1, &feature), RC_REJECTED); // none, but filled all the same
    EXPECT_EQ(feature.values[2], 3u);
    EXPECT_EQ(feature.words[2][2], 9);
    machine.controller.set<u8>(FEATURES, 42, 1);
    EXPECT_EQ(cnc_twp_rdfcoord(h, 1, &feature), RC_OK);
    machine.controller.set<u8>(FEATURES, 43, 1); // the kernel writes
    EXPECT_EQ(cnc_twp_rdfcoord(h, 1, &feature), RC_BUSY);
}

TEST(TiltedPlane, HasItsMatrixCalculated)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<f64> answer(18);
    answer[11] = 0.5;
    machine.controller.answer(0x2254, answer_of(answer, DATA_BYTES));
    TwpPlaneRecord plane{.values = {1.5}, .items = {9}};
    f64 matrix[13] = {};
    for (const i16 format : {0, 3}) {
        EXPECT_EQ(cnc_twp_rdfmt_mtrx(h, format, &plane, matrix), RC_OK);
        const simulator::Posted& sent = machine.controller.posted.back();
        EXPECT_EQ(sent.data<f64>()[0], format == 3 ? 0 : 1.5);
        EXPECT_EQ(sent.data<u8>()[48], 9);
    }
    EXPECT_EQ(matrix[11], 0.5);
    EXPECT_EQ(matrix[12], 0);
    machine.posted();
    for (const i16 format : {-1, 5})
        machine.expect(cnc_twp_rdfmt_mtrx(h, format, &plane, matrix), "", RC_ATTRIBUTE);
}
