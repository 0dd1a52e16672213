#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "core/records.h"

using namespace kalep;

namespace
{

std::vector<u8> bytes_from(u8 first, u32 count)
{
    std::vector<u8> bytes(count);
    for (u32 i = 0; i < count; ++i) bytes[i] = static_cast<u8>(first + i);
    return bytes;
}

std::byte* raw(std::vector<u8>& bytes)
{
    return reinterpret_cast<std::byte*>(bytes.data());
}

} // namespace

TEST(Records, AreTurnedFieldByField)
{
    static_assert("u32 2*u16 14*u8"_record.size == 22);
    static_assert("2*(u16 2*(u8 u32)) f64"_record.size == 32);
    static_assert(""_record.size == 0);

    std::vector<u8> bytes = bytes_from(1, 30);
    swap_records("u16 2*(u8 i16) u32 3*u8"_record, raw(bytes), 2);
    EXPECT_EQ(bytes, (std::vector<u8>{2,  1,  3,  5,  4,  6,  8,  7,  12, 11, 10, 9,  13, 14, 15,
                                      17, 16, 18, 20, 19, 21, 23, 22, 27, 26, 25, 24, 28, 29, 30}));
    std::vector<u8> value = bytes_from(1, 8);
    swap_record("f64"_record, raw(value));
    EXPECT_EQ(value, (std::vector<u8>{8, 7, 6, 5, 4, 3, 2, 1}));
}

TEST(Records, AreCarriedIntoOtherWidths)
{
    constexpr RecordLayout narrow = "u8 i8 i16 u16 u32"_record, wide = "3*u32 u16 u32"_record;
    std::vector<u8> source = {0x80, 0xFE, 0xFF, 0xFF, 0x34, 0x12, 1, 2, 3, 4}, target(wide.size),
                    back(narrow.size);
    convert_record(narrow, raw(source), wide, raw(target));
    EXPECT_EQ(target, (std::vector<u8>{0x80, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x34,
                                       0x12, 1, 2, 3, 4}));
    convert_record(wide, raw(target), narrow, raw(back));
    EXPECT_EQ(back, source);
}

TEST(Records, HaveBytesThatCarryNothing)
{
    constexpr RecordLayout with = "x8 u8 2*x8 u16 x8"_record, without = "2*i16"_record;
    static_assert(with.size == 7 && with.field_count() == 2);
    std::vector<u8> source = {9, 0x81, 9, 9, 0x34, 0x12, 9}, target(without.size), back(with.size, 7);
    convert_record(with, raw(source), without, raw(target));
    EXPECT_EQ(target, (std::vector<u8>{0x81, 0, 0x34, 0x12}));
    convert_record(without, raw(target), with, raw(back));
    EXPECT_EQ(back, (std::vector<u8>{7, 0x81, 7, 7, 0x34, 0x12, 7}));
}

TEST(Records, HaveTextsThatAreCutOrFilled)
{
    constexpr RecordLayout narrow = "t3 u16 2*t2"_record, wide = "t5 i32 2*t2"_record;
    static_assert(have_same_fields(narrow, wide));
    static_assert(!have_same_fields(narrow, "u16 t3 2*t2"_record));
    static_assert(!have_same_fields("f64"_record, "u32"_record));
    static_assert("t300"_record.size == 300);

    std::vector<u8> source = {'A', 'B', 'C', 0x34, 0x12, 0, 'x', 'D', 'E'}, target(wide.size, 7),
                    back(narrow.size);
    convert_record(narrow, raw(source), wide, raw(target));
    EXPECT_EQ(target, (std::vector<u8>{'A', 'B', 'C', 0, 0, 0x34, 0x12, 0, 0, 0, 0, 'D', 'E'}));
    target[3] = 'c';
    convert_record(wide, raw(target), narrow, raw(back));
    EXPECT_EQ(back, (std::vector<u8>{'A', 'B', 'C', 0x34, 0x12, 0, 0, 'D', 'E'}));

    swap_record(narrow, raw(source));
    EXPECT_EQ(source, (std::vector<u8>{'A', 'B', 'C', 0x12, 0x34, 0, 'x', 'D', 'E'}));
}
