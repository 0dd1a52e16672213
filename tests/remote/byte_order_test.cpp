#include "remote/byte_order.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <vector>

#include <gtest/gtest.h>

using namespace kalep;

namespace
{

using Bytes = std::vector<u8>;

std::span<std::byte> raw(Bytes& bytes)
{
    return std::as_writable_bytes(std::span(bytes));
}

Bytes counted(u32 size)
{
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), 0);
    return bytes;
}

} // namespace

TEST(RemoteByteOrder, TurnsTheFieldsOfEachRecord)
{
    const struct {
        u16 type;
        u32 size, count;
        Bytes expected;
    } cases[] = {
        {0, 8, 3, {1, 0, 3, 2, 5, 4, 6, 7}},
        {0, 7, 9, {1, 0, 3, 2, 5, 4, 6}}, // whole records that are there
        {2, 8, 1, {7, 6, 5, 4, 3, 2, 1, 0}},
        {8, 9, 9, {3, 2, 1, 0, 7, 6, 5, 4, 8}},
        {8, 8, 0, {0, 1, 2, 3, 4, 5, 6, 7}},
        {43, 12, 1, {0, 1, 3, 2, 7, 6, 5, 4, 11, 10, 9, 8}},
        {183, 16, 2, {3, 2, 1, 0, 5, 4, 7, 6, 11, 10, 9, 8, 13, 12, 15, 14}},
        {59, 4, 1, {0, 1, 2, 3}},
        {222, 4, 1, {0, 1, 2, 3}},
        {0xFFFF, 4, 0xFFFFFFFF, {0, 1, 2, 3}},
    };
    for (const auto& [type, size, count, expected] : cases) {
        Bytes bytes = counted(size);
        convert_record_byte_order(type, raw(bytes), count);
        EXPECT_EQ(bytes, expected) << type;
    }
}

// ---- Records that say themselves which fields they have ----------------------------------------------

namespace
{

struct Field {
    u32 offset, size;
    bool operator==(const Field&) const = default;
    friend void PrintTo(const Field& field, std::ostream* out)
    {
        *out << field.size << " at " << field.offset;
    }
};

// What is turned in a record of that size that begins so.
std::vector<Field> turned_fields(u16 type, u32 size, const Bytes& begin, u32 count = 1)
{
    Bytes before = counted(size);
    std::ranges::copy(begin, before.begin());
    Bytes after = before;
    convert_record_byte_order(type, raw(after), count);
    std::vector<Field> fields;
    for (u32 at = 0, width; at < size; at += width) {
        width = 1;
        if (after[at] == before[at]) continue;
        const auto turned = [&] {
            return std::equal(&after[at], &after[at] + width, std::reverse_iterator(&before[at] + width));
        };
        while (at + width < size && !turned()) width *= 2;
        fields.push_back({at, width});
    }
    return fields;
}

} // namespace

TEST(RemoteByteOrder, TurnsWhatTheRecordSaysThatItHolds)
{
    const std::vector<Field> words6 = {{0, 2}, {2, 2}, {4, 2}, {6, 2}, {8, 2}, {10, 2}};
    const auto with = [](std::vector<Field> fields, const std::vector<Field>& more) {
        fields.insert(fields.end(), more.begin(), more.end());
        return fields;
    };
    const std::vector<Field> three_parts = {{76, 4}, {80, 4}, {340, 4}, {344, 4}, {604, 4}, {608, 4}};
    const struct {
        u16 type;
        u32 size;
        Bytes begin;
        std::vector<Field> expected;
        u32 count = 1;
    } cases[] = {
        // By a kind, which is turned itself
        {33, 24, {1, 0, 0, 0}, {{0, 4}, {4, 4}, {8, 2}}},
        {33, 24, {7, 0, 0, 0}, {{0, 4}}},
        {33, 48, {7, 0, 0, 0}, {{0, 4}, {24, 4}}, 2},
        {61,
         16,
         {12, 0, 0, 0},
         {{0, 4}, {4, 2}, {6, 2}, {8, 2}, {10, 2}, {12, 2}, {14, 2}}}, // shorter than others
        // By the last digit of a number: the second word, or the count
        {152, 996, {1, 2, 13, 0}, with(words6, three_parts)},
        {152, 996, {1, 2, 0xF8, 0xFF}, words6},
        {152, 996, {1, 2, 12, 0}, with(words6, {{12, 4}, {16, 4}, {20, 4}})},
        {153, 996, {}, with(words6, three_parts), 124},
        {153, 600, {}, words6, 4}, // not all of it is there
        // By a byte
        {187, 36, {2}, {{4, 2}}, 1},
        {187, 12, {3}, {{4, 4}}, 9},
        {188, 12, {5}, {}},
        // Items that follow each other: one of kind 8, whatever it counts, and two entries of kind 0
        {220, 60, {48, 0, 9, 9, 8, 3, 9, 9}, {{8, 2}}},
        {220, 60, {48, 0, 9, 9, 8, 3, 9, 9, 1, 2, 3, 4, 5, 6, 7, 8, 0, 2, 9, 9}, {{8, 2}, {22, 2}, {38, 2}}},
        {220, 60, {4, 0, 9, 9, 8, 3, 9, 9}, {}},
        {220, 24, {0xFF, 0xFF, 9, 9, 2, 255, 9, 9}, {}}, // longer than there are bytes
    };
    for (const auto& [type, size, begin, expected, count] : cases)
        EXPECT_EQ(turned_fields(type, size, begin, count), expected)
            << type << ", " << testing::PrintToString(begin);
}

TEST(RemoteByteOrder, SendsDecimalNumbersWithTheirBase)
{
    Bytes entries = {0xD2, 4, 0, 0, 2, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0xFD, 0xFF, 0xFF, 0xFF, 1, 2, 3};
    const Bytes library = entries;
    const Bytes wire = {0, 0, 4, 0xD2, 0, 10, 0, 2, 0xFF, 0xFF, 0xFF, 0xFF, 0, 10, 0xFF, 0xFD, 1, 2, 3};
    value_entries_to_wire(raw(entries), 9);
    EXPECT_EQ(entries, wire);
    value_entries_from_wire(raw(entries), 9);
    EXPECT_EQ(entries, library);

    const u32 values[] = {1234, 5};
    Bytes written(16);
    values_to_wire_entries(values, raw(written));
    EXPECT_EQ(written, (Bytes{0, 0, 4, 0xD2, 0, 10, 0, 0, 0, 0, 0, 5, 0, 10, 0, 0}));

    Bytes groups = {1, 2, 3, 4, 5, 6, 7, 8, 0xD2, 4, 0, 0, 2, 0, 0, 0}, before = groups;
    value_groups_to_wire(raw(groups), 2, 1);
    EXPECT_EQ(groups, (Bytes{4, 3, 2, 1, 6, 5, 8, 7, 0, 0, 4, 0xD2, 0, 10, 0, 2}));
    value_groups_from_wire(raw(groups), 2, 1);
    EXPECT_EQ(groups, before);
}

TEST(RemoteByteOrder, TurnsRecordsOfOtherShapes)
{
    const struct {
        u16 kind;
        Bytes expected; // of records 9 bytes apart, with one element each
    } cases[] = {
        {124, counted(18)},
        {125, {1, 0, 3, 2, 4, 5, 6, 7, 8, 10, 9, 12, 11, 13, 14, 15, 16, 17}},
        {126, {1, 0, 3, 2, 5, 4, 6, 7, 8, 10, 9, 12, 11, 14, 13, 15, 16, 17}},
        {127, {1, 0, 3, 2, 7, 6, 5, 4, 8, 10, 9, 12, 11, 16, 15, 14, 13, 17}},
        {128, {1, 0, 3, 2, 4, 5, 6, 7, 8, 10, 9, 12, 11, 13, 14, 15, 16, 17}}, // finds no room
    };
    for (const auto& [kind, expected] : cases) {
        Bytes bytes = counted(18);
        convert_variable_records(raw(bytes), 9, kind, 1, 5);
        EXPECT_EQ(bytes, expected) << kind;
    }

    Bytes argument = counted(32);
    convert_argument_byte_order(107, raw(argument));
    EXPECT_EQ(argument, (Bytes{0,  1,  2,  3,  5,  4,  6,  7,  8,  9,  10, 11, 13, 12, 14, 15,
                               17, 16, 19, 18, 21, 20, 23, 22, 25, 24, 27, 26, 28, 29, 30, 31}));
    convert_argument_byte_order(8, raw(argument));
    EXPECT_EQ(argument[4], 5);
}
