#include <cmath>
#include <cstring>
#include <string>
#include <vector>

#include <kalep/kalep.h>

#include "cnc/macros/values.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using namespace simulator;
using test::Machine;
using Doubles = std::vector<f64>;

// A record with room for any range.
struct Range {
    alignas(MacroRangeRecord) std::byte memory[8 + 8 * 1000] = {};

    MacroRangeRecord& operator*() { return *reinterpret_cast<MacroRangeRecord*>(memory); }
    MacroRangeRecord* operator->() { return &**this; }
    MacroRangeRecord* get() { return &**this; }
    MacroEntry& operator[](u32 index) { return reinterpret_cast<MacroEntry*>(memory + 8)[index]; }
};

// The numbers that the requests of a command named, from the first to the last of each.
std::vector<std::pair<u32, u32>> asked(Machine& machine, u16 command)
{
    std::vector<std::pair<u32, u32>> numbers;
    for (const Posted& posted : machine.controller.posted)
        if (posted.entry.command == command) numbers.emplace_back(posted.entry.arg1, posted.entry.arg2);
    return numbers;
}

void make_w_type(Machine& machine)
{
    std::memcpy(machine.record().node_work_area->path_rows[0].type_letters, " W", 2);
}

} // namespace

TEST(CustomMacros, ReadBackAsTheyWereWritten)
{
    Machine machine;
    const u16 handle = machine.handle();
    const std::pair<MacroValue, MacroValue> values[] = {
        {{15, 1}, {150000000, 8}}, {{-999999999, 3}, {-999999999, 3}}, {{0, -1}, {0, -1}}, // empty
        {{0, 1}, {0, 0}},          {{12, -5}, {120000000, 2}},
    };
    for (const auto& [written, read] : values) {
        MacroRecord macro{};
        EXPECT_EQ(cnc_wrmacro(handle, 500, 10, written.value, written.decimals), RC_OK);
        EXPECT_EQ(cnc_rdmacro(handle, 500, 10, &macro), RC_OK);
        EXPECT_EQ(macro.number, 500);
        EXPECT_EQ((MacroValue{macro.value, macro.decimals}), read) << written.value;
    }
    EXPECT_EQ(cnc_wrmacro(handle, 500, 10, 1000000000, 0), RC_DATA);
    EXPECT_EQ(cnc_wrmacro(handle, 500, 9, 0, 0), RC_LENGTH);
    EXPECT_EQ(cnc_rdmacro(handle, 500, 9, nullptr), RC_LENGTH);
    EXPECT_EQ(cnc_rdmacro(handle, 500, 10, nullptr), RC_DATA);
}

TEST(CustomMacros, RangesTakeSeveralRequests)
{
    Machine machine;
    const u16 handle = machine.handle();
    Range range;
    range->first = 500;
    range->last = 930;
    for (u32 i = 0; i <= 430; ++i) range[i] = {static_cast<i32>(i + 1), 0, 0};
    EXPECT_EQ(cnc_wrmacror(handle, 8 * 431 + 5, range.get()), RC_LENGTH); // the first 384 are written
    EXPECT_EQ(cnc_wrmacror(handle, 8 * 431 + 6, range.get()), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().data<MacroValue>().size(), 15u);
    EXPECT_EQ(machine.controller.posted.back().entry.flags & 0x40, 0);

    Range read;
    read[431] = {77, 77, 77};
    EXPECT_EQ(cnc_rdmacror(handle, 500, 930, 8 * 431 + 5, read.get()), RC_LENGTH);
    EXPECT_EQ(read->last, 0);
    EXPECT_EQ(cnc_rdmacror(handle, 500, 930, 8 * 431 + 6, read.get()), RC_OK);
    EXPECT_EQ(read->first, 500);
    EXPECT_EQ(read->last, 930);
    for (const u32 i : {0, 31, 32, 383, 384, 430})
        EXPECT_EQ(read[i].value * std::pow(10.0, -read[i].decimals), i + 1) << i;
    EXPECT_EQ(read[431].value, 77);

    const u32 option = 1;
    EXPECT_EQ(cnc_setlibopt(handle, OPTION_WRITE_FLAG, &option, 4), RC_OK);
    EXPECT_EQ(cnc_wrmacro(handle, 500, 10, 1, 0), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.flags & 0x40, 0x40);
}

TEST(CustomMacros, EndWhereThereAreNoMore)
{
    struct Case {
        u32 code;
        i16 first, last;
        i16 result, end;
    };
    const Case cases[] = {
        {1, 1, 200, RC_OK, 33},          {1, 34, 40, RC_NUMBER, 0},       {1, 190, 300, RC_OK, 199},
        {1, 200, 300, RC_NUMBER, 0},     {1, 990, 1000, RC_OK, 999},      {0, 100, 499, RC_OK, 149},
        {0, 150, 160, RC_NUMBER, 0},     {0, 500, 999, RC_OK, 549},       {3, 100, 150, RC_OK, 150},
        {1, 300, 200, RC_NUMBER, 0},     {1, 5000, 5001, RC_NUMBER, 0},   {1, 4800, 4810, RC_NUMBER, 0},
        {7, 4815, 4825, RC_SYSTEM, 0},   {0xFFFF, 100, 1, RC_NUMBER, 0},  {0xFFFF, 100, 100, RC_NO_OPTION, 0},
        {1, 13000, 13001, RC_NUMBER, 0}, {1, 13000, 13000, RC_OK, 13000}, {1, -5, -5, RC_NUMBER, 0},
    };
    for (const Case& c : cases) {
        Machine machine;
        machine.controller.answer(0x0017, answer_of<u32>({c.code}));
        machine.controller.answer(0x1006, answer_of<u32>({0, 1}, DATA_PAIRS));
        if (c.first == -5) machine.controller.answer(0x1006, {.status = 4});
        Range range;
        EXPECT_EQ(cnc_rdmacror(machine.handle(), c.first, c.last, sizeof range.memory, range.get()), c.result)
            << c.code << ": " << c.first;
        EXPECT_EQ(range->last, c.end) << c.code << ": " << c.first;
    }
}

// A write that the path ends early goes on with the number that follows, or not at all.
TEST(CustomMacros, AreNotWrittenWhereTheyDoNotExist)
{
    Machine machine;
    machine.controller.answer(0x0017, answer_of<u32>({0}));
    const u16 handle = machine.handle();
    Range range;
    range->first = 100;
    range->last = 499;
    for (u32 i = 0; i < 400; ++i) range[i].value = i + 1;
    EXPECT_EQ(cnc_wrmacror(handle, 8 * 400 + 6, range.get()), RC_OK);
    EXPECT_EQ(asked(machine, 0x2008), (std::vector<std::pair<u32, u32>>{{100, 131}, {132, 149}}));

    range->first = range->last = 5;
    EXPECT_EQ(cnc_wrmacror(handle, 14, range.get()), RC_NUMBER);
    make_w_type(machine);
    EXPECT_EQ(cnc_wrmacror(handle, 14, range.get()), RC_OK);
    EXPECT_EQ(cnc_wrmacror(handle, 13, range.get()), RC_LENGTH);
    EXPECT_EQ(cnc_wrmacror(handle, 7, range.get()), RC_LENGTH);
}

TEST(CustomMacros, AreNotWrittenWhereTheControllerRefuses)
{
    Machine machine;
    machine.controller.on(0x2008, [](const KernelQueueEntry& entry) {
        return entry.arg1 < 884 ? Answer{} : refused(RC_NUMBER);
    });
    Range range;
    range->first = 500;
    range->last = 899; // the second piece begins at #884
    EXPECT_EQ(cnc_wrmacror(machine.handle(), 8 * 400 + 6, range.get()), RC_NUMBER);
    range->last = 883;
    EXPECT_EQ(cnc_wrmacror(machine.handle(), 8 * 400 + 6, range.get()), RC_OK);
}

TEST(CustomMacros, AreExchangedAsMantissas)
{
    Machine machine;
    const u16 handle = machine.handle();
    EXPECT_EQ(cnc_setmactype(handle, 1), RC_OK);
    MacroRecord macro{};
    EXPECT_EQ(cnc_wrmacro(handle, 100, 10, 0x60000000, 30), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().data<MacroValue>(), (std::vector<MacroValue>{{150000000, 8}}));
    EXPECT_EQ(cnc_rdmacro(handle, 100, 10, &macro), RC_OK);
    EXPECT_NEAR(std::ldexp(macro.value, -macro.decimals), 1.5, 1e-8);
    EXPECT_EQ(cnc_wrmacro(handle, 100, 10, 0, -1), RC_OK);
    EXPECT_EQ(cnc_rdmacro(handle, 100, 10, &macro), RC_OK);
    EXPECT_EQ(macro.value, 0);
    EXPECT_EQ(macro.decimals, -1);
}

TEST(CustomMacros, OfTheBackgroundNeedTheirFeature)
{
    Machine machine;
    const u16 handle = machine.handle();
    MacroRecord macro{};
    machine.controller.answer(0x10CD, answer_of<u32>({0, 1}, DATA_PAIRS));
    machine.controller.answer(0x216B, {});
    EXPECT_EQ(cnc_rdmacro_bg(handle, 100, 10, &macro), RC_NO_OPTION);
    EXPECT_EQ(cnc_wrmacro_bg(handle, 100, 10, 0, 1), RC_NO_OPTION);
    machine.record().node_work_area->config.bg_macro_enabled = 1;
    EXPECT_EQ(cnc_rdmacro_bg(handle, 100, 10, &macro), RC_OK);
    EXPECT_EQ(macro.decimals, -1);
    EXPECT_EQ(cnc_wrmacro_bg(handle, 100, 10, 0, 1), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().data<MacroValue>(), (std::vector<MacroValue>{{0, 0}}));
}

TEST(MacroDoubles, ReadBackAsTheyWereWritten)
{
    Machine machine;
    const u16 handle = machine.handle();
    Doubles written(70), read(81, -1);
    for (u32 i = 0; i < written.size(); ++i) written[i] = i / 4.0;
    u32 count = 70;
    EXPECT_EQ(cnc_wrmacror2(handle, 930, &count, written.data()), RC_OK);
    EXPECT_EQ(count, 70u);
    EXPECT_EQ(asked(machine, 0x208D), (std::vector<std::pair<u32, u32>>{{930, 961}, {962, 993}, {994, 999}}));
    count = 80;
    EXPECT_EQ(cnc_rdmacror2(handle, 930, &count, read.data()), RC_OK);
    ASSERT_EQ(count, 70u);
    EXPECT_EQ(read[70], -1);
    read.resize(70);
    EXPECT_EQ(read, written);

    count = 0;
    EXPECT_EQ(cnc_rdmacror2(handle, 930, &count, read.data()), RC_LENGTH);
    EXPECT_EQ(cnc_wrmacror2(handle, 930, &count, read.data()), RC_LENGTH);
}

TEST(MacroDoubles, AreAskedForWhereTheyAreNotInMemory)
{
    Machine machine;
    machine.controller.set_parameters({{11369, BYTE, {0x10}}});
    machine.controller.set<u32>(298, 0, 1, 3000);
    machine.controller.set<f64>(299, 0, 6.5);
    machine.controller.on(0x106C, [](const KernelQueueEntry& entry) -> Answer {
        Doubles values;
        for (u32 number = entry.arg1; number <= entry.arg2 && number % 10'000'000 < 2040; ++number)
            values.push_back(number);
        return values.empty() ? Answer{.status = 4} : answer_of(values);
    });
    const u16 handle = machine.handle();
    const struct {
        u32 start, count;
        i16 result;
        u32 read;
        int requests;
        u8 flags;
    } cases[] = {
        {2000, 100, RC_OK, 40, 2, 0x80}, // the second answer is short
        {2008, 40, RC_OK, 32, 2, 0x80},  // there is none
        {20'000'100, 2, RC_OK, 2, 1, 0x80}, {2040, 2, RC_NUMBER, 0, 1, 0x80},
        {3000, 1, RC_OK, 1, 0, 0}, // this one is in memory
    };
    for (const auto& c : cases) {
        machine.controller.posted.clear();
        Doubles values(c.count);
        u32 count = c.count;
        EXPECT_EQ(cnc_rdmacror2(handle, c.start, &count, values.data()), c.result) << c.start;
        EXPECT_EQ(count, c.read) << c.start;
        EXPECT_EQ(machine.controller.count(0x106C), c.requests) << c.start;
        if (count > 0) {
            EXPECT_EQ(values[0], c.start == 3000 ? 6.5 : c.start);
        }
        if (c.requests > 0) {
            EXPECT_EQ(machine.controller.posted.back().entry.flags, c.flags) << c.start;
        }
    }
}

TEST(MacroDoubles, OfTheOtherLocalVariablesAreProtected)
{
    Machine machine;
    machine.controller.set_parameters({{24306, BYTE, {0x08}}});
    const CncAddress values = machine.controller.table(250);
    machine.controller.set<u32>(259, 4, values);
    machine.controller.write<f64>(values, 2.25);
    u32 count = 1;
    f64 value = 1;
    EXPECT_EQ(cnc_wrmacror2(machine.handle(), 1, &count, &value), RC_PROTECTED);
    EXPECT_EQ(cnc_rdmacror2(machine.handle(), 1, &count, &value), RC_OK);
    EXPECT_EQ(value, 2.25);
    EXPECT_EQ(cnc_wrmacror2(machine.handle(), 100, &count, &value), RC_OK);
}

// ---- Names -------------------------------------------------------------------------------------------

namespace
{

constexpr u32 NAMES = 251; // a table that the library doesn't know: names lie there

void give_names(Machine& machine, u16 short_size)
{
    machine.controller.set<u16>(154, 0, short_size);
    machine.controller.set<u32>(154, 8, machine.controller.table(NAMES));
    const u32 size = short_size ? short_size : 32;
    machine.controller.set_text(NAMES, 0, "FIRST");
    machine.controller.set_text(NAMES, size * 49, "LAST");
}

} // namespace

TEST(MacroNames, ComeWithTheValues)
{
    Machine machine;
    give_names(machine, 0);
    u32 count = 61;
    std::vector<MacroName32Record> macros(62);
    macros[61].value = -1;
    const f64 written = 8.5;
    u32 one = 1;
    EXPECT_EQ(cnc_wrmacror2(machine.handle(), 549, &one, &written), RC_OK);
    EXPECT_EQ(cnc_rdmacror3(machine.handle(), 500, &count, macros.data()), RC_OK);
    EXPECT_EQ(count, 61u);
    EXPECT_STREQ(macros[0].name, "FIRST");
    EXPECT_STREQ(macros[49].name, "LAST");
    EXPECT_EQ(macros[49].value, 8.5);
    EXPECT_STREQ(macros[50].name, "");
    EXPECT_EQ(macros[61].value, -1);

    count = 100; // three steps, the last of which finds nothing
    std::vector<MacroName64Record> wide(100);
    EXPECT_EQ(cnc_rdmacror4(machine.handle(), 950, &count, wide.data()), RC_OK);
    EXPECT_EQ(count, 50u);
    count = 80;
    EXPECT_EQ(cnc_rdmacror4(machine.handle(), 150, &count, wide.data()), RC_OK);
    EXPECT_EQ(count, 50u);
    count = 0;
    EXPECT_EQ(cnc_rdmacror4(machine.handle(), 150, &count, wide.data()), RC_LENGTH);
}

TEST(MacroNames, AreAskedForWhereTheControllerHasATable)
{
    Machine machine;
    machine.controller.set_parameters({{9847, BYTE, {0x02}}});
    machine.controller.on(0x227E, [](const KernelQueueEntry& entry) -> Answer {
        if (entry.arg1 > 100) return {.status = 4}; // names of the first request only
        const u32 size = entry.arg3 ? 64 : 32;
        std::vector<char> names((entry.arg2 - entry.arg1 + 1) * size);
        for (u32 i = 0; i < names.size(); i += size) names[i] = 'A' + i / size;
        return answer_of(names, DATA_BYTES_4);
    });
    std::vector<MacroName64Record> macros(40);
    u32 count = 40;
    EXPECT_EQ(cnc_rdmacror4(machine.handle(), 100, &count, macros.data()), RC_OK);
    EXPECT_EQ(count, 40u);
    EXPECT_EQ(asked(machine, 0x227E), (std::vector<std::pair<u32, u32>>{{100, 130}, {131, 139}}));
    EXPECT_STREQ(macros[2].name, "C");
    EXPECT_STREQ(macros[31].name, "");
}

TEST(MacroNames, MayBeShort)
{
    Machine machine;
    give_names(machine, 9);
    machine.controller.set_text(NAMES, 9 * 40, "12345678X");
    std::vector<MacroShortNameRecord> macros(51);
    const auto read = [&](u32 start, u32 count) {
        const i16 result = cnc_rdmacror2_name(machine.handle(), start, &count, macros.data());
        return std::pair(result, count);
    };
    macros[0].reserved[0] = 'R';
    EXPECT_EQ(cnc_wrmacro(machine.handle(), 540, 10, 25, 1), RC_OK);
    EXPECT_EQ(read(540, 10), (std::pair<i16, u32>{RC_OK, 10}));
    EXPECT_EQ(macros[0].value, 2.5);
    EXPECT_STREQ(macros[0].name, "12345678");
    EXPECT_EQ(macros[0].reserved[0], 'R');
    EXPECT_STREQ(macros[9].name, "LAST");
    for (const auto& [start, count] :
         std::vector<std::pair<u32, u32>>{{545, 10}, {500, 51}, {499, 2}, {500, 0}})
        EXPECT_EQ(read(start, count), (std::pair<i16, u32>{RC_NUMBER, 0})) << start;
    machine.controller.set<u16>(154, 0, 0);
    EXPECT_EQ(read(500, 1), (std::pair<i16, u32>{RC_NO_OPTION, 0}));
}

TEST(MacroNames, TellTheNumber)
{
    Machine machine;
    give_names(machine, 0);
    machine.controller.on(0x112C, [](const KernelQueueEntry& entry) -> Answer {
        if (entry.data[1] != std::byte{'O'}) return {.status = 9, .detail = 3};
        return answer_of<u16>({7000, 0, static_cast<u16>(entry.arg1)}, DATA_BYTES_4);
    });
    machine.controller.answer(0x2281, answer_of<u32>({777}));
    struct Found {
        i16 result;
        u32 number;
        u16 attribute;
        u16 detail;
        bool operator==(const Found&) const = default;
    };
    const auto find = [&](const char* name) {
        Found found{};
        found.result = cnc_rdmacronum(machine.handle(), name, 4, &found.number, &found.attribute);
        DetailErrorRecord detail;
        cnc_getdtailerr(machine.handle(), &detail);
        if (found.result == RC_DATA) found.detail = detail.error;
        return found;
    };
    EXPECT_EQ(find("LAST"), (Found{RC_OK, 549, 0xFFFF, 0}));
    EXPECT_EQ(find("LAS"), (Found{RC_DATA, 0, 0, 1}));
    EXPECT_EQ(find(""), (Found{RC_DATA, 0, 0, 1}));
    EXPECT_EQ(find("_ONE"), (Found{RC_OK, 7000, 4, 0}));
    EXPECT_EQ(find("_X"), (Found{RC_DATA, 0, 0, 3}));
    EXPECT_EQ(find("_123456789"), (Found{RC_LENGTH, 0, 0, 0}));
    EXPECT_EQ(find("123456789"), (Found{RC_LENGTH, 0, 0, 0}));
    machine.record().node_work_area->paths[0].macro_name_table = 1;
    EXPECT_EQ(find("ANY"), (Found{RC_OK, 777, 0xFFFF, 0}));
    EXPECT_EQ(machine.controller.posted.back().data<char>().size(), 32u);
    machine.controller.answer(0x2281, {.status = 9});
    EXPECT_EQ(find("ANY"), (Found{RC_DATA, 0, 0, 1}));
}

// ---- What there is -----------------------------------------------------------------------------------

TEST(MacroInfo, TellsTheCodeOfTheCommonVariables)
{
    const struct {
        u32 code;
        double param_6022;
        u8 ext_a, ext_b;
        bool newest, w_type;
        u16 commons;
    } cases[] = {
        {1, 0, 0, 0, false, false, 1},    {1, 0x10, 0, 0, false, false, 7}, {1, 0x10, 1, 0, true, false, 13},
        {1, 0x10, 1, 1, true, false, 25}, {1, 0, 1, 1, true, false, 19},    {1, 0, 1, 1, false, false, 1},
        {1, 0x90, 1, 1, true, false, 1},  {3, 0, 0, 0, false, false, 2},    {5, 0, 0, 0, false, true, 1},
    };
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.answer(0x0017, answer_of<u32>({c.code}));
        machine.controller.set_parameters({{6022, BYTE, {c.param_6022}}});
        if (c.newest) machine.controller.table(341);
        if (c.code == 3) machine.controller.set_text(0, 48, "K8");
        machine.handle();
        NodeConfig& config = machine.record().node_work_area->config;
        config.macro_ext_a = c.ext_a;
        config.macro_ext_b = c.ext_b;
        if (c.w_type) make_w_type(machine);
        MacroInfoRecord info{};
        EXPECT_EQ(cnc_rdmacroinfo(machine.handle(), &info), RC_OK);
        EXPECT_EQ(info.locals, 33);
        EXPECT_EQ(info.commons, c.commons) << &c - cases;
    }
    Machine machine;
    machine.controller.answer(0x0017, answer_of<u32>({0xFFFF}));
    MacroInfoRecord info;
    EXPECT_EQ(cnc_rdmacroinfo(machine.handle(), &info), RC_NO_OPTION);
}

TEST(MacroInfo, ReadsTheLocalVariablesOfACallLevel)
{
    Machine machine;
    Controller& controller = machine.controller;
    const u16 handle = machine.handle();
    f64 values[33];
    u16 level = 0;
    EXPECT_EQ(cnc_rdmacrolclevel(handle, &level), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdmacrolcval(handle, 1, 1, 2, values), RC_NO_OPTION);

    constexpr u32 VALUES = 250, STRIDE = 12;
    controller.set<u8>(132, 0, 2);
    controller.set<u32>(132, 4, controller.table(VALUES));
    controller.set<u32>(133, 0, 0x100, STRIDE, 4, 2);
    const u32 level_9 = 0x100 + STRIDE * (33 * 2 + 4); // #5
    controller.set<f64>(VALUES, level_9 + 4, 250);
    controller.set<u8>(VALUES, level_9 + 2, 2);
    EXPECT_EQ(cnc_rdmacrolclevel(handle, &level), RC_OK);
    EXPECT_EQ(level, 2);
    values[3] = 77;
    EXPECT_EQ(cnc_rdmacrolcval(handle, 9, 4, 6, values), RC_OK);
    EXPECT_EQ(Doubles(values, values + 4), (Doubles{0, 2.5, 0, 77}));
    controller.set<u8>(148, 12, 1); // the kernel writes there
    EXPECT_EQ(cnc_rdmacrolcval(handle, 9, 4, 6, values), RC_SYSTEM);
    EXPECT_EQ(cnc_rdmacrolcval(handle, 8, 4, 6, values), RC_OK);

    EXPECT_EQ(cnc_rdmacrolcval(handle, 11, 1, 2, values), RC_NUMBER);
    EXPECT_EQ(cnc_rdmacrolcval(handle, 1, 0, 2, values), RC_NUMBER);
    EXPECT_EQ(cnc_rdmacrolcval(handle, 1, 3, 2, values), RC_NUMBER);
    EXPECT_EQ(cnc_rdmacrolcval(handle, 1, 1, 34, values), RC_NUMBER);
}

} // namespace kalep
