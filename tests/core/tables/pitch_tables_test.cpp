#include "core/tables/pitch_tables.h"

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

TEST(PitchTables, RangesThatFollowEachOtherAreOne)
{
    Machine machine;
    HandleRecord& record = machine.record();
    PitchRange ranges[3] = {};
    u32 count = 7;
    EXPECT_EQ(read_pitch_range_table(record, PITCH_WORDS, ranges, count), TABLE_ABSENT);

    constexpr u32 ENTRIES[][3] = {{1, 10, 5}, {11, 20, 6}, {30, 40, 7}, {50, 60, 8}, {61, 70, 9}};
    machine.controller.set<u32>(PITCH_WORDS, 0, std::size(ENTRIES));
    for (u32 i = 0; i < std::size(ENTRIES); ++i)
        machine.controller.set<u32>(PITCH_WORDS, 4 + 20 * i, ENTRIES[i][0], ENTRIES[i][1], 0, 0,
                                    ENTRIES[i][2]);

    EXPECT_EQ(read_pitch_range_table(record, PITCH_WORDS, {}, count), BAD_ARGUMENT);
    EXPECT_EQ(count, 7u);
    EXPECT_EQ(read_pitch_range_table(record, PITCH_WORDS, ranges, count), 0);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(ranges[0].start, 1u);
    EXPECT_EQ(ranges[0].end, 20u);
    EXPECT_EQ(ranges[0].attribute, 5);
    EXPECT_EQ(ranges[1].end, 40u);
    EXPECT_EQ(ranges[2].end, 70u);
    EXPECT_EQ(read_pitch_range_table(record, PITCH_WORDS, std::span(ranges).first(2), count), 0);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(ranges[1].end, 40u);
}

} // namespace

} // namespace kalep
