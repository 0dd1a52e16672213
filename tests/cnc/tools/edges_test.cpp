#include <gtest/gtest.h>

#include <numeric>

#include "cnc/tools/edges.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 READ = 0x10E6, WRITE = 0x21D8, WRITE_ITEM = 0x21D9, READ_ACTIVE = 0x10E8;

static_assert(sizeof(ToolEdgeData) == 52 && sizeof(ToolEdgeValues3) == 24);

// Entries as the controller has them: numbers from `first` on, then bytes that count up from 2.
Answer entries_of(u32 first, u32 n, u32 size)
{
    std::vector<u8> bytes;
    for (u32 i = 0; i < n; ++i) {
        const auto start = bytes.size();
        bytes.resize(start + size);
        std::iota(bytes.begin() + start, bytes.end(), u8{0});
        bytes[start] = static_cast<u8>(first + i);
        bytes[start + 1] = 0;
    }
    return answer_of(bytes);
}

// ---- Reading -----------------------------------------------------------------------------------------

TEST(EdgeData, AreReadBehindTheLastThatCame)
{
    Machine machine;
    const u16 handle = machine.handle();
    const struct {
        const char* what;
        i16 kind, count;
        u32 at_once, last; // of the controller
        i16 refusal;
        const char* requests;
        i16 result, count_after;
    } cases[] = {
        {"in pieces", 0, 40, 99, 99, 3, "10E6(3, 17); 10E6(20, 17); 10E6(37, 6)", RC_OK, 40},
        {"five at least", 0, 2, 99, 99, 3, "10E6(3, 5)", RC_OK, 2},
        {"on after a short answer", 2, 4, 2, 99, 3, "10E6(3, 5, 2); 10E6(5, 3, 2)", RC_OK, 4},
        {"smaller entries", 3, 50, 99, 99, 3, "10E6(3, 30, 3); 10E6(33, 18, 3); 10E6(51, 5, 3)", RC_OK, 50},
        {"until an empty answer", 4, 40, 99, 10, 0, "10E6(3, 17, 4); 10E6(11, 17, 4)", RC_OK, 8},
        {"until there are no more", 5, 40, 99, 10, 3, "10E6(3, 17, 5); 10E6(11, 17, 5)", RC_OK, 8},
        {"or another refusal", 0, 40, 99, 10, 7, "10E6(3, 17); 10E6(11, 17)", RC_PROTECTED, 40},
        {"none at all", 0, 40, 99, 2, 3, "10E6(3, 17)", RC_NUMBER, 40},
        {"no such kind", 6, 40, 99, 99, 3, "", RC_ATTRIBUTE, 40},
        {"nor this one", -1, 40, 99, 99, 3, "", RC_ATTRIBUTE, 40},
        {"none wanted", 0, 0, 99, 99, 3, "", RC_LENGTH, 0},
    };
    for (const auto& c : cases) {
        machine.controller.on(READ, [&](const KernelQueueEntry& entry) -> Answer {
            const u32 left = c.last + 1 - std::min(entry.arg1, c.last + 1);
            if (left == 0 && c.refusal) return refused(c.refusal);
            const bool small = c.kind == 2 || c.kind == 3;
            return entries_of(entry.arg1, std::min({left, entry.arg2, c.at_once}), small ? 32 : 56);
        });
        std::vector<ToolEdgeData> entries(51);
        i16 count = c.count;
        SCOPED_TRACE(c.what);
        machine.expect(cnc_rdedgedata(handle, c.kind, 3, &count, entries.data()), c.requests, c.result);
        EXPECT_EQ(count, c.count_after);
        if (c.result != RC_OK) continue;
        EXPECT_EQ(entries[count - 1].number, count + 2);
        EXPECT_EQ(entries[count].number, 0);
    }

    // Kind 1 tells by itself how it goes on. Bodies hand the next number out.
    machine.controller.answer(READ, entries_of(3, 5, 56));
    ToolEdgeDataApi api[3]{};
    i16 number = 3, count = 2;
    machine.expect(cnc_rdedgedata_impl(machine.record(), 1, &number, &count, api), "10E6(3, 5, 1)");
    EXPECT_EQ(number, 0x0504 + 1);
    EXPECT_EQ(api[1].number, 4);
    EXPECT_EQ(api[2].number, 0);
}

TEST(EdgeData, HaveTheFieldsOfTheirKind)
{
    Machine machine;
    const u16 handle = machine.handle();
    ToolEdgeData entry;
    ToolEdgeDataApi api;
    const auto read = [&](i16 kind, u32 size) {
        std::memset(&entry, 0xEE, sizeof entry);
        i16 number = 1, count = 1;
        machine.controller.answer(READ, entries_of(1, 1, size));
        EXPECT_EQ(cnc_rdedgedata(handle, kind, 1, &count, &entry), RC_OK);
        EXPECT_EQ(cnc_rdedgedata_impl(machine.record(), kind, &number, &count, &api), RC_OK);
        EXPECT_EQ(entry.field, 0x0302);
        EXPECT_EQ(api.field, 0x0302);
    };
    read(0, 56);
    EXPECT_EQ(entry.data.edge.field1, 0x0B0A0908u);
    EXPECT_EQ(entry.data.edge.field5, 21);
    EXPECT_EQ(entry.data.edge.reserved[0], 0xEE);
    EXPECT_EQ(entry.data.edge.field6, 0x1918);
    EXPECT_EQ(entry.data.edge.field15, 0x37363534u);
    EXPECT_EQ(api.data.edge.fields[4], 21u);
    EXPECT_EQ(api.data.edge.fields[5], 0x1918u);
    EXPECT_EQ(api.data.edge.fields[14], 0x37363534u);

    read(2, 32);
    EXPECT_EQ(entry.data.kind2.values[0], 0x0B0A0908u);
    EXPECT_EQ(entry.data.kind2.field1, 0x1D1C);
    EXPECT_EQ(entry.data.kind2.field3, 31);
    EXPECT_EQ(std::memcmp(&entry, &api, 28), 0);

    read(3, 32);
    EXPECT_EQ(entry.data.kind3.field1, 0x0908);
    EXPECT_EQ(entry.data.kind3.values[3], 0x1B1A1918u);
    EXPECT_EQ(entry.data.kind3.field4, 29);
    EXPECT_EQ(entry.data.kind3.reserved, 0);
    EXPECT_EQ(std::memcmp(&entry, &api, 28), 0);
}

// ---- Writing -----------------------------------------------------------------------------------------

TEST(EdgeData, AreWrittenWholeOrByItem)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(WRITE, {});
    machine.controller.answer(WRITE_ITEM, {});
    constexpr RecordLayout EDGE = "3*u32 2*u8 u16 2*u16 2*u32 2*u16 4*u32"_record;
    const ToolEdgeRecord edge{1, 2, 3, 4, 5, {9, 9}, -6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    const char* sent = "21D8(7, -8) 1 2 3 4 5 0 65530 7 8 9 10 11 12 13 14 15";
    machine.expect(cnc_wredgedata(handle, 7, -8, &edge), sent, EDGE);
    const ToolEdgeRecordApi api{{1, 2, 3, 4, 5, 0xFFFFFFFA, 7, 8, 9, 10, 11, 12, 13, 14, 15}};
    machine.expect(cnc_wredgedata_impl(machine.record(), 7, -8, &api), sent, EDGE);

    const struct {
        i16 item;
        i32 value;
        const char* sent;
    } cases[] = {{8, -2, "21D9(1, 2) 8 65534"}, {7, -2, "21D9(1, 2) 7 -2"}, {5, -2, "21D9(1, 2) 5 254"}};
    for (const auto& c : cases) {
        const ToolItemValue value{c.item, 0xFFFF, c.value};
        machine.expect(cnc_wredgedata2(handle, 1, 2, &value), c.sent, "2*i32"_record);
    }
}

// ---- The active edge ---------------------------------------------------------------------------------

TEST(ActiveEdge, IsReadWhereToolsHaveEdges)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(READ_ACTIVE, answer_of<u8>({1, 2, 3, 4, 5}, DATA_BYTES_4));
    NodeConfig& config = machine.record().node_work_area->config;
    const struct {
        u8 tool_mng, edge_data, edge_option;
        i16 result;
    } cases[] = {
        {0, 1, 1, RC_NO_OPTION}, {1, 0, 1, RC_CNC_CODE_9}, {1, 0, 0, RC_NO_OPTION}, {1, 1, 1, RC_NO_OPTION}};
    u8 active[6]{};
    for (const auto& c : cases) {
        config.tool_mng_flag = c.tool_mng;
        config.tool_edge_data_flag = c.edge_data;
        config.tool_edge_option_flag = c.edge_option;
        machine.expect(cnc_rdedgeactive(handle, 0, active), "", c.result); // the last one has no table
    }

    machine.controller.set<u8>(220, 0, 77);
    machine.expect(cnc_rdedgeactive(handle, 1, active), "");
    EXPECT_EQ(active[0], 77);
    EXPECT_EQ(active[1], 0);
    machine.expect(cnc_rdedgeactive(handle, 0, active), "10E8()");
    EXPECT_EQ(active[4], 4);
    EXPECT_EQ(active[5], 0);
    machine.expect(cnc_rdedgeactive(handle, 2, active), "", RC_ATTRIBUTE);
    machine.expect(cnc_rdedgeactive(handle, 2, nullptr), "", RC_LENGTH);
}

} // namespace
