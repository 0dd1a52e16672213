#include <gtest/gtest.h>

#include <numeric>

#include <kalep/tool_life.h>

#include "cnc/tool_life/tool_life_writes.h"
#include "core/tables/tool_life_tables.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using test::Machine;

namespace
{

// Group 1 has the tools 11, 12 and 13 and group 2 the tool 21; others have none. Path 2 has no groups.
struct ToolLifeWrites : testing::Test {
    Machine machine;
    u16 handle = 0;

    ToolLifeWrites() { prepare(0x10); }

    void prepare(u8 param_6805)
    {
        machine.controller.set_parameters(
            {{6802, simulator::BIT, {0x28}}, {6805, simulator::BIT, {double(param_6805)}}});
        machine.controller.set_tool_groups(0, {{1, 500, {11, 12, 13}}, {2, 100, {21}}});
        handle = machine.open();
    }

    template <typename Record>
    i16 write(i16(KALEP_CALL* function)(u16, const Record*), const Record& record)
    {
        return function(handle, &record);
    }

    // A range of groups: its first, its last and the values between them.
    template <typename Range>
    i16 write(i16(KALEP_CALL* function)(u16, i16, const Range*), const std::vector<i32>& words,
              int missing = 0)
    {
        return function(handle, 4 * words.size() - missing, reinterpret_cast<const Range*>(words.data()));
    }

    TlifeQueryResult group(u32 number)
    {
        TlifeQueryResult found;
        EXPECT_EQ(tool_life_find_tool(machine.record(), 0, number, 0,
                                      TLQ_LIFE | TLQ_COUNT | TLQ_COUNT_TYPE | TLQ_TOOL_COUNT, found),
                  0);
        return found;
    }
};

TEST_F(ToolLifeWrites, ValuesOfAGroupAreSentWhenTheyChange)
{
    machine.expect(write(cnc_wrlife, {1, 0, 500}), "");
    machine.expect(write(cnc_wrlife, {1, 0, 600}), "2032(1) 600");
    machine.expect(write(cnc_wrcount, {1, 0, 70}), "2033(1) 70");
    machine.expect(write(cnc_wrcount, {1, 0, 70}), "");
    machine.expect(write(cnc_wrcnttype, {1, 0, 0}), "");
    machine.expect(write(cnc_wrcnttype, {1, 0, 1}), "2034(1) 1");
    machine.expect(write(cnc_wrcnttype, {1, 0, 1}), "");
    machine.expect(write(cnc_wrlife, {0, 0, 1}), "", RC_NUMBER);
    machine.expect(write(cnc_wrcount, {1025, 0, 1}), "", RC_NUMBER);

    machine.expect(write(cnc_wrgrpinfo3, {1, 1, 50}), "2122(1, 0, 1) 50");
    machine.controller.set<u16>(140, 38, 1); // the divisor
    machine.expect(write(cnc_wrlife, {1, 0, 49}), "", RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 1);
    machine.expect(write(cnc_wrlife, {1, 0, 50}), "2032(1) 50");

    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    machine.expect(write(cnc_wrlife, {1, 0, 1}), "", RC_NO_OPTION);
    machine.expect(cnc_deltlifegrp(handle, 1), "", RC_NO_OPTION);
}

TEST_F(ToolLifeWrites, ValuesOfATool)
{
    machine.expect(write(cnc_wr1length, {1, 0, 12, 5}), "2035(1, 0, 12) 5");
    machine.expect(write(cnc_wr1length, {1, 0, 12, 5}), "");
    machine.expect(write(cnc_wr1radius, {1, 0, 0, 0}), "2036(1) 0"); // of the tool in use: always
    machine.expect(write(cnc_wrt1info, {1, 0, 14, 2}), "", RC_ATTRIBUTE);

    machine.record().options[OPTION_TOOL_LIFE_FLAG] = 0x20;
    machine.expect(write(cnc_wr2length, {1, 2, 5}), "");
    machine.expect(write(cnc_wr2radius, {1, 3, 6}), "2036(1, 0, 3, flags A0) 6");
    machine.expect(write(cnc_wrt2info, {1, 0, 1}), "");
    machine.expect(write(cnc_wrt2info, {1, 4, 1}), "", RC_ATTRIBUTE);
    machine.expect(write(cnc_wrt2info, {1, -1, 1}), "", RC_ATTRIBUTE);
}

TEST_F(ToolLifeWrites, ToolsAreAddedRenumberedAndDeleted)
{
    machine.expect(write(cnc_wrtoolnum, {1, 2, 15}), "2038(1, 0, 2, flags 80) 15");
    machine.expect(write(cnc_wrtoolnum, {1, 5, 16}), "", RC_ATTRIBUTE);
    machine.expect(write(cnc_wrtoolnum, {1, 0, 16}), "", RC_ATTRIBUTE);
    machine.expect(write(cnc_wrtoolnum, {1, 4, 16}), "203A(1, 0, 3) 16");
    machine.expect(write(cnc_instlifedt, {1, 11, 17}), "203A(1, 0, 11) 17");
    machine.expect(cnc_deltlifedt(handle, 1, 15), "203B(1, 0, 15)");
    EXPECT_EQ(group(1).tool_count, 4u);

    const TlifeNewGroup known{1, 2, 3}, fresh{7, -2, 3};
    machine.expect(cnc_wrtoolgrp(handle, 18, &known), "203A(1, 0, 4) 18");
    machine.expect(cnc_wrtoolgrp(handle, 71, &fresh), "203C(type 6) 7 71 -2 3");
    machine.expect(cnc_wrtoolgrp(handle, 100'000'000, &fresh), "", RC_ATTRIBUTE);
    EXPECT_EQ(group(7).tool_count, 1u);

    machine.controller.set<u32>(138, 4, 5); // tools in a group, at most
    machine.expect(cnc_wrtoolgrp(handle, 19, &known), "", 8);
    machine.expect(write(cnc_instlifedt, {1, 11, 19}), "", 8);
    machine.expect(write(cnc_wrtoolnum, {1, 6, 19}), "", 8);

    machine.expect(cnc_deltlifegrp(handle, 1), "2039(1)");
    EXPECT_EQ(group(1).tool_count, 0u);
}

TEST_F(ToolLifeWrites, WholeTools)
{
    machine.expect(write(cnc_wr1tlifedat2, {1, 0, 12, -1, -1, -1, -1}), "");
    machine.expect(write(cnc_wr1tlifedat2, {1, 0, 12, 12, 0, 0, 1}), "2037(1, 0, 12) 1");
    machine.expect(write(cnc_wr1tlifedat2, {1, 0, 12, 14, 3, 4, 2}),
                   "2035(1, 0, 12) 3; 2036(1, 0, 12) 4; 2037(1, 0, 12) 2; 2038(1, 0, 12) 14");
    machine.expect(write(cnc_wr1tlifedata, {1, 14, -1, 5, -1, 2}), "2035(1, 0, 14) 5");
    machine.expect(write(cnc_wr2tlifedata, {1, 2, 16, 5, 6, -1}),
                   "2036(1, 0, 2, flags 80) 6; 2038(1, 0, 2, flags 80) 16");

    // Nobody knows what the tool in use has.
    machine.controller.answer(0x2037, {});
    machine.expect(write(cnc_wr1tlifedat2, {1, 0, 0, 0, 0, 0, 0}), "2035(1) 0; 2036(1) 0; 2037(1) 0");

    machine.expect(write(cnc_wr1tlifedat2, {1, 0, 99, 1, 1, 1, 1}), "", RC_ATTRIBUTE);
    machine.expect(write(cnc_wr1tlifedat2, {3, 0, 99, 1, 1, 1, 1}), "", RC_NUMBER); // has no tools
    machine.expect(write(cnc_wr1tlifedat2, {3, 0, -1, 1, 1, 1, 1}), "", RC_ATTRIBUTE);
    machine.expect(write(cnc_wr2tlifedata, {1, 17, 1, 1, 1, 1}), "", RC_ATTRIBUTE);
}

TEST_F(ToolLifeWrites, AnEntryThatIsRefusedIsNoSuccess)
{
    const TlifeToolRow tools[] = {{11, 1, 0xFFFFFFFF, 0xFFFFFFFF}, {12, 2, 0xFFFFFFFF, 0xFFFFFFFF}};
    for (const u16 status : {22, 6}) {
        machine.controller.on(0x2035, [=](const KernelQueueEntry& entry) -> Answer { //
            return {.status = entry.arg3 == 2 ? status : u16{0}};
        });
        u32 count = 2;
        EXPECT_EQ(cnc_wr2tlifedata_impl(machine.record(), 1, 1, 2, &count, tools), RC_ATTRIBUTE) << status;
        EXPECT_EQ(count, 1u) << status;
    }
    u32 count = 1;
    EXPECT_EQ(cnc_wr2tlifedata_impl(machine.record(), 1, 1, 2, &count, tools), RC_LENGTH);
}

TEST_F(ToolLifeWrites, Ranges)
{
    std::vector<i32> info(2 + 600);
    std::iota(info.begin() + 2, info.end(), 1);
    info[0] = 1;
    info[1] = 600;
    EXPECT_EQ(write(cnc_wrgrpinfo2, info), RC_OK);
    EXPECT_EQ(machine.controller.count(0x2121), 2);
    std::vector<i32> read(info.size() + 1);
    EXPECT_EQ(
        cnc_rdgrpinfo2(handle, 1, 601, 4 * read.size(), reinterpret_cast<TlifeValueRange*>(read.data())),
        RC_OK);
    EXPECT_TRUE(std::equal(info.begin() + 2, info.end(), read.begin() + 2));
    EXPECT_EQ(read.back(), 0);
    machine.posted();

    machine.expect(write(cnc_wrgrpinfo2, info, 1), "", RC_LENGTH);
    machine.expect(write(cnc_wrgrpinfo2, {0, 1, 5, 5}), "", RC_NUMBER);
    machine.expect(write(cnc_wrgrpinfo3, {2, 1, 5, 5}), "", RC_NUMBER);

    // Groups that there aren't are told of, also when others before them were written.
    info.assign(2 + 1025, 7);
    info[0] = 1;
    info[1] = 1025;
    EXPECT_EQ(write(cnc_wrgrpinfo2, info), RC_NUMBER);
    EXPECT_EQ(write(cnc_wrgrpinfo3, info), RC_NUMBER);
    std::vector<i32> values(2 + 4 * 1025, -1);
    values[0] = 1;
    values[1] = 1025;
    EXPECT_EQ(write(cnc_wrgrpinfo, values), RC_NUMBER);
    machine.controller.answer(0x2033, {});
    std::vector<i32> counts(2 + 3 * 1025);
    counts[0] = 1;
    counts[1] = 1025;
    machine.posted();
    EXPECT_EQ(write(cnc_wrcountr, counts), RC_NUMBER);
    EXPECT_EQ(machine.controller.count(0x2033), 768);
}

TEST_F(ToolLifeWrites, GroupsWithAllTheirValues)
{
    machine.expect(write(cnc_wrgrpinfo, {1, 2, 9, 500, 10, 0, 9, -1, 20, -1}), "2033(1) 10; 2033(2) 20");
    machine.expect(write(cnc_wrcountr, {1, 2, 9, 9, 11, 9, 9, 20}), "2033(1) 11; 2033(2) 20");
    // In a group of another count type the same life is another one.
    machine.expect(write(cnc_wrgrpinfo, {1, 1, 9, 500, -1, 1}), "2034(1) 1; 2032(1) 500");
    EXPECT_EQ(group(1).life, 500u);
    machine.expect(write(cnc_wrgrpinfo, {1, 1, 9, 500, -1, 1}, 1), "", RC_LENGTH);
    machine.expect(write(cnc_wrgrpinfo, {-1, 1, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9}), "", RC_NUMBER);
}

TEST_F(ToolLifeWrites, LivesAndCountsHaveABound)
{
    const struct {
        u8 param;
        i32 type0, type1;
    } cases[] = {
        {0x00, 65535, 4300}, {0x01, 65535, 43000}, {0x10, 99999999, 100000}, {0x11, 99999999, 600000}};
    for (const auto& [param, type0, type1] : cases) {
        prepare(param);
        EXPECT_EQ(write(cnc_wrcnttype, {2, 0, 1}), RC_OK);
        const HandleRecord& record = *get_handle_record(handle);
        for (const auto& [group, highest] : {std::pair(1, type0), {2, type1}}) {
            EXPECT_EQ(write(cnc_wrgrpinfo, {group, group, 0, highest, highest, -1}), RC_OK) << +param;
            EXPECT_EQ(write(cnc_wrgrpinfo, {group, group, 0, highest, highest + 1, -1}), RC_DATA) << +param;
            EXPECT_EQ(record.detail_error, 2);
            EXPECT_EQ(write(cnc_wrgrpinfo, {group, group, 0, highest + 1, highest, -1}), RC_DATA) << +param;
            EXPECT_EQ(record.detail_error, 1);
        }
        // Both types may hold for a group that gets another one.
        EXPECT_EQ(write(cnc_wrgrpinfo, {2, 2, 0, type0, type0, 0}), RC_OK) << +param;
        EXPECT_EQ(write(cnc_wrgrpinfo, {2, 2, 0, type0 + 1, 1, 1}), RC_DATA) << +param;
    }
}

TEST_F(ToolLifeWrites, CountsAreCleared)
{
    EXPECT_EQ(write(cnc_wrcount, {2, 0, 9}), RC_OK);
    machine.posted();
    machine.expect(cnc_clrcntinfo(handle, 1, 4), "10B0(1); 10B0(2); 10B0(3); 10B0(4)"); // 3 and 4 don't exist
    EXPECT_EQ(group(2).count, 0u);
    machine.expect(cnc_clrcntinfo(handle, 2, 1), "", RC_NUMBER);
    machine.expect(cnc_clrcntinfo(handle, 0, 1), "", RC_NUMBER);

    const struct {
        Answer answer;
        i16 result;
        u16 detail, detail2;
    } cases[] = {
        {{.status = 24, .detail = 5}, RC_REJECTED, 2, 0},
        {{.status = 9, .detail = 5}, RC_DATA, 5, 2},
        {{.status = 9}, RC_DATA, 77, 2},
        {{.status = 11}, RC_PROTECTED, 77, 77},
    };
    for (const auto& c : cases) {
        machine.controller.on(0x10B0, [&](const KernelQueueEntry& entry) { //
            return entry.arg1 == 2 ? c.answer : Answer{};
        });
        HandleRecord& record = machine.record();
        record.detail_error = record.detail_error2 = 77;
        machine.expect(cnc_clrcntinfo(handle, 1, 4), "10B0(1); 10B0(2)", c.result);
        EXPECT_EQ(record.detail_error, c.detail) << c.answer.status;
        EXPECT_EQ(record.detail_error2, c.detail2) << c.answer.status;
    }
}

} // namespace
