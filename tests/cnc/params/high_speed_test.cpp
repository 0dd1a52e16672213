#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include <kalep/params.h>

#include "support/machine.h"

using namespace kalep;
using namespace simulator;
using test::Machine;

static_assert(sizeof(HsParamInfoRecord) == 128);

TEST(HighSpeedParams, AreReadByWhatWasLearntOfThem)
{
    Machine machine;
    machine.controller.set_parameters({{10, BYTE, {-3}},
                                       {11, TWO_WORD | PER_AXIS, {70000, 2, 3}},
                                       {12, REAL | PER_AXIS, {1e9, 2e9, 3e9}},
                                       {13, WORD | PER_AXIS, {4, 5, -6}}});
    const u16 handle = machine.handle();
    const struct {
        HsParamInfoRecord info;
        std::vector<u32> values; // packed
    } cases[] = {
        {{10, 0, 8}, {0xFD}},
        {{11, 0xFFFF, 4 + 4 * 96}, {70000, 2, 3, 0}},
        {{12, 0xFFFF, 4 + 8 * 96}, {1000, 3, 2000, 3, 3000, 3, 0}},
        {{13, 0xFFFF, 4 + 2 * 96}, {5 << 16 | 4, 0xFFFA, 0}},
    };
    constexpr u32 SLOT = 2 * 32; // as many axes as the controller can have
    std::vector<u32> values(SLOT * std::size(cases), 7);
    HsParamInfoRecord infos[std::size(cases)];
    for (u32 i = 0; i < std::size(cases); ++i) {
        std::memset(&infos[i], 7, sizeof infos[i]);
        EXPECT_EQ(cnc_rdhsprminfo(handle, cases[i].info.number, &infos[i]), RC_OK);
        EXPECT_EQ(std::memcmp(&infos[i], &cases[i].info, sizeof infos[i]), 0) << i;
    }
    EXPECT_EQ(cnc_rdhsparamm(handle, std::size(cases), infos, values.data()), RC_OK);
    for (u32 i = 0; i < std::size(cases); ++i) {
        auto expected = cases[i].values;
        expected.resize(SLOT);
        const auto slot = values.begin() + SLOT * i;
        EXPECT_EQ(std::vector(slot, slot + SLOT), expected) << i;
    }

    infos[1].number = 0xFFFF;
    std::ranges::fill(values, 7);
    EXPECT_EQ(cnc_rdhsparam(handle, 2, infos, values.data()), RC_NUMBER);
    EXPECT_EQ(values[0], 0xFDu);
    EXPECT_EQ(cnc_rdhsparam(handle, 0, infos, values.data()), RC_LENGTH);
    infos[0].size = 7;
    EXPECT_EQ(cnc_rdhsparam(handle, 1, infos, values.data()), RC_LENGTH);
}

TEST(HighSpeedParams, SomeCannotBeRead)
{
    Machine machine;
    machine.controller.set_parameters({{10, BYTE, {1}},
                                       {3210, TWO_WORD, {1234}},
                                       {3211, TWO_WORD, {1}},
                                       {3220, TWO_WORD, {0}},
                                       {3221, TWO_WORD, {0}}});
    const u16 handle = machine.handle();
    HsParamInfoRecord info;
    for (const auto& [number, result] : {std::pair(-1, RC_NUMBER),
                                         {9, RC_NUMBER},
                                         {0x10000 + 10, RC_NUMBER},
                                         {3211, RC_PROTECTED},
                                         {3221, RC_PROTECTED}}) {
        EXPECT_EQ(cnc_rdhsprminfo(handle, number, &info), result) << number;
        EXPECT_EQ(info.number, 0xFFFF);
    }
    EXPECT_EQ(cnc_rdhsprminfo(handle, 10, nullptr), RC_DATA);

    std::vector<u32> values(64, 7);
    for (const auto& [number, result] : {std::pair(3210, RC_PROTECTED), {3220, RC_OK}}) {
        EXPECT_EQ(cnc_rdhsprminfo(handle, number, &info), RC_OK);
        EXPECT_EQ(cnc_rdhsparam(handle, 1, &info, values.data()), result);
        EXPECT_EQ(values, std::vector<u32>(64)) << number;
    }
}
