#include "cnc/params/param_writer.h"

#include <gtest/gtest.h>

#include <algorithm>

#include <kalep/params.h>

#include "support/machine.h"

using namespace kalep;
using namespace simulator;
using test::Machine;

namespace
{

constexpr i16 ALL = -1;

using WriteOne = decltype(cnc_wrparam);

ParamDataRecord two_words(i16 number, i16 axis, const std::vector<i32>& values)
{
    ParamDataRecord record{number, axis};
    std::ranges::copy(values, record.values.two_words);
    return record;
}

std::vector<i32> read_two_words(u16 handle, i16 number, u32 count)
{
    ParamDataRecord record{};
    EXPECT_EQ(cnc_rdparam(handle, number, ALL, 4 + 4 * count, &record), RC_OK);
    return {record.values.two_words, record.values.two_words + count};
}

void set_option(Machine& machine, i32 option, u32 value = 1)
{
    EXPECT_EQ(cnc_setlibopt(machine.handle(), option, &value, sizeof value), RC_OK);
}

// A list of items with their values.
struct List {
    std::vector<std::byte> bytes;

    template <typename T>
    void add(u16 number, u8 type, i8 axis, const std::vector<T>& values)
    {
        const ParamRangeRecord head{number, static_cast<u16>(type << 8 | static_cast<u8>(axis))};
        append(&head, sizeof head);
        append(values.data(), values.size() * sizeof(T));
        bytes.resize((bytes.size() + 3) / 4 * 4);
    }
    i16 length() const { return bytes.size(); }

private:
    void append(const void* from, u32 size)
    {
        const auto* first = static_cast<const std::byte*>(from);
        bytes.insert(bytes.end(), first, first + size);
    }
};

} // namespace

TEST(ParamWriter, WhatIsWrittenReadsBack)
{
    Machine machine;
    machine.controller.set_parameters({
        {0, BIT, {1}},
        {12, BYTE | PER_AXIS, {1, 2, 3, 4, 5}},
        {20, TWO_WORD | PER_AXIS | SETTING, {1, 2, 3, 4, 5}},
        {1006, WORD | PER_PATH, {7, 8}},
        {1320, REAL | PER_AXIS, {1e9, 2e9, 3e9, 4e9, 5e9}},
        {1401, REAL | SETTING, {1e9}},
        {4020, WORD | PER_SPINDLE, {50, 60}},
        {5000, BYTE | PER_GROUP, {9}},
    });
    const u16 handle = machine.handle();
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK); // two axes and a spindle
    const struct {
        WriteOne& write;
        i16 number, axis;
        std::vector<u8> values;
    } cases[] = {
        {cnc_wrparam, 0, 0, {0x81}},
        {cnc_wrparam, 12, ALL, {0xFE, 7}},
        {cnc_wrparam, 12, 2, {99}},
        {cnc_wrset, 20, 1, {0x15, 0xCD, 0x5B, 0x07}},
        {cnc_wrparam, 1006, 0, {0xFF, 0xFF}},
        {cnc_wrparam, 1320, ALL, {0x39, 0x30, 0, 0, 3, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 3, 0, 0, 0}},
        {cnc_wrset, 1401, 0, {1, 2, 0, 0, 3, 0, 0, 0}},
        {cnc_wrparam, 4020, ALL, {0x34, 0x12}},
        {cnc_wrparam, 5000, 0, {3}},
    };
    for (const auto& [write, number, axis, values] : cases) {
        SCOPED_TRACE(number);
        const i16 length = 4 + values.size();
        ParamDataRecord record{number, axis}, read{};
        std::ranges::copy(values, reinterpret_cast<u8*>(&record.values));
        for (const i16 wrong : {length - 1, length + 1}) EXPECT_EQ(write(handle, wrong, &record), RC_LENGTH);
        EXPECT_EQ(write(handle, length, &record), RC_OK);
        EXPECT_EQ(cnc_rdparam(handle, number, axis, length, &read), RC_OK);
        EXPECT_TRUE(
            std::ranges::equal(std::span(reinterpret_cast<u8*>(&read.values), values.size()), values));
    }
    EXPECT_EQ(cnc_setpath(handle, 1), RC_OK); // has kept its own
    EXPECT_EQ(read_two_words(handle, 20, 3), (std::vector<i32>{1, 2, 3}));
    ParamDataRecord read{};
    EXPECT_EQ(cnc_rdparam(handle, 4020, ALL, 10, &read), RC_OK);
    EXPECT_EQ(read.values.words[0], 50);
}

// The path has two axes and three spindles.
TEST(ParamWriter, TakesBackWhatAllSpindlesHave)
{
    Machine machine({.axes = "XZ"});
    Controller& controller = machine.controller;
    controller.set<u32>(0, 16, 4);
    controller.set<u32>(0, 52, 4);
    controller.set<u32>(40, 16, 3);
    controller.set<u32>(91, 0, 3, 1);
    for (const u32 map : {42, 90}) controller.set<i32>(map, 0, 0, 1, 2, -1), controller.set<i32>(map, 32, 3);
    controller.set_parameters({{13700, TWO_WORD | PER_SPINDLE, {10, 20, 30, 40}}});
    const u16 h = machine.handle();
    EXPECT_EQ(read_two_words(h, 13700, 2), (std::vector<i32>{10, 20})) << "there is no more room";
    const std::vector<i32> values = read_two_words(h, 13700, 3);
    EXPECT_EQ(values, (std::vector<i32>{10, 20, 30}));
    const ParamDataRecord record = two_words(13700, ALL, values);
    EXPECT_EQ(cnc_wrparam(h, 4 + 3 * 4, &record), RC_OK);
    EXPECT_EQ(read_two_words(h, 13700, 3), values);
}

// The caller names eight axes; the others keep their values.
TEST(ParamWriter, ElementsWithoutAValueStayAsTheyAre)
{
    const std::vector<i32> ten = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, eight = {10, 20, 30, 40, 50, 60, 70, 80};
    const std::vector<i32> expected = {10, 20, 30, 40, 50, 60, 70, 80, 9, 10};
    i16 (*const writes[])(u16 handle, const std::vector<i32>& values) = {
        [](u16 handle, const std::vector<i32>& values) {
            const ParamDataRecord record = two_words(20, ALL, values);
            return cnc_wrparam(handle, 4 + 4 * 8, &record);
        },
        [](u16 handle, const std::vector<i32>& values) {
            List list;
            list.add(20, PARAM_TYPE_TWO_WORD, ALL, values);
            return cnc_wrparas(handle, list.length(), list.bytes.data());
        },
        [](u16 handle, const std::vector<i32>& values) {
            AsyncParamRecord record{.number = 20, .type = PARAM_TYPE_TWO_WORD, .axis = ALL};
            for (u32 i = 0; i < 96; ++i) record.values[i].value = i < values.size() ? values[i] : 666;
            return cnc_start_async_wrparam(handle, &record);
        },
    };
    for (const auto write : writes) {
        Machine machine({.axes = "XYZABCUVWE"});
        machine.controller.set_parameters({{20, TWO_WORD | PER_AXIS, {ten.begin(), ten.end()}}});
        set_option(machine, LIBOPT_AXIS_LIMIT_8);
        EXPECT_EQ(write(machine.handle(), eight), RC_OK);
        machine.controller.serve();
        set_option(machine, LIBOPT_AXIS_LIMIT_8, 0);
        EXPECT_EQ(read_two_words(machine.handle(), 20, 10), expected);
    }

    // Of the whole controller, callers of path 1 know the first three axes.
    Machine machine;
    machine.controller.set_parameters({{20, TWO_WORD | PER_AXIS, {1, 2, 3, 4, 5}}});
    const ParamDataRecord record = two_words(20, ALL, {10, 20, 30});
    EXPECT_EQ(cnc_wrparam3(machine.handle(), 16, 1, &record), RC_OK);
    EXPECT_EQ(cnc_setpath(machine.handle(), 2), RC_OK);
    EXPECT_EQ(read_two_words(machine.handle(), 20, 2), (std::vector<i32>{4, 5}));
}

TEST(ParamWriter, TheControllerGetsAValueForEachElement)
{
    Machine machine;
    Controller& controller = machine.controller;
    controller.set_parameters({
        {1, WORD, {}},
        {2, WORD | PER_AXIS, {}},
        {3, REAL | PER_AXIS, {}},
        {4, WORD | PER_SPINDLE, {}},
        {5, BIT | PER_PATH, {}},
    });
    controller.set<u32>(2, 4, 0x20);       // Y has four decimals
    controller.set<i32>(264, 0, 4, 1, -1); // the alternative numbering: Z of path 2, then Y
    controller.set<u32>(265, 0, 2);
    controller.answer(0x2017, {});
    machine.handle();

    using Entries = std::vector<std::array<i32, 4>>; // value, decimals, number; then path, type and element
    const std::vector<ValuePair> three = {{7, 5}, {8, -1}, {9, 0}};
    const struct {
        i32 number, axis, type;
        i32 option; // that is on
        Entries expected;
    } cases[] = {
        {1, 0, OWN_TYPE, 0, {{7, 0, 1, 0x0103FF}}},
        {1, ALL, PARAM_WORD, 0, {{7, 0, 1, 0x0102FF}}},
        {2, 3, PARAM_WORD, 0, {{7, 0, 2, 0x010202}}},
        {3, ALL, OWN_TYPE, 0, {{7, 5, 3, 0x010400}, {8, 4, 3, 0x010401}, {9, 0, 3, 0x010402}}},
        {4, ALL, OWN_TYPE, 0, {{7, 0, 4, 0x010300}}},
        {5, 0, PARAM_BIT, 0, {{7, 0, 5, 0x0100FF}}},
        {5, ALL, PARAM_BIT, LIBOPT_PARAM_COMMON, {{7, 0, 5, 0x000000}, {8, 0, 5, 0x000001}}},
        {2, 5, PARAM_WORD, LIBOPT_PARAM_COMMON, {{7, 0, 2, 0x000204}}},
        {3, ALL, OWN_TYPE, LIBOPT_ALT_AXIS_MODE, {{7, 5, 3, 0x000404}, {8, 4, 3, 0x000401}}},
        {4, 1, PARAM_WORD, LIBOPT_ALT_AXIS_MODE, {{7, 0, 4, 0x010200}}},
    };
    for (const auto& [number, axis, type, option, expected] : cases) {
        HandleRecord& record = machine.record();
        if (option) record.options[option] = 1;
        controller.posted.clear();
        EXPECT_EQ(write_params(record, {number, axis, three, type}), RC_OK);
        ASSERT_EQ(controller.posted.size(), 1u);
        EXPECT_EQ((controller.posted[0].data<Entries::value_type>()), expected)
            << number << ", option " << option;
        if (option) record.options[option] = 0;
    }
}

TEST(ParamWriter, RefusesAnAxisThatHasLeftThePath)
{
    Machine machine;
    machine.controller.set_parameters({{2, WORD | PER_AXIS, {}}});
    machine.controller.set<i32>(41, 8, -1); // the third one
    const u16 h = machine.handle();
    const ParamDataRecord third{.number = 2, .axis = 3}, all{.number = 2, .axis = ALL};
    machine.expect(cnc_wrparam(h, 6, &third), "", RC_ATTRIBUTE);
    machine.expect(cnc_wrparam(h, 10, &all), "2017(flags 20, type 6) 0 0 2 " + std::to_string(0x10200) +
                                                 " 0 0 2 " + std::to_string(0x10201));
}

TEST(ParamWriter, RequestsTellWhatIsWritten)
{
    Machine machine;
    machine.controller.set_parameters({{1, BYTE | SETTING, {}}});
    const u16 h = machine.handle();
    const ParamDataRecord record{.number = 1, .axis = 0, .values = {.bytes = {5}}};
    const std::string value = " 5 0 1 " + std::to_string(0x101FF);
    machine.expect(cnc_wrparam(h, 5, &record), "2017(flags 20, type 6)" + value);
    machine.expect(cnc_wrset(h, 5, &record), "2017(flags A0, type 6)" + value);
    machine.record().options[OPTION_WRITE_FLAG] = 1;
    machine.expect(cnc_wrparam(h, 5, &record), "2017(flags 60, type 6)" + value);
    machine.expect(cnc_wrset(h, 5, &record), "2017(flags E0, type 6)" + value);
}

TEST(ParamWriter, RefusesWhatCannotBeWritten)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD, {}}, {2, WORD | PER_AXIS, {}}, {4, WORD | SETTING, {}}});
    const u16 h = machine.handle();
    const struct {
        WriteOne& write;
        i16 number, axis, length, result;
    } cases[] = {
        {cnc_wrparam, 3, 0, 6, RC_NUMBER},     {cnc_wrparam, -1, 0, 6, RC_NUMBER},
        {cnc_wrparam, 30000, 0, 6, RC_NUMBER}, {cnc_wrset, 1, 0, 6, RC_NUMBER},
        {cnc_wrparam, 1, 0, 3, RC_NUMBER},     {cnc_wrparam, 1, 0, 5, RC_LENGTH},
        {cnc_wrparam, 1, 1, 6, RC_ATTRIBUTE},  {cnc_wrparam, 2, 0, 6, RC_ATTRIBUTE},
        {cnc_wrparam, 2, 4, 6, RC_ATTRIBUTE},  {cnc_wrparam, 2, -2, 10, RC_ATTRIBUTE},
    };
    for (const auto& [write, number, axis, length, result] : cases) {
        const ParamDataRecord record{number, axis};
        machine.expect(write(h, length, &record), "", result);
    }
    machine.record().node_work_area->config.param_lock = 1;
    const ParamDataRecord record{1, 0};
    machine.expect(cnc_wrparam(h, 6, &record), "", RC_PROTECTED);
}

// ---- Lists -------------------------------------------------------------------------------------------

TEST(ParamWriter, ListsThatWereReadCanBeWritten)
{
    std::vector<Parameter> parameters = {
        {9000, REAL | PER_AXIS, {1e9, 2e9}}, {9001, BIT, {0x80}}, {9002, BYTE | PER_AXIS, {1, 2, 3}}};
    for (u16 number = 100; number < 140; ++number) parameters.push_back({number, WORD, {number * 1.0}});
    Machine machine;
    machine.controller.set_parameters(parameters);
    const u16 h = machine.handle();
    const auto read = [&](std::vector<std::byte>& list) {
        i16 start = 0, end = 9999, length = list.size();
        EXPECT_EQ(cnc_rdparar(h, &start, ALL, &end, &length, list.data()), RC_OK);
        return length;
    };
    std::vector<std::byte> before(2000), after(2000);
    const i16 length = read(before);
    for (Parameter& parameter : parameters) parameter.values.clear();
    machine.controller.set_parameters(parameters);
    machine.posted();
    EXPECT_EQ(cnc_wrparas(h, length, before.data()), RC_OK);
    ASSERT_EQ(machine.controller.posted.size(), 2u);
    EXPECT_EQ(machine.controller.posted[0].entry.data_length, 32);
    EXPECT_EQ(machine.controller.posted[1].entry.data_length, 8 + 3 + 1 + 3 + 1); // and parameter 9968
    EXPECT_EQ(read(after), length);
    EXPECT_EQ(before, after);
}

TEST(ParamWriter, NothingIsWrittenOfAWrongList)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD, {}}, {2, REAL, {}}});
    const u16 h = machine.handle();
    List list;
    list.add<i16>(1, PARAM_TYPE_WORD, 0, {5});
    list.add<i32>(2, PARAM_TYPE_REAL, 0, {5, 3});
    for (const i16 length : {0, 2, 7, 11, 19})
        machine.expect(cnc_wrparas(h, length, list.bytes.data()), "", RC_LENGTH);

    // Callers that know 8 axes write the digits.
    machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
    machine.expect(cnc_wrparas(h, list.length(), list.bytes.data()), "", RC_ATTRIBUTE);
    List digits;
    digits.add<i32>(2, PARAM_TYPE_TWO_WORD, 0, {5});
    machine.expect(cnc_wrparas(h, digits.length(), digits.bytes.data()),
                   "2017(flags 20, type 6) 5 3 2 " + std::to_string(0x104FF));
    const ParamDataRecord record = two_words(2, 0, {6});
    machine.expect(cnc_wrparam(h, 8, &record), "2017(flags 20, type 6) 6 3 2 " + std::to_string(0x104FF));
}

// The controller judges them.
TEST(ParamWriter, UnknownTypesAreSentWithoutAValue)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD | SETTING, {}}, {2, WORD, {}}});
    machine.controller.answer(0x2017, refused(RC_DATA));
    const u16 h = machine.handle();
    List list;
    list.add<i16>(1, 5, 0, {});
    list.add<i16>(2, PARAM_TYPE_WORD, 0, {7});
    machine.expect(cnc_wrparas(h, list.length(), list.bytes.data()),
                   "2017(flags 20, type 6) 0 0 1 " + std::to_string(0x105FF) + " 7 0 2 " +
                       std::to_string(0x102FF),
                   RC_DATA);
    machine.expect(cnc_wrsets(h, 4, list.bytes.data()),
                   "2017(flags A0, type 6) 0 0 1 " + std::to_string(0x105FF), RC_DATA);
}

TEST(ParamWriter, ListsOfSettingsAndOfTheWholeController)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD | SETTING, {}}, {2, WORD | PER_AXIS, {}}});
    const u16 h = machine.handle();
    List setting, fifth_axis;
    setting.add<i16>(1, PARAM_TYPE_WORD, 0, {5});
    fifth_axis.add<i16>(2, PARAM_TYPE_WORD, 5, {6});
    machine.expect(cnc_wrsets(h, setting.length(), setting.bytes.data()),
                   "2017(flags A0, type 6) 5 0 1 " + std::to_string(0x102FF));
    machine.expect(cnc_wrsets(h, fifth_axis.length(), fifth_axis.bytes.data()), "", RC_NUMBER);
    machine.expect(cnc_wrparas3(h, fifth_axis.length(), 1, fifth_axis.bytes.data()),
                   "2017(flags 20, type 6) 6 0 2 " + std::to_string(0x00204));
    machine.expect(cnc_wrparas(h, fifth_axis.length(), fifth_axis.bytes.data()), "", RC_ATTRIBUTE);
}

// ---- Other forms -------------------------------------------------------------------------------------

TEST(ParamWriter, DoublesWhereTheControllerHasThem)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD, {}}, {2, REAL | PER_AXIS, {}}});
    const u16 h = machine.handle();
    ParamData64Record real{.number = 2, .axis = ALL, .values = {.reals = {{12.5, 1}, {1e12, -1}, {-3, 9}}}};
    machine.expect(cnc_wrparam64(h, 56, 0, &real), "", RC_NO_OPTION);
    machine.record().node_work_area->config.function64_gate = 1;
    machine.expect(cnc_wrparam64(h, 7, 0, &real), "", RC_NUMBER);
    machine.expect(cnc_wrparam64(h, 55, 0, &real), "", RC_LENGTH);
    const auto selector = [](i32 value) { return ' ' + std::to_string(value); };
    machine.expect(cnc_wrparam64(h, 56, 0, &real), "2017(flags 20, type 9) 12.5 1 0 2" + selector(0x10400) +
                                                       " 1000000000000 3 0 2" + selector(0x10401) +
                                                       " -3 9 0 2" + selector(0x10402));
    ParamDataRecord read{};
    EXPECT_EQ(cnc_rdparam(h, 2, 1, 12, &read), RC_OK);
    EXPECT_EQ(read.values.reals[0].value, 1250);

    // Axes keep their standard numbers.
    machine.record().options[LIBOPT_ALT_AXIS_MODE] = 1;
    machine.controller.set<i32>(264, 0, 2, 0, 1);
    machine.controller.set<u32>(265, 0, 3);
    const ParamData64Record first{.number = 2, .axis = 1, .values = {.reals = {{-8.5, 1}}}};
    machine.expect(cnc_wrparam64(h, 24, 0, &first), "2017(flags 20, type 9) -8.5 1 0 2" + selector(0x10400));

    const ParamData64Record word{.number = 1, .axis = 0, .values = {.words = {-7}}};
    machine.expect(cnc_wrparam64(h, 10, 0, &word), "2017(flags 20, type 9) -7 0 0 1" + selector(0x102FF));
    machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
    const ParamData64Record digits{.number = 2, .axis = 3, .values = {.two_words = {-8}}};
    machine.expect(cnc_wrparam64(h, 12, 0, &digits), "2017(flags 20, type 9) -8 3 0 2" + selector(0x10402));
}

// They have the numbers that one series leaves out of its parameters.
TEST(ParamWriter, GuidanceParametersHaveNumbersOfTheirOwn)
{
    Machine machine;
    machine.controller.set_parameters(
        {{600, WORD, {}}, {982, WORD, {}}, {3650, WORD, {}}, {3700, WORD, {}}, {4999, WORD, {}}});
    const u16 h = machine.handle();
    std::ranges::copy(std::string_view("GL"), machine.record().node_work_area->system.model_code);
    const struct {
        i16 number;
        i32 parameter;
    } cases[] = {{0, 982}, {100, 3700}, {1399, 4999}};
    for (const auto& [number, parameter] : cases) {
        const ParamDataRecord record{.number = number, .axis = 0, .values = {.words = {5}}};
        machine.expect(cnc_wrglvnparam(h, 6, 0, &record), "2017(flags 20, type 6) 5 0 " +
                                                              std::to_string(parameter) + ' ' +
                                                              std::to_string(0x102FF));
        const ParamDataRecord as_parameter{static_cast<i16>(parameter), 0};
        machine.expect(cnc_wrparam(h, 6, &as_parameter), "", RC_NUMBER);
    }
    for (const i16 number : {50, -3000, -2618, 1400}) {
        const ParamDataRecord record{number, 0};
        machine.expect(cnc_wrglvnparam(h, 6, 0, &record), "", RC_NUMBER);
    }

    // Those of axes have the numbers of other series' spindles.
    machine.controller.set_parameters(
        {{3805, TWO_WORD | PER_AXIS, {1, 2, 3}}, {4205, TWO_WORD | PER_AXIS, {1, 2, 3}}});
    for (const u16 number : {205, 605}) {
        ParamDataRecord record{};
        EXPECT_EQ(cnc_rdglvnparam(h, number, ALL, 16, 0, &record), RC_OK);
        EXPECT_EQ(record.values.two_words[2], 3) << number;
        EXPECT_EQ(cnc_wrglvnparam(h, 16, 0, &record), RC_OK);
    }
}

TEST(ParamWriter, WritesWithoutWaiting)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD, {}}, {2, REAL | PER_AXIS, {}}});
    const u16 h = machine.handle();
    u16 result = 77, busy = 77;
    EXPECT_EQ(cnc_end_async_wrparam(h, &result), RC_NOT_AVAILABLE);

    const AsyncParamRecord all{
        .number = 2, .type = PARAM_TYPE_REAL, .axis = ALL, .values = {{5, 3}, {6, 3}, {7, -1}}};
    EXPECT_EQ(cnc_start_async_wrparam(h, &all), RC_OK);
    EXPECT_EQ(cnc_async_busy_state(h, &busy), RC_OK);
    EXPECT_EQ(busy, 0);
    EXPECT_EQ(cnc_end_async_wrparam(h, &result), RC_BUSY);
    EXPECT_EQ(cnc_start_async_wrparam(h, &all), RC_BUSY);
    EXPECT_EQ(cnc_async_busy_state(h, &busy), RC_OK);
    EXPECT_EQ(busy, 1);
    machine.controller.serve();
    EXPECT_EQ(cnc_end_async_wrparam(h, &result), RC_OK);
    EXPECT_EQ(result, RC_OK);
    ParamDataRecord read{};
    EXPECT_EQ(cnc_rdparam(h, 2, 3, 12, &read), RC_OK);
    EXPECT_EQ(read.values.reals[0].value, 7);
    machine.posted();

    // The controller judges what the tables don't know.
    const struct {
        u32 number;
        i16 axis, result;
        u32 element;
    } cases[] = {{3, ALL, RC_NUMBER, 0xFF},
                 {30000, 0, RC_NUMBER, 0xFF},
                 {1, 1, RC_ATTRIBUTE, 0},
                 {2, 0, RC_ATTRIBUTE, 0xFF}};
    for (const auto& [number, axis, refusal, element] : cases) {
        const AsyncParamRecord record{
            .number = number, .type = PARAM_TYPE_WORD, .axis = axis, .values = {{5, 0}}};
        EXPECT_EQ(cnc_start_async_wrparam(h, &record), RC_OK);
        machine.controller.serve();
        EXPECT_EQ(cnc_end_async_wrparam(h, &result), RC_OK);
        EXPECT_EQ(static_cast<i16>(result), refusal) << number;
        EXPECT_EQ(machine.controller.posted.back().data<u32>()[3], 0x10200 | element) << number;
    }
    machine.posted();
    for (const i16 axis : {4, -2}) {
        const AsyncParamRecord record{.number = 2, .type = PARAM_TYPE_REAL, .axis = axis};
        machine.expect(cnc_start_async_wrparam(h, &record), "", RC_ATTRIBUTE);
    }
}

TEST(ParamWriter, WritesForAHandleThatCloses)
{
    Machine machine;
    machine.controller.set_parameters({{1, WORD, {}}});
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    const AsyncParamRecord record{.number = 1, .type = PARAM_TYPE_WORD, .axis = 0, .values = {{5, 0}}};
    EXPECT_EQ(cnc_start_async_wrparam(handle, &record), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    ParamDataRecord read{};
    EXPECT_EQ(cnc_rdparam(machine.handle(), 1, 0, 6, &read), RC_OK);
    EXPECT_EQ(read.values.words[0], 5);
}

TEST(ParamWriter, SettingsInStages)
{
    Machine machine;
    machine.controller.answer_unknown({});
    const u16 h = machine.handle();
    std::vector<PresetParamRecord> settings(165, {{1, 2}});
    machine.expect(cnc_preset_prm(h, 1, settings.data()), "2144(1) 01 02 00*10");
    EXPECT_EQ(cnc_preset_prm(h, 165, settings.data()), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.data_length, 165 * 12);
    machine.posted();
    for (const u32 count : {166u, 0x15555556u, 0xFFFFFFFFu}) // 12 times the second one is 8
        machine.expect(cnc_preset_prm(h, count, settings.data()), "", RC_LENGTH);
    machine.expect(cnc_validate_prm(h, 0xFFFF), "2145(65535)");
    machine.expect(cnc_cancel_prm(h, 3), "2146(3)");
}
