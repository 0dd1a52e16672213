#include <gtest/gtest.h>

#include "cnc/tools/movements.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

static_assert(sizeof(ToolEdgeRecord) == 48 && offsetof(ToolEdgeRecord, field6) == 16);
static_assert(sizeof(ToolInHisEntry) == 236 && sizeof(ToolOutHisEntry) == 236);

constexpr RecordLayout WORDS = "i16"_record;

NodeConfig& config_of(Machine& machine)
{
    return machine.record().node_work_area->config;
}

TEST(ToolMovements, SendTheirWords)
{
    Machine machine;
    const u16 handle = machine.handle();
    for (const u16 command : {0x21BC, 0x2126, 0x2171, 0x2193}) machine.controller.answer(command, {});
    const ToolWordBlock2 two{{1, -2}};
    const ToolWordBlock3 three{{1, -2, 3}};
    machine.expect(cnc_tool_in2(handle, &three), "21BC() 1 -2 3", WORDS);
    machine.expect(cnc_tool_temp_in(handle, &two), "2171() 1 -2", WORDS);
    machine.expect(cnc_tool_temp_out(handle, &two), "2126(101) 1 -2", WORDS);
    machine.expect(cnc_tool_move(handle, two.words, &three.words[1]), "2193() 1 -2 -2 3", WORDS);

    machine.expect(cnc_tool_out(handle, 5, &two), "2126(5) 1 -2", WORDS);
    machine.expect(cnc_tool_out(handle, 102, &two), "2126(102) 1 -2", WORDS);
    for (const i16 cause : {0, 6, 101, -1}) {
        machine.record().detail_error = 0;
        machine.expect(cnc_tool_out(handle, cause, &two), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 24) << cause;
    }
}

TEST(ToolMovements, RegisterToolsInTheStorage)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x10D2, {});
    const ToolWordBlock3 tool{{1, -2, 3}};
    machine.expect(cnc_reg_toolstrage(handle, 1, &tool), "10D2(1) 1 -2 -1", WORDS);
    machine.expect(cnc_reg_toolstrage(handle, 0x100, &tool), "10D2() 1 -2 0", WORDS);

    machine.record().options[LIBOPT_TOOLSTRAGE_EXT] = 1;
    config_of(machine).capability_bits = 0;
    machine.expect(cnc_reg_toolstrage(handle, 1, &tool), "", RC_NOT_AVAILABLE);
    config_of(machine).capability_bits = 0x400;
    machine.expect(cnc_reg_toolstrage(handle, 1, &tool), "10D2(1, flags 20) 1 -2 3", WORDS);
}

// ---- With tool data ----------------------------------------------------------------------------------

TEST(ToolMovements, PutToolsInWithTheirData)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x2125, answer_of<u16>({17}));
    machine.controller.answer(0x21DA, answer_of<u16>({18}));
    ToolMngExtRecord tool{};
    tool.fields.field18 = 9;
    tool.fields.edges = 2;
    tool.words[39] = 40;
    const ToolEdgeRecord edges[] = {{.field1 = 1, .reserved = {7, 7}, .field6 = -6}, {.field15 = 15}};
    u16 number = 0;

    const struct {
        bool edge_data;
        u16 field18;
        u8 edges;
        u32 bytes;
    } cases[] = {{false, 9, 0, 220}, {true, 0, 2, 316}};
    for (const auto& c : cases) {
        config_of(machine).tool_edge_data_flag = c.edge_data;
        EXPECT_EQ(cnc_tool_in3(handle, &number, &tool, c.edge_data ? edges : nullptr), RC_OK);
        EXPECT_EQ(number, 18);
        const auto bytes = machine.controller.posted.back().data<std::byte>();
        ASSERT_EQ(bytes.size(), c.bytes);
        const auto sent = machine.controller.posted.back().data<ToolMngExtRecord>().front();
        EXPECT_EQ(sent.fields.field18, c.field18);
        EXPECT_EQ(sent.fields.edges, c.edges);
        EXPECT_EQ(sent.words[39], 40u);
        if (!c.edge_data) continue;
        ToolEdgeRecord sent_edges[2];
        std::memcpy(sent_edges, &bytes[220], sizeof sent_edges);
        EXPECT_EQ(sent_edges[0].field6, -6);
        EXPECT_EQ(sent_edges[0].reserved[0], 0);
        EXPECT_EQ(sent_edges[1].field15, 15u);

        // The older function never has edges.
        EXPECT_EQ(cnc_tool_in(handle, &number, &tool), RC_OK);
        EXPECT_EQ(number, 17);
        EXPECT_EQ(machine.controller.posted.back().data<ToolMngExtRecord>().front().fields.field18, 9);
    }

    machine.posted();
    machine.expect(cnc_tool_in3(handle, &number, &tool, nullptr), "", RC_DATA);
    tool.fields.edges = 6;
    machine.expect(cnc_tool_in3(handle, &number, &tool, edges), "", RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 19);
}

// ---- Histories ---------------------------------------------------------------------------------------

TEST(ToolHistories, AreReadUpToTheirEnd)
{
    Machine machine;
    const u16 handle = machine.handle();
    ToolOutHisEntry stored{1, 2, 3, 4, 5, {}};
    stored.tool.fields.field8 = -8;
    stored.tool.words[39] = 40;
    i16 refusal = RC_NUMBER;
    const auto answer = [&](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 > 26) return refused(refusal);
        return answer_of(std::vector(entry.arg2, stored));
    };
    machine.controller.on(0x10B1, answer);
    machine.controller.on(0x10B2, answer);

    std::vector<ToolInHisEntry> in(31);
    for (ToolInHisEntry& entry : in) entry.reserved = 77;
    i16 count = 30;
    EXPECT_EQ(cnc_rdtool_inhis(handle, 1, &count, in.data()), RC_OK);
    EXPECT_EQ(count, 26);
    EXPECT_EQ(in[25].field1, 1);
    EXPECT_EQ(in[25].reserved, 77);
    EXPECT_EQ(in[25].field4, 5u);
    EXPECT_EQ(in[25].tool.fields.field8, -8);
    EXPECT_EQ(in[25].tool.words[39], 40u);
    EXPECT_EQ(in[26].field1, 0);
    constexpr RecordLayout ROOM = "944*x8"_record;
    EXPECT_EQ(machine.posted(ROOM), "10B1(1, 4); 10B1(5, 4); 10B1(9, 4); 10B1(13, 1); 10B1(14, 4); "
                                    "10B1(18, 4); 10B1(22, 4); 10B1(26, 1); 10B1(27, 4)");

    ToolOutHisEntry out[3]{};
    count = 2;
    machine.expect(cnc_rdtool_outhis(handle, 5, &count, out), "10B2(5, 2)", ROOM);
    EXPECT_EQ(out[1].field2, 2);
    EXPECT_EQ(out[1].field5, 5u);
    EXPECT_EQ(out[2].field1, 0);

    refusal = RC_PROTECTED;
    count = 30;
    EXPECT_EQ(cnc_rdtool_inhis(handle, 1, &count, in.data()), RC_PROTECTED);
    EXPECT_EQ(count, 30);
    machine.posted();
    machine.expect(cnc_rdtool_inhis(handle, 0, &count, in.data()), "", RC_NUMBER);
    count = 0;
    machine.expect(cnc_rdtool_inhis(handle, 0, &count, in.data()), "", RC_LENGTH);
}

TEST(ToolHistories, HaveNamesOfCausesThatAlwaysEnd)
{
    Machine machine;
    std::vector<char> answer(320, 'A');
    answer[10] = '\0';
    machine.controller.answer(0x10B3, answer_of(answer, DATA_BYTES_4));
    ToolCauseNames causes;
    machine.expect(cnc_rdtool_cause(machine.handle(), &causes), "10B3()");
    EXPECT_STREQ(causes.names[0], "AAAAAAA");
    EXPECT_STREQ(causes.names[1], "AA");
    EXPECT_EQ(causes.names[1][7], '\0');
    EXPECT_STREQ(causes.names[4], "AAAAAAA");
}

} // namespace
