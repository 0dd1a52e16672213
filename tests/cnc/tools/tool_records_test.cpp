#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "cnc/tools/tool_records.h"

using namespace kalep;

namespace
{

static_assert(offsetof(ToolMngFields, field8) == 20);
static_assert(offsetof(ToolMngFields, field18) == 44);
static_assert(offsetof(ToolMngFields, edges) == 50);
static_assert(sizeof(ToolMngRecord) == 140 && sizeof(ToolMngExtRecord) == 220);
static_assert(offsetof(ToolMngApiFields, field18) == 66);
static_assert(sizeof(ToolMngApiRecord) == 156 && sizeof(ToolMngApiExtRecord) == 236);

template <typename Record>
Record filled_with(u8 byte)
{
    Record record;
    std::memset(&record, byte, sizeof record);
    return record;
}

TEST(ToolRecords, AreWidenedByTheirSideOfTheRoad)
{
    const auto tool = filled_with<ToolMngRecord>(0xFE);
    ToolMngApiRecord api;
    const struct {
        void (*convert)(const ToolMngRecord&, ToolMngApiRecord&, bool);
        u32 field8, field20;
    } cases[] = {{tool_record_caller_to_api, 0xFFFFFEFE, 0xFFFFFEFE}, {tool_record_to_api, 0xFEFE, 0xFEFE}};
    for (const auto& c : cases) {
        c.convert(tool, api, false);
        EXPECT_EQ(api.fields.field1, 0xFEFEFEFE);
        EXPECT_EQ(api.fields.field5, 0xFEu);
        EXPECT_EQ(api.fields.field7, 0xFEFEu);
        EXPECT_EQ(api.fields.field8, c.field8);
        EXPECT_EQ(api.fields.field16, c.field8);
        EXPECT_EQ(api.fields.field17, 0xFEFE);
        EXPECT_EQ(api.fields.field18, 0xFEFE);
        EXPECT_EQ(api.fields.field20, c.field20);
        EXPECT_EQ(api.words[19], 0xFEFEFEFE);
    }
}

TEST(ToolRecords, ComeBackAsTheyWere)
{
    ToolMngExtRecord tool, back{};
    for (u32 i = 0; i < sizeof tool; ++i) reinterpret_cast<u8*>(&tool)[i] = static_cast<u8>(200 + i);
    std::ranges::fill(tool.fields.reserved, u8{0});
    for (const bool edge_data : {false, true}) {
        tool.fields.field18 = edge_data ? 0 : 0xFFFE;
        tool.fields.edges = edge_data ? 0xFE : 0;
        ToolMngApiExtRecord api;
        tool_record_caller_to_api(tool, api, edge_data);
        EXPECT_EQ(api.fields.field18, edge_data ? 0xFE : 0xFFFE);
        tool_record_api_to_caller(api, back, edge_data);
        EXPECT_EQ(std::memcmp(&tool, &back, sizeof tool), 0) << edge_data;
    }
}

TEST(ToolRecords, HaveOneFormOfField18)
{
    auto tool = filled_with<ToolMngRecord>(0);
    tool.fields.field18 = 0x1234;
    tool.fields.edges = 3;
    const struct {
        bool edge_data;
        u16 api_field18, field18;
        u8 edges;
    } cases[] = {{false, 0x1234, 0x1234, 0}, {true, 3, 0, 3}};
    for (const auto& c : cases) {
        ToolMngApiRecord api;
        tool_record_caller_to_api(tool, api, c.edge_data);
        EXPECT_EQ(api.fields.field18, c.api_field18);

        // The caller's reserved bytes are the caller's; of the controller's the first is 0.
        auto callers = filled_with<ToolMngRecord>(7), controllers = callers;
        tool_record_api_to_caller(api, callers, c.edge_data);
        tool_record_from_api(api, controllers, c.edge_data);
        for (const ToolMngRecord& back : {callers, controllers}) {
            EXPECT_EQ(back.fields.field18, c.field18);
            EXPECT_EQ(back.fields.edges, c.edges);
            EXPECT_EQ(back.fields.reserved[8], 7);
        }
        EXPECT_EQ(callers.fields.reserved[0], 7);
        EXPECT_EQ(controllers.fields.reserved[0], 0);
    }
}

TEST(ToolItems, HaveWidthsByTheirUse)
{
    const struct {
        std::vector<i16> items;
        u32 bytes[3]; // search, write, write_edge
    } cases[] = {
        {{1, 2, 3, 4, 10, 11, 0, 20, 78, 81, -5}, {4, 4, 4}},
        {{5, 6}, {1, 1, 1}},
        {{79, 80}, {1, 1, 4}},
        {{19}, {4, 1, 4}},
        {{7, 14, 15, 16, 17, 18}, {2, 2, 4}},
        {{8, 9, 12, 13}, {2, 2, 2}},
    };
    for (const auto& c : cases)
        for (const i16 item : c.items)
            for (const ItemUse use : {ItemUse::search, ItemUse::write, ItemUse::write_edge})
                EXPECT_EQ(tool_item_bytes(item, use), c.bytes[static_cast<int>(use)]) << item;

    const struct {
        i16 item;
        u32 value, set;
    } values[] = {{8, 0x1FFFF, 0xFFFFFFFF}, {5, 0x1234, 0x34}, {19, 0x1FFFF, 0x1FFFF}};
    for (const auto& v : values) {
        u32 target = 0;
        tool_item_set(target, v.item, v.value);
        EXPECT_EQ(target, v.set) << v.item;
    }
}

} // namespace
