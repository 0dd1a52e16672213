#include <gtest/gtest.h>

#include <kalep/tools.h>

#include "core/handle/path.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

TEST(ToolSearch, FindsPlacesAndToolsByAnItem)
{
    Machine machine;
    const u16 handle = machine.handle();
    constexpr RecordLayout SEARCH = "2*u16 u32 8*u16"_record;
    machine.controller.answer(0x10D7, answer_of<u16>({11, 12, 13}));
    i16 words[] = {1, 2, 3, 4, 5};
    machine.expect(cnc_magazinesrch(handle, 9, 7, 0x12345, 0x80007, words),
                   "10D7(0, 9) 7 0 9029 7 8 1 2 0 3 4 0", SEARCH);
    EXPECT_EQ(std::vector(words, words + 5), (std::vector<i16>{1, 2, 11, 12, 13}));

    i16 word = -1;
    machine.expect(cnc_toolsrch(handle, 9, 1, 5, 0x1FF, 7, &word), "10D7(2, 9) 5 0 255 7 0 0 0 65535 0 0 0",
                   SEARCH);
    EXPECT_EQ(word, 13);
    machine.expect(cnc_toolsrch(handle, 9, 2, 5, 0, 0, &word), "", RC_ATTRIBUTE);

    machine.controller.answer(0x10D7, refused(RC_NUMBER));
    EXPECT_EQ(cnc_magazinesrch(handle, 9, 7, 1, 0, words), RC_NUMBER);
    EXPECT_EQ(cnc_toolsrch(handle, 9, 0, 7, 1, 0, &word), RC_NUMBER);
    EXPECT_EQ(words[4], 13);
    EXPECT_EQ(word, 13);
}

TEST(ToolSearch, FindsFreeNumbers)
{
    Machine machine;
    const u16 handle = machine.handle();
    u16 numbers[9]{};
    HandleRecord& record = machine.record();
    record.node_work_area->config.tool_mng_flag = 0;
    EXPECT_EQ(cnc_tool_srh_free_min_num(handle, numbers), RC_NO_OPTION);
    record.node_work_area->config.tool_mng_flag = 1;
    EXPECT_EQ(cnc_tool_srh_free_min_num(handle, numbers), -1);

    machine.controller.set<u16>(190, 0, 1, 2, 3, 4, 5, 6, 7, 8);
    machine.controller.set<u16>(210, 16, 21, 22, 23, 24, 25, 26, 27, 28);
    EXPECT_EQ(cnc_tool_srh_free_min_num(handle, numbers), RC_OK);
    EXPECT_EQ(numbers[7], 8);
    EXPECT_EQ(numbers[8], 0);
    record.node_work_area->paths[1].free_tool_numbers_by_path = 1;
    record.path_no = 2;
    EXPECT_EQ(cnc_tool_srh_free_min_num(handle, numbers), RC_OK);
    EXPECT_EQ(numbers[7], 28);
}

TEST(ToolSearch, FindsPots)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x2110, answer_of<u16>({11, 12}));
    u16 pot = 6;
    machine.expect(cnc_btlfpotsrh(handle, -1, 5, 7, &pot), "2110(-1, 7, flags 20) 5 6 -1",
                   "2*u16 i32"_record);
    EXPECT_EQ(pot, 12);
    machine.expect(cnc_btlfpotsrh(handle, 2, 5, 7, &pot), "", RC_NUMBER);
    EXPECT_EQ(pot, 0);
}

TEST(ToolLists, AreChosenByTwoKeys)
{
    Machine machine;
    const u16 handle = machine.handle();
    SrttlEntry stored{1, 2, {}};
    stored.tool.words[39] = 40;
    i16 refusal = RC_NUMBER;
    machine.controller.answer(0x10BE, answer_of<u16>({24}));
    machine.controller.on(0x10BF, [&](const KernelQueueEntry& entry) -> Answer {
        return entry.arg1 > 24 ? refused(refusal) : answer_of(std::vector(entry.arg2, stored));
    });
    u16 number = 0;
    machine.expect(cnc_srttl_getnum(handle, 3, 8, 9, &number), "10BE(0, 0, 3) 8 9");
    EXPECT_EQ(number, 24);

    constexpr RecordLayout KEYS = "2*u32"_record;
    std::vector<SrttlEntry> entries(31);
    i16 count = 30;
    machine.expect(cnc_srttl_getdata(handle, 1, &count, 3, 8, 9, entries.data()),
                   "10BF(1, 4, 3) 8 9; 10BF(5, 4, 3) 8 9; 10BF(9, 4, 3) 8 9; 10BF(13, 4, 3) 8 9; "
                   "10BF(17, 4, 3) 8 9; 10BF(21, 4, 3) 8 9; 10BF(25, 4, 3) 8 9",
                   KEYS);
    EXPECT_EQ(count, 24);
    EXPECT_EQ(entries[23].field2, 2);
    EXPECT_EQ(entries[23].tool.words[39], 40u);
    EXPECT_EQ(entries[24].field1, 0);

    // A refused list tells what was delivered.
    refusal = RC_PROTECTED;
    count = 30;
    EXPECT_EQ(cnc_srttl_getdata(handle, 20, &count, 3, 8, 9, entries.data()), RC_PROTECTED);
    EXPECT_EQ(count, 8);
    machine.posted();

    machine.record().options[LIBOPT_SRTTL_REQUEST_FLAG] = 1;
    count = 1;
    machine.expect(cnc_srttl_getnum(handle, 3, 8, 9, &number), "10BE(0, 0, 3, flags 20) 8 9");
    machine.expect(cnc_srttl_getdata(handle, 1, &count, 3, 8, 9, entries.data()),
                   "10BF(1, 1, 3, flags 20) 8 9", KEYS);
    count = 0;
    machine.expect(cnc_srttl_getdata(handle, 1, &count, 3, 8, 9, entries.data()), "", RC_LENGTH);
}

} // namespace
