#include "pmc/signals/addresses.h"

#include <gtest/gtest.h>

#include <string>

#include "simulator/pmc.h"
#include "support/pmc_handle.h"

namespace kalep::test
{
namespace
{

constexpr u32 X = 1, Y = 2, R = 7, T = 10, V = 16;

// Two paths: the areas of each have their own place, and VIO numbers that differ from those of the letters.
struct PmcAddresses : testing::Test {
    PmcAddresses()
    {
        u32 type_start = 0;
        for (PmcAreaEntry& area : pmc.areas) {
            area.type = 40 + area.path; // one for all letters
            area.type_start = type_start;
            type_start += area.size;
        }
        area(1, 'T').letter_start = 9000;
        pmc.publish();
        EXPECT_EQ(handle.connect(), RC_OK);
    }
    PmcAreaEntry& area(u32 path, char letter) { return const_cast<PmcAreaEntry&>(pmc.area(path, letter)); }

    simulator::Pmc pmc{0, 2};
    PmcHandle handle;
    HandleRecord& record = handle.record;
};

TEST(PmcLetters, HaveTypesAndNumbers)
{
    const struct {
        char letter;
        u32 type;
        i16 code, extended;
    } letters[] = {
        {'X', 1, 3, 3},    {'Y', 2, 2, 2},    {'F', 3, 1, 1},    {'G', 4, 0, 0},    {'M', 5, 10, 10},
        {'N', 6, 11, 11},  {'R', 7, 5, 5},    {'A', 8, 4, 4},    {'S', 9, -1, 16},  {'T', 10, 6, 6},
        {'C', 11, 8, 8},   {'D', 12, 9, 9},   {'K', 14, 7, 7},   {'U', 15, -1, -1}, {'V', 16, -1, -1},
        {'W', 17, -1, -1}, {'P', 18, -1, 14}, {'L', 19, -1, 15}, {'E', 20, 12, 12}, {'Z', 21, 13, 13},
    };
    for (const auto& [letter, type, code, extended] : letters) {
        SCOPED_TRACE(letter);
        EXPECT_EQ(pmc_letter_to_type(letter), type);
        EXPECT_EQ(pmc_letter_to_type(static_cast<char>(letter + 'a' - 'A')), type);
        EXPECT_EQ(pmc_type_to_letter(type), letter);
        EXPECT_EQ(pmc_type_to_legacy_code_ext(type), extended);
        EXPECT_EQ(pmc_legacy_code_to_letter(static_cast<u16>(code)), code < 0 ? '\0' : letter);
    }
    for (const char letter : {'Q', '\0', '@', '\xD8'}) EXPECT_EQ(pmc_letter_to_type(letter), 0u) << letter;
    for (const u32 type : {0, 13, 22, 255}) {
        EXPECT_EQ(pmc_type_to_letter(type), '\0') << type;
        EXPECT_EQ(pmc_type_to_legacy_code_ext(type), -1) << type;
    }
    for (const u16 code : {14, 15, 16, 0xFFFF}) EXPECT_EQ(pmc_legacy_code_to_letter(code), '\0') << code;
}

TEST(PmcDataTypes, AreNamedByMasksToo)
{
    const std::pair<u32, u16> masks[] = {{1, 0}, {2, 1},  {62, 1}, {4, 2},
                                         {8, 3}, {16, 4}, {32, 5}, {3, 65535}};
    for (const auto& [mask, type] : masks) EXPECT_EQ(pmc_kind_mask_to_data_type(mask), type) << mask;
}

TEST_F(PmcAddresses, FindTheAreaOfAllTheirBytes)
{
    const struct {
        PmcAddress address;
        u32 length;
        i16 result;
    } cases[] = {
        {pmc_address(0, X, 127, 7), 1, RC_OK},
        {pmc_address(0, X, 127), 2, RC_NUMBER},
        {pmc_address(0, X, 128), 0, RC_NUMBER},
        {pmc_address(0, X, 8), 0xFFFFFFFF, RC_NUMBER}, // wraps in 32 bits
        {pmc_address(1, T, 9000), 80, RC_OK},
        {pmc_address(0, T, 9000), 1, RC_NUMBER}, // path 1 has it, not path 0
        {pmc_address(1, T, 0), 1, RC_NUMBER},
        {pmc_address(1, 20, 7999), 1, RC_OK},
        {pmc_address(0, 21, 0), 1, RC_ATTRIBUTE}, // Z, which no path has
        {pmc_address(0, 13, 0), 1, RC_ATTRIBUTE},
        {pmc_address(2, X, 0), 1, RC_NOT_AVAILABLE},
        {pmc_address(7, X, 0), 1, RC_NOT_AVAILABLE},
    };
    for (const auto& [address, length, result] : cases) {
        PmcPlace place;
        EXPECT_EQ(pmc_find_area_of_address(record, address, length, place), result) << std::hex << address;
    }
}

TEST_F(PmcAddresses, LeadToTheMemoryOfTheirPath)
{
    pmc.write<u16>(area(1, 'T').address + 4, 0x1234);
    pmc.write<u8>(area(0, 'R').address + 4, 0x55);
    std::byte* memory = nullptr;
    const auto value = [&] { return *reinterpret_cast<const u16*>(memory); };
    ASSERT_EQ(pmc_resolve_pmc_address(record, pmc_address(1, T, 9004), 2, memory), RC_OK);
    EXPECT_EQ(value(), 0x1234);

    const PmcAddress r4 = pmc_address(0, 40, area(0, 'R').type_start + 4);
    ASSERT_EQ(pmc_resolve_vio_address(record, r4, 2, memory), RC_OK);
    EXPECT_EQ(value(), 0x55);
    handle.area.path = 1;
    EXPECT_EQ(pmc_resolve_vio_address(record, r4, 2, memory), RC_NUMBER);

    PmcAreaEntry& x = const_cast<PmcAreaEntry&>(handle.area.node->paths[0].areas.front());
    x.address = 0x10;
    EXPECT_EQ(pmc_resolve_pmc_address(record, pmc_address(0, X, 0), 1, memory), RC_UNKNOWN);
}

TEST_F(PmcAddresses, HaveASecondName)
{
    const PmcAddress t = pmc_address(1, T, 9010, 5);
    PmcAddress vio = 0, back = 0;
    EXPECT_EQ(pmc_pmc_to_vio_address(record, t, vio), RC_OK);
    EXPECT_EQ(vio, pmc_address(0, 41, area(1, 'T').type_start + 10, 5));
    EXPECT_EQ(pmc_vio_to_pmc_address(record, 1, vio, back), RC_OK);
    EXPECT_EQ(back, t);

    EXPECT_EQ(pmc_vio_to_pmc_address(record, -1, vio, back), RC_NUMBER) << "path 0 has no type 41";
    EXPECT_EQ(pmc_vio_to_pmc_address(record, 2, vio, back), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_pmc_to_vio_address(record, pmc_address(1, T, 9080), vio), RC_NUMBER);
}

TEST_F(PmcAddresses, HaveRoomForTheLastByteOnly)
{
    area(0, 'X').type_start = area(0, 'Y').letter_start = PMC_LAST_BYTE;
    pmc.publish();
    ASSERT_EQ(handle.connect(), RC_OK);
    const PmcAddress x = pmc_address(0, X, 0), y = pmc_address(0, 40, area(0, 'Y').type_start);
    constexpr PmcAddress NEXT_BYTE = 8;
    PmcAddress vio = 0, address = 0;
    EXPECT_EQ(pmc_pmc_to_vio_address(record, x, vio), RC_OK);
    EXPECT_EQ(pmc_vio_to_pmc_address(record, 0, y, address), RC_OK);
    EXPECT_EQ(pmc_pmc_to_vio_address(record, x + NEXT_BYTE, vio), RC_NUMBER);
    EXPECT_EQ(pmc_vio_to_pmc_address(record, 0, y + NEXT_BYTE, address), RC_NUMBER);
    EXPECT_EQ(vio, pmc_address(0, 40, PMC_LAST_BYTE));
    EXPECT_EQ(address, pmc_address(0, Y, PMC_LAST_BYTE));
}

TEST_F(PmcAddresses, OfSignalsHaveTwins)
{
    const PmcAddress x = pmc_address(1, X, 10, 3);
    PmcAddress sync = 0, back = 0;
    EXPECT_EQ(pmc_address_to_sync(record, x, sync), RC_OK);
    EXPECT_EQ(sync, pmc_address(1, V, 10, 3));
    EXPECT_EQ(pmc_address_from_sync(record, sync, back), RC_OK);
    EXPECT_EQ(back, x);

    EXPECT_EQ(pmc_address_to_sync(record, pmc_address(0, Y, 10), sync), RC_ATTRIBUTE);
    EXPECT_EQ(pmc_address_from_sync(record, x, back), RC_ATTRIBUTE);
    EXPECT_EQ(pmc_address_to_sync(record, pmc_address(0, X, 128), sync), RC_NUMBER);
    EXPECT_EQ(sync, pmc_address(0, V, 128)) << "written all the same";
    EXPECT_EQ(pmc_address_to_sync(record, pmc_address(0, 5, 0), sync), RC_NUMBER) << "a path without M";
    EXPECT_EQ(pmc_address_to_sync(record, pmc_address(2, X, 0), sync), RC_NOT_AVAILABLE);
}

TEST(PmcAreaLists, HoldWhatHasANumberAndRoom)
{
    simulator::Pmc pmc(0, 1);
    PmcHandle handle;
    const auto listed = [&](u16 code) {
        pmc.publish();
        EXPECT_EQ(handle.connect(), RC_OK);
        PmcAreaList list;
        EXPECT_EQ(pmc_list_areas(handle.area.node->paths[0], code, list), RC_OK);
        std::string letters;
        for (u32 i = 0; i < list.count; ++i) letters += static_cast<char>(list.areas[i].letter);
        return letters;
    };
    EXPECT_EQ(listed(ALL_AREAS), "GFYXARTKCDE");
    EXPECT_EQ(listed(5), "R");
    EXPECT_EQ(listed(13), "") << "a path without Z";

    const PmcAreaEntry more{.letter = 'D', .letter_start = 20000, .size = 0, .attribute = 0x190};
    pmc.areas.push_back(more);
    EXPECT_EQ(listed(9), "DD");
    PmcAreaList list;
    pmc_list_areas(handle.area.node->paths[0], 9, list);
    EXPECT_EQ(list.areas[0].last, 2999u);
    EXPECT_EQ(list.areas[1].first, 20000u);
    EXPECT_EQ(list.areas[1].last, 0u);
    EXPECT_EQ(list.areas[1].attribute, static_cast<i8>(0x90));
    EXPECT_EQ(pmc_list_areas(handle.area.node->paths[0], 14, list), RC_ATTRIBUTE);

    pmc.areas.insert(pmc.areas.end(), 70, more);
    EXPECT_EQ(listed(9), std::string(64, 'D'));
    EXPECT_EQ(listed(ALL_AREAS), "GFYXARTKC" + std::string(55, 'D'));
}

} // namespace
} // namespace kalep::test
