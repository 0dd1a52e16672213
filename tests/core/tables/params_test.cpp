#include "core/tables/params.h"

#include <cmath>
#include <limits>
#include <vector>

#include "core/handle/path.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using namespace simulator;
using test::Machine;

constexpr u32 SYSTEM_TABLE = 0;
constexpr u32 AXIS_CODES = 2;
constexpr u32 PATH_FIGURE_ROWS = 17;
constexpr u32 PATH_ROWS = 40;
constexpr u32 BANKS = 47;

// ---- Which parameters exist --------------------------------------------------------------------------

using Search = i32 (*)(ParamCursor& cursor, i32& number);

// The number that a search finds, or its result.
i32 found(Machine& machine, Search search, const ParamScope& scope, i32 number)
{
    ParamCursor cursor;
    EXPECT_EQ(param_cursor_init(machine.record(), cursor, scope), 0);
    const i32 result = search(cursor, number);
    return result == 0 ? number : result;
}

TEST(Params, ASearchGoesOnAtTheOtherEnd)
{
    Machine machine;
    machine.controller.set_parameters(
        {{0, BYTE | SETTING, {}}, {200, BYTE, {}}, {31000, BYTE | SETTING, {}}});

    constexpr ParamScope ALL, LIMITED{.highest = 29999}, SETTINGS{.numbers = ParamClass::settings};
    const struct {
        Search search;
        ParamScope scope;
        i32 from, expected;
    } cases[] = {
        {param_cursor_next, ALL, 0, 0},
        {param_cursor_next, ALL, 1, 200},
        {param_cursor_next, ALL, 200, 200},
        {param_cursor_next, ALL, 9969, 31000},
        {param_cursor_next, ALL, 31001, 0},
        {param_cursor_next, ALL, 40000, 0},
        {param_cursor_next, ALL, -1, NO_SUCH_PARAM},
        {param_cursor_next, LIMITED, 9969, 0},
        {param_cursor_next, LIMITED, 31000, 0},
        {param_cursor_next, SETTINGS, 1, 31000},
        {param_cursor_prev, ALL, 200, 0},
        {param_cursor_prev, ALL, 201, 200},
        {param_cursor_prev, ALL, 0, 31000},
        {param_cursor_prev, LIMITED, 0, 9968},
        {param_cursor_prev, LIMITED, 31001, 9968},
        {param_cursor_prev, SETTINGS, 31000, 0},
    };
    for (const auto& [search, scope, from, expected] : cases)
        EXPECT_EQ(found(machine, search, scope, from), expected)
            << (search == param_cursor_next ? "next" : "previous") << " from " << from << " up to "
            << scope.highest;

    machine.controller.set_parameters({});
    EXPECT_EQ(found(machine, param_cursor_next, SETTINGS, 0), NO_SUCH_PARAM);
    EXPECT_EQ(found(machine, param_cursor_prev, SETTINGS, 0), NO_SUCH_PARAM);
}

TEST(Params, AreCountedAsTheyAreFound)
{
    Machine machine;
    machine.controller.set_parameters(
        {{20, BYTE, {}}, {21, BYTE | SETTING, {}}, {31000, BYTE | SETTING, {}}});
    const auto stats = [&](auto read, auto... arguments) {
        NumberRange range{7, 7, 7};
        EXPECT_EQ(read(machine.record(), arguments..., range), 0);
        return std::vector{range.count, range.lowest, range.highest};
    };
    using Range = std::vector<u32>;
    EXPECT_EQ(stats(param_table_stats, ParamClass::parameters), (Range{4, 20, 31000}));
    EXPECT_EQ(stats(param_table_stats, ParamClass::settings), (Range{2, 21, 31000}));
    EXPECT_EQ(stats(param_scan_stats, ParamClass::parameters, 29999), (Range{3, 20, 9968}));
    EXPECT_EQ(stats(param_scan_stats, ParamClass::settings, HIGHEST_PARAM), (Range{2, 21, 31000}));
    EXPECT_EQ(stats(param_scan_stats, ParamClass::parameters, -1), (Range{0, 0, 0}));
}

TEST(Params, TellTheirAttributes)
{
    Machine machine;
    const struct {
        std::vector<int> bits;
        std::vector<u16> expected; // type, kind, groups
    } cases[] = {
        {{}, {0, 0, 0, 0, 0, 0, 0}},
        {{2, 3, 16, 17, 27}, {4, 1, 0, 0, 0, 0, 0}},
        {{16, 17, 27}, {0, 2, 0, 0, 0, 0, 0}},
        {{17, 27}, {0, 3, 0, 0, 0, 0, 0}},
        {{27}, {0, 4, 0, 0, 0, 0, 0}},
        {{21, 22, 26, 4, 5}, {0, 0, 1, 0, 1, 0, 0}},
        {{22, 26, 5}, {0, 0, 2, 0, 2, 0, 0}},
        {{26}, {0, 0, 3, 0, 0, 0, 0}},
        {{23, 25, 12, 15, 8, 9}, {0, 0, 0, 1 + 4, 0, 1 + 4, 2 + 8}},
        {{24, 30, 7, 13, 10, 29}, {0, 0, 0, 2 + 8, 0, 2 + 8, 4 + 16}},
    };
    for (const auto& [bits, expected] : cases) {
        u32 attribute = 0;
        for (int bit : bits) attribute |= 1u << bit;
        machine.controller.set_parameters({{100, attribute, {}}});
        ParamCursor cursor;
        ASSERT_EQ(param_cursor_init(machine.record(), cursor, {}), 0);
        ParamInfo info;
        ASSERT_EQ(param_cursor_info(cursor, 99, info), 0);
        EXPECT_EQ(info.number, 100u);
        EXPECT_EQ(info.attribute, attribute);
        EXPECT_EQ((std::vector<u16>{info.type, info.kind, info.groups[0], info.groups[1], info.groups[2],
                                    info.groups[3], info.groups[4]}),
                  expected)
            << std::hex << attribute;
        EXPECT_EQ(param_cursor_info(cursor, HIGHEST_PARAM + 1, info), NO_SUCH_PARAM);
        EXPECT_EQ(param_cursor_info(cursor, -1, info), NO_SUCH_PARAM);
    }
}

// ---- Values ------------------------------------------------------------------------------------------

struct Values {
    i32 result;
    std::vector<i32> values;
    bool operator==(const Values&) const = default;
};
void PrintTo(const Values& values, std::ostream* out)
{
    *out << values.result << ": " << testing::PrintToString(values.values);
}

Values read_values(Machine& machine, const ParamScope& scope, i32 number, i32 axis)
{
    ParamCursor cursor;
    EXPECT_EQ(param_cursor_init(machine.record(), cursor, scope), 0);
    ParamReadRecord read;
    Values values{param_read(cursor, number, axis, read), {}};
    if (values.result == 0)
        for (u32 i = 0; i < read.count; ++i) values.values.push_back(read.values[i].value);
    return values;
}

// The standard controller: X, Y and Z are the axes 0 to 2 of path 0, X and Z the axes 3 and 4 of path 1.
TEST(Params, HaveValuesForTheElementsOfTheirPath)
{
    Machine machine;
    machine.controller.set_parameters({
        {1, BYTE, {1, 2}},
        {2, BYTE | PER_AXIS, {10, 11, 12, 13, 14}},
        {3, BYTE | PER_SPINDLE, {20, 21}},
        {4, BYTE | PER_PATH, {30, 31}},
        {5, BYTE | PER_GROUP, {40}},
    });
    const struct {
        i32 path, number, axis;
        Values expected;
    } cases[] = {
        {1, 1, ALL_ELEMENTS, {0, {1}}},
        {1, 1, 0, {0, {1}}},
        {1, 1, 1, {INDEX_OUT_OF_RANGE, {}}},
        {0, 2, ALL_ELEMENTS, {0, {10, 11, 12}}},
        {1, 2, ALL_ELEMENTS, {0, {13, 14}}},
        {1, 2, 2, {0, {14}}},
        {1, 2, 0, {INDEX_OUT_OF_RANGE, {}}},
        {1, 2, 3, {INDEX_OUT_OF_RANGE, {}}},
        {1, 2, -2, {INDEX_OUT_OF_RANGE, {}}},
        {1, 3, ALL_ELEMENTS, {0, {21}}},
        {1, 4, ALL_ELEMENTS, {0, {31}}},
        {1, 4, 0, {0, {31}}},
        {1, 4, 1, {INDEX_OUT_OF_RANGE, {}}},
        {1, 5, 0, {0, {40}}},
        {WHOLE_NODE, 2, ALL_ELEMENTS, {0, {10, 11, 12, 13, 14}}},
        {WHOLE_NODE, 3, 2, {0, {21}}},
        {WHOLE_NODE, 4, ALL_ELEMENTS, {0, {30, 31}}},
        {WHOLE_NODE, 4, 0, {INDEX_OUT_OF_RANGE, {}}},
        {WHOLE_NODE, 5, ALL_ELEMENTS, {0, {40}}},
        {0, 6, 0, {NO_SUCH_PARAM, {}}},
        {0, -1, 0, {NO_SUCH_PARAM, {}}},
        {0, HIGHEST_PARAM + 1, 0, {NO_SUCH_PARAM, {}}},
    };
    for (const auto& [path, number, axis, expected] : cases)
        EXPECT_EQ(read_values(machine, {.path = path}, number, axis), expected)
            << "parameter " << number << ", path " << path << ", axis " << axis;
}

TEST(Params, FollowTheAlternativeNumberingOfAxes)
{
    Machine machine;
    machine.controller.set_parameters({{2, BYTE | PER_AXIS, {10, 11, 12, 13, 14}}});
    machine.controller.set<u32>(265, 0, 1, 3);
    machine.controller.set<i32>(264, 0, 2, -1);
    machine.controller.set<i32>(264, 4 * max_axes_of_node(machine.record()), 4, 0, -1);
    const auto read = [&](i32 path) {
        return read_values(machine, {.path = path, .numbering = AxisNumbering::alternative}, 2, ALL_ELEMENTS);
    };
    EXPECT_EQ(read(0), (Values{0, {12}}));
    EXPECT_EQ(read(1), (Values{0, {14, 10, 0}})) << "the path has no third axis";
}

TEST(Params, HaveSignedValues)
{
    Machine machine;
    machine.controller.set_parameters(
        {{1, BIT, {0x80}}, {2, BYTE, {0xFF}}, {3, WORD, {-2}}, {4, TWO_WORD, {-70000}}, {5, 5, {1}}});
    const i32 expected[] = {-128, -1, -2, -70000, 0};
    for (i32 number = 1; number <= 5; ++number)
        EXPECT_EQ(read_values(machine, {}, number, 0), (Values{0, {expected[number - 1]}})) << number;
}

TEST(Params, LieInTheBankThatHoldsTheirOffset)
{
    Machine machine;
    machine.open();
    Controller& controller = machine.controller;
    controller.set_parameters({{1, BYTE, {1}}});
    const u32 start = controller.get<u32>(BANKS, 8);
    const CncAddress first = controller.get<u32>(BANKS, 44);
    controller.write<u8>(first + 0x100, 2);
    controller.write<u8>(first + 0x200, 3);
    constexpr ParamScope STANDARD, ALTERNATIVE{.alt_field = true};

    controller.set<u32>(BANKS, 8, start, 0); // the first bank is empty
    EXPECT_EQ(read_values(machine, STANDARD, 1, 0), (Values{TABLE_ABSENT, {}}));

    controller.set<u32>(BANKS, 20, start, 4);
    controller.set<u32>(BANKS, 48, first + 0x100);
    EXPECT_EQ(read_values(machine, STANDARD, 1, 0), (Values{0, {2}}));
    EXPECT_EQ(read_values(machine, ALTERNATIVE, 1, 0), (Values{0, {2}})) << "there is no other target";

    controller.set<u32>(BANKS, 60, first + 0x200);
    EXPECT_EQ(read_values(machine, STANDARD, 1, 0), (Values{0, {2}}));
    EXPECT_EQ(read_values(machine, ALTERNATIVE, 1, 0), (Values{0, {3}}));
}

TEST(Params, SurviveTablesWithoutSense)
{
    Machine machine;
    machine.open();
    Controller& controller = machine.controller;
    controller.set_parameters({{2, REAL | PER_AXIS, {1e9}},
                               {3, REAL | PER_SPINDLE, {1e9}},
                               {4, REAL | PER_PATH, {1e9}},
                               {5, REAL | PER_GROUP, {1e9}}});
    constexpr i32 HUGE_COUNT = std::numeric_limits<i32>::max();
    for (u32 offset : {8, 32, 36, 52}) controller.set<i32>(SYSTEM_TABLE, offset, HUGE_COUNT);
    controller.set<i32>(PATH_ROWS, 8, HUGE_COUNT);
    controller.set<i32>(PATH_ROWS, 36, HUGE_COUNT, HUGE_COUNT); // reference axis and group
    controller.set<i32>(PATH_FIGURE_ROWS, 8, std::numeric_limits<i32>::min());
    controller.set<i32>(91, 0, HUGE_COUNT);
    controller.set<i32>(41, 0, 0, HUGE_COUNT, 96, 2);
    for (i32 path : {WHOLE_NODE, 0})
        for (i32 number = 2; number <= 5; ++number) {
            const Values read = read_values(machine, {.path = path}, number, ALL_ELEMENTS);
            EXPECT_LE(read.values.size(), 32u) << number;
        }
    EXPECT_EQ(read_values(machine, {}, 5, 0), (Values{0, {0}})) << "a group that cannot be";
    EXPECT_EQ(read_values(machine, {}, 2, 4).result, 0);
}

// ---- Real values -------------------------------------------------------------------------------------

struct RealCase {
    const char* what;
    u32 attribute;
    f64 stored;
    ValuePair expected;
    u32 unit_code = 0x10; // three decimals, metric
    bool flag20 = false, flag24 = false;
    u8 param_1013 = 0;
};
constexpr u32 BY_AXIS = 1u << 21, BY_PATH = 1u << 26, BIT_24 = 1u << 24, BIT_25 = 1u << 25, BIT_30 = 1u << 30;
constexpr f64 INCH_8 = 25.4e8;

const RealCase REAL_CASES[] = {
    {"nine decimals are stored", PER_AXIS, 1.2345e9, {1234, 3}},
    {"truncated toward zero", PER_AXIS, -1.2349e9, {-1234, 3}},
    {"one more decimal by the second flag", PER_AXIS, 1.2345e9, {12345, 4}, 0x10, false, true},
    {"not on a turning axis", PER_AXIS, 1.2345e9, {1234, 3}, 0x11, false, true},
    {"eight decimals are stored", PER_AXIS | BY_AXIS, 1.2345e8, {1234, 3}},
    {"shown in inches", PER_AXIS | BY_AXIS, INCH_8, {10000, 4}, 0x10, true},
    {"degrees need no change", PER_AXIS | BY_AXIS, INCH_8, {25400, 3}, 0x11, true},
    {"a single value in degrees", BY_AXIS, INCH_8, {25400, 3}, 0x11, true},
    {"a single value in inches by its attribute", BY_AXIS | BIT_24, INCH_8, {25400, 3}, 0x10, true},
    {"the path's decimals", PER_AXIS | BY_PATH, 1.2345e8, {123, 2}, 0x30},
    {"the path's decimals in inches", PER_AXIS | BY_PATH, INCH_8, {100, 2}, 0x30, true},
    {"fewer decimals by 1013: 4", PER_AXIS | BIT_25, 1.2345e9, {1234, 3}, 0x20, false, false, 0x80},
    {"fewer decimals by 1013: 5", PER_AXIS | BIT_30, 1.2345e9, {12345, 4}, 0x30, false, false, 0x80},
    {"1013 without its highest bit", PER_AXIS | BIT_25, 1.2345e9, {12345, 4}, 0x20, false, false, 0x7F},
    {"1013 of another attribute", PER_AXIS, 1.2345e9, {12345, 4}, 0x20, false, false, 0x80},
    {"the greatest", PER_AXIS, 2147483647e6, {2147483647, 3}},
    {"too great", PER_AXIS, 2147483648e6, {-1, -1}},
    {"too small", PER_AXIS, -2147483649e6, {-1, -1}},
    {"infinite", PER_AXIS, std::numeric_limits<f64>::infinity(), {-1, -1}},
    {"not a number", PER_AXIS, std::numeric_limits<f64>::quiet_NaN(), {-1, -1}},
};

TEST(Params, ShowRealValuesInTheUnitsOfTheirAxis)
{
    Machine machine;
    for (const RealCase& test : REAL_CASES) {
        // Everything is about the second axis: a single value belongs to the reference axis.
        machine.controller.set_parameters({{1013, BIT | PER_AXIS, {0, double(test.param_1013)}},
                                           {2, REAL | test.attribute, {test.stored}}});
        machine.controller.set<u32>(AXIS_CODES, 4, test.unit_code);
        machine.controller.set<u32>(PATH_ROWS, 20, test.flag20, test.flag24);
        machine.controller.set<u32>(PATH_ROWS, 36, 1);
        machine.controller.set<u32>(PATH_FIGURE_ROWS, 8, 2);
        ParamCursor cursor;
        ASSERT_EQ(param_cursor_init(machine.record(), cursor, {}), 0);
        ParamReadRecord read;
        ASSERT_EQ(param_read(cursor, 2, test.attribute & PER_AXIS ? 2 : 0, read), 0);
        EXPECT_EQ(read.values[0].value, test.expected.value) << test.what;
        EXPECT_EQ(read.values[0].decimals, test.expected.decimals) << test.what;
    }
}

TEST(Params, RealValuesAreReadInFull)
{
    Machine machine;
    machine.controller.set_parameters(
        {{1, REAL | PER_AXIS, {2147483648e6}}, {2, REAL, {1e9}}, {3, BYTE | PER_AXIS, {-1}}});
    ParamCursor cursor;
    ASSERT_EQ(param_cursor_init(machine.record(), cursor, {}), 0);
    ParamReadRecord64 read;
    ASSERT_EQ(param_read64(cursor, 1, ALL_ELEMENTS, read), 0);
    ASSERT_EQ(read.count, 3u);
    EXPECT_EQ(read.values[2].value, 2147483648.0);
    EXPECT_EQ(read.values[2].decimals, 3);
    ASSERT_EQ(param_read64(cursor, 3, 1, read), 0);
    EXPECT_EQ(read.values[0].value, -1.0);
    EXPECT_EQ(read.values[0].decimals, 0);

    machine.controller.set<i32>(PATH_ROWS, 36, -1); // no reference axis
    ASSERT_EQ(param_cursor_init(machine.record(), cursor, {}), 0);
    EXPECT_EQ(param_read64(cursor, 2, 0, read), INDEX_OUT_OF_RANGE);
}

TEST(Params, AxesWithTenfoldUnitsShowOneDecimalLess)
{
    Machine machine;
    machine.controller.set_parameters({{1, REAL | PER_AXIS, {1.2345678e9}}});
    machine.controller.set<u32>(AXIS_CODES, 0, 0x40, 0x30);
    machine.controller.set<u8>(153, 5, 2);
    ParamCursor cursor;
    ASSERT_EQ(param_cursor_init(machine.record(), cursor, {}), 0);
    ParamReadRecord read;
    ASSERT_EQ(param_read(cursor, 1, ALL_ELEMENTS, read), 0);
    EXPECT_EQ(read.values[0], (ValuePair{123456, 5}));
    EXPECT_EQ(read.values[1], (ValuePair{123456, 5}));
    ParamReadRecord64 in_full;
    ASSERT_EQ(param_read64(cursor, 1, 1, in_full), 0);
    EXPECT_EQ(in_full.values[0].decimals, 6);
}

} // namespace

} // namespace kalep
