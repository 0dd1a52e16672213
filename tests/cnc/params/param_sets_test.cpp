#include "cnc/params/param_sets.h"

#include <kalep/params.h>

#include "support/machine.h"

using namespace kalep;
using namespace simulator;
using test::Machine;

namespace
{

constexpr RecordLayout VALUE = "f64 4*i32"_record;
constexpr i16 ALL = -1;

// The values of the path itself are 77.
struct SetMachine : Machine {
    SetMachine()
    {
        controller.set_parameters({
            {10, WORD, {77}},
            {11, WORD | PER_AXIS, {77}},
            {12, REAL | PER_AXIS, {77e9}},
            {13, BYTE | PER_PATH, {77}},
            {31000, WORD, {77}},
        });
    }
};

TEST(ParamSets, AreAskedForWithTheirSet)
{
    Machine machine;
    std::vector<u32> quads;
    for (u32 i = 0; i < 33; ++i) quads.insert(quads.end(), {100 + i, i, 0xEEEE, 0xEEEE});
    std::vector<ValuePair> values(40, ValuePair{7, 7});
    const ParamSetQuery query{.type = -1, .set = 3, .number = 1320, .axis = 1};

    machine.controller.answer(0x2216, simulator::refused(RC_MODE));
    machine.expect(send_group_param_query(machine.record(), query, values), "2216(32, type 6) -1 3 1320 1",
                   RC_MODE);
    EXPECT_EQ(values[0], (ValuePair{7, 7}));

    machine.controller.answer(0x2216, answer_of(quads));
    machine.expect(send_group_param_query(machine.record(), query, std::span(values).first(2)),
                   "2216(2, type 6) -1 3 1320 1");
    EXPECT_EQ(values[1], (ValuePair{101, 1}));
    EXPECT_EQ(values[2], (ValuePair{7, 7}));
    EXPECT_EQ(send_group_param_query(machine.record(), query, values), RC_OK);
    EXPECT_EQ(values[31], (ValuePair{131, 31}));
    EXPECT_EQ(values[32], (ValuePair{7, 7}));
}

TEST(ParamSets, AreWrittenOneByOne)
{
    Machine machine;
    ParamSetValue value{.value = 12.5, .decimals = 1, .type = 4, .number = 1320, .axis = 2};
    const ParamSetValue answered{.value = 13.5, .decimals = 1, .type = 4, .number = 1320, .axis = 2};
    const auto* bytes = reinterpret_cast<const u8*>(&answered);
    machine.controller.answer(0x2217, answer_of<u8>({bytes, bytes + sizeof answered}));
    machine.expect(send_group_param_record(machine.record(), -3, value), "2217(-3, type 9) 12.5 1 4 1320 2",
                   VALUE);
    EXPECT_EQ(value.value, 13.5);
}

// ---- Values of a set ---------------------------------------------------------------------------------

TEST(ParamSets, AreReadAsTheirFamiliesWantIt)
{
    SetMachine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2216, answer_of<u32>({5, 1, 0, 0, 6, 2, 0, 0, 7, 3, 0, 0}, DATA_QUADS));
    u32 asked = 0;
    machine.controller.on(0x21FD, [&](KernelQueueEntry&) {
        ++asked;
        return answer_of<u32>({4 + asked, asked, 0, 0}, DATA_QUADS);
    });
    const struct {
        decltype(cnc_mcs_rdparam)& read;
        i16 number, axis, length;
        const char* requests;
        std::vector<i16> expected; // words of the record
    } cases[] = {
        {cnc_mcs_rdparam, 10, 0, 6, "2216(1, type 6) 2 3 10 0", {10, 0, 5}},
        {cnc_mcs_rdparam, 11, ALL, 10, "2216(3, type 6) 2 3 11 1", {11, -1, 5, 6, 7}},
        {cnc_mcs_rdparam, 11, 2, 6, "2216(1, type 6) 2 3 11 2", {11, 2, 5}},
        {cnc_mcs_rdparam, 12, 3, 12, "2216(1, type 6) 4 3 12 3", {12, 3, 5, 0, 1, 0}},
        {cnc_s5s_rdparam,
         11,
         ALL,
         10,
         "21FD(type 6) 2 3 11 0; 21FD(type 6) 2 3 11 1; 21FD(type 6) 2 3 11 2",
         {11, -1, 5, 6, 7}},
        {cnc_s5s_rdparam, 11, 2, 6, "21FD(type 6) 2 3 11 2", {11, 2, 5}},
        {cnc_s5s_rdparam, 31000, 0, 6, "21FD(type 6) 2 3 31000 0", {31000, 0, 5}},
    };
    machine.record().node_work_area->config.param_lock = 1; // they don't care
    machine.record().options[LIBOPT_PARAM_COMMON] = 1;
    for (const auto& [read, number, axis, length, requests, expected] : cases) {
        SCOPED_TRACE(number);
        asked = 0;
        std::vector<i16> words(expected.size() + 1, 99);
        ParamDataRecord data;
        std::memcpy(&data, words.data(), 2 * words.size());
        machine.expect(read(h, 3, number, axis, length, &data), requests);
        std::memcpy(words.data(), &data, 2 * words.size());
        EXPECT_EQ(words.back(), 99);
        words.pop_back();
        EXPECT_EQ(words, expected);
    }
}

TEST(ParamSets, NeverShowThePathsOwnValues)
{
    SetMachine machine;
    const u16 h = machine.handle();
    ParamDataRecord data{.values = {.words = {99, 99, 99}}};
    u32 asked = 0;
    machine.controller.on(0x21FD, [&](KernelQueueEntry&) {
        return ++asked == 2 ? refused(RC_MODE) : answer_of<u32>({5}, DATA_WORDS);
    });
    EXPECT_EQ(cnc_s5s_rdparam(h, 1, 11, ALL, 10, &data), RC_MODE);
    EXPECT_EQ(asked, 2u);
    EXPECT_EQ(data.values.words[0], 99);
    for (const auto& [answer, second] : {std::pair(Answer{}, 0), {answer_of<u32>({5, 0, 0, 0, 6}), 6}}) {
        machine.controller.answer(0x2216, answer);
        EXPECT_EQ(cnc_mcs_rdparam(h, 1, 11, ALL, 10, &data), RC_OK);
        EXPECT_EQ(data.values.words[1], second);
        EXPECT_EQ(data.values.words[2], 0);
    }
}

TEST(ParamSets, AreWrittenValueByValue)
{
    SetMachine machine;
    machine.controller.answer_unknown({});
    machine.controller.set<u32>(2, 4, 0x20); // Y has four decimals
    const u16 h = machine.handle();
    ParamDataRecord word{.number = 11, .axis = ALL, .values = {.words = {5, -6, 7}}};
    ParamDataRecord real{.number = 12, .axis = 2, .values = {.reals = {{8, 2}}}};
    machine.expect(cnc_mcs_wrparam(h, 6, 10, &word),
                   "2217(6, type 9) 5 0 2 11 0; 2217(6, type 9) -6 0 2 11 1; 2217(6, type 9) 7 0 2 11 2");
    machine.expect(cnc_s5s_wrparam(h, 10, 12, &real), "21FE(10, type 9) 8 2 4 12 1");
    real.values.reals[0].decimals = -1; // as many as the axis has
    machine.expect(cnc_s5s_wrparam(h, -1, 12, &real), "21FE(1, type 9) 8 4 4 12 1");
    const ParamDataRecord single{.number = 10, .axis = 0, .values = {.words = {9}}};
    machine.expect(cnc_mcs_wrparam(h, -1, 6, &single), "2217(1, type 9) 9 0 2 10 -1");

    // The path's axes in any case; the first failure ends the writing.
    machine.record().options[LIBOPT_PARAM_COMMON] = 1;
    machine.controller.answer(0x2217, refused(RC_MODE));
    machine.expect(cnc_mcs_wrparam(h, 1, 10, &word), "2217(1, type 9) 5 0 2 11 0", RC_MODE);
    machine.record().node_work_area->config.param_lock = 1;
    machine.expect(cnc_mcs_wrparam(h, 1, 10, &word), "", RC_PROTECTED);
}

TEST(ParamSets, RefuseWhatTheyDoNotHave)
{
    SetMachine machine;
    const u16 h = machine.handle();
    ParamDataRecord data{};
    u8 header[103] = {};
    char name[13] = {};
    const struct {
        i16 set, number, axis, result;
    } cases[] = {
        {0, 10, 0, RC_NUMBER},    {11, 10, 0, RC_NUMBER},   {1, 9, 0, RC_NUMBER},     {1, -1, 0, RC_NUMBER},
        {1, 10, 1, RC_ATTRIBUTE}, {1, 11, 0, RC_ATTRIBUTE}, {1, 11, 4, RC_ATTRIBUTE},
    };
    for (const auto& [set, number, axis, result] : cases) {
        SCOPED_TRACE(testing::Message() << set << ' ' << number << ' ' << axis);
        data = {number, axis};
        EXPECT_EQ(cnc_mcs_rdparam(h, set, number, axis, 6, &data), result);
        EXPECT_EQ(cnc_s5s_rdparam(h, set, number, axis, 6, &data), result);
        EXPECT_EQ(cnc_mcs_wrparam(h, set, 6, &data), result);
        EXPECT_EQ(cnc_s5s_wrparam(h, set, 6, &data), result);
    }
    for (const i16 set : {-1, 0, 7}) {
        EXPECT_EQ(cnc_mcs_wractset(h, set), RC_NUMBER);
        EXPECT_EQ(cnc_mcs_rdheader(h, set, header), RC_NUMBER);
        EXPECT_EQ(cnc_mcs_wrheader(h, set, header, 0), RC_NUMBER);
    }
    for (const i16 set : {-1, 0, 11}) {
        EXPECT_EQ(cnc_s5s_wractset(h, set), RC_NUMBER);
        EXPECT_EQ(cnc_s5s_rdname(h, set, name), RC_NUMBER);
        EXPECT_EQ(cnc_s5s_wrname(h, set, "THIRTEEN CHAR"), RC_NUMBER);
    }
    EXPECT_EQ(cnc_mcs_rdparam(h, 7, 10, 0, 6, &data), RC_NUMBER);
    EXPECT_EQ(cnc_s5s_wrname(h, 1, "THIRTEEN CHAR"), RC_LENGTH);
    EXPECT_EQ(machine.posted(), "");
}

// ---- Which parameters they have ----------------------------------------------------------------------

struct Infos {
    Infos(decltype(cnc_mcs_rdparainfo2)& read, u16 handle, i16 start, i16 wanted)
        : count(wanted), result(read(handle, start, &count, &previous, &next, records))
    {
    }
    i16 count;
    u16 previous = 99, next = 99;
    ParamInfo2Record records[100] = {};
    i16 result;
};

TEST(ParamSets, TellWhatTheirParametersAre)
{
    SetMachine machine;
    const u16 h = machine.handle();
    machine.record().node_work_area->config.mcs_counts[2] = 20;
    machine.controller.answer_unknown(answer_of<u32>({0x10005, 0x10006, 12, 13, 10, 10}));

    const Infos three(cnc_mcs_rdparainfo2, h, 7, 3);
    machine.expect(three.result, "2219(7, 3)");
    EXPECT_EQ(three.count, 3);
    EXPECT_EQ(three.previous, 5);
    EXPECT_EQ(three.next, 6);
    EXPECT_EQ(three.records[0].number, 12);
    EXPECT_EQ(three.records[0].type, PARAM_TYPE_REAL);
    EXPECT_EQ(three.records[0].kind, 1);
    EXPECT_EQ(three.records[1].kind, 0) << "one for each path is one for this path";
    EXPECT_EQ(three.records[3].number, 0) << "more than was asked for";

    const Infos all(cnc_mcs_rdparainfo2, h, 7, 100);
    machine.expect(all.result, "2219(7, 20)");
    EXPECT_EQ(all.count, 4);
    machine.record().node_work_area->config.mcs_counts[2] = 200;
    machine.expect(Infos(cnc_mcs_rdparainfo2, h, 7, 100).result, "2219(7, 30)");

    EXPECT_EQ(Infos(cnc_mcs_rdparainfo2, h, 7, -1).result, RC_LENGTH);
    const Infos negative(cnc_s5s_rdparainfo2, h, 7, -1);
    EXPECT_EQ(negative.result, RC_NUMBER);
    EXPECT_EQ(negative.count, 0);
    for (const auto& read : {cnc_mcs_rdparainfo2, cnc_s5s_rdparainfo2}) {
        EXPECT_EQ(Infos(*read, h, 7, 0).result, RC_LENGTH);
        machine.controller.answer_unknown(answer_of<u32>({5, 6, 10, 32000}));
        const Infos unknown(*read, h, 7, 2); // the tables have no such parameter
        EXPECT_EQ(unknown.result, RC_NUMBER);
        EXPECT_EQ(unknown.count, 1);
        machine.controller.answer_unknown(answer_of<u32>({5, 6}));
        const Infos empty(*read, h, 7, 2);
        EXPECT_EQ(empty.result, RC_OK);
        EXPECT_EQ(empty.count, 0);
    }
}

TEST(ParamSets, ListTheirParametersInPieces)
{
    std::vector<Parameter> parameters;
    for (u16 number = 100; number < 145; ++number) parameters.push_back({number, WORD, {}});
    Machine machine;
    machine.controller.set_parameters(parameters);
    const u16 h = machine.handle();
    u32 last = 144;
    machine.controller.on(0x2202, [&](KernelQueueEntry& entry) {
        std::vector<u32> list = {entry.arg1 - 1, 0}; // and up to two more than wanted
        for (u32 number = std::max(entry.arg1, 100u); number <= last && list.size() < entry.arg2 + 4;
             ++number)
            list.push_back(number);
        if (list.size() > 2) list[1] = list.back() + 1;
        return answer_of(list);
    });

    const Infos some(cnc_s5s_rdparainfo2, h, 50, 40);
    machine.expect(some.result, "2202(50, 30); 2202(130, 10)");
    EXPECT_EQ(some.count, 40);
    EXPECT_EQ(some.previous, 49);
    for (i16 i = 0; i < 40; ++i) EXPECT_EQ(some.records[i].number, 100 + i);
    EXPECT_EQ(some.records[40].number, 0);

    last = 129; // the second answer is empty
    const Infos all(cnc_s5s_rdparainfo2, h, 100, 100);
    machine.expect(all.result, "2202(100, 30); 2202(130, 30)");
    EXPECT_EQ(all.count, 30);
    EXPECT_EQ(all.next, 130) << "of the last answer with numbers";
}

// ---- Sets as such ------------------------------------------------------------------------------------

TEST(ParamSets, OneIsActive)
{
    Machine machine;
    machine.controller.answer_unknown(answer_of<u8>({0xFF}));
    const u16 h = machine.handle();
    i16 set = 0;
    machine.expect(cnc_mcs_rdactset(h, &set), "221A()");
    EXPECT_EQ(set, -1);
    machine.expect(cnc_s5s_rdactset(h, &set), "2203()");
    EXPECT_EQ(set, 255);
    machine.expect(cnc_mcs_wractset(h, 6), "221B(6)");
    machine.expect(cnc_s5s_wractset(h, 10), "2204(10)");
}

TEST(ParamSets, HandOutWhatWasAnswered)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown(answer_of<u8>({1, 2, 3}));
    const struct {
        std::function<i16(u8* to)> read;
        const char* request;
        u32 most;
    } cases[] = {
        {[=](u8* to) { return cnc_s5s_rdparanum(h, to); }, "2201()", 1984},
        {[=](u8* to) { return cnc_mcs_rdcompparam(h, to); }, "221E()", 1984},
        {[=](u8* to) { return cnc_mcs_rdheader(h, 6, to); }, "221C(6)", 103},
    };
    for (const auto& [read, request, most] : cases) {
        std::vector<u8> bytes(2000, 99);
        machine.controller.answer_unknown(answer_of<u8>({1, 2, 3}));
        machine.expect(read(bytes.data()), request);
        EXPECT_EQ(std::vector(bytes.begin(), bytes.begin() + 4), (std::vector<u8>{1, 2, 3, 99}));
        machine.controller.answer_unknown(answer_of(std::vector<u8>(1984, 5)));
        machine.expect(read(bytes.data()), request);
        EXPECT_EQ(bytes[most - 1], 5);
        EXPECT_EQ(bytes[most], 99);
    }

    u16(&counted)[3] = machine.record().node_work_area->config.mcs_counts;
    std::ranges::copy(std::vector{7, 8, 9}, counted);
    u16 words[3];
    machine.expect(cnc_mcs_rdparanum(h, words), "");
    EXPECT_EQ(words[2], 9);
    std::vector<u8> header(103, 1);
    machine.expect(cnc_mcs_wrheader(h, 2, header.data(), -3), "221D(2, -3) 01*103");
}

TEST(ParamSets, HaveNames)
{
    Machine machine;
    const u16 h = machine.handle();
    const struct {
        std::string answer, expected;
    } cases[] = {
        {"ROUGH", "ROUGH"},
        {{"ROUGH\0\0\0XYZ", 11}, "ROUGH"},
        {"TWELVE CHARS AND MORE", "TWELVE CHARS"},
        {"", ""},
    };
    for (const auto& [answer, expected] : cases) {
        char name[15];
        std::ranges::fill(name, '#');
        machine.controller.answer(0x21FF, answer_of(std::vector<char>(answer.begin(), answer.end())));
        machine.expect(cnc_s5s_rdname(h, 10, name), "21FF(10)");
        EXPECT_EQ(std::string(name), expected);
        EXPECT_EQ(name[expected.size() + 1], '#');
    }
    machine.controller.answer(0x2200, {});
    machine.expect(cnc_s5s_wrname(h, 1, "TWELVE_CHARS"), "2200(1, type 4) TWELVE_CHARS");
    machine.expect(cnc_s5s_wrname(h, 1, ""), "2200(1)");
}

} // namespace
