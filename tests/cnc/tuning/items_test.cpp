#include <random>

#include <kalep/tuning.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 ALL = 0xFF;

using Words = std::vector<u32>;

// Sends them in segments of 7 bytes, most of which end within a word.
simulator::Handler items(const Words& words)
{
    return [=, sent = 0u](KernelQueueEntry& entry) mutable -> std::optional<simulator::Answer> {
        if (stream_state(entry) == StreamState::not_yet) {
            sent = 0;
            entry.ring_read = entry.ring_write = 0;
            entry.stream_state = 1;
        }
        const std::span rest = std::as_bytes(std::span(words)).subspan(sent);
        sent += stream_ring_write(entry, rest.first(std::min<u32>(rest.size(), 7)));
        if (sent < words.size() * sizeof(u32)) return {};
        stream_mark_end(entry);
        return simulator::Answer{};
    };
}

// An item with one unit that has so many values.
Words with_values(u32 number, u32 type, u32 count)
{
    Words words = {number, ALL, count, 1, type, 9, 1};
    words.resize(words.size() + count * (type == 4 ? 3 : 2), 44);
    return words;
}

// Records that nobody has filled yet.
template <typename Item>
std::vector<Item> untouched(u32 count)
{
    std::vector<Item> records(count);
    std::memset(records.data(), 0xA5, count * sizeof(Item));
    return records;
}
template <typename Item>
bool is_untouched(const Item& record)
{
    return std::memcmp(&record, untouched<Item>(1).data(), sizeof record) == 0;
}

std::vector<RctItem> wanted(std::initializer_list<std::pair<u16, u8>> numbers_and_units)
{
    std::vector<RctItem> wanted = untouched<RctItem>(numbers_and_units.size());
    RctItem* item = wanted.data();
    for (const auto& [number, unit] : numbers_and_units) {
        item->number = number;
        item->option = 0xFE;
        item++->unit = unit;
    }
    return wanted;
}

} // namespace

TEST(CuttingItems, HaveValuesOfFiveTypes)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x2256, items({
                                      7, ALL, 3, 1, 2, 0x10055, 1, 0x1000A, 11,    20, 21, 30,    31, //
                                      8, ALL, 2, 2, 4, 9,       1, 1,       2,     3,  4,  5,     6,
                                      0, 9,   4, 0, 1, 3,       9, 1,       70000, 12,                //
                                      7, ALL, 2, 3, 1, 9,       0, 0x100,   2,     40, 41, 0x1FF, 43, //
                                      2, 0,   1, 1, 0, 9,       1, 50,      51,                       //
                                  }));
    std::vector<RctItem> all = wanted({{7, ALL}, {8, ALL}, {9, 4}, {7, ALL}, {2, 0}});
    machine.expect(cnc_rct_rdItem(h, all.size(), all.data()),
                   "2256(5) 7 -2 -1 8 -2 -1 9 -2 4 7 -2 -1 2 -2 0");

    EXPECT_EQ(all[0].type, 2);
    EXPECT_EQ(all[0].word, 0x55);
    EXPECT_EQ(all[0].units[0].flag, 1);
    EXPECT_EQ(all[0].units[0].word, 31u); // of the last value
    EXPECT_EQ(Words(all[0].units[0].values.words, all[0].units[0].values.words + 4),
              (Words{10, 20, 30, 0xA5A5}));
    EXPECT_TRUE(is_untouched(all[0].units[1]));

    const u32(&pairs)[96][2] = all[1].units[0].values.pairs;
    EXPECT_EQ((Words{pairs[0][0], pairs[0][1], pairs[1][0], pairs[1][1]}), (Words{1, 2, 4, 5}));
    EXPECT_EQ(all[1].units[0].word, 6u);
    EXPECT_EQ(all[1].units[1].flag, 0);

    EXPECT_EQ(all[2].units[4].values.two_words[0], 70000u);
    EXPECT_TRUE(is_untouched(all[2].units[0]));

    const auto flag = [](const RctUnit& unit) { return unit.flag; };
    std::vector<u8> flags(4);
    std::transform(all[3].units, all[3].units + 4, flags.begin(), flag);
    EXPECT_EQ(flags, (std::vector<u8>{0, 0, 2, 0xA5}));
    EXPECT_EQ(all[3].units[2].values.bytes[0], 40);
    EXPECT_EQ(all[3].units[2].values.bytes[1], 0xFF);
    EXPECT_EQ(all[3].units[2].word, 43u);
    EXPECT_EQ(all[4].units[0].values.bytes[0], 50);
}

// The first of two items is good in every case. What comes before the second one, and what is wrong with it?
TEST(CuttingItems, ThatCannotBeHeldEndTheReading)
{
    const Words first = {7, ALL, 1, 1, 3, 9, 1, 33, 0};
    const struct {
        Words sent;
        i16 result;
        bool fills_second;
        u8 unit = ALL; // of the second one
    } cases[] = {
        {{8, ALL, 1, 1, 3, 9, 1, 44, 0}, RC_OK, true},
        {{8, ALL, 1, 1, 3, 9, 1, 44, 0, 7, 7, 7}, RC_OK, true}, // nobody asked for that
        {{}, RC_OK, false},
        {{6, 8, ALL, 1, 1, 3, 9, 1, 44, 0}, RC_DATA, true},
        {{8, 2, ALL, 1, 1, 3, 9, 1, 44, 0}, RC_DATA, true},
        {{6}, RC_DATA, false},
        {{8}, RC_DATA, false},
        {{8, ALL, 2, 1, 3, 9, 1, 44, 0, 45}, RC_DATA, false},
        {{8, ALL, 1, 7, 3, 9, 0, 0, 0, 0, 0, 0, 0}, RC_DATA, false},
        {{8, ALL, 0x80, 1, 3, 9, 1, 44, 0}, RC_DATA, false},
        {{8, ALL, 1, 0xFF, 3, 9, 1, 44, 0}, RC_DATA, false},
        {with_values(8, 3, 127), RC_OK, true},
        {with_values(8, 4, 96), RC_OK, true},
        {with_values(8, 4, 97), RC_DATA, false},
        {{8, 5, 1, 1, 3, 9, 1, 44, 0}, RC_OK, true, 5},
        {{8, 5, 1, 6, 3, 9, 1, 44, 0}, RC_OK, true, 5}, // the last of 6
        {{8, 6, 1, 1, 3, 9, 1, 44, 0}, RC_DATA, false, 6},
    };
    Machine machine;
    const u16 h = machine.handle();
    for (const auto& c : cases) {
        Words sent = first;
        sent.insert(sent.end(), c.sent.begin(), c.sent.end());
        machine.controller.on(0x2256, items(sent));
        std::vector<RctItem> both = wanted({{7, ALL}, {8, c.unit}});
        EXPECT_EQ(cnc_rct_rdItem(h, 2, both.data()), c.result) << testing::PrintToString(c.sent);
        EXPECT_EQ(both[0].units[0].values.two_words[0], 33u);
        const u32 unit = c.unit == 5 ? 5 : 0;
        EXPECT_EQ(both[1].units[unit].values.two_words[0], c.fills_second ? 44 : 0xA5A5A5A5)
            << testing::PrintToString(c.sent);
    }
}

TEST(CuttingItems, AreOnlyAskedForAsFarAsARequestGoes)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<RctItem> all = untouched<RctItem>(166);
    machine.expect(cnc_rct_rdItem(h, 166, all.data()), "", RC_LENGTH);
    machine.controller.answer(0x2256, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rct_rdItem(h, 165, all.data()), RC_MODE);
    EXPECT_EQ(machine.controller.posted.back().entry.data_length, 3 * 165);
}

TEST(CuttingItems, AreWrittenOneByOne)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2257, {});
    std::vector<RctItem> all = wanted({{1, 0}, {2, 1}, {3, 2}, {4, 3}, {5, 5}, {6, 0}});
    u8 type = 0;
    for (RctItem& item : all) {
        item.type = type++;
        item.units[item.unit].values.pairs[0][0] = 0x8000FFFE;
        item.units[item.unit].values.pairs[0][1] = 77;
    }
    machine.expect(cnc_rct_wrItem(h, all.size(), all.data()),
                   "2257(1) 1 0 -2 0 -2; 2257(1) 2 1 -2 1 -2; 2257(1) 3 2 -2 2 -2; "
                   "2257(1) 4 3 -2 3 -2147418114; 2257(1) 5 5 -2 4 -2147418114 77; 2257(1) 6 0 -2 5");

    machine.controller.on(0x2257, [](const KernelQueueEntry& entry) {
        return entry.data[0] == std::byte{2} ? simulator::refused(RC_PROTECTED) : simulator::Answer{};
    });
    machine.expect(cnc_rct_wrItem(h, all.size(), all.data()), "2257(1) 1 0 -2 0 -2; 2257(1) 2 1 -2 1 -2",
                   RC_PROTECTED);
    for (const u8 unit : {u8{6}, u8{ALL}}) {
        all.back().unit = unit;
        machine.expect(cnc_rct_wrItem(h, all.size(), all.data()), "", RC_DATA);
    }
}

TEST(SurfaceItems, HaveARecordForEachUnit)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x22BD, items({
                                      7, 0xFE, 1, 2, 3, 70000, 1, 10, 11, 2,  20, 21,          //
                                      8, 0xFE, 2, 3, 4, 9,     0, 0,  1,  1,  2,  3,  4, 5, 6, //
                                      9, 0xFE, 2, 0, 0, 9,     1, 30, 31, 40, 41,              //
                                  }));
    std::vector<FssItem> units = untouched<FssItem>(7);
    const u16 numbers[] = {7, 8, 9};
    machine.expect(cnc_fss_rditem(h, 3, numbers, -2, 5, units.data()), "22BD(3) 7 8 9 -2 5");
    const struct {
        u8 type;
        u32 item_word;
        u8 flag;
        Words values, words;
    } expected[] = {
        {3, 70000, 1, {10}, {11}},         //
        {3, 70000, 2, {20}, {21}},         //
        {4, 9, 0, {}, {}},                 //
        {4, 9, 0, {}, {}},                 //
        {4, 9, 1, {1, 2, 4, 5}, {3, 6}},   //
        {0, 9, 1, {0xA5A5281E}, {31, 41}}, // two bytes
    };
    const FssItem* unit = units.data();
    for (auto [type, item_word, flag, values, words] : expected) {
        EXPECT_EQ(unit->type, type);
        EXPECT_EQ(unit->item_word, item_word);
        EXPECT_EQ(unit->flag, flag);
        values.push_back(0xA5A5A5A5);
        words.push_back(0xA5A5A5A5);
        EXPECT_EQ(Words(unit->values.two_words, unit->values.two_words + values.size()), values);
        EXPECT_EQ(Words(unit->words, unit->words + words.size()), words);
        ++unit;
    }
    EXPECT_TRUE(is_untouched(*unit));

    for (const auto& [count, result] : {std::pair(96, RC_OK), {97, RC_DATA}}) {
        machine.controller.on(0x22BD, items(with_values(7, 2, count)));
        EXPECT_EQ(cnc_fss_rditem(h, 1, numbers, -1, 0, units.data()), result) << count;
    }
    machine.posted();
    for (const u16 count : {0, 495})
        machine.expect(cnc_fss_rditem(h, count, numbers, 0, 0, units.data()), "", RC_LENGTH);
}

// Streams that look nearly right, in all sizes and types, to records that end where they must.
TEST(TuningItems, NeverGoBeyondTheirRecords)
{
    constexpr u32 ITEMS = 3, UNITS = 6;
    std::minstd_rand chance;
    const auto any_of = [&](std::initializer_list<u32> words) {
        return words.begin()[chance() % words.size()];
    };
    Machine machine;
    const u16 h = machine.handle();
    int filled = 0, refused = 0;
    for (int times = 0; times < 300; ++times) {
        Words sent;
        for (u32 item = 1; item <= ITEMS; ++item) {
            const u32 values = any_of({0, 1, 96, 97, 127, 128, 255}),
                      type = any_of({0, 1, 2, 3, 4, 5, 7, 12});
            const u32 units = any_of({0, 1, 2, 6, 6, 6, 7, 127, 128, 255});
            for (const u32 word : {item, ALL, values, units, type, 0u}) sent.push_back(word);
            for (u32 unit = 0; unit < units; ++unit) {
                sent.push_back(any_of({0, 1}));
                if (sent.back())
                    sent.resize(sent.size() + std::max(values, 1u) * (type % 8 == 4 ? 3 : 2), ~0u);
            }
        }
        sent.resize(sent.size() - any_of({0, 0, 1}));
        const auto in_large_segments = simulator::stream_of(
            std::string(reinterpret_cast<const char*>(sent.data()), sent.size() * sizeof(u32)));
        for (const u16 command : {0x2256, 0x22BD}) machine.controller.on(command, in_large_segments);

        std::vector<RctItem> cutting = wanted({{1, ALL}, {2, ALL}, {3, ALL}, {4, ALL}});
        const std::vector<RctItem> before = cutting;
        const i16 result = cnc_rct_rdItem(h, ITEMS, cutting.data());
        ++(result == RC_OK ? filled : refused);
        EXPECT_TRUE(result == RC_OK || result == RC_DATA) << result;
        EXPECT_EQ(std::memcmp(&cutting[ITEMS], &before[ITEMS], sizeof(RctItem)), 0);

        std::vector<FssItem> surfaces = untouched<FssItem>(ITEMS * UNITS + 1);
        const u16 numbers[] = {1, 2, 3};
        cnc_fss_rditem(h, ITEMS, numbers, -1, 0, surfaces.data());
        EXPECT_TRUE(is_untouched(surfaces.back()));
    }
    EXPECT_GT(filled, 0);
    EXPECT_GT(refused, 0);
}

TEST(SurfaceItems, AreWrittenTogether)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x22BE, {});
    std::vector<FssItem> records(83);
    std::vector<u16> numbers(83, 9);
    const u8 types[] = {1, 2, 3, 4, 5, 10, 12, 13, 14, 15};
    for (u32 i = 0; i < std::size(types); ++i) {
        records[i].type = types[i];
        records[i].values.pairs[0][0] = 0x8000FFFE;
        records[i].values.pairs[0][1] = 77;
    }
    machine.expect(cnc_fss_writem(h, std::size(types), numbers.data(), -1, 5, records.data()),
                   "22BE(9) 9 -1 5 1 -2 9 -1 5 2 -2 9 -1 5 3 -2147418114 9 -1 5 4 -2147418114 77 9 -1 5 5 "
                   "9 -1 5 10 -2 9 -1 5 12 -2 9 -1 5 13 -2147418114 9 -1 5 14 -2147418114 77 9 -1 5 15");
    for (const u16 count : {0, 83})
        machine.expect(cnc_fss_writem(h, count, numbers.data(), 0, 0, records.data()), "", RC_LENGTH);
    for (FssItem& record : records) record.type = 4;
    EXPECT_EQ(cnc_fss_writem(h, 82, numbers.data(), 0, 0, records.data()), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.data_length, 82 * 6);
}
