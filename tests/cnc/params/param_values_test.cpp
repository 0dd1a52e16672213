#include <gtest/gtest.h>

#include <map>
#include <numeric>

#include <kalep/kalep.h>

#include "cnc/params/path_params.h"
#include "core/node_work_area.h"
#include "support/machine.h"
#include "support/system.h"

using namespace kalep;
using namespace simulator;
using test::Machine;

namespace
{

constexpr i16 ALL = -1;
constexpr std::byte OLD{0x55}; // what a caller's memory holds

using ReadOne = decltype(cnc_rdparam);
using ReadRange = decltype(cnc_rdparar);

// What callers of path 2 get of a number.
struct Item {
    i16 number;
    u32 type;                // as range records tell it
    bool several;            // for each axis or spindle
    u32 bytes;               // of a value
    std::vector<i32> values; // two for a real one: its digits and its decimals

    u32 count() const { return values.size() / std::max(bytes / 4, 1u); }
};

std::vector<i32> get_values(const void* data, u32 bytes, u32 count)
{
    std::vector<i32> values;
    const u32 width = std::min(bytes, 4u);
    for (u32 i = 0; i < bytes * count; i += width) {
        i32 value;
        std::memcpy(&value, static_cast<const std::byte*>(data) + i, width);
        values.push_back(width == 1 ? static_cast<i8>(value) : width == 2 ? static_cast<i16>(value) : value);
    }
    return values;
}

void expect_record(u16 handle, ReadOne& read, const Item& item, i16 axis, const std::vector<i32>& values)
{
    SCOPED_TRACE(testing::Message() << "axis " << axis);
    const i16 length = 4 + item.bytes * (axis == ALL ? item.count() : 1);
    ParamDataRecord record;
    std::memset(&record, std::to_integer<int>(OLD), sizeof record);
    EXPECT_EQ(read(handle, item.number, axis, length - 1, &record), RC_LENGTH);
    EXPECT_EQ(record.number, 0x5555);
    EXPECT_EQ(read(handle, item.number, axis, length, &record), RC_OK);
    EXPECT_EQ(record.number, item.number);
    EXPECT_EQ(record.axis, item.several ? axis : 0);
    EXPECT_EQ(get_values(&record.values, item.bytes, values.size() * 4 / std::max(item.bytes, 4u)), values);
    EXPECT_EQ(reinterpret_cast<std::byte*>(&record)[length], OLD);
}

void expect_one_by_one(u16 handle, ReadOne& read, const std::vector<Item>& items)
{
    for (const Item& item : items) {
        SCOPED_TRACE(item.number);
        ParamDataRecord record;
        expect_record(handle, read, item, ALL, item.values);
        if (!item.several) expect_record(handle, read, item, 0, item.values);
        const i16 count = item.several ? item.count() : 0;
        const u32 width = item.values.size() / item.count();
        for (i16 axis = 1; axis <= count; ++axis) {
            const auto value = item.values.begin() + width * (axis - 1);
            expect_record(handle, read, item, axis, {value, value + width});
        }
        const i16 no_axis = item.several ? 0 : 1;
        for (const i16 axis : {no_axis, static_cast<i16>(count + 1), i16{-2}})
            EXPECT_EQ(read(handle, item.number, axis, sizeof record, &record), RC_ATTRIBUTE) << axis;
    }
}

// The whole range, which holds nothing else, with all elements.
void expect_in_range(u16 handle, ReadRange& read, const std::vector<Item>& items)
{
    std::vector<std::byte> buffer(30000, OLD);
    i16 start = 0, end = 29999, length = 30000;
    ASSERT_EQ(read(handle, &start, ALL, &end, &length, buffer.data()), RC_OK);
    EXPECT_EQ(start, items.front().number);
    EXPECT_EQ(end, items.back().number);
    EXPECT_EQ(buffer[length], OLD);

    i16 at = 0;
    for (const Item& item : items) {
        SCOPED_TRACE(item.number);
        ParamRangeRecord header;
        std::memcpy(&header, &buffer[at], sizeof header);
        EXPECT_EQ(header.number, item.number);
        EXPECT_EQ(header.type_and_axis, item.type << 8 | (item.several ? 0xFF : 0));
        const u32 count = item.several ? 32 : 1; // as many as the controller can have axes
        auto expected = item.values;
        expected.resize(expected.size() / item.count() * count);
        EXPECT_EQ(get_values(&buffer[at + 4], item.bytes, count), expected);
        at += 4 + (item.bytes * count + 3) / 4 * 4;
    }
    EXPECT_EQ(at, length);

    --length;
    start = 0, end = 29999;
    EXPECT_EQ(read(handle, &start, ALL, &end, &length, buffer.data()), RC_LENGTH);
    EXPECT_EQ(start, 0);
    EXPECT_EQ(end, 29999);
    EXPECT_EQ(length, at - 1);
}

} // namespace

TEST(ParamValues, ParametersReadBackAsTheControllerHasThem)
{
    Machine machine;
    machine.controller.set_parameters({
        {0, BIT, {0x81}},
        {12, BYTE | PER_AXIS, {1, 2, 3, -4, 5}},
        {3620, WORD | PER_SPINDLE, {100, -200}},
        {20, TWO_WORD | PER_AXIS | SETTING, {1, 2, 3, 123456789, -1}},
        {1006, BIT | PER_PATH, {7, 8}},
        {1320, REAL | PER_AXIS, {0, 0, 0, 12.3456e9, -1e9}}, // nine decimals are stored
        {1401, REAL | SETTING, {0.5e9}},
        {4020, TWO_WORD | PER_SPINDLE, {5000, 6000}},
        {9968, BYTE, {3}},
        {29999, WORD | PER_GROUP, {-9}},
        {30000, WORD, {1}}, // out of sight
    });
    const u16 handle = machine.handle();
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    const std::vector<Item> items = {
        {0, PARAM_TYPE_BITS, false, 1, {-127}},
        {12, PARAM_TYPE_BYTE, true, 1, {-4, 5}},
        {20, PARAM_TYPE_TWO_WORD, true, 4, {123456789, -1}},
        {1006, PARAM_TYPE_BITS, false, 1, {8}},
        {1320, PARAM_TYPE_REAL, true, 8, {12345, 3, -1000, 3}},
        {1401, PARAM_TYPE_REAL, false, 8, {500, 3}},
        {3620, PARAM_TYPE_WORD, true, 2, {-200}},
        {4020, PARAM_TYPE_TWO_WORD, true, 4, {6000}},
        {9968, PARAM_TYPE_BYTE, false, 1, {3}},
        {29999, PARAM_TYPE_WORD, false, 2, {-9}},
    };
    expect_one_by_one(handle, cnc_rdparam, items);
    expect_in_range(handle, cnc_rdparar, items);
    const std::vector<Item> settings = {items[2], items[5]};
    expect_one_by_one(handle, cnc_rdset, settings);
    expect_in_range(handle, cnc_rdsetr, settings);
    EXPECT_EQ(machine.controller.posted.size(), 0u);

    ParamDataRecord record;
    for (const i16 number : {-1, 1, 30000})
        EXPECT_EQ(cnc_rdparam(handle, number, ALL, sizeof record, &record), RC_NUMBER) << number;
    EXPECT_EQ(cnc_rdset(handle, 12, ALL, sizeof record, &record), RC_NUMBER);
}

TEST(ParamValues, DiagnosesReadBackAsTheControllerTellsThem)
{
    Machine machine;
    machine.controller.set_diagnoses({
        {0, 8, 0, {0x41}},
        {200, 1, 1, {-100000, 2}},
        {308, 5, 1, {}}, // its values are in a table
        {401, 3, 3, {1, -2}},
        {500, 9, 1, {1500, -1}},
        {501, 6, 4, {-3}},
        {720, 7, 0, {-128}},
        {4900, 4, 0, {}},
    });
    machine.controller.set<u32>(163, 0, 1, 2, 3, 40, 50);
    machine.controller.set<u32>(238, 0, 0x12345);
    const u16 handle = machine.handle();
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    const std::vector<Item> items = {
        {0, DIAG_TYPE_BITS2, false, 1, {0x41}},           {200, DIAG_TYPE_TWO_WORD, true, 4, {-100000, 2}},
        {308, DIAG_TYPE_BYTE, true, 1, {40, 50}},         {401, DIAG_TYPE_WORD, false, 2, {-2}},
        {500, DIAG_TYPE_REAL, true, 8, {1500, 3, -1, 3}}, {501, DIAG_TYPE_BYTE, false, 1, {-3}},
        {720, DIAG_TYPE_BITS, false, 1, {-128}},          {4900, DIAG_TYPE_WORD, false, 2, {0x2345}},
    };
    expect_one_by_one(handle, cnc_diagnoss, items);
    expect_in_range(handle, cnc_diagnosr, items);

    ParamDataRecord record;
    for (const i16 number : {-1, 1, 4901})
        EXPECT_EQ(cnc_diagnoss(handle, number, ALL, sizeof record, &record), RC_NUMBER) << number;
}

// Callers know the length of what they get by its number: all axes, or all spindles for the numbers of
// spindles.
TEST(ParamValues, AllElementsOfASpindleItem)
{
    Machine machine;
    machine.controller.set_parameters(
        {{13, WORD | PER_SPINDLE, {100, -200}}, {4800, WORD | PER_SPINDLE, {5, 6}}});
    machine.controller.set_diagnoses({{400, 4, 2, {7}}});
    const u16 handle = machine.handle();
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK); // two axes and a spindle
    const struct {
        ReadOne& read;
        i16 number;
        std::vector<i32> values;
    } cases[] = {{cnc_rdparam, 13, {-200, 0}}, {cnc_rdparam, 4800, {6}}, {cnc_diagnoss, 400, {7, 0}}};
    for (const auto& [read, number, values] : cases) {
        ParamDataRecord record;
        const i16 length = 4 + 2 * values.size();
        EXPECT_EQ(read(handle, number, ALL, length - 1, &record), RC_LENGTH) << number;
        EXPECT_EQ(read(handle, number, ALL, length, &record), RC_OK) << number;
        EXPECT_EQ(get_values(&record.values, 2, values.size()), values) << number;
    }
}

// 24000.00000 on an axis with five decimal places.
TEST(ParamValues, LongRealValuesComeWithFewerDecimals)
{
    Machine machine;
    machine.controller.set_parameters({{1410, REAL | 1u << 21, {24000e8}}});
    machine.controller.set<u32>(2, 0, 0x30);
    const u16 handle = machine.handle();
    ParamDataRecord record{};
    EXPECT_EQ(cnc_rdparam(handle, 1410, 0, 12, &record), RC_OK);
    EXPECT_EQ(get_values(&record.values, 8, 1), (std::vector<i32>{240000000, 4}));
    EXPECT_EQ(cnc_wrparam(handle, 12, &record), RC_OK);
    EXPECT_EQ(cnc_rdparam(handle, 1410, 0, 12, &record), RC_OK);
    EXPECT_EQ(get_values(&record.values, 8, 1), (std::vector<i32>{240000000, 4}));

    // Whoever sees the digits alone would take them for a tenth.
    ValuePair value;
    EXPECT_EQ(PathParams(machine.record()).read(1410, value), RC_OK);
    EXPECT_EQ(value, (ValuePair{-1, -1}));
    machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
    EXPECT_EQ(cnc_rdparam(handle, 1410, 0, 8, &record), RC_OK);
    EXPECT_EQ(record.values.two_words[0], -1);
}

TEST(ParamValues, ValuesOfTheLaserUnitAreReadWithoutARequest)
{
    Machine machine;
    machine.controller.set_diagnoses({{906, 3, 0, {}}, {8505, 3, 0, {}}});
    machine.controller.set<i16>(202, 6, -5, 0, 0, 0, 0, 0, 0, 0, 6); // rows of 16 bytes
    machine.controller.set<i16>(191, 28, 7);
    machine.controller.set<i16>(191, 36 + 28, -8);
    const struct {
        i32 unit; // parameter 15030
        i16 value906, value8505;
    } cases[] = {{0, -5, 7}, {1, -5, 7}, {2, 6, -8}};
    for (const auto& expected : cases) {
        machine.controller.set_parameters({{15030, BYTE, {double(expected.unit)}}});
        ParamDataRecord record;
        EXPECT_EQ(cnc_diagnoss(machine.handle(), 906, 0, 6, &record), RC_OK);
        EXPECT_EQ(record.values.words[0], expected.value906) << expected.unit;
        EXPECT_EQ(cnc_diagnoss(machine.handle(), 8505, 0, 6, &record), RC_OK);
        EXPECT_EQ(record.values.words[0], expected.value8505) << expected.unit;
    }
    EXPECT_EQ(machine.controller.posted.size(), 0u);
    machine.controller.set_parameters({{15030, BYTE, {3}}}); // no such unit
    ParamDataRecord record;
    EXPECT_EQ(cnc_diagnoss(machine.handle(), 906, 0, 6, &record), RC_OK);
    EXPECT_EQ(machine.controller.count(0x1039), 1);
}

TEST(ParamValues, TheControllerIsAskedFor32DiagnosesAtATime)
{
    Machine machine;
    std::vector<Diagnosis> diagnoses;
    for (u16 number = 1000; number < 1040; ++number) diagnoses.push_back({number, 1, 0, {number * 1000}});
    machine.controller.set_diagnoses(diagnoses);
    const u16 handle = machine.handle();
    u32 one = 1;
    machine.record().node_work_area->config.alt_axis_feature = 1;
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_ALT_AXIS_MODE, &one, 4), RC_OK);

    std::vector<i32> buffer(80);
    i16 start = 1000, end = 1039, length = 320;
    EXPECT_EQ(cnc_diagnosr(handle, &start, 0, &end, &length, buffer.data()), RC_OK);
    for (i32 i = 0; i < 40; ++i) EXPECT_EQ(buffer[2 * i + 1], (1000 + i) * 1000);
    ASSERT_EQ(machine.controller.posted.size(), 2u);
    EXPECT_EQ(machine.controller.posted[0].entry.data_length, 32);
    EXPECT_EQ(machine.controller.posted[1].entry.data_length, 8);
    EXPECT_EQ(machine.controller.posted[1].entry.arg1, 1u) << "axes in the alternative numbering";
}

// Some series report as many axes as a controller can have.
TEST(ParamValues, ElementsThatDoNotExistAreZero)
{
    Machine machine;
    machine.controller.set_parameters({{10, TWO_WORD | PER_AXIS, {1, 2, 3, 4, 5}}});
    machine.controller.set_diagnoses({{10, 1, 1, {1, 2, 3, 4}}});
    std::ranges::copy(std::string_view("M1"), machine.record().node_work_area->system.model_code);
    std::vector<i32> expected(32);
    std::iota(expected.begin(), expected.begin() + 3, 1);
    for (ReadOne* const read : {cnc_rdparam, cnc_diagnoss}) {
        ParamDataRecord record;
        std::memset(&record, std::to_integer<int>(OLD), sizeof record);
        EXPECT_EQ(read(machine.handle(), 10, ALL, 4 + 4 * 31, &record), RC_LENGTH);
        EXPECT_EQ(read(machine.handle(), 10, ALL, 4 + 4 * 32, &record), RC_OK);
        EXPECT_EQ(get_values(&record.values, 4, 32), expected);
    }
}

TEST(ParamValues, APathCanHave32Spindles)
{
    Machine machine;
    machine.controller.set<u32>(0, 52, 32);
    machine.controller.set<u32>(166, 20, 32);
    machine.controller.set<u32>(40, 16, 32);
    machine.controller.set<u32>(91, 0, 32);
    std::vector<i32> expected(32);
    std::iota(expected.begin(), expected.end(), 100);
    for (u32 i = 0; i < 32; ++i)
        for (const u32 map : {42, 90}) machine.controller.set<u32>(map, 4 * i, i);
    machine.controller.set_parameters({{4020, TWO_WORD | PER_SPINDLE, {expected.begin(), expected.end()}}});
    machine.controller.set_diagnoses({{410, 1, 2, expected}});
    ParamDataRecord record;
    EXPECT_EQ(cnc_rdparam(machine.handle(), 4020, ALL, 4 + 4 * 32, &record), RC_OK);
    EXPECT_EQ(get_values(&record.values, 4, 32), expected);
    EXPECT_EQ(cnc_diagnoss(machine.handle(), 410, ALL, 4 + 4 * 32, &record), RC_OK);
    EXPECT_EQ(get_values(&record.values, 4, 32), expected);
}

// Then callers see as many axes as on series that always report all, but spindles keep their own number.
TEST(ParamValues, APathCanHaveAllAxes)
{
    Machine machine({.axes = std::string(30, 'X')}); // the other path has the last two
    machine.controller.set<u32>(40, 8, 32, 32);
    for (u32 i = 0; i < 32; ++i) machine.controller.set<u32>(41, 4 * i, i);
    machine.controller.set_parameters({{4020, WORD | PER_SPINDLE, {7}}});
    const i16 length = offsetof(ParamDataRecord, values) + 2;
    ParamDataRecord record;
    EXPECT_EQ(cnc_rdparam(machine.handle(), 4020, ALL, length, &record), RC_OK);
    EXPECT_EQ(record.values.words[0], 7);
    record.values.words[0] = 8;
    EXPECT_EQ(cnc_wrparam(machine.handle(), length, &record), RC_OK);
    EXPECT_EQ(cnc_rdparam(machine.handle(), 4020, ALL, length, &record), RC_OK);
    EXPECT_EQ(record.values.words[0], 8);
}

TEST(ParamValues, CallersThatKnow8AxesGetTheDigitsOfRealValues)
{
    Machine machine;
    machine.controller.set_parameters({{1320, REAL | PER_AXIS, {1e9, 2e9, 3e9}}, {1321, WORD, {5}}});
    machine.controller.set_diagnoses({{500, 0, 1, {1, 2, 3}}, {501, 1, 0, {5}}});
    const u16 handle = machine.handle();
    u32 on = 1;
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_AXIS_LIMIT_8, &on, 4), RC_OK);

    ParamDataRecord record;
    EXPECT_EQ(cnc_rdparam(handle, 1320, ALL, 4 + 3 * 4, &record), RC_OK);
    EXPECT_EQ(get_values(&record.values, 4, 3), (std::vector<i32>{1000, 2000, 3000}));

    const struct {
        ReadRange* read;
        i16 number;
        u32 type;
        std::vector<i32> values;
    } cases[] = {{cnc_rdparar, 1320, PARAM_TYPE_TWO_WORD, {1000, 2000, 3000, 0, 0, 0, 0, 0}},
                 {cnc_diagnosr, 500, DIAG_TYPE_TWO_WORD, {1, 2, 3, 0, 0, 0, 0, 0}}};
    for (const auto& expected : cases) {
        std::vector<i32> buffer(9);
        i16 start = expected.number, end = start, length = 36;
        EXPECT_EQ(expected.read(handle, &start, ALL, &end, &length, buffer.data()), RC_OK);
        EXPECT_EQ(length, 36);
        EXPECT_EQ(buffer[0], i32(expected.number | expected.type << 24 | 0xFF0000));
        buffer.erase(buffer.begin());
        EXPECT_EQ(buffer, expected.values);
    }

    const u32 numbers[] = {1320, 1321}, diagnoses[] = {500, 501};
    ParamExtRecord records[2];
    EXPECT_EQ(cnc_rdparam_ext(handle, numbers, 2, records), RC_OK);
    EXPECT_EQ(records[0].type, PARAM_TYPE_TWO_WORD);
    EXPECT_EQ(records[1].type, 0);
    EXPECT_EQ(cnc_rddiag_ext(handle, diagnoses, 2, records), RC_OK);
    EXPECT_EQ(records[0].type, DIAG_TYPE_TWO_WORD);
    EXPECT_EQ(records[1].type, 0);
}

TEST(ParamValues, OfTheWholeControllerForOneCall)
{
    Machine machine;
    machine.controller.set_parameters(
        {{10, WORD | PER_AXIS, {1, 2, 3, 4, 5}}, {11, BYTE | PER_PATH, {6, 7}}});
    const u16 handle = machine.handle();
    std::vector<i16> buffer(100);
    i16 start = 10, end = 11, length = 200;
    EXPECT_EQ(cnc_rdparar3(handle, &start, ALL, &end, &length, 1, buffer.data()), RC_OK);
    EXPECT_EQ(get_values(&buffer[2], 2, 6), (std::vector<i32>{1, 2, 3, 4, 5, 0}));
    EXPECT_EQ(get_values(&buffer[36], 1, 3), (std::vector<i32>{6, 7, 0}));

    ParamDataRecord record;
    EXPECT_EQ(cnc_rdparam3(handle, 10, 5, 6, 1, &record), RC_OK);
    EXPECT_EQ(record.values.words[0], 5);
    EXPECT_EQ(cnc_rdparam3(handle, 10, 5, 6, 0, &record), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdparam3(handle, 10, 5, 6, 1, &record), RC_OK);
    EXPECT_EQ(cnc_rdparam(handle, 10, 5, 6, &record), RC_ATTRIBUTE) << "stays with the path";
}

TEST(ParamValues, OneSeriesLeavesNumbersOut)
{
    Machine machine;
    const auto lay_out = [&](double switches) {
        machine.controller.set_parameters({{982, BYTE, {1}},
                                           {3600, BYTE, {2}},
                                           {3700, BYTE, {3}},
                                           {4999, BYTE, {4}},
                                           {5000, BYTE, {5}},
                                           {26201, BIT, {switches}}});
    };
    lay_out(0);
    machine.controller.set_diagnoses(
        {{399, 1, 0}, {400, 1, 0}, {469, 1, 0}, {725, 1, 0}, {1502, 1, 0}, {1600, 1, 0}});
    const u16 handle = machine.handle();
    const auto expect_holes = [&](i16 inside) {
        ParamDataRecord record;
        for (const i16 number : {982, 3700, 4999})
            EXPECT_EQ(cnc_rdparam(handle, number, 0, 8, &record), inside) << number;
        for (const i16 number : {400, 469, 725, 1502})
            EXPECT_EQ(cnc_diagnoss(handle, number, 0, 8, &record), inside) << number;
        EXPECT_EQ(cnc_rdparam(handle, 5000, 0, 8, &record), RC_OK);
        EXPECT_EQ(cnc_diagnoss(handle, 1600, 0, 8, &record), RC_OK);
    };
    expect_holes(RC_OK);
    std::ranges::copy(std::string_view("GL"), machine.record().node_work_area->system.model_code);
    expect_holes(RC_NUMBER);

    std::vector<u16> buffer(16);
    i16 start = 3600, end = 5100, length = 32;
    EXPECT_EQ(cnc_rdparar(handle, &start, 0, &end, &length, buffer.data()), RC_OK) << "runs through a hole";
    EXPECT_EQ(end, 5000);
    EXPECT_EQ(length, 32);

    u32 on = 1, off = 0;
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_NO_GAP_SKIP, &on, 4), RC_OK);
    expect_holes(RC_OK);
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_NO_GAP_SKIP, &off, 4), RC_OK);
    lay_out(0x80);
    expect_holes(RC_OK);
}

TEST(ParamValues, ListsTellWhatANumberIs)
{
    Machine machine;
    constexpr u32 MORE = 1u << 10 | 1u << 8 | 1u << 24 | 1u << 22; // further attributes
    machine.controller.set_parameters({{20, WORD | PER_AXIS | SETTING | MORE, {-1, -2, -3}},
                                       {21, REAL | PER_SPINDLE | 1u << 5, {1e9}},
                                       {22, BIT | PER_PATH, {1}}});
    machine.controller.set_diagnoses({{20, 3, 1, {-1, -2, -3}}, {22, 8, 0, {1}}});
    const struct {
        ParamExtRecord expected;
        bool diagnosis;
    } cases[] = {
        {{20, PARAM_TYPE_WORD, 1, 0x1A, 0x0A, {{-1, 0}, {-2, 0}, {-3, 0}}}, false},
        {{21, PARAM_TYPE_REAL, 3, 0x04, 0, {{1000, 3}}}, false},
        {{22, PARAM_TYPE_BITS, 0, 0, 0, {{1, 0}}}, false},
        {{20, DIAG_TYPE_WORD, 1, 1, 0, {{-1, 0}, {-2, 0}, {-3, 0}}}, true},
        {{22, DIAG_TYPE_BITS2, 0, 0, 0, {{1, 0}}}, true},
    };
    for (const auto& [expected, diagnosis] : cases) {
        SCOPED_TRACE(testing::Message() << expected.number << (diagnosis ? ", a diagnosis" : ""));
        ParamExtRecord record;
        std::memset(&record, std::to_integer<int>(OLD), sizeof record);
        const auto read = diagnosis ? cnc_rddiag_ext : cnc_rdparam_ext;
        EXPECT_EQ(read(machine.handle(), &expected.number, 1, &record), RC_OK);
        EXPECT_EQ(record.type, expected.type);
        EXPECT_EQ(record.kind, expected.kind);
        EXPECT_EQ(record.attributes, expected.attributes);
        EXPECT_EQ(record.attribute_code, expected.attribute_code);
        EXPECT_EQ(get_values(record.values, 8, 32), get_values(expected.values, 8, 32));
    }
}

TEST(ParamValues, ListsMarkWhatCannotBeRead)
{
    Machine machine;
    machine.controller.set_diagnoses({{1, 1, 0}, {2, 1, 0}, {3, 1, 0}, {4, 1, 0}});
    const u16 handle = machine.handle();
    u32 on = 1;
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_REQUEST_TIMING, &on, 4), RC_OK);
    EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_REQUEST_TIMEOUT, &on, 4), RC_OK);
    bool hangs = false;
    int busy = 3; // for a moment
    machine.controller.on(0x1039, [&](const KernelQueueEntry& entry) -> Answer {
        struct Entry {
            i32 value, decimals;
            u32 number, element;
        } wanted;
        std::memcpy(&wanted, entry.data, sizeof wanted);
        if (wanted.number == 2) return refused(RC_DATA);
        if (wanted.number == 3 || busy-- > 0) return refused(RC_BUSY);
        if (hangs) return {.silent = true}; // until it is cancelled
        return answer_of<Entry>({{77, 0, 0, 0}}, DATA_QUADS);
    });
    const u32 numbers[] = {1, 2, 3, 5, 0xFFFFFFFF, 4};
    ParamExtRecord records[6] = {};
    EXPECT_EQ(cnc_rddiag_ext(handle, numbers, 6, records), RC_OK);
    for (u32 i = 0; i < 6; ++i) {
        const bool read = i == 0 || i == 5;
        EXPECT_EQ(records[i].number, numbers[i]);
        EXPECT_EQ(records[i].type, read ? DIAG_TYPE_TWO_WORD : -1) << numbers[i];
        EXPECT_EQ(records[i].values[0].value, read ? 77 : 0);
    }
    hangs = true;
    EXPECT_EQ(cnc_rddiag_ext(handle, numbers, 6, records), RC_TIMEOUT) << "it may exist";
}

TEST(ParamValues, AListEndsWithTheSimulator)
{
    Machine machine;
    machine.controller.set_diagnoses({{1, 1, 0}});
    test::Child simulator(test::own_program(), {"idle", ""}); // the library takes it for the simulator
    machine.controller.set_process(simulator.id());
    const u16 handle = machine.handle();
    machine.controller.answer(0x1039, {.silent = true});
    machine.at_next_sleep([&] { simulator.kill(); });
    const u32 numbers[] = {1, 1};
    ParamExtRecord records[2];
    EXPECT_EQ(cnc_rddiag_ext(handle, numbers, 2, records), RC_SIMULATOR_GONE);
    EXPECT_EQ(machine.controller.count(0x1039), 1);
}

TEST(ParamValues, TheLockHidesParametersButNoDiagnoses)
{
    Machine machine;
    machine.controller.set_parameters({{10, BYTE | SETTING, {1}}});
    machine.controller.set_diagnoses({{10, 1, 0}});
    const u16 handle = machine.handle();
    machine.record().node_work_area->config.param_lock = 1;
    ParamDataRecord record;
    EXPECT_EQ(cnc_rdparam(handle, 10, 0, 8, &record), RC_PROTECTED);
    EXPECT_EQ(cnc_rdset(handle, 10, 0, 8, &record), RC_PROTECTED);
    EXPECT_EQ(cnc_diagnoss(handle, 10, 0, 8, &record), RC_OK);
    const u32 number = 10;
    ParamExtRecord listed;
    EXPECT_EQ(cnc_rdparam_ext(handle, &number, 1, &listed), RC_PROTECTED);
    EXPECT_EQ(cnc_rddiag_ext(handle, &number, 1, &listed), RC_OK);
}

// ---- All digits --------------------------------------------------------------------------------------

namespace
{

struct Entry64 {
    f64 value;
    i32 decimals;
    u32 unused, number, element;
};

// Numbers of each type, with values that only a double holds.
void set_diagnoses64(Controller& controller)
{
    controller.set_diagnoses({{100, 1, 1}, {101, 6, 0}, {102, 9, 1}, {103, 3, 0}, {105, 1, 0}, {4900, 9, 0}});
    controller.set<u32>(238, 0, 5); // the value of 4900
    controller.on(0x1039, [](const KernelQueueEntry& entry) -> Answer {
        const std::map<u32, f64> values = {
            {100, 12.7}, {101, -3.9}, {102, 123456789012.25}, {103, 300}, {105, 3e9}};
        EXPECT_EQ(entry.data_type, DATA_MONITORS);
        std::vector<Entry64> entries(entry.data_length);
        std::memcpy(entries.data(), entry.data, entries.size() * sizeof(Entry64));
        for (Entry64& wanted : entries) {
            wanted.value = values.at(wanted.number) + wanted.element;
            wanted.decimals = wanted.number == 102 ? 4 : -1;
        }
        return answer_of(entries, DATA_MONITORS);
    });
}

struct Item64 {
    i16 number, type, axis;
    u32 bytes;               // of a value
    std::vector<f64> values; // two for a real one

    std::vector<f64> read(const std::byte* data) const
    {
        std::vector<f64> read;
        if (bytes < 16)
            for (i32 value : get_values(data, bytes, values.size())) read.push_back(value);
        else
            for (u32 i = 0; i < values.size(); i += 2) {
                ParamReal64Value real;
                std::memcpy(&real, data + 8 * i, sizeof real);
                read.insert(read.end(), {real.value, f64(real.decimals)});
            }
        return read;
    }
};

// As diagnoses are read.
i16 KALEP_CALL read_parameter(u16 handle, i16 number, i16 axis, i16 length, ParamData64Record* record)
{
    return cnc_rdparam64(handle, number, axis, length, 0, record);
}

} // namespace

TEST(ParamValues, WithAllDigits)
{
    Machine machine;
    Controller& controller = machine.controller;
    controller.set_parameters({{100, WORD | PER_AXIS, {1, -2, 3}},
                               {101, TWO_WORD, {-70000}},
                               {102, REAL | PER_AXIS, {12.3456e9, -1e9, 0}},
                               {103, BYTE | PER_PATH, {-5}},
                               {4020, BIT | PER_SPINDLE, {0x41}}});
    set_diagnoses64(controller);
    const u16 handle = machine.handle();
    const struct {
        decltype(cnc_diagnoss64)* read;
        Item64 item;
    } cases[] = {
        {read_parameter, {100, PARAM_TYPE_WORD, ALL, 2, {1, -2, 3}}},
        {read_parameter, {100, PARAM_TYPE_WORD, 2, 2, {-2}}},
        {read_parameter, {101, PARAM_TYPE_TWO_WORD, 0, 4, {-70000}}},
        {read_parameter, {102, PARAM_TYPE_REAL, ALL, 16, {12345.6, 3, -1000, 3, 0, 3}}},
        {read_parameter, {103, PARAM_TYPE_BYTE, 0, 1, {-5}}},
        {read_parameter, {4020, PARAM_TYPE_BITS, ALL, 1, {0x41}}},
        {cnc_diagnoss64, {100, DIAG_TYPE_TWO_WORD, ALL, 4, {12, 13, 14}}},
        {cnc_diagnoss64, {101, DIAG_TYPE_BYTE, 0, 1, {-3}}},
        {cnc_diagnoss64, {102, DIAG_TYPE_REAL, 3, 16, {123456789014.25, 4}}},
        {cnc_diagnoss64, {103, DIAG_TYPE_WORD, 0, 2, {300}}},
        {cnc_diagnoss64, {105, DIAG_TYPE_TWO_WORD, 0, 4, {3e9 - 0x1p32}}}, // has no sign
        {cnc_diagnoss64, {4900, DIAG_TYPE_REAL, 0, 16, {5, 0}}},
    };
    ParamData64Record record;
    i16 start = 100, end = 103, length = 1000;
    for (const auto& [read, item] : cases)
        EXPECT_EQ(read(handle, item.number, item.axis, sizeof record, &record), RC_NO_OPTION);
    EXPECT_EQ(cnc_diagnosr64(handle, &start, 0, &end, &length, &record), RC_NO_OPTION);

    machine.record().node_work_area->config.function64_gate = 1;
    for (const auto& [read, item] : cases) {
        SCOPED_TRACE(testing::Message() << item.number << ", axis " << item.axis);
        std::memset(&record, std::to_integer<int>(OLD), sizeof record);
        const i16 length = 8 + item.bytes * item.values.size() / (item.bytes < 16 ? 1 : 2);
        EXPECT_EQ(read(handle, item.number, item.axis, length - 1, &record), RC_LENGTH);
        EXPECT_EQ(read(handle, item.number, item.axis, length, &record), RC_OK);
        EXPECT_EQ(record.number, item.number);
        EXPECT_EQ(record.type, item.type);
        EXPECT_EQ(record.axis, item.axis);
        EXPECT_EQ(item.read(reinterpret_cast<std::byte*>(&record.values)), item.values);
        EXPECT_EQ(reinterpret_cast<std::byte*>(&record)[length], OLD);
    }
    controller.set_parameters({{100, WORD | PER_AXIS, {1, 2, 3, 4, 5}}});
    EXPECT_EQ(cnc_rdparam64(handle, 100, 5, 10, 1, &record), RC_OK) << "of the whole controller";
    EXPECT_EQ(record.values.words[0], 5);
    EXPECT_EQ(cnc_rdparam64(handle, 100, 5, 10, 0, &record), RC_ATTRIBUTE);
}

TEST(ParamValues, RangesWithAllDigits)
{
    Machine machine;
    set_diagnoses64(machine.controller);
    const u16 handle = machine.handle();
    machine.record().node_work_area->config.function64_gate = 1;
    const auto expect_range = [&](const std::vector<Item64>& items) {
        std::vector<std::byte> buffer(2000, OLD);
        i16 start = 0, end = 103, length = 2000;
        ASSERT_EQ(cnc_diagnosr64(handle, &start, ALL, &end, &length, buffer.data()), RC_OK);
        EXPECT_EQ(start, 100);
        EXPECT_EQ(end, 103);
        u32 at = 0;
        for (const Item64& item : items) {
            SCOPED_TRACE(item.number);
            ParamRange64Record head;
            std::memcpy(&head, &buffer[at], sizeof head);
            EXPECT_EQ(head.number, item.number);
            EXPECT_EQ(head.type, item.type);
            EXPECT_EQ(head.axis, item.axis);
            EXPECT_EQ(item.read(&buffer[at + 8]), item.values);
            const u32 count = item.axis == 0 ? 1 : machine.record().options[LIBOPT_AXIS_LIMIT_8] ? 8 : 32;
            at += 8 + (item.bytes * count + 3) / 4 * 4;
        }
        EXPECT_EQ(length, at);
        EXPECT_EQ(buffer[at], OLD);
    };
    const Item64 first{100, DIAG_TYPE_TWO_WORD, ALL, 4, {12, 13, 14, 0}},
        second{101, DIAG_TYPE_BYTE, 0, 1, {-3}}, last{103, DIAG_TYPE_WORD, 0, 2, {300}};
    const f64 real = 123456789012.25;
    expect_range(
        {first, second, {102, DIAG_TYPE_REAL, ALL, 16, {real, 4, real + 1, 4, real + 2, 4, 0, 0}}, last});
    machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
    const f64 most = 0x7FFFFFFF; // that the digits of callers hold
    expect_range({first, second, {102, DIAG_TYPE_TWO_WORD, ALL, 4, {most, most, most, 0}}, last});
}

// ---- Guidance ----------------------------------------------------------------------------------------

TEST(ParamValues, TheGuidanceHasNumbersOfItsOwn)
{
    Machine machine;
    machine.controller.set_parameters({{981, BYTE, {1}},
                                       {982, BYTE, {2}},
                                       {3650, BYTE, {3}},
                                       {3700, WORD | PER_AXIS, {4, 5, 6, 7}},
                                       {4999, BYTE, {8}},
                                       {5000, BYTE, {9}}});
    machine.controller.set_diagnoses(
        {{710, 1, 0, {10}}, {712, 1, 0, {11}}, {1543, 1, 0, {12}}, {1570, 1, 0, {13}}});
    const u16 handle = machine.handle();
    std::ranges::copy(std::string_view("GL"), machine.record().node_work_area->system.model_code);

    ParamDataRecord record;
    for (const auto& [number, value] : {std::pair(0, 2), {1399, 8}}) {
        EXPECT_EQ(cnc_rdglvnparam(handle, number, 0, 5, 0, &record), RC_OK);
        EXPECT_EQ(record.number, number);
        EXPECT_EQ(record.values.bytes[0], value);
    }
    EXPECT_EQ(cnc_rdglvnparam(handle, 100, 4, 6, 0, &record), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_rdglvnparam(handle, 100, 4, 6, 1, &record), RC_OK);
    EXPECT_EQ(record.values.words[0], 7);
    for (const u16 number : {50, 101, 982, 1400, 65536 - 2618, 0xFFFF}) // 982 is 65536 - 2618 + 3600
        EXPECT_EQ(cnc_rdglvnparam(handle, number, 0, 8, 0, &record), RC_NUMBER) << number;

    for (const auto& [number, value] : {std::pair(0, 13), {1, 10}, {2, 11}, {3, 12}}) {
        EXPECT_EQ(cnc_glvndiagnoss(handle, number, 0, 8, &record), RC_OK);
        EXPECT_EQ(record.number, number);
        EXPECT_EQ(record.values.two_words[0], value);
    }
    for (const i16 number : {-1, 4}) EXPECT_EQ(cnc_glvndiagnoss(handle, number, 0, 8, &record), RC_NUMBER);
}
