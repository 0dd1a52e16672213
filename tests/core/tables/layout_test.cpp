#include "core/tables/layout.h"

#include <numeric>
#include <vector>

#include "core/tables/path_table_operation.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

std::vector<int> values(std::span<const std::byte> bytes)
{
    std::vector<int> values;
    for (const std::byte byte : bytes) values.push_back(std::to_integer<int>(byte));
    return values;
}

TEST(Layout, ItemsAreCopiedWhileTheyFit)
{
    Machine machine;
    machine.controller.set<u8>(300, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12);
    const CncAddress source = machine.controller.table(300);
    constexpr LayoutItem ITEMS[] = {copied<u16>(0, 2), moved<u8>(5, 8, 2), moved<u16>(8, 8, 3)};
    const struct {
        u32 source_size, room;
        std::vector<int> expected;
    } cases[] = {
        {12, 14, {1, 2, 3, 4, 99, 9, 10, 99, 9, 10, 11, 12, 0, 0}},
        {11, 12, {1, 2, 3, 4, 99, 9, 10, 99, 9, 10, 0, 0}}, // half an item is none
        {12, 11, {1, 2, 3, 4, 99, 9, 10, 99, 9, 10, 99}},
        {0, 7, {0, 0, 0, 0, 99, 0, 0}},
        {12, 3, {1, 2, 99}},
    };
    for (const auto& [source_size, room, expected] : cases) {
        std::vector<std::byte> record(room, std::byte{99});
        copy_by_layout(machine.record(), ITEMS, source, source_size, record);
        EXPECT_EQ(values(record), expected) << source_size << " to " << room;
    }
}

TEST(Layout, CopiesRecordsInMemoryToo)
{
    constexpr std::byte SOURCE[] = {std::byte{1}, std::byte{2}, std::byte{3}, std::byte{4}, std::byte{5},
                                    std::byte{6}, std::byte{7}, std::byte{8}, std::byte{9}};
    constexpr LayoutItem ITEMS[] = {gathered<u8>(0, 1, 3, 4), moved<u16>(5, 7), cleared(7, 2)};
    std::vector<std::byte> record(10, std::byte{99});
    copy_by_layout(ITEMS, SOURCE, record);
    EXPECT_EQ(values(record), (std::vector{2, 5, 8, 0, 99, 8, 9, 0, 0, 99}));
}

TEST(PathTableOperation, EachRecordHasItsFields)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const CncAddress tables[] = {machine.controller.table(301), machine.controller.table(302)};
    constexpr u32 PATH = 1;

    const auto axis = [&](u16 kind, auto status) {
        return read_pt_axis_table_status(record, PATH, kind, 2, status);
    };
    const auto spindle = [&](u16 kind, auto status) {
        return read_pt_spindle_table_status(record, PATH, kind, 1, status);
    };
    const auto function = [&](u16 kind, auto status) {
        return read_pt_axfunc_table_status(record, PATH, kind, status);
    };
    const struct {
        std::function<i32(u16 kind, std::span<std::byte> status)> read;
        u32 symbol;
        u16 kind;
        u32 row, size, copied; // bytes from 0 on
        std::vector<u32> more;
    } cases[] = {
        {axis, 160, 0, 4, 48, 46, {}},          {axis, 160, 1, 4, 48, 44, {}},
        {spindle, 161, 0, 1, 56, 52, {52, 54}}, {spindle, 161, 1, 1, 40, 40, {}},
        {function, 162, 0, 1, 56, 52, {}},      {function, 162, 1, 1, 40, 36, {}},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << "symbol " << expected.symbol << ", kind " << expected.kind);
        std::vector<std::byte> status(expected.size, std::byte{99});
        if (expected.kind == 0) {
            EXPECT_EQ(expected.read(0, status), TABLE_ABSENT);
            machine.controller.table(expected.symbol);
            EXPECT_EQ(expected.read(0, status), 0); // nothing to copy yet
            EXPECT_EQ(status[0], std::byte{99});
            machine.controller.set<u32>(expected.symbol, 4, tables[0], 0, tables[1]);
            EXPECT_EQ(expected.read(2, status), 0);
            EXPECT_EQ(status[0], std::byte{99});
        }
        std::vector<int> bytes(expected.size);
        std::iota(bytes.begin(), bytes.end(), 100);
        for (u32 i = 0; i < expected.size; ++i)
            machine.controller.write<u8>(tables[expected.kind] + expected.row * expected.size + i, bytes[i]);
        EXPECT_EQ(expected.read(expected.kind, status), 0);
        for (u32 i = expected.copied; i < expected.size; ++i)
            if (std::ranges::find(expected.more, i) == expected.more.end()) bytes[i] = 99;
        EXPECT_EQ(values(status), bytes);
    }

    std::byte status[56];
    EXPECT_EQ(read_pt_axis_table_status(record, PATH, 0, 0, status), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_pt_axis_table_status(record, PATH, 0, 3, status), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_pt_spindle_table_status(record, PATH, 0, 0, status), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_pt_spindle_table_status(record, PATH, 0, 2, status), INDEX_OUT_OF_RANGE);
}

} // namespace

} // namespace kalep
