#include <gtest/gtest.h>

#include <algorithm>

#include <kalep/handles.h>
#include <kalep/modal.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// Rows of four words that tell their place: 10 * row + word.
simulator::Answer numbered_rows(u32 rows)
{
    std::vector<u32> words;
    for (u32 row = 0; row < rows; ++row)
        for (u32 word = 0; word < 4; ++word) words.push_back(10 * row + word);
    return simulator::answer_of(words, DATA_QUADS);
}

template <typename Record>
std::vector<i32> words_and_values(const Record& record)
{
    std::vector<i32> numbers(std::begin(record.words), std::end(record.words));
    numbers.insert(numbers.end(), std::begin(record.values), std::end(record.values));
    return numbers;
}

} // namespace

TEST(Compensations, AreThePartsOfAnAnswer)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x2D, 0x2F, 0x30, 0x31, 0x34})
        machine.controller.answer(command, numbered_rows(16));

    RadiusOffsetRecord radius;
    machine.expect(cnc_rdradofs(h, &radius), "002D()");
    EXPECT_EQ(words_and_values(radius), (std::vector{0, 2, 3, 10, 20}));
    FixedCycleRecord cycle;
    machine.expect(cnc_rdfixcycle(h, &cycle), "002F()");
    EXPECT_EQ(words_and_values(cycle), (std::vector{0, 2, 3, 10, 20, 30, 40, 12, 13, 50, 60, 70}));
    CoordRotationRecord rotation;
    machine.expect(cnc_rdcdrotate(h, &rotation), "0030()");
    EXPECT_EQ(words_and_values(rotation), (std::vector{0, 2, 3, 10, 20, 30}));
    ThreeDConversionRecord conversion;
    machine.expect(cnc_rd3dcdcnv(h, &conversion), "0031()");
    EXPECT_EQ(words_and_values(conversion),
              (std::vector{0, 1, 10, 11, 12, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110, 120, 130, 140, 150}));
    ThreeDToolOffsetRecord offset;
    machine.expect(cnc_rd3dtofs(h, &offset), "0034()");
    EXPECT_EQ(words_and_values(offset), (std::vector{0, 10, 11, 12, 20, 30, 40}));

    machine.controller.answer(0x2D, simulator::refused(RC_MODE));
    radius.words[0] = 77;
    EXPECT_EQ(cnc_rdradofs(h, &radius), RC_MODE);
    EXPECT_EQ(radius.words[0], 77);
}

// Of axes that the path doesn't have, and none beyond the record of a caller with eight axes.
TEST(Compensations, HaveZerosForMissingAxes)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2E, numbered_rows(4));
    machine.controller.answer(0x33, numbered_rows(4));
    machine.controller.answer(
        0x32, simulator::answer_of<u32>({5, 0, 0, 0, 1, 0, 1, 0, 2, 0, 0, 9, 3, 0, 2, 0}, DATA_QUADS));

    LengthOffsetRecord offset;
    std::ranges::fill(offset.values, 77);
    machine.expect(cnc_rdlenofs(h, &offset), "002E(0, 2)");
    EXPECT_EQ(std::vector(offset.values, offset.values + 4), (std::vector{10, 20, 30, 0}));
    EXPECT_EQ(offset.values[31], 0);
    EXPECT_EQ(offset.values[32], 77);

    const u32 on = 1;
    EXPECT_EQ(cnc_setlibopt(h, LIBOPT_AXIS_LIMIT_8, &on, sizeof on), RC_OK);
    MirrorImageRecord mirror;
    std::ranges::fill(mirror.values, 77);
    machine.expect(cnc_rdmirimage(h, &mirror), "0032(0, 2)");
    EXPECT_EQ(mirror.word, 5);
    EXPECT_EQ(mirror.axes, 0b101u);
    EXPECT_EQ(std::vector(mirror.values, mirror.values + 9), (std::vector{1, 2, 3, 0, 0, 0, 0, 0, 77}));
    ScalingRecord scaling;
    std::ranges::fill(scaling.values, 77);
    machine.expect(cnc_rdscaling(h, &scaling), "0033(0, 2)");
    EXPECT_EQ(std::vector(scaling.values, scaling.values + 17),
              (std::vector{10, 20, 30, 0, 0, 0, 0, 0, 12, 22, 32, 0, 0, 0, 0, 0, 77}));
}
