#include "core/tables/axis_tables.h"

#include <string_view>
#include <vector>

#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

constexpr auto STANDARD = AxisNumbering::standard;
constexpr auto ALTERNATIVE = AxisNumbering::alternative;

TEST(AxisTables, ValuesAreHalvedOrDoubledByTheAxissWord)
{
    const struct {
        u32 word;
        i32 value, scaled;
    } cases[] = {
        {0, -3, -3},         {1u << 30, -3, -2},   {1u << 30, 3, 1},
        {1u << 30, -4, -2},  {1u << 30, -1, -1},   {1u << 31, -3, -6},
        {3u << 30, 100, 50}, {3u << 28, 100, 100}, {1u << 31, 1 << 30, i32{-1} << 31},
    };
    for (const auto& [word, value, scaled] : cases)
        EXPECT_EQ(scale_by_axis(value, word, 30), scaled) << word << ", " << value;
}

TEST(AxisTables, TwoDiagnosesStandInATable)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.set<u8>(163, 4 * 3, 8, 9);
    machine.controller.set<u8>(163, 4 * 1, 18, 19);
    machine.controller.set<i32>(264, 4 * 32, 1, 2);
    machine.controller.set<u32>(265, 4, 1);
    u8 value;
    EXPECT_EQ(read_axis_diagnosis(record, 1, 0, STANDARD, 308, value), 0);
    EXPECT_EQ(value, 8);
    EXPECT_EQ(read_axis_diagnosis(record, 1, 0, ALTERNATIVE, 309, value), 0);
    EXPECT_EQ(value, 19);
    EXPECT_EQ(read_axis_diagnosis(record, 1, 1, ALTERNATIVE, 309, value), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_axis_diagnosis(record, 1, 0, STANDARD, 310, value), TABLE_ABSENT);
    EXPECT_EQ(value, 19);
}

TEST(AxisTables, TheSafetyByteIsZeroWithoutAnAxis)
{
    Machine machine;
    machine.controller.set<u8>(268, 0, 1, 2, 3, 4, 5);
    EXPECT_EQ(read_axis_safety_byte(machine.record(), 1, 1, STANDARD), 5);
    EXPECT_EQ(read_axis_safety_byte(machine.record(), 1, 2, STANDARD), 0);
}

TEST(AxisTables, Pressures)
{
    Machine machine;
    HandleRecord& record = machine.record();
    Pressure values[3] = {};
    u32 count = 7;
    EXPECT_EQ(read_axis_pressure(record, 0, 0, values, count), TABLE_ABSENT);
    EXPECT_EQ(count, 0u);
    for (u32 axis = 0; axis < 3; ++axis) machine.controller.set<u32>(270, 12 * axis, 10 + axis, 20 + axis, 2);

    EXPECT_EQ(read_axis_pressure(record, 0, 1, values, count), 0);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(values[0].words[0], 11u);

    machine.controller.set<u8>(270, 12 + 8, 1); // the second axis's row is being written
    machine.at_next_sleep([&] { machine.controller.set<u32>(270, 12, 31, 32, 4); });
    EXPECT_EQ(read_axis_pressure(record, 0, -1, values, count), 0);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(values[0].words[1], 20u);
    EXPECT_EQ(values[1].words[0], 31u);
    EXPECT_EQ(values[2].words[0], 12u);

    EXPECT_EQ(read_axis_pressure(record, 0, -1, std::span(values).first(1), count), 0);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(read_axis_pressure(record, 0, 3, values, count), INDEX_OUT_OF_RANGE);
    machine.controller.set<u8>(270, 12 + 8, 1);
    EXPECT_EQ(read_axis_pressure(record, 0, -1, values, count), NOT_CONSISTENT);
    EXPECT_EQ(count, 0u);
}

TEST(AxisTables, OffsetVectors)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.counts.axes = -1;
    machine.controller.set<u32>(40, 8, 22); // the path has the axes 0 to 21
    for (u32 axis = 0; axis < 22; ++axis) {
        machine.controller.set<i32>(41, 4 * axis, axis);
        machine.controller.set<f64>(194, 16 * axis, -1.9 * (axis + 1));
        machine.controller.set<u32>(194, 16 * axis + 8, 3);
    }
    const struct {
        i16 start, count;
        i32 result;
        i16 read;
    } cases[] = {
        {0, 0, 0, 22},  {1, 1, 0, 1},   {20, 10, 0, 3}, {22, 24, 0, 1},  {23, 1, -3, 1},
        {25, 1, -3, 1}, {-1, 1, -3, 1}, {1, 0, -4, 0},  {1, 25, -4, 25},
    };
    ValuePair values[24];
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.start << ", " << expected.count);
        i16 count = expected.count;
        EXPECT_EQ(read_ofs_vector(record, 0, SU_OFFSETS, expected.start, count, values), expected.result);
        EXPECT_EQ(count, expected.read);
    }
    i16 count = 3;
    EXPECT_EQ(read_ofs_vector(record, 0, SU_OFFSETS, 2, count, values), 0);
    EXPECT_EQ(values[0], (ValuePair{-3, 3}));
    EXPECT_EQ(read_ofs_vector(record, 0, SU_OFFSETS, 0, count, std::span(values).first(5)), 0);
    EXPECT_EQ(count, 5);
    EXPECT_EQ(read_ofs_vector(record, 0, NUTATOR_OFFSETS, 0, count, values), TABLE_ABSENT);

    machine.controller.set<f64>(194, 16 * 2, 1e9);
    EXPECT_EQ(read_ofs_vector(record, 0, SU_OFFSETS, 0, count, values), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(count, 2);
}

TEST(AxisTables, NamesHaveTheirRoom)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u32 length;
        std::string_view text; // all 8 characters
    } cases[] = {
        {0, {"\0\0\0\0\0\0\0", 8}}, {1, {"A\0\0\0\0\0\0", 8}}, {3, {"ABCD\0\0\0", 8}},
        {4, {"ABCD\0\0\0", 8}},     {7, {"ABCDEFGH", 8}},      {4000000000, {"ABCDEFGH", 8}},
    };
    machine.controller.set_text(44, 16 * 4 + 8, "ABCDEFGHI");
    machine.controller.set<i32>(264, 4 * 32, 4);
    KernelName name;
    for (const auto& expected : cases) {
        machine.controller.set<u32>(44, 16 * 4, expected.length);
        EXPECT_EQ(read_axis_name(record, 1, 1, STANDARD, name), 0);
        EXPECT_EQ(name.length, std::min(expected.length, 8u));
        EXPECT_EQ(std::string_view(name.text, 8), expected.text);
    }
    EXPECT_EQ(read_axis_name(record, 1, 0, ALTERNATIVE, name), 0);
    EXPECT_EQ(name.text[0], 'A');
    EXPECT_EQ(read_axis_name(record, 1, 2, STANDARD, name), INDEX_OUT_OF_RANGE);
    EXPECT_EQ(read_node_axis_name(record, 0, name), 0);
    EXPECT_EQ(name.text[0], 'X');

    EXPECT_EQ(read_axis_second_name(record, 1, 1, STANDARD, name), TABLE_ABSENT);
    machine.controller.set<u16>(181, 8 * 4, 9);
    machine.controller.set_text(181, 8 * 4 + 4, "X100A");
    EXPECT_EQ(read_axis_second_name(record, 1, 1, STANDARD, name), 0);
    EXPECT_EQ(name.length, 4u);
    EXPECT_EQ(std::string_view(name.text, 8), std::string_view("X100\0\0\0", 8));
}

} // namespace

} // namespace kalep
