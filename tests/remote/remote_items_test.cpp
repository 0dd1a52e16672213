#include "remote/remote_items.h"

#include <numeric>

#include "core/handle/path.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr u16 READ_ITEMS = 0x1134, WRITE_ITEMS = 0x227F;

// A path whose table has 100 items, each three times its number.
struct ItemTable : Machine {
    ItemTable()
    {
        controller.answer(0x1133, simulator::answer_of<u32>({100}));
        controller.on(READ_ITEMS, [this](const KernelQueueEntry& entry) {
            if (entry.arg1 >= end) return simulator::refused(RC_NUMBER, 9);
            std::vector<u32> items;
            for (u32 i = entry.arg1; i <= entry.arg2 && i < end; ++i) items.push_back(3 * i);
            return simulator::answer_of(items);
        });
        controller.on(WRITE_ITEMS, [this](const KernelQueueEntry& entry) {
            EXPECT_EQ(entry.data_length, static_cast<i16>(entry.arg2 - entry.arg1 + 1));
            const u32 taken = std::min<u32>(entry.data_length, end - entry.arg1);
            for (u32 i = 0; i < taken; ++i) {
                u32 item;
                std::memcpy(&item, entry.data + 4 * i, sizeof item);
                EXPECT_EQ(item, 3 * (entry.arg1 + i));
            }
            return simulator::Answer{.length = static_cast<i16>(-static_cast<i32>(taken))};
        });
    }
    u32 end = 100; // the controller may have fewer than it said
};

TEST(RemoteItems, AreReadAndWrittenAsFarAsTheTableGoes)
{
    const struct {
        u32 first, wanted, end;
        i16 result;
        u32 count;
        int requests;
    } cases[] = {
        {0, 70, 100, RC_OK, 70, 3},   {90, 32, 100, RC_OK, 10, 1}, {0, 64, 100, RC_OK, 64, 2},
        {0, 100, 40, RC_OK, 40, 2},   {99, 1, 100, RC_OK, 1, 1},   {100, 1, 100, RC_NUMBER, 0, 0},
        {0, 0, 100, RC_LENGTH, 0, 0},
    };
    ItemTable machine;
    HandleRecord& record = machine.record();
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.first << ' ' << expected.wanted << ' ' << expected.end);
        machine.end = expected.end;
        machine.controller.posted.clear();
        std::vector<u32> items(expected.wanted);
        u32 count = 77;
        EXPECT_EQ(remote_read_item_table(record, expected.first, items, count), expected.result);
        EXPECT_EQ(count, expected.count);
        for (u32 i = 0; i < count; ++i) EXPECT_EQ(items[i], 3 * (expected.first + i));

        std::iota(items.begin(), items.end(), expected.first);
        for (u32& item : items) item *= 3;
        EXPECT_EQ(remote_write_item_table(record, expected.first, items, count), expected.result);
        EXPECT_EQ(count, expected.count);
        EXPECT_EQ(machine.controller.count(READ_ITEMS), expected.requests);
        EXPECT_EQ(machine.controller.count(WRITE_ITEMS), expected.requests);
    }
}

TEST(RemoteItems, EndWithoutAnErrorAfterSomeItems)
{
    ItemTable machine;
    HandleRecord& record = machine.record();
    std::vector<u32> items(100);
    u32 count;
    machine.end = 32;
    EXPECT_EQ(remote_read_item_table(record, 0, items, count), RC_OK);
    EXPECT_EQ(count, 32u);
    EXPECT_EQ(record.detail_error, 9);
    EXPECT_EQ(remote_read_item_table(record, 32, items, count), RC_NUMBER);

    path_block(record).answers.item_table_present = false;
    EXPECT_EQ(remote_read_item_table(record, 0, items, count), RC_NO_OPTION);
    EXPECT_EQ(remote_write_item_table(record, 0, items, count), RC_NO_OPTION);
}

TEST(RemoteItems, ARecordHasTwelveBytes)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Answer answer = simulator::answer_of<u8>({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13});
    answer.detail = 4;
    machine.controller.answer(0x2293, answer);
    std::array<std::byte, 12> data;
    machine.expect(remote_read_record_2293(record, data), "2293()");
    EXPECT_EQ(data[11], std::byte{12});
    EXPECT_EQ(record.detail_error, 4);
}

// ---- Lists of records --------------------------------------------------------------------------------

constexpr u16 LIST = 0x3085;

// Lists the records from the first wanted one up to `last`, whose first byte is their number, from 1 on.
simulator::Handler records_up_to(u16 last)
{
    return [last](const KernelQueueEntry& entry) {
        u16 page[3]; // first, wanted, end flag
        std::memcpy(page, entry.data, sizeof page);
        EXPECT_EQ(entry.data_length, 6);
        EXPECT_EQ(entry.arg2, 1u);
        const u16 count = std::min<u16>(page[1], last - page[0] + 1);
        const u16 head[] = {static_cast<u16>(page[0] + count - 1), count,
                            static_cast<u16>(page[0] + count > last)};
        std::vector<u8> answer(sizeof head + 78 * count);
        std::memcpy(answer.data(), head, sizeof head);
        for (u16 i = 0; i < count; ++i) answer[sizeof head + 78 * i] = static_cast<u8>(page[0] + i);
        return simulator::answer_of(answer);
    };
}

TEST(RemoteRecords, AreListedInPages)
{
    const struct {
        u16 first;
        u32 room;
        u32 count;
        u16 last;
        int requests;
    } cases[] = {{5, 40, 40, 44, 2}, {0, 100, 60, 59, 3}, {59, 3, 1, 59, 1}, {7, 0, 0, 7, 0}};
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.on(LIST, records_up_to(60));
    for (const auto& expected : cases) {
        machine.controller.posted.clear();
        std::vector<RemoteRecord> records(expected.room);
        u16 index = expected.first;
        u32 count = 77;
        EXPECT_EQ(remote_list_records(record, index, records, count), RC_OK);
        EXPECT_EQ(count, expected.count);
        EXPECT_EQ(index, expected.last);
        for (u32 i = 0; i < count; ++i) EXPECT_EQ(records[i].data[0], std::byte(expected.first + i + 1));
        EXPECT_EQ(machine.controller.count(LIST), expected.requests);
    }
}

TEST(RemoteRecords, MayBeFewerThanTheControllerCounts)
{
    Machine machine;
    HandleRecord& record = machine.record();
    std::vector<RemoteRecord> records(3);
    u16 index = 0;
    u32 count;
    for (const u16 counted : {0, 1000}) {
        const u8 low = counted & 0xFF, high = counted >> 8;
        machine.controller.answer(LIST, simulator::answer_of<u8>({2, 0, low, high, 0, 0}));
        EXPECT_EQ(remote_list_records(record, index, records, count), RC_OK);
        EXPECT_EQ(count, counted ? 3u : 0u);
    }
    machine.controller.answer(LIST, simulator::refused(RC_PROTECTED));
    EXPECT_EQ(remote_list_records(record, index, records, count), RC_PROTECTED);
}

} // namespace

} // namespace kalep
