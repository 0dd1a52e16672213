#include "pmc/signals/ranges.h"

#include <array>
#include <numeric>

#include "support/machine.h"
#include "support/system.h"

namespace kalep::test
{
namespace
{

// R0 to R1499 hold their numbers.
struct PmcRanges : testing::Test {
    PmcRanges()
    {
        pmc.areas[4].letter_start = 100;
        pmc.areas[4].size = 32;
        pmc.publish();
        for (u32 i = 0; i < 32; ++i) pmc.write<u8>(r(100 + i), 100 + i);
        handle = machine.handle();
    }
    SimulatorAddress r(u32 byte) const { return pmc.area(0, 'R').address + byte - 100; }
    void protect(u16 attribute)
    {
        const_cast<PmcAreaEntry&>(machine.record().pmc_node_area->paths[0].areas[4]).attribute = attribute;
    }

    Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    u16 handle;
};

// A range with room for 16 bytes.
struct Record {
    PmcRangeRecord range;
    u8 more[8];

    const u8* bytes() const { return range.data.bytes; }
};

TEST_F(PmcRanges, AreReadInWholeValues)
{
    const struct {
        u16 type, first, last, room;
        i16 result;
        int bytes;
    } cases[] = {
        {PMC_BYTES, 100, 104, 5, RC_OK, 5},     {PMC_WORDS, 100, 102, 16, RC_OK, 2},
        {PMC_LONGS, 101, 108, 8, RC_OK, 8},     {PMC_REALS, 100, 107, 8, RC_OK, 8},
        {PMC_DOUBLES, 100, 115, 16, RC_OK, 16}, {PMC_LONGS, 100, 102, 16, RC_OK, 0},
        {PMC_BYTES, 131, 131, 1, RC_OK, 1},     {PMC_BYTES, 131, 132, 16, RC_NUMBER, 0},
        {PMC_BYTES, 99, 100, 16, RC_NUMBER, 0}, {PMC_BYTES, 101, 100, 16, RC_NUMBER, 0},
        {PMC_BYTES, 100, 100, 0, RC_LENGTH, 0}, {PMC_WORDS, 100, 102, 2, RC_LENGTH, 0},
        {3, 100, 100, 16, RC_ATTRIBUTE, 0},     {6, 100, 100, 16, RC_ATTRIBUTE, 0},
    };
    for (const auto& [type, first, last, room, result, bytes] : cases) {
        SCOPED_TRACE(testing::Message() << type << ' ' << first << ' ' << last);
        Record read{};
        EXPECT_EQ(pmc_rdpmcrng(handle, PMC_R, type, first, last, 8 + room, &read.range), result);
        std::array<u8, 16> wanted{};
        std::iota(wanted.begin(), wanted.begin() + bytes, static_cast<u8>(first));
        EXPECT_TRUE(std::equal(wanted.begin(), wanted.end(), read.bytes()));
        EXPECT_EQ(read.range.last, last) << "the head is written in any case";
    }
    Record read{};
    EXPECT_EQ(pmc_rdpmcrng(handle, PMC_R, 0, 100, 100, 7, &read.range), RC_LENGTH);
    EXPECT_EQ(read.range.first, 0);
    EXPECT_EQ(pmc_rdpmcrng(handle, PMC_Z, 0, 0, 0, 9, &read.range), RC_ATTRIBUTE) << "a path without Z";
    EXPECT_EQ(pmc_rdpmcrng(handle, 14, 0, 0, 0, 9, &read.range), RC_ATTRIBUTE);

    machine.record().pmc_handle_area->path = 1;
    EXPECT_EQ(pmc_rdpmcrng(handle, PMC_R, 0, 100, 100, 9, &read.range), RC_NOT_AVAILABLE);
}

TEST_F(PmcRanges, ThatWrapAreRefused)
{
    std::array<std::byte, 16> data{};
    const auto read = [&](i32 first, i32 last) {
        return pmc_rdpmcrng_impl(machine.record(), {PMC_R, PMC_BYTES, first, last}, data);
    };
    EXPECT_EQ(read(-0x7FFFFFFF - 1, 0x7FFFFFFF), RC_LENGTH); // 2^32 bytes
    EXPECT_EQ(read(-4, 3), RC_NUMBER);
    EXPECT_EQ(read(0x7FFFFFF8, 0x7FFFFFFF), RC_NUMBER);
    EXPECT_EQ(data, (std::array<std::byte, 16>{}));
}

TEST_F(PmcRanges, AreWrittenWhereTheirAreaAllowsIt)
{
    const struct {
        u16 attribute;
        bool usual, extended;
    } cases[] = {{0, true, true},      {0x80, false, false}, {0x90, true, true},
                 {0x180, false, true}, {0x100, true, true},  {0x10, true, true}};
    Record written{{PMC_R, PMC_WORDS, 102, 106, {}}, {}}; // of the last word only a half
    u8 value = 0;
    const auto writes = [&](auto write) {
        std::ranges::fill(written.range.data.bytes, ++value);
        const i16 result = write();
        const bool changed = pmc.read<u8>(r(102)) == value;
        EXPECT_EQ(result, changed ? RC_OK : RC_ATTRIBUTE);
        EXPECT_EQ(pmc.read<u8>(r(105)) == value, changed);
        EXPECT_EQ(pmc.read<u8>(r(106)), 106);
        return changed;
    };
    const std::span data = std::as_bytes(std::span(written.range.data.bytes));
    for (const auto& [attribute, usual, extended] : cases) {
        SCOPED_TRACE(attribute);
        protect(attribute);
        EXPECT_EQ(writes([&] { return pmc_wrpmcrng(handle, 16, &written.range); }), usual);
        EXPECT_EQ(writes([&] { return pmc_wrpmcrng2(handle, 16, &written.range); }), extended);
        EXPECT_TRUE(writes([&] {
            return pmc_wrpmcrng_impl(machine.record(), {PMC_R, PMC_WORDS, 102, 106}, data,
                                     PmcWriteClass::any);
        }));
    }
    protect(0);
    const std::pair<u16, i16> lengths[] = {{7, RC_LENGTH}, {8, RC_LENGTH}, {12, RC_LENGTH}, {13, RC_OK}};
    for (const auto& [length, result] : lengths)
        EXPECT_EQ(pmc_wrpmcrng(handle, length, &written.range), result);
    written.range.last = 132;
    EXPECT_EQ(pmc_wrpmcrng(handle, 16 + 8, &written.range), RC_LENGTH);
}

// ---- Several ranges ----------------------------------------------------------------------------------

TEST_F(PmcRanges, OfAListAreConvertedToBigEndian)
{
    const struct {
        i16 type, big_endian;
        std::array<u8, 8> bytes;
    } cases[] = {
        {PMC_BYTES, 1, {100, 101, 102, 103, 104, 105, 106, 107}},
        {PMC_WORDS, 1, {101, 100, 103, 102, 105, 104, 107, 106}},
        {PMC_LONGS, 1, {103, 102, 101, 100, 107, 106, 105, 104}},
        {PMC_LONGS, 0, {100, 101, 102, 103, 104, 105, 106, 107}},
        {PMC_WORDS, 2, {100, 101, 102, 103, 104, 105, 106, 107}},
    };
    for (const auto& [type, big_endian, bytes] : cases) {
        std::array<u8, 8> read{};
        std::array<u8, 8> written = bytes;
        PmcRangeItem items[] = {
            {.area = PMC_R,
             .type = type,
             .first = 100,
             .length = 8,
             .big_endian = big_endian,
             .data = read.data()},
            {.write = 1,
             .area = PMC_R,
             .type = type,
             .first = 112,
             .length = 8,
             .big_endian = big_endian,
             .data = written.data()},
        };
        EXPECT_EQ(pmc_rdwrpmcrng(handle, 2, items), RC_OK);
        EXPECT_EQ(items[0].result, RC_OK);
        EXPECT_EQ(items[1].result, RC_OK);
        EXPECT_EQ(read, bytes);
        EXPECT_EQ(written, bytes) << "the caller's data stay";
        for (u32 i = 0; i < 8; ++i) EXPECT_EQ(pmc.read<u8>(r(112 + i)), 100 + i);
    }
}

TEST_F(PmcRanges, OfAListFailOneByOne)
{
    std::array<u8, 8> data{1, 2, 3, 4, 5, 6, 7, 8};
    const PmcRangeItem good{.area = PMC_R, .first = 100, .length = 4, .big_endian = 1, .data = data.data()};
    const auto but = [&](auto change) {
        PmcRangeItem item = good;
        change(item);
        return item;
    };
    const std::pair<PmcRangeItem, i16> cases[] = {
        {but([](PmcRangeItem& item) { item.write = 2; }), RC_DATA},
        {but([](PmcRangeItem& item) { item.type = 4; }), RC_ATTRIBUTE},
        {but([](PmcRangeItem& item) { item.type = -1; }), RC_ATTRIBUTE},
        {but([](PmcRangeItem& item) { item.first = 102; }), RC_NUMBER},
        {but([](PmcRangeItem& item) { item.length = 3; }), RC_LENGTH},
        {but([](PmcRangeItem& item) { item.length = -4; }), RC_LENGTH},
        {but([](PmcRangeItem& item) { item.data = nullptr; }), RC_DATA},
        {but([](PmcRangeItem& item) { item.length = 0; }), RC_NUMBER},
        {but([](PmcRangeItem& item) { item.first = item.length = 0; }), RC_NUMBER},
        {but([](PmcRangeItem& item) { item.first = 132, item.type = PMC_LONGS; }), RC_NUMBER},
        {but([](PmcRangeItem& item) { item.first = 65532, item.length = 8; }), RC_NUMBER},
    };
    for (const auto& [bad, result] : cases) {
        PmcRangeItem items[] = {bad, good};
        data = {1, 2, 3, 4, 5, 6, 7, 8};
        items[1].data = data.data() + 4;
        EXPECT_EQ(pmc_rdwrpmcrng(handle, 2, items), RC_OK);
        EXPECT_EQ(items[0].result, result) << bad.first << ' ' << bad.length;
        EXPECT_EQ(items[1].result, RC_OK);
        EXPECT_EQ(data, (std::array<u8, 8>{1, 2, 3, 4, 100, 101, 102, 103}));
    }
    std::vector<PmcRangeItem> many(33, good);
    machine.record().pmc_handle_area->detail1 = 7; // of an earlier command
    for (const i16 count : {-1, 0, 33}) EXPECT_EQ(pmc_rdwrpmcrng(handle, count, many.data()), RC_NUMBER);
    EXPECT_EQ(machine.record().pmc_handle_area->detail1, 0);
    EXPECT_EQ(pmc_rdwrpmcrng(handle, 32, many.data()), RC_OK);
}

TEST_F(PmcRanges, OfAListShareTheirRoom)
{
    std::vector<u8> data(3000, 1);
    const auto results = [&](i16 write, std::initializer_list<i16> lengths) {
        std::vector<PmcRangeItem> items;
        for (const i16 length : lengths)
            items.push_back({.write = write, .area = PMC_D, .length = length, .data = data.data()});
        EXPECT_EQ(pmc_rdwrpmcrng(handle, static_cast<i16>(items.size()), items.data()), RC_OK);
        std::vector<i16> results;
        for (const PmcRangeItem& item : items) results.push_back(item.result);
        return results;
    };
    using Results = std::vector<i16>;
    EXPECT_EQ(results(0, {720, 720, 720, 720, 4}), (Results{0, 0, 0, RC_NOT_READY, RC_NOT_READY}));
    EXPECT_EQ(results(0, {2876}), (Results{0}));
    EXPECT_EQ(results(0, {2880}), (Results{RC_NOT_READY}));
    std::ranges::fill(data, 1);
    EXPECT_EQ(results(1, {2852}), (Results{0}));
    EXPECT_EQ(results(1, {2856}), (Results{RC_NOT_READY}));
    EXPECT_EQ(pmc.read<u8>(pmc.area(0, 'D').address + 2851), 1);
}

// ---- Areas -------------------------------------------------------------------------------------------

TEST_F(PmcRanges, LieInAreasThatAreListed)
{
    PmcInfoRecord info;
    EXPECT_EQ(pmc_rdpmcinfo(handle, 0xFFFF, &info), RC_OK);
    ASSERT_EQ(info.count, 11);
    protect(0x180);
    EXPECT_EQ(pmc_rdpmcinfo(handle, PMC_R, &info), RC_OK);
    ASSERT_EQ(info.count, 1);
    EXPECT_EQ(info.areas[0].letter, 'R');
    EXPECT_EQ(info.areas[0].attribute, PMC_PROTECTED);
    EXPECT_EQ(info.areas[0].first, 100);
    EXPECT_EQ(info.areas[0].last, 131);
    EXPECT_EQ(pmc_rdpmcinfo(handle, 14, &info), RC_ATTRIBUTE);

    u32 count = 0;
    EXPECT_EQ(pmc_get_number_of_address_entries(handle, &count), RC_OK);
    EXPECT_EQ(count, 11u);
    PmcAddressEntryRecord entries[3]{};
    EXPECT_EQ(pmc_get_address_entry(handle, 4, 2, entries), RC_OK);
    EXPECT_EQ(entries[0].letter, 'R');
    EXPECT_EQ(entries[0].attribute, 0x180);
    EXPECT_EQ(entries[0].first, 100u);
    EXPECT_EQ(entries[0].size, 32u);
    EXPECT_EQ(entries[1].letter, 'A');
    EXPECT_EQ(entries[2].letter, 0);
    const struct {
        i32 first, count;
        i16 result;
    } cases[] = {{0, 0, RC_OK},      {11, 0, RC_OK},     {11, 1, RC_NUMBER},
                 {-1, 1, RC_NUMBER}, {0, -1, RC_NUMBER}, {1, 0x7FFFFFFF, RC_NUMBER}};
    for (const auto& [first, count, result] : cases)
        EXPECT_EQ(pmc_get_address_entry(handle, first, count, entries), result) << first << ' ' << count;
}

TEST(PmcAreas, AreToldAsFarAsRangesReach)
{
    Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    std::ranges::find(pmc.areas, 'D', &PmcAreaEntry::letter)->size = 100000;
    pmc.publish();
    PmcInfoRecord info;
    EXPECT_EQ(pmc_rdpmcinfo(machine.handle(), PMC_D, &info), RC_OK);
    EXPECT_EQ(info.areas[0].last, 0xFFFF);
}

TEST_F(PmcRanges, LieInAreasThatAreFoundByUnitType)
{
    PmcAreaEntry area{};
    PmcAddressRecord address{};
    EXPECT_EQ(pmc_get_pmc_address_map(handle, 1, 'R', 131, &area), RC_OK);
    EXPECT_EQ(area.address, r(100));
    EXPECT_EQ(pmc_rdpmcaddr(handle, 1, 'R', 131, &address), RC_OK);
    EXPECT_EQ(address.first, 100u);
    EXPECT_EQ(address.size, 32u);
    const struct {
        u16 unit_type, letter;
        u32 byte;
        i16 result;
    } cases[] = {{2, 'R', 100, RC_NOT_AVAILABLE},
                 {1, 0, 0, RC_ATTRIBUTE},
                 {1, 'r', 100, RC_ATTRIBUTE},
                 {1, 'R', 132, RC_NUMBER}};
    for (const auto& [unit_type, letter, byte, result] : cases) {
        EXPECT_EQ(pmc_get_pmc_address_map(handle, unit_type, letter, byte, &area), result);
        EXPECT_EQ(pmc_rdpmcaddr(handle, unit_type, letter, byte, &address), result);
    }
    EXPECT_EQ(address.first, 100u) << "kept";
}

// ---- Signals of the CNC ------------------------------------------------------------------------------

TEST_F(PmcRanges, OfTheCncHaveTheirOwnFunctions)
{
    const SimulatorAddress tables = pmc.item(pmc.node_directory, 3).address;
    const SimulatorAddress into = pmc.item(tables, 2).address, out_of = pmc.item(tables, 3).address;
    pmc.write<u8>(out_of + 60, 1, 2, 3, 4);
    std::array<u8, 4> signals{};
    EXPECT_EQ(pmc_read_cnc_dido(handle, 2, 1, 60, 4, signals.data()), RC_OK);
    EXPECT_EQ(signals, (std::array<u8, 4>{1, 2, 3, 4}));
    EXPECT_EQ(pmc_write_cnc_dido(handle, 2, 0, 5, 3, signals.data()), RC_OK);
    EXPECT_EQ(pmc.read<u32>(into + 5), 0x030201u);

    const struct {
        u16 path, direction;
        i32 first, length;
        i16 read, write;
    } cases[] = {
        {0, 0, 0, 1, RC_PATH, RC_PATH},           {16, 0, 0, 1, RC_PATH, RC_PATH},
        {3, 0, 0, 1, RC_PATH, RC_PATH}, // which has no signals
        {3, 1, 0, 1, RC_PATH, RC_ATTRIBUTE},      {2, 1, 0, 1, RC_OK, RC_ATTRIBUTE},
        {2, 2, 0, 1, RC_ATTRIBUTE, RC_ATTRIBUTE}, {2, 0, 0, -1, RC_LENGTH, RC_LENGTH},
        {2, 0, -1, 1, RC_NUMBER, RC_NUMBER},      {2, 0, 256, 0, RC_NUMBER, RC_NUMBER},
        {2, 0, 255, 2, RC_NUMBER, RC_NUMBER},     {2, 0, 1, 0x7FFFFFFF, RC_NUMBER, RC_NUMBER},
    };
    for (const auto& [path, direction, first, length, read, write] : cases) {
        SCOPED_TRACE(testing::Message() << path << ' ' << direction << ' ' << first << ' ' << length);
        EXPECT_EQ(pmc_read_cnc_dido(handle, path, direction, first, length, signals.data()), read);
        EXPECT_EQ(pmc_write_cnc_dido(handle, path, direction, first, length, signals.data()), write);
    }
}

// The controller changes them between any two instructions of ours.
TEST_F(PmcRanges, OfTheCncAreWholeValuesForAnyBuffer)
{
    const SimulatorAddress tables = pmc.item(pmc.node_directory, 3).address;
    std::array<u32, 64> codes{};
    alignas(16) u8 signals[2 + sizeof codes];
    const auto read = [&] { pmc_read_cnc_dido(handle, 2, 1, 0, sizeof codes, signals + 2); };
    read(); // the first one maps the memory
    const auto change = [&] {
        for (u32& code : codes) code += 0x10001;
        std::memcpy(pmc.memory(pmc.item(tables, 3).address, sizeof codes), codes.data(), sizeof codes);
    };
    test::between_instructions(change, read);
    std::memcpy(codes.data(), signals + 2, sizeof codes);
    for (const u32 code : codes) EXPECT_EQ(code >> 16, code & 0xFFFF);
}

} // namespace
} // namespace kalep::test
