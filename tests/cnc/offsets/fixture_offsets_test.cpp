#include "cnc/offsets/fixture_offsets.h"

#include <numeric>
#include <vector>

#include "support/machine.h"

namespace kalep
{

namespace
{

using simulator::Answer;
using simulator::answer_of;
using test::Machine;

struct Entry {
    i32 value, decimals;
    u32 number, axis;
};

// Answers with ten times the number, and the axis.
Answer tell_values(const KernelQueueEntry& entry)
{
    std::vector<Entry> entries(entry.data_length);
    std::memcpy(entries.data(), entry.data, entries.size() * sizeof(Entry));
    for (Entry& wanted : entries) wanted.value = 10 * wanted.number + wanted.axis;
    return answer_of(entries, DATA_QUADS);
}

struct Functions {
    i16(KALEP_CALL* read_active)(u16, i16, FixtureOffsetRecord*);
    i16(KALEP_CALL* read)(u16, i16, i16, i16, i16, FixtureOffsetRangeRecord*);
    i16(KALEP_CALL* write)(u16, i16, const FixtureOffsetRangeRecord*);
    std::string active, values, reads, writes; // commands
    bool strict;                               // about the highest number
};
const Functions FAMILIES[] = {
    {cnc_rdactfixofs, cnc_rdfixofs, cnc_wrfixofs, "0025", "0026", "101F", "201F", false},
    {cnc_rdactdofs, cnc_rddofs, cnc_wrdofs, "0076", "10E0", "10E1", "21CC", true},
};

} // namespace

TEST(FixtureOffsets, TellTheActiveOne)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x0025, 0x0076}) machine.controller.answer(command, answer_of<u32>({0x10003}));
    for (const u16 command : {0x0026, 0x10E0})
        machine.controller.answer(command, answer_of<i32>({10, 3, 20, 3, 30, 3}, DATA_PAIRS));
    for (const Functions& family : FAMILIES) {
        FixtureOffsetRecord offset;
        machine.expect(family.read_active(h, -1, &offset), family.active + "(); " + family.values + "(0, 2)");
        EXPECT_EQ(offset.number, 3);
        EXPECT_EQ(offset.axis, -1);
        EXPECT_EQ(offset.data[2], 30);
        machine.expect(family.read_active(h, 2, &offset), family.active + "(); " + family.values + "(1, 1)");
        for (const i16 axis : {0, 4, -2})
            machine.expect(family.read_active(h, axis, &offset), "", RC_ATTRIBUTE);
    }
}

TEST(FixtureOffsets, TravelAsEntries)
{
    Machine machine({.axes = "XYZABCUVWE"});
    const u16 h = machine.handle();
    for (const u16 command : {0x101F, 0x10E1}) machine.controller.on(command, tell_values);
    for (const u16 command : {0x201F, 0x21CC}) machine.controller.answer(command, {});
    for (const Functions& family : FAMILIES) {
        FixtureOffsetRangeRecord offsets{};
        EXPECT_EQ(family.read(h, 1, -1, 8, 8 + 4 * 8 * 32 - 1, &offsets), RC_LENGTH);
        machine.posted();
        EXPECT_EQ(family.read(h, 1, -1, 8, 8 + 4 * 8 * 32, &offsets), RC_OK);
        EXPECT_EQ(machine.controller.posted.size(), 3u); // for 80 values
        EXPECT_EQ(offsets.last, 8);
        for (u32 i = 0; i < 8 * 32; ++i)
            ASSERT_EQ(offsets.data[i], i % 32 < 10 ? 10 * (1 + i / 32) + i % 32 : 0) << i;
        machine.posted();

        machine.expect(family.read(h, 7, 10, 8, 16, &offsets), family.reads + "(type 6) 0 0 7 9 0 0 8 9");
        EXPECT_EQ(offsets.data[1], 89);
        machine.expect(family.write(h, 16, &offsets), family.writes + "(type 6) 79 3 7 9 89 3 8 9");
        machine.expect(family.read(h, 8, 1, 9, 16, &offsets),
                       family.strict ? "" : family.reads + "(type 6) 0 0 8 0",
                       family.strict ? RC_NUMBER : RC_OK);
        machine.expect(family.read(h, 0, 1, 1, 16, &offsets), "", RC_NUMBER);
        machine.expect(family.read(h, 1, -2, 1, sizeof offsets, &offsets), "", RC_ATTRIBUTE);
        offsets = {.first = 8, .axis = 1, .last = 9, .data = {5, 6}};
        machine.expect(family.write(h, 16, &offsets), family.strict ? "" : family.writes + "(type 6) 5 3 8 0",
                       family.strict ? RC_NUMBER : RC_OK);

        // Eight axes have values; the others keep theirs.
        machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
        machine.record().options[OPTION_WRITE_FLAG] = 1;
        offsets = {.first = 2, .axis = -1, .last = 2, .data = {1, 2, 3, 4, 5, 6, 7, 8, 666, 666}};
        machine.expect(
            family.write(h, 40, &offsets),
            family.writes +
                "(flags 40, type 6) 1 3 2 0 2 3 2 1 3 3 2 2 4 3 2 3 5 3 2 4 6 3 2 5 7 3 2 6 8 3 2 7");
        machine.record().options[LIBOPT_AXIS_LIMIT_8] = 0;
        machine.record().options[OPTION_WRITE_FLAG] = 0;
    }
}

} // namespace kalep
