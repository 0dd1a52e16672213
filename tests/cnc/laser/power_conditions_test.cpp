#include "cnc/laser/power_conditions.h"

#include "cnc/laser/conditions_machine.h"

using namespace kalep;
using test::ConditionsMachine;

namespace
{

std::vector<i32> words(const PscdPwrCtlRecord& c)
{
    std::vector<i32> all(c.words, c.words + 6);
    all.insert(all.end(), {c.extension1[0], c.extension1[1], c.extension2[0], c.extension2[1]});
    return all;
}

} // namespace

TEST(PowerConditions, ShowTheRightValuesAndDecimals)
{
    ConditionsMachine machine({.inch = true});
    PscdPwrCtlRecord conditions[10];
    i16 count = 10;
    EXPECT_EQ(cnc_rdlpscdpwrctl(machine.handle(), 901, &count, conditions), RC_OK);
    EXPECT_EQ(count, 10);
    EXPECT_EQ(conditions[9].mask, 0x7FF);
    EXPECT_EQ(conditions[9].feed, 15000);
    EXPECT_EQ(conditions[9].feed_decimals, 4);
    EXPECT_EQ(words(conditions[9]), (std::vector<i32>{908, 910, 912, 914, 916, 918, 920, 922, 924, 926}));

    PathBlock& path = path_block(machine.record());
    path.laser_unit_ext1 = 0;
    EXPECT_EQ(cnc_rdlpscdpwrctl(machine.handle(), 901, &(count = 1), conditions), RC_OK);
    EXPECT_EQ(conditions[0].mask, 0x67F);
    EXPECT_EQ(words(conditions[0]), (std::vector<i32>{8, 10, 12, 14, 16, 18, 0, 0, 24, 26}));
    path.laser_unit_ext1 = 1, path.laser_unit_ext2 = 0;
    EXPECT_EQ(cnc_rdlpscdpwrctl(machine.handle(), 901, &count, conditions), RC_OK);
    EXPECT_EQ(conditions[0].mask, 0x1FF);
    EXPECT_EQ(words(conditions[0]), (std::vector<i32>{8, 10, 12, 14, 16, 18, 20, 22, 0, 0}));
}

TEST(PowerConditions, CanHaveFeedsInMmOnInchPaths)
{
    constexpr int ON = 0x40, OTHERS = 0xBF;
    constexpr i32 IN_INCH = 15000, IN_MM = 381000;
    const struct {
        bool inch;
        int metric, inverted;
        u8 flag;
        i32 feed;
    } cases[] = {
        {true, ON, 0, 0, IN_MM},    {true, ON, ON, 1, IN_MM},      {true, ON, OTHERS, 1, IN_INCH},
        {true, ON, ON, 0, IN_INCH}, {true, OTHERS, 0, 0, IN_INCH}, {true, OTHERS, ON, 1, IN_INCH},
        {false, ON, 0, 0, 1500},
    };
    for (const auto& [inch, metric, inverted, flag, feed] : cases) {
        ConditionsMachine machine({.inch = inch, .metric_power = metric, .inverted = inverted});
        path_block(machine.record()).laser_inch_power_flag = flag;
        PscdPwrCtlRecord condition;
        PscdPwc4StepRecord steps;
        i16 count = 1;
        EXPECT_EQ(cnc_rdlpscdpwrctl(machine.handle(), 901, &count, &condition), RC_OK);
        EXPECT_EQ(condition.feed, feed) << metric << ' ' << inverted << ' ' << int{flag};
        EXPECT_EQ(cnc_rdlpscdpwc4step(machine.handle(), 901, &count, &steps), RC_OK);
        EXPECT_EQ(steps.feed, feed);
        machine.controller.set_parameters({{15096, simulator::BIT, {0}}});
        EXPECT_EQ(cnc_rdlpscdpwrctl(machine.handle(), 901, &count, &condition), RC_DATA);
    }
}

TEST(PowerConditions, HaveTheSameStepsAloneAndInAList)
{
    ConditionsMachine machine;
    PscdPwc4StepRecord alone, list[3];
    i16 count = 3;
    EXPECT_EQ(cnc_rdlpscdpwc4step(machine.handle(), 901, &count, list), RC_OK);
    EXPECT_EQ(cnc_rdlpscdpwc4step(machine.handle(), 903, &(count = 1), &alone), RC_OK);
    EXPECT_EQ(std::memcmp(&alone, &list[2], sizeof alone), 0);

    EXPECT_EQ(alone.mask, 0xFFFFFFFF);
    EXPECT_EQ(alone.mask2, 0x7FFu);
    EXPECT_EQ(alone.feed, 1500);
    EXPECT_EQ(alone.feed_decimals, 3);
    i16 words[18]; // all that follow the feed
    std::memcpy(words, alone.words, sizeof words);
    EXPECT_EQ(std::vector(words, words + 18),
              (std::vector<i16>{208, 212, 216, 200, 202, 204, 206, 208, 210, 212, 214, 216, 218, 220, 222,
                                220, 224, 226}));
    u16 bytes[12];
    std::memcpy(bytes, alone.byte_steps, sizeof bytes);
    EXPECT_EQ(bytes[0], 228);
    EXPECT_EQ(bytes[11], 250);
    EXPECT_EQ(std::ranges::count(alone.reserved, 0), 3);

    machine.controller.set<u32>(331, 8 * simulator::LASER_UNIT + 4, 0);
    EXPECT_EQ(cnc_rdlpscdpwc4step(machine.handle(), 901, &count, list), RC_NO_OPTION);
}

TEST(PowerConditions, AreNumberedFrom901)
{
    ConditionsMachine machine;
    const u16 h = machine.handle();
    PscdPwrCtlRecord conditions[11] = {};
    PscdPwc4StepRecord steps[11] = {};
    const struct {
        i16 first, count, result;
    } cases[] = {{900, 1, RC_NUMBER}, {911, 1, RC_NUMBER}, {910, 2, RC_LENGTH}, {901, 0, RC_LENGTH}};
    for (const auto& [first, count, result] : cases) {
        i16 n = count;
        EXPECT_EQ(cnc_rdlpscdpwrctl(h, first, &n, conditions), result);
        EXPECT_EQ(cnc_rdlpscdpwc4step(h, first, &n, steps), result);
        EXPECT_EQ(n, count);
        machine.expect(cnc_wrlpscdpwrctl(h, first, &n, conditions), "", result);
        EXPECT_EQ(n, 0);
        n = count;
        machine.expect(cnc_wrlpscdpwc4step(h, first, &n, steps), "", result);
        EXPECT_EQ(n, 0);
    }
}

TEST(PowerConditions, ArriveWholeAndInOrder)
{
    ConditionsMachine machine;
    const u16 h = machine.handle();
    PscdPwrCtlRecord written[9], read[9];
    PscdPwc4StepRecord written_steps[9], read_steps[9];
    i16 count = 9;
    EXPECT_EQ(cnc_rdlpscdpwrctl(h, 902, &count, written), RC_OK);
    EXPECT_EQ(cnc_wrlpscdpwrctl(h, 901, &count, written), RC_OK);
    EXPECT_EQ(count, 9);
    EXPECT_EQ(machine.controller.posted.back().entry.arg3, 3u);
    EXPECT_EQ(cnc_rdlpscdpwrctl(h, 901, &count, read), RC_OK);
    EXPECT_EQ(std::memcmp(written, read, sizeof read), 0);
    EXPECT_EQ(cnc_rdlpscdpwc4step(h, 902, &count, written_steps), RC_OK);
    EXPECT_EQ(cnc_wrlpscdpwc4step(h, 901, &count, written_steps), RC_OK);
    EXPECT_EQ(cnc_rdlpscdpwc4step(h, 901, &count, read_steps), RC_OK);
    EXPECT_EQ(std::memcmp(written_steps, read_steps, sizeof read_steps), 0);
}

TEST(PowerConditions, NeedAUnitThatHasAllItems)
{
    ConditionsMachine machine({.extensions = 0});
    const u16 h = machine.handle();
    const struct {
        u16 mask, item;
    } cases[] = {{0x80, 8}, {0x700, 9}, {0x600, 10}, {0x47F, 11}};
    for (const auto& [mask, item] : cases) {
        const PscdPwrCtlRecord conditions[] = {{.mask = 0x7F}, {.mask = mask}};
        i16 count = 2;
        machine.expect(cnc_wrlpscdpwrctl(h, 901, &count, conditions), "", RC_DATA);
        EXPECT_EQ(count, 0);
        EXPECT_EQ(machine.record().detail_error, 1);
        EXPECT_EQ(machine.record().detail_error2, item);
    }
}
