#include <gtest/gtest.h>

#include <kalep/kalep.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using namespace simulator;
using test::Machine;

namespace
{

struct List {
    i16 result;
    std::vector<u16> numbers;
    u16 previous, next;
    bool operator==(const List&) const = default;
};
std::ostream& operator<<(std::ostream& out, const List& list)
{
    out << "result " << list.result << ", " << list.previous << " [";
    for (u16 number : list.numbers) out << " " << number;
    return out << " ] " << list.next;
}

List list_infos(u16 handle, decltype(cnc_rdparainfo2)& read, i16 start, i16 room)
{
    List list{};
    std::vector<ParamInfo2Record> records(std::max<i16>(room, 1));
    i16 count = room;
    list.result = read(handle, start, &count, &list.previous, &list.next, records.data());
    for (i16 i = 0; list.result == RC_OK && i < count; ++i) list.numbers.push_back(records[i].number);
    return list;
}

List list_words(u16 handle, decltype(cnc_rdparainfo)& read, i16 start, i16 room)
{
    std::vector<u16> memory(3 + 2 * room);
    auto& list = *reinterpret_cast<ParamInfoRecord*>(memory.data());
    const i16 result = read(handle, start, room, &list);
    List got{result, {}, list.previous, list.next};
    for (u16 i = 0; i < list.count; ++i) got.numbers.push_back(memory[3 + 2 * i]);
    return got;
}

// The same list in both forms.
void expect_list(u16 handle, decltype(cnc_rdparainfo2)& infos, decltype(cnc_rdparainfo)& words, i16 start,
                 i16 room, const List& expected)
{
    SCOPED_TRACE(testing::Message() << room << " from " << start);
    EXPECT_EQ(list_infos(handle, infos, start, room), expected);
    EXPECT_EQ(list_words(handle, words, start, room), expected);
}

} // namespace

TEST(ParamInfo, ListsTheNumbersThatExist)
{
    Machine machine;
    machine.controller.set_parameters(
        {{5, BYTE, {}}, {20, BYTE | SETTING, {}}, {9968, BYTE | SETTING, {}}, {30000, BYTE, {}}});
    machine.controller.set_diagnoses({{5, 1, 0}, {20, 1, 0}, {9968, 1, 0}});
    const u16 handle = machine.handle();
    const struct {
        i16 start, room;
        List expected;
    } cases[] = {
        {0, 10, {RC_OK, {5, 20, 9968}, 9968, 5}}, // the lowest follows the highest
        {0, 3, {RC_OK, {5, 20, 9968}, 9968, 5}},  {0, 2, {RC_OK, {5, 20}, 9968, 9968}},
        {6, 1, {RC_OK, {20}, 5, 9968}},           {9968, 9, {RC_OK, {9968}, 20, 5}},
    };
    for (const auto& [start, room, expected] : cases) {
        expect_list(handle, cnc_rdparainfo2, cnc_rdparainfo, start, room, expected);
        expect_list(handle, cnc_rddiaginfo2, cnc_rddiaginfo, start, room, expected);
    }
    expect_list(handle, cnc_rdsetinfo2, cnc_rdsetinfo, 0, 9, {RC_OK, {20, 9968}, 9968, 20});

    for (const i16 start : {-1, 9969}) {
        EXPECT_EQ(list_infos(handle, cnc_rdparainfo2, start, 1).result, RC_NUMBER) << start;
        EXPECT_EQ(list_words(handle, cnc_rdparainfo, start, 1).result, RC_NUMBER) << start;
        EXPECT_EQ(list_infos(handle, cnc_rddiaginfo2, start, 1).result, RC_NUMBER) << start;
    }
    EXPECT_EQ(list_words(handle, cnc_rdparainfo, 0, 0).result, RC_LENGTH);
    for (const i16 room : {0, -1}) EXPECT_EQ(list_infos(handle, cnc_rddiaginfo2, 0, room).result, RC_LENGTH);
}

TEST(ParamInfo, PassesOverTheNumbersThatOneSeriesLeavesOut)
{
    Machine machine;
    std::vector<Parameter> parameters;
    for (const u16 number : {1, 982, 3650, 3700, 4999, 5001}) parameters.push_back({number, BYTE, {}});
    machine.controller.set_parameters(parameters);
    machine.controller.set_diagnoses(
        {{1, 1, 0}, {399, 1, 0}, {400, 1, 0}, {469, 1, 0}, {725, 1, 0}, {800, 1, 0}, {1502, 1, 0}});
    const u16 handle = machine.handle();
    std::ranges::copy(std::string_view("GL"), machine.record().node_work_area->system.model_code);

    const auto parameter_list = [&](i16 start, i16 room, const List& expected) {
        expect_list(handle, cnc_rdparainfo2, cnc_rdparainfo, start, room, expected);
    };
    parameter_list(0, 9, {RC_OK, {1, 3650, 5001, 9968}, 9968, 1});
    parameter_list(982, 1, {RC_OK, {3650}, 1, 5001});
    parameter_list(3800, 1, {RC_OK, {5001}, 3650, 9968});
    parameter_list(5001, 1, {RC_OK, {5001}, 3650, 9968});

    const auto diagnosis_list = [&](i16 start, i16 room, const List& expected) {
        expect_list(handle, cnc_rddiaginfo2, cnc_rddiaginfo, start, room, expected);
    };
    diagnosis_list(0, 9, {RC_OK, {1, 399, 800}, 800, 1});
    diagnosis_list(2, 1, {RC_OK, {399}, 1, 800});
    diagnosis_list(420, 1, {RC_OK, {800}, 399, 1});
    EXPECT_EQ(list_infos(handle, cnc_rddiaginfo2, 1502, 1).result, RC_NUMBER);
}

TEST(ParamInfo, TellsWhatANumberIs)
{
    Machine machine;
    const auto bit = [](int position) { return 1u << position; };
    machine.controller.set_parameters({
        {10, REAL | PER_AXIS | bit(22) | bit(24) | bit(5) | bit(13) | bit(8), {}},
        {11, TWO_WORD | PER_SPINDLE | SETTING | bit(10), {}},
        {12, BIT | PER_PATH, {}},
        {13, BYTE | PER_GROUP, {}},
    });
    machine.controller.set_diagnoses({{10, 9, 1}, {11, 3, 2}, {12, 8, 0}, {13, 7, 3}});
    machine.controller.set<u32>(68, 28 + 52, 1u << 2 | 1u << 5);
    machine.controller.set<u8>(68, 28 + 49, 6);
    const u16 handle = machine.handle();

    const struct {
        decltype(cnc_rdparainfo2)* infos;
        decltype(cnc_rdparainfo)* words;
        ParamInfo2Record expected; // the kind of parameters of the whole controller
        u16 word;
    } cases[] = {
        {cnc_rdparainfo3,
         cnc_rdparainfo,
         {10, PARAM_TYPE_REAL, 1, 2, 2, 2, 8, 2},
         0x1003 | 0x04 | 0x20 | 0x40},
        {cnc_rdparainfo3,
         cnc_rdparainfo,
         {11, PARAM_TYPE_TWO_WORD, 2, 0, 0, 1, 0, 4},
         3 | 0x104 | 0x10 | 0x80},
        {cnc_rdparainfo3, cnc_rdparainfo, {12, PARAM_TYPE_BITS, 3, 0, 0, 0, 0, 0}, 0},
        {cnc_rdparainfo3, cnc_rdparainfo, {13, PARAM_TYPE_BYTE, 4, 0, 0, 0, 0, 0}, 1},
        {cnc_rdparainfo2, cnc_rdparainfo, {12, PARAM_TYPE_BITS, 0, 0, 0, 0, 0, 0}, 0},
        {cnc_rddiaginfo2, cnc_rddiaginfo, {10, PARAM_TYPE_REAL, 1, 0, 6, 0, 4, 4}, 0x1003 | 0x04},
        {cnc_rddiaginfo2, cnc_rddiaginfo, {11, PARAM_TYPE_WORD, 2, 0, 0, 0, 0, 1}, 2 | 0x104 | 0x10},
        {cnc_rddiaginfo2, cnc_rddiaginfo, {12, 5, 0, 0, 0, 0, 0, 0}, 8}, // another sort of bits
        {cnc_rddiaginfo2, cnc_rddiaginfo, {13, PARAM_TYPE_BITS, 0, 0, 0, 0, 0, 0}, 0},
    };
    for (u32 only_low_bits : {0, 1}) {
        EXPECT_EQ(cnc_setlibopt(handle, LIBOPT_AXIS_LIMIT_8, &only_low_bits, 4), RC_OK);
        for (const auto& [infos, words, expected, word] : cases) {
            SCOPED_TRACE(expected.number);
            ParamInfo2Record info;
            i16 count = 1;
            u16 previous, next;
            EXPECT_EQ(infos(handle, expected.number, &count, &previous, &next, &info), RC_OK);
            EXPECT_EQ(std::memcmp(&info, &expected, sizeof info), 0);
            ParamInfoRecord list;
            EXPECT_EQ(words(handle, expected.number, 1, &list), RC_OK);
            EXPECT_EQ(list.entries[0].attributes, only_low_bits ? word & 0x1FF : word);
        }
    }
}

TEST(ParamInfo, CountsWhatTheControllerHas)
{
    Machine machine;
    machine.controller.set_parameters(
        {{5, BYTE, {}}, {20, BYTE | SETTING, {}}, {21, BYTE | SETTING, {}}, {30000, BYTE, {}}});
    machine.controller.set_diagnoses({{6, 1, 0}, {4900, 1, 0}});
    const u16 handle = machine.handle();
    const struct {
        decltype(cnc_rdparanum)* read;
        ParamNumRecord expected;
        i16 locked;
    } cases[] = {
        {cnc_rdparanum, {5, 9968, 4}, RC_PROTECTED}, // 30000 is out of sight
        {cnc_rdsetnum, {20, 21, 2}, RC_PROTECTED},
        {cnc_rddiagnum, {6, 4900, 2}, RC_OK},
    };
    ParamNumRecord numbers;
    for (const auto& [read, expected, locked] : cases) {
        EXPECT_EQ(read(handle, &numbers), RC_OK);
        EXPECT_EQ(numbers.lowest, expected.lowest);
        EXPECT_EQ(numbers.highest, expected.highest);
        EXPECT_EQ(numbers.count, expected.count);
    }
    machine.record().node_work_area->config.param_lock = 1;
    for (const auto& [read, expected, locked] : cases) EXPECT_EQ(read(handle, &numbers), locked);
    EXPECT_EQ(list_words(handle, cnc_rdparainfo, 0, 1).result, RC_PROTECTED);
    EXPECT_EQ(list_infos(handle, cnc_rdsetinfo2, 0, 1).result, RC_PROTECTED);
    EXPECT_EQ(list_words(handle, cnc_rddiaginfo, 0, 1).result, RC_OK);
}

TEST(ParamInfo, ListsTheNumbersOfTheGuidance)
{
    Machine machine;
    std::vector<Parameter> parameters;
    for (const u16 number : {1, 982, 983, 3650, 3701, 3702, 4999, 5000})
        parameters.push_back({number, BYTE, {}});
    machine.controller.set_parameters(parameters);
    machine.controller.set_diagnoses({{1, 1, 0}, {710, 3, 1}, {712, 1, 0}, {1543, 1, 0}, {1570, 7, 0}});
    const u16 handle = machine.handle();
    const struct {
        decltype(cnc_rdparainfo2)* read;
        i16 start, room;
        List expected;
    } cases[] = {
        {cnc_rdglvnparainfo, 0, 9, {RC_OK, {0, 101, 102, 1399}, 1399, 0}},
        {cnc_rdglvnparainfo, 0, 1, {RC_OK, {0}, 1399, 101}},
        {cnc_rdglvnparainfo, 50, 2, {RC_OK, {101, 102}, 0, 1399}},
        {cnc_rdglvnparainfo, -1, 1, {RC_OK, {101}, 0, 102}},
        {cnc_rdglvnparainfo, 103, 3, {RC_OK, {1399}, 102, 0}},
        {cnc_rdglvndiaginfo, 0, 9, {RC_OK, {0, 1, 2, 3}, 3, 0}},
        {cnc_rdglvndiaginfo, 1, 2, {RC_OK, {1, 2}, 0, 3}},
        {cnc_rdglvndiaginfo, 3, 1, {RC_OK, {3}, 2, 0}},
    };
    for (const auto& [read, start, room, expected] : cases)
        EXPECT_EQ(list_infos(handle, *read, start, room), expected) << start;
    for (const i16 start : {1400, 0x7FFF})
        EXPECT_EQ(list_infos(handle, cnc_rdglvnparainfo, start, 1).result, RC_NUMBER) << start;
    for (const i16 start : {-1, 4})
        EXPECT_EQ(list_infos(handle, cnc_rdglvndiaginfo, start, 1).result, RC_NUMBER) << start;

    ParamInfo2Record info;
    i16 count = 1;
    u16 previous, next;
    EXPECT_EQ(cnc_rdglvndiaginfo(handle, 1, &count, &previous, &next, &info), RC_OK);
    EXPECT_EQ(info.type, PARAM_TYPE_WORD);
    EXPECT_EQ(info.kind, 1);
    machine.controller.set_diagnoses({{710, 3, 1}, {713, 1, 0}, {1570, 7, 0}});
    EXPECT_EQ(list_infos(handle, cnc_rdglvndiaginfo, 1, 2).result, RC_NUMBER) << "there is no 712";
}

TEST(OptionalFunctions, StandInParameters)
{
    Machine machine;
    const u16 handle = machine.handle();
    const struct {
        i16 function;
        u16 parameter;
        u8 mask;
    } cases[] = {{0, 9928, 0x01}, {1, 9932, 0x40}, {2, 9922, 0x80}, {3, 9930, 0x01}, {4, 9933, 0x08},
                 {5, 9945, 0x02}, {6, 9945, 0x10}, {7, 9927, 0x02}, {8, 9943, 0x10}};
    for (const auto& [function, parameter, mask] : cases) {
        machine.controller.set_parameters({{parameter, BIT, {double(mask)}}});
        EXPECT_EQ(cnc_rdoptfuncinfo(handle, function), RC_OK) << function;
        machine.controller.set_parameters({{parameter, BIT, {double(0xFF - mask)}}});
        EXPECT_EQ(cnc_rdoptfuncinfo(handle, function), RC_NO_OPTION) << function;
    }
    EXPECT_EQ(cnc_rdoptfuncinfo(handle, 0), RC_NO_OPTION) << "there is no such parameter";
    for (const i16 function : {-1, 9}) EXPECT_EQ(cnc_rdoptfuncinfo(handle, function), RC_ATTRIBUTE);
    machine.record().node_work_area->config.param_lock = 1;
    EXPECT_EQ(cnc_rdoptfuncinfo(handle, 0), RC_PROTECTED);
}
