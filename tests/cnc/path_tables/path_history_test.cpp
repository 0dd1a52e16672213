#include "cnc/path_tables/path_history.h"

#include <numeric>
#include <utility>

#include <kalep/path_tables.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 DIRECTORY = 244, MAP = 301, INDEXES = 302, DATA = 303;
constexpr u32 INDEX_SIZE = 64, DATA_SIZE = 2000;
constexpr u8 UNTOUCHED = 200;

// Entry 1 leads to record 2, which has two paths. The first one has two axes and two spindles, the second one
// an axis without an item. Each byte of an item tells its place, but for axis 0, whose bytes are 7.
struct PathHistory : testing::Test {
    PathHistory()
    {
        controller.set<u16>(DIRECTORY, 2, 3, 4, DATA_SIZE, INDEX_SIZE);
        controller.set<u32>(DIRECTORY, 16, controller.table(MAP));
        controller.set<u32>(DIRECTORY, 24, controller.table(INDEXES));
        controller.set<u32>(DIRECTORY, 32, controller.table(DATA));
        controller.set<i16>(MAP, 0, -1, 0, 2, 0, 3, 0, 1, 0);
        set_index(0, {0, 0, 2, 16, 40, 20, 0, 0});
        set_index(16, {30, 2, 34, 1});
        set_index(20, {0, 2, 0xFF, 1});
        set_index(32, {0, 1});
        set_index(36, {0xFF});
        set_index(40, {0, 1});
        controller.set<u16>(DATA, at(2), 5);

        const u16 places[] = {100, 20, 200, 100, 400, 100, 600, 40, 700, 200, 1100, 200};
        for (u32 i = 0; i < std::size(places); ++i) controller.set<u16>(DATA, at(10 + 2 * i), places[i]);
        for (const u32 item : {100, 200, 300, 400, 500, 600, 640})
            for (u32 i = 0; i < (item < 200 ? 20 : item < 600 ? 100 : 40); ++i)
                controller.set<u8>(DATA, at(item + i), item == 400 ? 7 : i);
        controller.set<i8>(DATA, at(600 + 25), 1);
        controller.set<i8>(DATA, at(640 + 25), -1);
        EXPECT_EQ(pthis_select_record(context, 1), 0);
    }

    static u32 at(u32 offset) { return 2 * DATA_SIZE + offset; }
    void set_index(u32 offset, std::initializer_list<u8> bytes)
    {
        for (const u8 byte : bytes) controller.set<u8>(INDEXES, 2 * INDEX_SIZE + offset++, byte);
    }

    Machine machine;
    simulator::Controller& controller = machine.controller;
    PthisContext context{.record = &machine.record(), .directory = controller.table(DIRECTORY)};
};

struct Run {
    u8 first, count = 1;
    int step = 1;
};
std::vector<u8> bytes_of(std::initializer_list<Run> runs)
{
    std::vector<u8> bytes;
    for (const Run& run : runs)
        for (int i = 0; i < run.count; ++i) bytes.push_back(static_cast<u8>(run.first + i * run.step));
    return bytes;
}

TEST_F(PathHistory, HasRecordsByTheirEntries)
{
    i32 count = 0;
    EXPECT_EQ(pthis_read_count(context, &count), 0);
    EXPECT_EQ(count, 4);
    const std::pair<i32, i32> cases[] = {{-1, 1}, {4, 1}, {0, 21}, {2, 21}, {3, 22}, {1, 0}};
    for (const auto& [entry, code] : cases) EXPECT_EQ(pthis_select_record(context, entry), code) << entry;
}

TEST_F(PathHistory, ItemsHaveTheirFields)
{
    const struct {
        const char* name;
        std::function<i32()> read;
        std::vector<u8> expected;
    } cases[] = {
        {"general", [&] { return pthis_read_gb(context); },
         bytes_of({{0, 7}, {UNTOUCHED}, {0}, {UNTOUCHED, 3, 0}, {12, 4}, {8}, {0, 3, 0}})},
        {"path", [&] { return pthis_read_pt(context, 1); },
         bytes_of({{0, 8}, {72, 4}, {64, 4}, {78, 4}, {86, 2}, {90}, {0}})},
        {"axis", [&] { return pthis_read_ax(context, 0, 1); },
         bytes_of({{0, 88}, {93, 2}, {96, 2}, {88}, {91}, {98}, {0, 2, 0}})},
        {"spindle", [&] { return pthis_read_sp(context, 0, 0); },
         bytes_of({{0, 48},
                   {64, 8},
                   {0, 4},
                   {12, 4},
                   {4, 8},
                   {16, 4},
                   {76, 4},
                   {82, 2},
                   {20, 5},
                   {30},
                   {1},
                   {26, 2},
                   {88},
                   {91},
                   {0, 3, 0}})},
        {"spindle without axis", [&] { return pthis_read_sp(context, 0, 1); },
         bytes_of({{0, 56, 0},
                   {0, 4},
                   {12, 4},
                   {4, 8},
                   {16, 4},
                   {0, 6, 0},
                   {20, 5},
                   {30},
                   {255},
                   {26, 2},
                   {0, 5, 0}})},
        {"auxiliary", [&] { return pthis_read_aux(context, 1); },
         bytes_of({{8, 56}, {68, 4}, {76, 2}, {82}, {84, 2}, {88}, {0, 6, 0}})},
    };
    for (const auto& [name, read, expected] : cases) {
        SCOPED_TRACE(name);
        std::vector<u8> out(expected.size() + 1, UNTOUCHED);
        pthis_set_output(context, out.data(), expected.size());
        EXPECT_EQ(read(), 0);
        EXPECT_EQ(out.back(), UNTOUCHED);
        out.pop_back();
        EXPECT_EQ(out, expected);

        controller.set<i16>(DATA, at(2), 6);
        EXPECT_EQ(read(), PTHIS_CHANGED);
        controller.set<i16>(DATA, at(2), 5);
    }
}

TEST_F(PathHistory, TellsWhatIsMissing)
{
    u8 out[100];
    pthis_set_output(context, out, sizeof out);
    EXPECT_EQ(pthis_read_pt(context, 2), 2);
    EXPECT_EQ(pthis_read_pt(context, -1), 2);
    EXPECT_EQ(pthis_read_ax(context, 2, 0), 2);
    EXPECT_EQ(pthis_read_ax(context, 0, 2), 3);
    EXPECT_EQ(pthis_read_ax(context, 0, -1), 3);
    EXPECT_EQ(pthis_read_ax(context, 1, 0), 27);
    EXPECT_EQ(pthis_read_sp(context, 1, 0), 26);
    controller.set<u16>(DATA, at(12), 0);
    EXPECT_EQ(pthis_read_gb(context), 23);
    set_index(4, {0, 0, 0, 0});
    EXPECT_EQ(pthis_read_ax(context, 0, 0), 25);
}

TEST_F(PathHistory, LogsEndWithTheLastEntries)
{
    const auto write_log = [&](u32 item, u32 entries) {
        controller.set<i8>(DATA, at(item), entries);
        for (u32 i = 0; i < entries; ++i)
            controller.set<u8>(DATA, at(item + 4 + 3 * i), i + 1, 1, i % 2 ? 0x85 : 0x7F);
    };
    write_log(1300, 40); // of axis 1, which is also that of spindle 0
    write_log(900, 3);   // of path 1
    const struct {
        u32 log;
        i32 first, second;
        u32 room;
        i32 code;
        u32 count, number; // of the first entry
    } cases[] = {
        {1, 0, 1, 10, 0, 10, 256 + 31}, {1, 0, 1, 50, 0, 40, 257}, {2, 0, 0, 10, 0, 10, 256 + 31},
        {3, 1, 0, 10, 0, 3, 257},       {2, 0, 1, 10, 4, 0, 0},    {2, 0, 2, 10, 3, 0, 0},
        {1, 2, 0, 10, 2, 0, 0},         {4, 0, 0, 10, 5, 0, 0},    {1, 0, 1, 0xFFFFFFFF, 6, 0, 0},
        {1, 0, 1, 0, 0, 0, 0},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.log << ": " << expected.first << ", " << expected.second);
        PtHistoryLogEntry entries[50] = {};
        u32 count = expected.room;
        pthis_set_output(context, entries, 0);
        EXPECT_EQ(pthis_read_log(context, expected.log, expected.first, expected.second, &count),
                  expected.code);
        EXPECT_EQ(count, expected.count);
        EXPECT_EQ(entries[0].number, expected.number);
        if (count == 0) continue;
        EXPECT_EQ(entries[0].flag, 0);
        EXPECT_EQ(entries[0].value, -1);
        EXPECT_EQ(entries[1].flag, 1);
        EXPECT_EQ(entries[1].value, 5);
        EXPECT_EQ(entries[count].number, 0);
    }

    PtHistoryLogEntry entry;
    u32 count = 1;
    pthis_set_output(context, &entry, 0);
    controller.set<i16>(DATA, at(2), 6);
    EXPECT_EQ(pthis_read_log(context, 1, 0, 1, &count), PTHIS_LOG_CHANGED);
    controller.set<i8>(DATA, at(1300), -1);
    count = 1;
    EXPECT_EQ(pthis_read_log(context, 1, 0, 1, &count), PTHIS_BAD_LOG);
}

// The functions for callers count from 1.
TEST_F(PathHistory, IsReadByCallers)
{
    const u16 h = machine.handle();
    i32 count = 0;
    EXPECT_EQ(cnc_rdpthis_num(h, &count), RC_OK);
    EXPECT_EQ(count, 4);
    PtHistoryGeneral general;
    EXPECT_EQ(cnc_rdpthis_gb(h, 2, &general), RC_OK);
    EXPECT_EQ(general.bytes[4], 6);
    EXPECT_EQ(general.dword, 0x0F0E0D0Cu);
    EXPECT_EQ(general.byte, 8);
    PtHistoryPath path;
    EXPECT_EQ(cnc_rdpthis_pt(h, 2, 2, &path), RC_OK);
    EXPECT_EQ(path.word2, 0x4F4E);
    EXPECT_EQ(path.bytes[4], 90);
    PtHistoryAxis axis;
    EXPECT_EQ(cnc_rdpthis_ax(h, 2, 1, 2, &axis), RC_OK);
    EXPECT_EQ(axis.words[3], 0x5352);
    EXPECT_EQ(axis.bytes[10], 98);
    PtHistorySpindle spindle;
    EXPECT_EQ(cnc_rdpthis_sp(h, 2, 1, 1, &spindle), RC_OK);
    EXPECT_EQ(spindle.dwords[6], 0x13121110u);
    EXPECT_EQ(spindle.words[2], 0x5352);
    EXPECT_EQ(spindle.bytes[10], 91);
    PtHistoryAuxiliary auxiliary;
    EXPECT_EQ(cnc_rdpthis_aux(h, 2, 2, &auxiliary), RC_OK);
    EXPECT_EQ(auxiliary.words[2], 0x4D4C);
    EXPECT_EQ(auxiliary.bytes[3], 88);
    controller.set<u8>(DATA, at(900), 2, 0, 0, 0, 1, 2, 3, 4, 5, 0x86);
    PtHistoryLogEntry entry;
    u32 logged = 1;
    EXPECT_EQ(cnc_rdpthis_log(h, 2, 3, 2, 0, &logged, &entry), RC_OK);
    EXPECT_EQ(logged, 1u);
    EXPECT_EQ(entry.number, 0x0504);
    EXPECT_EQ(entry.flag, 1);
    EXPECT_EQ(entry.value, 6);

    const auto expect_refusal = [&](i16 result, i16 wanted, u16 detail) {
        EXPECT_EQ(result, wanted);
        EXPECT_EQ(std::exchange(machine.record().detail_error, 99), detail);
    };
    machine.record().detail_error = 99;
    expect_refusal(cnc_rdpthis_gb(h, 0, &general), RC_NUMBER, 1);
    expect_refusal(cnc_rdpthis_pt(h, 2, 0, &path), RC_NUMBER, 2);
    expect_refusal(cnc_rdpthis_ax(h, 2, 1, 3, &axis), RC_NUMBER, 3);
    expect_refusal(cnc_rdpthis_aux(h, 3, 1, &auxiliary), RC_BUSY, 21);
    expect_refusal(cnc_rdpthis_gb(h, 4, &general), RC_BUSY, 22);
    logged = 0xFFFFFFFF;
    expect_refusal(cnc_rdpthis_log(h, 2, 3, 2, 0, &logged, &entry), RC_LENGTH, 99);
    logged = 1;
    expect_refusal(cnc_rdpthis_log(h, 2, 4, 2, 0, &logged, &entry), RC_ATTRIBUTE, 99);
    EXPECT_EQ(logged, 0u);
    controller.set<i8>(DATA, at(900), -1);
    expect_refusal(cnc_rdpthis_log(h, 2, 3, 2, 0, &logged, &entry), RC_NOT_AVAILABLE, 7);
}

TEST(PathHistories, AreAbsentFromSomeControllers)
{
    Machine machine;
    i32 count = 9;
    PtHistoryGeneral general;
    EXPECT_EQ(cnc_rdpthis_num(machine.handle(), &count), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdpthis_gb(machine.handle(), 1, &general), RC_NO_OPTION);
    EXPECT_EQ(count, 9);
}

} // namespace
