#include <gtest/gtest.h>

#include <numeric>

#include <kalep/tools.h>

#include "cnc/tools/tool_data.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 REGISTER = 0x20B4, READ = 0x1082, DELETE = 0x20B5, WRITE = 0x20B6;
constexpr u16 WRITE_ITEM = 0x20B7, READ_ITEM = 0x2232;

// Of each tool that was sent only its number.
constexpr RecordLayout NUMBERS = "u32 216*x8"_record;

constexpr RecordLayout ITEM = "2*i32"_record;

// Tools that tell their number, with a negative field and words to the end.
template <typename Tool>
std::vector<Tool> numbered_tools(u32 count)
{
    std::vector<Tool> tools(count);
    for (u32 i = 0; i < count; ++i) {
        tools[i].fields.field1 = i + 1;
        tools[i].fields.field8 = -1;
        std::iota(std::begin(tools[i].words), std::end(tools[i].words), i);
    }
    return tools;
}

template <typename Tool>
bool same(const Tool& a, const Tool& b)
{
    return std::memcmp(&a, &b, sizeof a) == 0;
}

TEST(Tools, AreRegisteredReadAndDeleted)
{
    Machine machine;
    const u16 handle = machine.handle();
    const auto tools = numbered_tools<ToolMngRecord>(45);
    i16 count = 45;
    EXPECT_EQ(cnc_regtool(handle, 1, &count, tools.data()), RC_OK);
    EXPECT_EQ(count, 45);
    const auto sent = machine.controller.posted.front().data<ToolMngExtRecord>();
    EXPECT_EQ(sent[3].words[19], 3u + 19);
    EXPECT_EQ(sent[3].words[20], 0u);
    EXPECT_EQ(machine.posted(NUMBERS),
              "20B4(1, 4) 1 2 3 4; 20B4(5, 4) 5 6 7 8; 20B4(9, 4) 9 10 11 12; 20B4(13, 4) 13 14 15 16; "
              "20B4(17, 3) 17 18 19; 20B4(20, 4) 20 21 22 23; 20B4(24, 4) 24 25 26 27; "
              "20B4(28, 4) 28 29 30 31; 20B4(32, 4) 32 33 34 35; 20B4(36, 3) 36 37 38; "
              "20B4(39, 4) 39 40 41 42; 20B4(43, 3) 43 44 45");

    std::vector<ToolMngRecord> read(46);
    read[45].fields.field1 = 77;
    count = 46;
    EXPECT_EQ(cnc_rdtool(handle, 1, &count, read.data()), RC_OK);
    EXPECT_EQ(count, 45);
    EXPECT_TRUE(std::equal(tools.begin(), tools.end(), read.begin(), same<ToolMngRecord>));
    EXPECT_EQ(read[45].fields.field1, 77u);

    count = 44;
    EXPECT_EQ(cnc_deltool(handle, 2, &count), RC_OK);
    count = 2;
    EXPECT_EQ(cnc_rdtool(handle, 1, &count, read.data()), RC_OK);
    EXPECT_EQ(count, 1);
}

TEST(Tools, HaveTwentyMoreWordsInTheExtendedForm)
{
    Machine machine;
    const u16 handle = machine.handle();
    auto tools = numbered_tools<ToolMngExtRecord>(14);
    i16 count = 14;
    machine.expect(cnc_regtool_f2(handle, 3, &count, tools.data()),
                   "20B4(3, 4) 1 2 3 4; 20B4(7, 4) 5 6 7 8; 20B4(11, 4) 9 10 11 12; 20B4(15, 1) 13; "
                   "20B4(16, 1) 14",
                   NUMBERS);

    tools[4].fields.field20 = -20;
    machine.expect(cnc_wrtool_f2(handle, 7, &tools[4]), "20B6(7) 5", NUMBERS);
    ToolMngRecord base{};
    base.fields.field20 = -30;
    machine.expect(cnc_wrtool(handle, 8, &base), "20B6(8) 0", "u32 136*x8"_record);
    tools[5].fields = base.fields;
    std::fill_n(tools[5].words, 20, 0u);

    std::vector<ToolMngExtRecord> read(14);
    EXPECT_EQ(cnc_rdtool_f2(handle, 3, &count, read.data()), RC_OK);
    EXPECT_EQ(count, 14);
    EXPECT_TRUE(std::equal(tools.begin(), tools.end(), read.begin(), same<ToolMngExtRecord>));
}

TEST(Tools, HaveEdgesWhereTheControllerHasEdgeData)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.record().node_work_area->config.tool_edge_data_flag = 1;
    ToolMngRecord tool{};
    tool.fields.field18 = 9;
    tool.fields.edges = 3;
    i16 count = 1;
    EXPECT_EQ(cnc_regtool(handle, 1, &count, &tool), RC_OK);
    const auto sent = machine.controller.posted.back().data<ToolMngExtRecord>().front();
    EXPECT_EQ(sent.fields.field18, 0);
    EXPECT_EQ(sent.fields.edges, 3);
    EXPECT_EQ(cnc_rdtool(handle, 1, &count, &tool), RC_OK);
    EXPECT_EQ(tool.fields.field18, 0);
    EXPECT_EQ(tool.fields.edges, 3);
}

TEST(Tools, EndWhereTheControllerHasNoMore)
{
    Machine machine;
    const u16 handle = machine.handle();
    const struct {
        const char* what;
        u32 last; // tool of the controller
        i16 refusal, result, count;
    } cases[] = {
        {"a short answer", 30, RC_NUMBER, RC_OK, 30},
        {"none at all", 0, RC_NUMBER, RC_NUMBER, 50},
        {"no more after a full work area", 19, RC_NUMBER, RC_OK, 19},
        {"within a work area", 23, RC_NUMBER, RC_OK, 23},
        {"another refusal", 19, RC_PROTECTED, RC_PROTECTED, 50},
    };
    for (const auto& c : cases) {
        machine.controller.on(READ, [&](const KernelQueueEntry& entry) -> Answer {
            const u32 left = c.last + 1 - std::min(entry.arg1, c.last + 1);
            if (left == 0) return refused(c.refusal);
            return simulator::answer_of(std::vector<ToolMngExtRecord>(std::min(left, entry.arg2)));
        });
        std::vector<ToolMngRecord> tools(50);
        i16 count = 50;
        EXPECT_EQ(cnc_rdtool(handle, 1, &count, tools.data()), c.result) << c.what;
        EXPECT_EQ(count, c.count) << c.what;
    }
}

TEST(Tools, AreCountedAsFarAsTheControllerTookThem)
{
    Machine machine;
    const u16 handle = machine.handle();
    const auto tools = numbered_tools<ToolMngRecord>(45);
    i16 count = 1;
    EXPECT_EQ(cnc_regtool(handle, 27, &count, tools.data()), RC_OK);
    count = 45;
    EXPECT_EQ(cnc_regtool(handle, 1, &count, tools.data()), RC_NUMBER);
    EXPECT_EQ(count, 26);
}

TEST(Tools, RefuseWrongArguments)
{
    Machine machine;
    const u16 handle = machine.handle();
    ToolMngRecord tool{};
    ToolMngExtRecord ext{};
    ToolItemEntry entry{};
    const struct {
        i16 first, count, result;
    } cases[] = {{1, 0, RC_LENGTH}, {1, -1, RC_LENGTH}, {0, 0, RC_LENGTH}};
    for (const auto& c : cases) {
        i16 count = c.count;
        EXPECT_EQ(cnc_regtool(handle, c.first, &count, &tool), c.result);
        EXPECT_EQ(cnc_regtool_f2(handle, c.first, &count, &ext), c.result);
        EXPECT_EQ(cnc_rdtool(handle, c.first, &count, &tool), c.result);
        EXPECT_EQ(cnc_rdtool_f2(handle, c.first, &count, &ext), c.result);
        EXPECT_EQ(cnc_rdtool2(handle, 1, c.first, &count, &entry), c.result);
        EXPECT_EQ(cnc_deltool(handle, c.first, &count), c.result);
        EXPECT_EQ(count, c.count);
    }
    i16 count = 1;
    machine.expect(cnc_regtool(handle, 0, &count, &tool), "", RC_NUMBER);
    EXPECT_EQ(count, 1);

    // The bodies look for themselves.
    ToolMngApiRecord api{};
    u32 none = 0, one = 1;
    EXPECT_EQ(cnc_regtool_impl(machine.record(), 0, &none, &api), RC_NUMBER);
    EXPECT_EQ(cnc_regtool_impl(machine.record(), 1, &none, &api), RC_LENGTH);
    EXPECT_EQ(cnc_rdtool_impl(machine.record(), 1, &none, &api), RC_LENGTH);
    machine.expect(cnc_regtool_impl(machine.record(), 0, &one, &api), "", RC_NUMBER);

    machine.record().call.capability = 0;
    EXPECT_EQ(cnc_rdtool(handle, 1, &count, &tool), RC_NO_OPTION);
}

TEST(ToolBodies, HaveTheControllersNumbersWithoutSign)
{
    Machine machine;
    ToolMngExtRecord tool{};
    tool.fields.field8 = -1;
    machine.controller.answer(READ, simulator::answer_of<ToolMngExtRecord>({tool}));
    ToolMngApiRecord api{};
    u32 count = 1;
    EXPECT_EQ(cnc_rdtool_impl(machine.record(), 1, &count, &api), RC_OK);
    EXPECT_EQ(api.fields.field8, 0xFFFFu);
}

// ---- Items -------------------------------------------------------------------------------------------

TEST(ToolItems, AreWrittenInTheirWidth)
{
    Machine machine;
    machine.controller.answer(WRITE_ITEM, {});
    const auto write = [&](i16 item, i32 value) {
        const ToolItemValue entry{item, 0xFFFF, value};
        return cnc_wrtool2(machine.handle(), 12, &entry);
    };
    machine.expect(write(19, 0x123), "20B7(12) 19 35", ITEM);
    machine.expect(write(7, -2), "20B7(12) 7 65534", ITEM);
    machine.expect(write(5, -1), "20B7(12) 5 255", ITEM);
    machine.expect(write(10, -2), "20B7(12) 10 -2", ITEM);
}

TEST(ToolItems, AreReadOfARangeOrOfNamedTools)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(
        READ_ITEM, simulator::answer_of<ToolItemEntry>({{21, 5, {0x11111111}}, {22, 5, {0x22222222}}}));
    const struct {
        i16 item, first;
        const char* request;
        u16 numbers[3];
        u32 values[3];
    } cases[] = {
        {1, 21, "2232(1, 21, 3)", {21, 22, 9}, {0x11111111, 0x22222222, 0x99999999}},
        {7, 21, "2232(7, 21, 3)", {21, 22, 9}, {0x99991111, 0x99992222, 0x99999999}},
        {5, 21, "2232(5, 21, 3)", {21, 22, 9}, {0x99999999, 0x99999999, 0x99999999}},
        {1, 0, "2232(1, 0, 3) 7 0 8 0 9 0", {7, 8, 9}, {0x11111111, 0x22222222, 0x99999999}},
    };
    for (const auto& c : cases) {
        ToolItemEntry entries[] = {{7, 6, {0x99999999}}, {8, 6, {0x99999999}}, {9, 6, {0x99999999}}};
        i16 count = 3;
        machine.expect(cnc_rdtool2(handle, c.item, c.first, &count, entries), c.request, ITEM);
        EXPECT_EQ(count, 2);
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(entries[i].number, c.numbers[i]) << c.item;
            EXPECT_EQ(entries[i].reserved, 6);
            EXPECT_EQ(entries[i].value.item1, c.values[i]) << c.item;
        }
    }
}

// A number that does not exist ends a range, but is a mistake in a list of tools.
TEST(ToolItems, EndWithTheRange)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.on(READ_ITEM, [&](const KernelQueueEntry&) -> Answer {
        if (machine.controller.posted.size() % 2 == 0) return refused(RC_NUMBER);
        return simulator::answer_of(std::vector<ToolItemEntry>(248));
    });
    std::vector<ToolItemEntry> entries(300);
    i16 count = 300;
    machine.expect(cnc_rdtool2(handle, 1, 100, &count, entries.data()),
                   "2232(1, 100, 248); 2232(1, 348, 52)");
    EXPECT_EQ(count, 248);
    count = 300;
    machine.expect(cnc_rdtool2(handle, 1, 0, &count, entries.data()),
                   "2232(1, 0, 248) 00*1984; 2232(1, 0, 52) 00*416", RC_NUMBER);
    EXPECT_EQ(count, 248);
}

} // namespace
