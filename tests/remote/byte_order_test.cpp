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
        RecordLayout fields;
        u32 size, count;
        Bytes expected;
    } cases[] = {
        {"u16"_record, 8, 3, {1, 0, 3, 2, 5, 4, 6, 7}},
        {"u16"_record, 7, 9, {1, 0, 3, 2, 5, 4, 6}}, // whole records that are there
        {"f64"_record, 8, 1, {7, 6, 5, 4, 3, 2, 1, 0}},
        {"2*u32"_record, 9, 9, {3, 2, 1, 0, 7, 6, 5, 4, 8}},
        {"2*u32"_record, 8, 0, {0, 1, 2, 3, 4, 5, 6, 7}},
        {"2*x8 u16 2*u32"_record, 12, 1, {0, 1, 3, 2, 7, 6, 5, 4, 11, 10, 9, 8}},
        {"u32 2*u16"_record, 16, 2, {3, 2, 1, 0, 5, 4, 7, 6, 11, 10, 9, 8, 13, 12, 15, 14}},
        {{}, 4, UINT32_MAX, {0, 1, 2, 3}},
    };
    for (const auto& [fields, size, count, expected] : cases) {
        Bytes bytes = counted(size);
        convert_records(fields, raw(bytes), count);
        EXPECT_EQ(bytes, expected) << testing::PrintToString(expected);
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
std::vector<Field> turned_fields(ConvertRecords& convert, u32 size, const Bytes& begin, u32 count)
{
    Bytes before = counted(size);
    std::ranges::copy(begin, before.begin());
    Bytes after = before;
    convert(raw(after), count);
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
    const auto words_from = [](u32 offset, u32 count) {
        std::vector<Field> words;
        for (u32 i = 0; i < count; ++i) words.push_back({offset + 2 * i, 2});
        return words;
    };
    const auto with = [](std::vector<Field> fields, const std::vector<Field>& more) {
        fields.insert(fields.end(), more.begin(), more.end());
        return fields;
    };
    const std::vector<Field> three_parts = {{76, 4}, {80, 4}, {340, 4}, {344, 4}, {604, 4}, {608, 4}};
    constexpr auto operation = [](std::span<std::byte> record, u32) { convert_operation(record); };
    constexpr auto assist_data = [](std::span<std::byte> data, u32) { convert_assist_data(data); };
    constexpr auto board_params = [](std::span<std::byte> params, u32 kind) {
        convert_board_params(params, static_cast<i32>(kind));
    };
    const struct {
        ConvertRecords* convert;
        u32 size;
        Bytes begin;
        std::vector<Field> expected;
        u32 count = 1;
    } cases[] = {
        // By a kind, which is turned itself
        {recorded_operations_to_wire, 44, {3, 0, 0, 0}, with({{0, 4}}, words_from(4, 7))},
        {recorded_operations_to_wire, 88, {4, 0, 0, 0}, {{0, 4}, {44, 4}}, 2},
        {operation, 16, {12, 0, 0, 0}, with({{0, 4}}, words_from(4, 6))}, // shorter than others
        {operation, 28, {13, 0, 0, 0}, with({{0, 4}, {4, 2}, {6, 2}}, words_from(16, 6))},
        // By the last digit of a number: the second word, or the argument
        {board_params_to_wire, 996, {1, 2, 13, 0}, with(words_from(0, 6), three_parts)},
        {board_params_to_wire, 996, {1, 2, 0xF8, 0xFF}, words_from(0, 6)},
        {board_params_to_wire, 996, {1, 2, 12, 0}, with(words_from(0, 6), {{12, 4}, {16, 4}, {20, 4}})},
        {board_params, 996, {}, with(words_from(0, 6), three_parts), 124},
        {board_params, 600, {}, words_from(0, 6), 4}, // not all of it is there
        // By a byte
        {soc_entries_to_wire, 36, {2}, {{4, 2}}, 1},
        {soc_entries_to_wire, 12, {3}, {{4, 4}}, 9},
        {soc_entries_from_wire, 12, {5}, {}},
        // Items that follow each other: one of kind 8, whatever it counts, and two entries of kind 0
        {assist_data, 60, {48, 0, 9, 9, 8, 3, 9, 9}, {{8, 2}}},
        {assist_data,
         60,
         {48, 0, 9, 9, 8, 3, 9, 9, 1, 2, 3, 4, 5, 6, 7, 8, 0, 2, 9, 9},
         {{8, 2}, {22, 2}, {38, 2}}},
        {assist_data, 60, {4, 0, 9, 9, 8, 3, 9, 9}, {}},
        {assist_data, 24, {0xFF, 0xFF, 9, 9, 2, 255, 9, 9}, {}}, // longer than there are bytes
    };
    for (const auto& [convert, size, begin, expected, count] : cases)
        EXPECT_EQ(turned_fields(*convert, size, begin, count), expected) << testing::PrintToString(begin);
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

    Bytes numbered = {1, 2, 3, 4, 0xD2, 4, 0, 0, 2, 0, 0, 0}, before = numbered;
    numbered_values_to_wire<1>(raw(numbered), 2);
    EXPECT_EQ(numbered, (Bytes{4, 3, 2, 1, 0, 0, 4, 0xD2, 0, 10, 0, 2}));
    numbered_values_from_wire<1>(raw(numbered), 2);
    EXPECT_EQ(numbered, before);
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
