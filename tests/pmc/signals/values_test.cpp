// Single signals by their addresses, overrides and memory of the PMC.
#include <kalep/pmc_signals.h>

#include <bit>
#include <cmath>
#include <limits>
#include <string>

#include <kalep/pmc.h>
#include <kalep/pmc_permissions.h>

#include "pmc/signals/addresses.h"
#include "support/machine.h"

namespace kalep::test
{
namespace
{

constexpr u32 X = 1, Y = 2, G = 4, R = 7, T = 10, D = 12, V = 16, P = 18;

// The second path is a safety PMC with signals in a memory of their own. Both have settings of timers, and
// the instances of function blocks. VIO types are those of the letters, and 64 of D begin at 5.
struct PmcSignals : testing::Test {
    PmcSignals()
    {
        pmc.safety_memory = true;
        pmc.paths[1].unit_type = SAFETY_PMC;
        const std::vector<PmcAreaEntry> areas = std::exchange(pmc.areas, {});
        for (u16 path = 0; path < 2; ++path) {
            for (const PmcAreaEntry& area : areas)
                if (area.path == path) pmc.areas.push_back(area);
            pmc.areas.push_back({.path = path, .letter = 'T', .letter_start = 9000, .size = 500, .type = 21});
            pmc.areas.push_back({.path = path, .letter = 'V', .size = 128, .type = 22});
            pmc.areas.push_back(
                {.path = path, .letter = 'P', .size = 16, .attribute = PMC_FB_INSTANCES, .type = 23});
        }
        for (PmcAreaEntry& area : pmc.areas)
            if (area.letter == 'D') area.type_start = 5;
        pmc.publish();
        handle = machine.handle();
        pmc.answer(57, simulator::answer_of<u32>({0, 0})); // no symbol has the name
    }
    SimulatorAddress at(u32 path, char letter, u32 byte) const
    {
        return pmc.area(path, letter).address + byte;
    }
    void give_attribute(char letter, u16 attribute)
    {
        for (const PmcAreaEntry& area : machine.record().pmc_node_area->paths[0].areas)
            if (area.letter == letter) const_cast<PmcAreaEntry&>(area).attribute = attribute;
    }

    Machine machine{{.pmc_paths = 2}};
    simulator::Pmc& pmc = machine.controller.pmc();
    u16 handle;
};

// ---- Addresses as text -------------------------------------------------------------------------------

TEST_F(PmcSignals, OfTheSafetyPmcAreReachedFromAnotherPath)
{
    pmc.write<u8>(at(0, 'R', 4), 0xFF);
    u32 address = 0;
    u8 is_byte = 1, value = 1;
    ASSERT_EQ(pmc_parse_string_into_pmc_address(handle, "s:R4.3", &address, &is_byte), RC_OK);
    EXPECT_EQ(is_byte, 0);
    EXPECT_EQ(pmc_read_pmc_address_bit(handle, address, &value), RC_OK);
    EXPECT_EQ(value, 0);
    EXPECT_EQ(pmc_write_pmc_address_bit(handle, address, 1), RC_OK);
    EXPECT_EQ(pmc_read_pmc_address_bit(handle, address, &value), RC_OK);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(pmc.read<u8>(at(1, 'R', 4)), 0x08);
    EXPECT_EQ(pmc.read<u8>(at(0, 'R', 4)), 0xFF);
}

TEST_F(PmcSignals, AreNamedByTexts)
{
    constexpr u32 NONE = 0xFFFFFFFF;
    const struct {
        const char* text;
        i16 result;
        u32 address;
        u8 is_byte;
    } cases[] = {
        {"X10.3", RC_OK, pmc_address(0, X, 10, 3), 0},
        {"x10", RC_OK, pmc_address(0, X, 10), 1},
        {"1:D100", RC_OK, pmc_address(0, D, 100), 1},
        {"S/R0.7", RC_OK, pmc_address(1, R, 0, 7), 0},
        {"X10.8", RC_DATA, NONE, 9},
        {"X10.3a", RC_DATA, NONE, 9},
        {"X10.", RC_DATA, NONE, 9},
        {"X10 ", RC_DATA, NONE, 9},
        {"X", RC_DATA, NONE, 9},
        {"", RC_DATA, NONE, 9},
        {"Q10", RC_DATA, NONE, 9},
        {"X-5", RC_DATA, NONE, 9},
        {"9:R0", RC_DATA, NONE, 9}, // is no unit
        {"2:R0.1", RC_NOT_AVAILABLE, NONE, 9},
        {"X128", RC_NUMBER, pmc_address(0, X, 128), 1},
        {"M5", RC_ATTRIBUTE, pmc_address(0, 5, 5), 1}, // a path without M
        {"D131082", RC_NUMBER, NONE, 9},
        {"D4294967306", RC_DATA, NONE, 9},
    };
    for (const auto& [text, result, wanted, wanted_byte] : cases) {
        SCOPED_TRACE(text);
        u32 address = NONE;
        u8 is_byte = 9;
        EXPECT_EQ(pmc_parse_string_into_pmc_address(handle, text, &address, &is_byte), result);
        EXPECT_EQ(address, wanted);
        EXPECT_EQ(is_byte, wanted_byte);
    }
}

TEST_F(PmcSignals, AreNamedBySymbols)
{
    pmc.on(57, [](const simulator::Pmc::Posted& posted) {
        const bool known = posted.input.size() == 5; // "PUMP" with its terminator
        return simulator::answer_of<u32>({known ? pmc_address(1, R, 7) : 0, 0x100});
    });
    for (const auto& [text, posted] :
         {std::pair("PUMP", "PMC 39() PUMP 00"), {"S:PUMP", "PMC 39() S:PUMP 00; PMC 39(1) PUMP 00"}}) {
        u32 address = 0;
        u8 is_byte = 0;
        machine.posted();
        machine.expect(pmc_parse_string_into_pmc_address(handle, text, &address, &is_byte), posted);
        EXPECT_EQ(address, pmc_address(1, R, 7));
        EXPECT_EQ(is_byte, 1);
    }
}

// "F8" may be a symbol: nobody knows before the PMC has answered.
TEST_F(PmcSignals, AreNoAddressesWhileSymbolsCannotBeLookedUp)
{
    constexpr u32 F = 3;
    const u32 symbol = pmc_address(0, R, 5, 3);
    u32 address = 0;
    u8 is_byte = 0;
    const auto parse = [&](const char* text) {
        address = 0;
        return pmc_parse_string_into_pmc_address(handle, text, &address, &is_byte);
    };
    int busy = 0;
    pmc.on(57, [&](const simulator::Pmc::Posted&) {
        return busy-- > 0 ? simulator::refused(RC_BUSY) : simulator::answer_of<u32>({symbol, 0});
    });
    busy = 3;
    EXPECT_EQ(parse("F8"), RC_OK);
    EXPECT_EQ(address, symbol);
    u8& request = *reinterpret_cast<u8*>(pmc.memory(pmc.mailbox, 1));
    ++request; // works on a command that somebody gave up
    EXPECT_EQ(parse("F8"), RC_SYSTEM);
    EXPECT_EQ(address, 0u);
    --request;

    // A PMC that refuses has no symbols, and one that is busy for good doesn't know the command.
    for (const i16 refusal : {RC_SYSTEM, RC_BUSY}) {
        pmc.answer(57, simulator::refused(refusal));
        EXPECT_EQ(parse("1:F8"), RC_OK) << refusal;
        EXPECT_EQ(address, pmc_address(0, F, 8));
    }
    EXPECT_EQ(parse(std::string(2000, 'F').c_str()), RC_DATA); // more than the PMC could take
}

TEST_F(PmcSignals, AreParsedByThePmcItself)
{
    pmc.answer(154, simulator::answer_of<u32>({1, pmc_address(1, D, 100, 3), 2, 77}));
    u32 scope = 5, address, types, value;
    machine.expect(
        pmc_parse_string_into_scoped_pmc_address(handle, &scope, "D100", &address, &types, &value, 9),
        "PMC 9A(0, 5, 9) D100");
    EXPECT_EQ(scope, 1u);
    EXPECT_EQ(address, pmc_address(1, D, 100, 3));
    EXPECT_EQ(types, 2u);
    EXPECT_EQ(value, 77u);

    PmcParsedAddress parsed{};
    machine.expect(pmc_convert_from_string_to_address(handle, "D100", &parsed), "PMC 9A() D100");
    EXPECT_EQ(parsed.unit_type, SAFETY_PMC);
    EXPECT_EQ(parsed.area, PMC_D);
    EXPECT_EQ(parsed.byte, 100u);
    EXPECT_EQ(parsed.bit, 3);
    EXPECT_EQ(parsed.type, PMC_WORDS);

    const struct {
        u32 address, types;
        i16 result;
    } refused[] = {{pmc_address(7, D, 0), 1, RC_NOT_AVAILABLE},
                   {pmc_address(0, V, 0), 1, RC_DATA},
                   {pmc_address(0, D, 0), 3, RC_DATA}};
    for (const auto& [strange_address, strange_types, result] : refused) {
        pmc.answer(154, simulator::answer_of<u32>({0, strange_address, strange_types, 0}));
        EXPECT_EQ(pmc_convert_from_string_to_address(handle, "D0", &parsed), result);
        EXPECT_EQ(parsed.unit_type | parsed.byte | parsed.type, 0u);
    }
    pmc.answer(154, simulator::answer_of<u32>({0, 0, 0}));
    EXPECT_EQ(pmc_convert_from_string_to_address(handle, "D0", &parsed), RC_SYSTEM);
}

TEST_F(PmcSignals, AreShownAsTexts)
{
    constexpr i32 SIGN = -0x7FFFFFFF - 1;
    const u32 x = pmc_address(0, X, 10, 3), r = pmc_address(1, R, 12345, 5);
    const struct {
        u32 address, kind;
        i32 digits, flags;
        const char* text;
    } cases[] = {
        {x, 0, 4, 0, "X0010.3"},    {x, 0, 4, 1, "1:X0010.3"},
        {x, 1, 4, 0, "X0010"},      {x, 0, 0, 2, "X10.3"},
        {r, 0, 0, 2, "S:R12345.5"}, {r, 0, 0, 0, "R12345.5"},
        {r, 1, 4, 17, "S:R12345"},  {r, 0, 0, SIGN, "R12345\x1B\xD7\x01"},
        {x, 0, -1, 0, "X10.3"},     {pmc_address(0, P, 99), 1, 0, 0, "P99"},
    };
    for (const auto& [address, kind, digits, flags, wanted] : cases) {
        char text[32] = "";
        EXPECT_EQ(pmc_convert_pmc_address_to_string(handle, address, kind, digits, flags, text), RC_OK);
        EXPECT_STREQ(text, wanted);
    }
    const struct {
        u32 address, kind;
        i32 digits;
        i16 result;
    } refused[] = {{x, 2, 0, RC_NUMBER},
                   {x, 0, 300, RC_LENGTH},
                   {pmc_address(2, X, 0), 0, 0, RC_NOT_AVAILABLE},
                   {pmc_address(0, 13, 0), 0, 0, RC_ATTRIBUTE},
                   {pmc_address(0, P, 5), 0, 0, RC_ATTRIBUTE}}; // an instance
    char text[32] = "";
    for (const auto& [address, kind, digits, result] : refused)
        EXPECT_EQ(pmc_convert_pmc_address_to_string(handle, address, kind, digits, 0, text), result);

    char longest[256];
    EXPECT_EQ(pmc_convert_pmc_address_to_string(handle, x, 0, 247, 1, longest), RC_OK);
    EXPECT_EQ(std::string(longest).size(), 2 + 1 + 247 + 2u);

    const u32 d = pmc_address(0, D, 15, 2); // of the type, not of the letter
    EXPECT_EQ(pmc_convert_vio_address_to_string(handle, d, 1, 0, 3, 2, text), RC_OK);
    EXPECT_STREQ(text, "S:D015.2");
    EXPECT_EQ(pmc_convert_vio_address_to_string(handle, d, 0, 0, 3, 2, text), RC_OK);
    EXPECT_STREQ(text, "D015.2");
    for (const i32 path : {-1, 2})
        EXPECT_EQ(pmc_convert_vio_address_to_string(handle, d, path, 0, 3, 2, text), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_convert_vio_address_to_string(handle, pmc_address(0, 60, 0), 0, 0, 3, 2, text), RC_NUMBER);
}

// ---- What is known of an address ---------------------------------------------------------------------

TEST_F(PmcSignals, HaveOtherNames)
{
    u32 vio = 0, path = 9, back = 0;
    EXPECT_EQ(pmc_convert_address_pmc_to_vio(handle, pmc_address(1, D, 10, 3), &vio, &path), RC_OK);
    EXPECT_EQ(vio, pmc_address(0, D, 15, 3));
    EXPECT_EQ(path, 1u);
    EXPECT_EQ(pmc_convret_address_vio_to_pmc(handle, vio, 1, &back), RC_OK);
    EXPECT_EQ(back, pmc_address(1, D, 10, 3));
    EXPECT_EQ(pmc_convret_address_vio_to_pmc(handle, vio, -1, &back), RC_OK);
    EXPECT_EQ(back, pmc_address(0, D, 10, 3));

    const u32 x = pmc_address(1, X, 10, 3), none = pmc_address(2, R, 0);
    u32 sync = 0;
    EXPECT_EQ(pmc_convert_pmc_address_to_sync(handle, x, &sync), RC_OK);
    EXPECT_EQ(sync, pmc_address(1, V, 10, 3));
    EXPECT_EQ(pmc_convert_pmc_address_from_sync(handle, sync, &back), RC_OK);
    EXPECT_EQ(back, x);
    EXPECT_EQ(pmc_convert_pmc_address_to_sync(handle, none, &sync), RC_NOT_AVAILABLE); // whatever its letter

    EXPECT_EQ(pmc_convert_vio_address_to_sync(handle, pmc_address(0, X, 10, 3), &sync), RC_OK);
    EXPECT_EQ(sync, pmc_address(0, 22, 10, 3));
    EXPECT_EQ(pmc_convert_vio_address_from_sync(handle, sync, &back), RC_OK);
    EXPECT_EQ(back, pmc_address(0, X, 10, 3));
    EXPECT_EQ(pmc_convert_vio_address_to_sync(handle, pmc_address(0, D, 15), &sync), RC_ATTRIBUTE);
    EXPECT_EQ(pmc_convert_vio_address_to_sync(handle, pmc_address(0, 3, 1), &sync), RC_ATTRIBUTE) << "no U";
}

TEST_F(PmcSignals, TellWhatTheirAreaAllows)
{
    const struct {
        i16(KALEP_CALL* is)(u16 handle, u32 address);
        u16 refused;
    } tests[] = {{pmc_is_effective_pmc_address, 0},
                 {pmc_is_writable_pmc_address, 0x80},
                 {pmc_is_bit_accessible_pmc_address, 0x40},
                 {pmc_is_visible_pmc_address, 0x20}};
    for (const auto& [is, refused] : tests) {
        for (const u16 attribute : {0, 0x80, 0x40, 0x20}) {
            give_attribute('D', attribute);
            const i16 result = attribute && attribute == refused ? RC_ATTRIBUTE : RC_OK;
            EXPECT_EQ(is(handle, pmc_address(0, D, 1)), result) << refused << ' ' << attribute;
        }
        EXPECT_EQ(is(handle, pmc_address(0, D, 3000)), RC_NUMBER);
        EXPECT_EQ(is(handle, pmc_address(0, 5, 0)), RC_ATTRIBUTE);
        EXPECT_EQ(is(handle, pmc_address(2, D, 0)), RC_NOT_AVAILABLE);
    }
    EXPECT_EQ(pmc_is_fb_instance_id(handle, pmc_address(0, P, 5)), RC_OK);
    EXPECT_EQ(pmc_is_fb_instance_id(handle, pmc_address(0, P, 16)), RC_NUMBER);
    give_attribute('R', PMC_FB_INSTANCES);
    EXPECT_EQ(pmc_is_fb_instance_id(handle, pmc_address(0, R, 0)), RC_ATTRIBUTE);

    u32 attribute = 0;
    pmc.answer(207, simulator::answer_of<u32>({5}));
    const std::string address = std::to_string(pmc_address(1, D, 8));
    machine.expect(pmc_get_pmc_address_attribute(handle, 3, pmc_address(1, D, 8), &attribute),
                   "PMC CF(3, " + address + ")");
    EXPECT_EQ(attribute, 5u);
    machine.expect(pmc_get_pmc_address_attribute(handle, 3, pmc_address(2, D, 8), &attribute), "",
                   RC_NOT_AVAILABLE);
}

TEST_F(PmcSignals, HaveAPlaceInTheSimulator)
{
    u32 address = 0, size = 0, first = 9, attribute = 9;
    EXPECT_EQ(pmc_get_pmc_address_info(1, 'R', 4, &address, &size, &first, &attribute), RC_OK);
    EXPECT_EQ(address, at(1, 'R', 0));
    EXPECT_EQ(size, 1500u);
    EXPECT_EQ(first | attribute, 0u);
    EXPECT_EQ(pmc_get_pmc_address_info(1, 'R', 4, &address, &size, &first, nullptr), RC_DATA);

    PmcPointer pointer;
    EXPECT_EQ(pmc_getpmcptr(handle, PMC_D, 10, 4, &pointer), RC_OK);
    EXPECT_EQ(pointer.flags, 0xC0000004);
    EXPECT_EQ(pointer.address, at(0, 'D', 10));
    give_attribute('D', PMC_PROTECTED);
    EXPECT_EQ(pmc_getpmcptr(handle, PMC_D, 10, 4, &pointer), RC_OK);
    EXPECT_EQ(pointer.flags, 0x80000004);
    give_attribute('D', PMC_HIDDEN);
    const struct {
        u16 area;
        u32 first;
        u16 length;
        i16 result;
    } refused[] = {{PMC_D, 10, 4, RC_NUMBER}, // hidden
                   {14, 10, 4, RC_ATTRIBUTE},
                   {PMC_R, 10, 0, RC_LENGTH},
                   {PMC_R, 1499, 2, RC_NUMBER},
                   {PMC_Z, 0, 1, RC_NUMBER}};
    for (const auto& [area, start, length, result] : refused) {
        pointer = {1, 1};
        EXPECT_EQ(pmc_getpmcptr(handle, area, start, length, &pointer), result) << area;
        EXPECT_EQ(pointer.flags | pointer.address, 0u);
    }
}

// ---- Values ------------------------------------------------------------------------------------------

TEST_F(PmcSignals, HaveValuesOfEveryWidth)
{
    pmc.write<u32>(at(0, 'D', 4), 0x87654321);
    const u32 d = pmc_address(0, D, 4, 5), vio = pmc_address(0, D, 9, 5);
    for (const bool by_type : {false, true}) {
        SCOPED_TRACE(by_type);
        const u32 address = by_type ? vio : d;
        u32 value32;
        u16 value16;
        u8 value8, bit;
        EXPECT_EQ(
            (by_type ? pmc_read_vio_address_uint32 : pmc_read_pmc_address_uint32)(handle, address, &value32),
            0);
        EXPECT_EQ(
            (by_type ? pmc_read_vio_address_uint16 : pmc_read_pmc_address_uint16)(handle, address, &value16),
            0);
        EXPECT_EQ(
            (by_type ? pmc_read_vio_address_uint8 : pmc_read_pmc_address_uint8)(handle, address, &value8), 0);
        EXPECT_EQ((by_type ? pmc_read_vio_address_bit : pmc_read_pmc_address_bit)(handle, address, &bit), 0);
        EXPECT_EQ(value32, 0x87654321);
        EXPECT_EQ(value16, 0x4321);
        EXPECT_EQ(value8, 0x21);
        EXPECT_EQ(bit, 1);
    }
    const auto written = [&](i16 result) {
        EXPECT_EQ(result, RC_OK);
        return std::exchange(*reinterpret_cast<u32*>(pmc.memory(at(0, 'D', 4), 4)), 0xFFFFFFFF);
    };
    written(RC_OK);
    give_attribute('D', PMC_PROTECTED); // which doesn't count here
    EXPECT_EQ(written(pmc_write_pmc_address_uint32(handle, d, 5)), 5u);
    EXPECT_EQ(written(pmc_write_pmc_address_uint16(handle, d, 5)), 0xFFFF0005);
    EXPECT_EQ(written(pmc_write_pmc_address_uint8(handle, d, 5)), 0xFFFFFF05);
    EXPECT_EQ(written(pmc_write_pmc_address_bit(handle, d, 0)), 0xFFFFFFDF);
    EXPECT_EQ(written(pmc_write_vio_address_uint32(handle, vio, 5)), 5u);
    EXPECT_EQ(written(pmc_write_vio_address_uint16(handle, vio, 5)), 0xFFFF0005);
    EXPECT_EQ(written(pmc_write_vio_address_uint8(handle, vio, 5)), 0xFFFFFF05);
    EXPECT_EQ(written(pmc_write_vio_address_bit(handle, vio, 0)), 0xFFFFFFDF);

    u32 value32 = 7;
    u8 value8 = 7;
    EXPECT_EQ(pmc_read_pmc_address_uint32(handle, pmc_address(0, D, 2998), &value32), RC_NUMBER);
    EXPECT_EQ(pmc_write_pmc_address_uint32(handle, pmc_address(0, D, 2998), 1), RC_NUMBER);
    EXPECT_EQ(value32, 7u);
    EXPECT_EQ(pmc_read_pmc_address_uint8(handle, pmc_address(0, D, 2999), &value8), RC_OK);
    EXPECT_EQ(pmc_read_vio_address_uint8(handle, pmc_address(0, D, 4), &value8), RC_NUMBER);
    machine.record().pmc_handle_area->path = 2;
    EXPECT_EQ(pmc_read_pmc_address_uint8(handle, d, &value8), RC_NOT_AVAILABLE);
}

TEST_F(PmcSignals, AreCombinedWithMasks)
{
    const u32 d = pmc_address(0, D, 4), vio = pmc_address(0, D, 9);
    const struct {
        i16(KALEP_CALL* combine)(u16 handle, u32 address, u8 mask, u8* value);
        u32 address;
        u8 wanted;
    } cases[] = {
        {pmc_logical_or_pmc_address_uint8, d, 0xFC},  {pmc_logical_or_vio_address_uint8, vio, 0xFC},
        {pmc_logical_and_pmc_address_uint8, d, 0x30}, {pmc_logical_and_vio_address_uint8, vio, 0x30},
        {pmc_logical_xor_pmc_address_uint8, d, 0xCC}, {pmc_logical_xor_vio_address_uint8, vio, 0xCC},
    };
    for (const auto& [combine, address, wanted] : cases) {
        pmc.write<u8>(at(0, 'D', 4), 0x3C);
        u8 value = 0;
        EXPECT_EQ(combine(handle, address, 0xF0, &value), RC_OK);
        EXPECT_EQ(value, wanted);
        EXPECT_EQ(pmc.read<u8>(at(0, 'D', 4)), wanted);
    }
}

TEST_F(PmcSignals, CanBeReals)
{
    const u32 d = pmc_address(0, D, 4);
    f64 value = 0;
    const auto stored = [&](f64 written) {
        EXPECT_EQ(pmc_write_pmc_address_real32(handle, d, written), RC_OK);
        return pmc.read<u32>(at(0, 'D', 4));
    };
    EXPECT_EQ(stored(-1.5), 0xBFC00000);
    EXPECT_EQ(pmc_read_pmc_address_real32(handle, d, &value), RC_OK);
    EXPECT_EQ(value, -1.5);
    EXPECT_EQ(stored(1e39), 0x7F800000u);
    EXPECT_EQ(stored(-3.4028235e38), 0xFF800000); // rounds to the largest float, yet is above it
    EXPECT_EQ(stored(3.4028234663852886e38), 0x7F7FFFFFu);
    EXPECT_EQ(stored(std::numeric_limits<f64>::quiet_NaN()), 0x7FC00000u);
    for (const u32 bits : {0x7F800001u, 0xFFC12345u, 0x7FFFFFFFu, 0xFF800000u, 0x80000000u, 0x00000001u}) {
        pmc.write<u32>(at(0, 'D', 4), bits);
        EXPECT_EQ(pmc_read_pmc_address_real32(handle, d, &value), RC_OK);
        EXPECT_EQ(stored(value), bits);
    }
    EXPECT_EQ(pmc_write_pmc_address_real64(handle, d, 1e39), RC_OK);
    EXPECT_EQ(pmc_read_pmc_address_real64(handle, d, &value), RC_OK);
    EXPECT_EQ(value, 1e39);
    EXPECT_EQ(pmc.read<double>(at(0, 'D', 4)), 1e39);
}

// ---- Overrides ---------------------------------------------------------------------------------------

// Bytes 0 to 127 of X and Y can be overridden.
struct PmcOverrides : PmcSignals {
    enum Part { FOLLOWS, VALUES, MACHINE };

    u8& part(u32 path, char letter, Part part, u32 byte)
    {
        const SimulatorAddress group = pmc.item(pmc.path_directories[path], 5).address;
        return reinterpret_cast<u8&>(
            *pmc.memory(pmc.item(group, (letter == 'X') * 3 + part).address + byte, 1));
    }
    u32 task(u32 path)
    {
        u32 object = 0;
        EXPECT_EQ(pmc_select_pmc(handle, path), RC_OK);
        EXPECT_EQ(pmc_request_permission(handle, PMC_OVERRIDES, 12, &object), RC_OK);
        return object;
    }
};

TEST_F(PmcOverrides, KeepThePresentStateAtFirst)
{
    const u32 task1 = task(1), task0 = task(0), x = pmc_address(1, X, 10);
    part(1, 'X', MACHINE, 10) = 0b0101;
    EXPECT_EQ(pmc_set_override(handle, task1, x, 0b0011), RC_OK);
    EXPECT_EQ(part(1, 'X', FOLLOWS, 10), 0xFC);
    EXPECT_EQ(part(1, 'X', VALUES, 10), 0b0001);
    part(1, 'X', MACHINE, 10) = 0b1110;
    EXPECT_EQ(pmc_set_override(handle, task1, x, 0b0110), RC_OK);
    EXPECT_EQ(part(1, 'X', VALUES, 10), 0b0101) << "only the new bit";

    u8 masks[3] = {};
    EXPECT_EQ(pmc_get_override_status(handle, pmc_address(1, X, 9), 3, masks), RC_OK);
    EXPECT_EQ(std::to_array(masks), (std::array<u8, 3>{0, 0b0111, 0}));
    EXPECT_EQ(pmc_reset_override(handle, task1, x, 0b0100), RC_OK);
    EXPECT_EQ(part(1, 'X', FOLLOWS, 10), 0xFC);
    EXPECT_EQ(part(1, 'X', VALUES, 10), 0b0001);

    EXPECT_EQ(pmc_set_override(handle, task0, pmc_address(0, Y, 3), 1), RC_OK);
    EXPECT_EQ(pmc_reset_all_override(handle, task0), RC_OK);
    EXPECT_EQ(part(0, 'Y', FOLLOWS, 3), 0xFF);
    EXPECT_EQ(part(1, 'X', FOLLOWS, 10), 0xFC) << "of another path";
    EXPECT_EQ(pmc_reset_all_override(handle, task1), RC_PMC_CODE_19);
    for (const u32 object : {0u, task0}) {
        EXPECT_EQ(pmc_set_override(handle, object, x, 1), RC_PMC_CODE_19);
        EXPECT_EQ(pmc_reset_override(handle, object, x, 1), RC_PMC_CODE_19);
    }
}

TEST_F(PmcOverrides, AreOnlyForMachineSignals)
{
    const u32 object = task(0);
    const std::pair<u32, i16> cases[] = {{pmc_address(0, X, 127), RC_OK},
                                         {pmc_address(0, X, 128), RC_NUMBER},
                                         {pmc_address(0, Y, 200), RC_NUMBER},
                                         {pmc_address(0, R, 0), RC_ATTRIBUTE}};
    for (const auto& [address, result] : cases) {
        EXPECT_EQ(pmc_can_apply_override(handle, address), result);
        EXPECT_EQ(pmc_set_override(handle, object, address, 0), result);
    }
    EXPECT_EQ(pmc_can_apply_override(handle, pmc_address(2, X, 0)), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(2, X, 0), 0), RC_PMC_CODE_19)
        << "has no task there";
    u8 bytes[] = {9, 9, 9, 9};
    part(0, 'X', FOLLOWS, 126) = 0x0F;
    EXPECT_EQ(pmc_get_override_status(handle, pmc_address(0, X, 126), 4, bytes), RC_NUMBER);
    EXPECT_EQ(std::to_array(bytes), (std::array<u8, 4>{0xF0, 0, 0, 0}));

    // Machine signals, and those of the PMC where there are none.
    part(0, 'X', MACHINE, 127) = 5;
    pmc.write<u8>(at(0, 'G', 1), 6, 7);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(0, X, 127), 1, bytes), RC_OK);
    EXPECT_EQ(bytes[0], 5);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(0, X, 127), 2, bytes), RC_NUMBER);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(0, G, 1), 2, bytes), RC_OK);
    EXPECT_EQ(bytes[0] * 10 + bytes[1], 67);
    EXPECT_EQ(pmc_read_machine_signal(handle, pmc_address(2, G, 1), 1, bytes), RC_NOT_AVAILABLE);
}

TEST_F(PmcOverrides, AreForced)
{
    part(0, 'X', FOLLOWS, 10) = part(0, 'Y', FOLLOWS, 10) = 0x0F;
    const auto bytes = [&](char letter) {
        const u8 signal = letter == 'X' ? part(0, 'X', MACHINE, 10) : pmc.read<u8>(at(0, 'Y', 10));
        return signal << 8 | part(0, letter, VALUES, 10);
    };
    for (const auto& [letter, type] : {std::pair('X', X), {'Y', Y}}) {
        SCOPED_TRACE(letter);
        EXPECT_EQ(pmc_force_status_byte(handle, pmc_address(0, type, 10), 0xA5), RC_OK);
        EXPECT_EQ(bytes(letter), 0x05A0);
        EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, type, 10, 2), 0), RC_OK);
        EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, type, 10, 4), 2), RC_OK);
        EXPECT_EQ(bytes(letter), 0x01B0);
    }
    EXPECT_EQ(pmc.read<u8>(at(0, 'X', 10)), 0) << "the PMC reads its inputs itself";
    EXPECT_EQ(part(0, 'Y', MACHINE, 10), 0);

    EXPECT_EQ(pmc_force_status_byte(handle, pmc_address(0, R, 1), 0xA5), RC_OK);
    EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, R, 1, 1), 1), RC_OK);
    EXPECT_EQ(pmc.read<u8>(at(0, 'R', 1)), 0xA7);
    EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(0, R, 1500, 1), 1), RC_NUMBER);
    EXPECT_EQ(pmc_force_status_bit(handle, pmc_address(2, X, 1, 1), 1), RC_NOT_AVAILABLE);
}

TEST_F(PmcOverrides, LieInGroupsOf200Numbers)
{
    PmcPath& path = machine.record().pmc_node_area->paths[0];
    path.x_groups[5] = path.x_groups[0]; // X1000 to X1002 are the bytes of X0 to X2
    path.x_groups[5].size = 3;
    part(0, 'X', MACHINE, 2) = 0xFF;
    const u32 object = task(0);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, X, 1002), 0b0110), RC_OK);
    EXPECT_EQ(part(0, 'X', FOLLOWS, 2), 0b11111001);
    EXPECT_EQ(part(0, 'X', VALUES, 2), 0b0110);
    for (const u32 byte : {200, 999, 1003, 1200})
        EXPECT_EQ(pmc_can_apply_override(handle, pmc_address(0, X, byte)), RC_NUMBER) << byte;
}

TEST_F(PmcOverrides, AreResetAlsoWhereAGroupCannotBeReached)
{
    PmcPath& path = machine.record().pmc_node_area->paths[0];
    const u32 object = task(0);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, X, 10), 1), RC_OK);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, Y, 10), 1), RC_OK);
    path.x_groups[1] = {12, 12, 12, 8}; // outside of the shared memory
    EXPECT_EQ(pmc_reset_override(handle, object, pmc_address(0, X, 200), 1), RC_UNKNOWN);
    EXPECT_EQ(pmc_reset_all_override(handle, object), RC_UNKNOWN);
    EXPECT_EQ(part(0, 'X', FOLLOWS, 10), 0xFF);
    EXPECT_EQ(part(0, 'Y', FOLLOWS, 10), 0xFF);
}

TEST_F(PmcOverrides, MayNotExist)
{
    for (PmcPath& path : machine.record().pmc_node_area->paths)
        for (PmcIoGroup* groups : {path.x_groups, path.y_groups}) groups[0].size = 0;
    const u32 object = task(0), x = pmc_address(0, X, 10, 3);
    EXPECT_EQ(pmc_can_apply_override(handle, x), RC_NUMBER);
    EXPECT_EQ(pmc_set_override(handle, object, x, 1), RC_NUMBER);
    EXPECT_EQ(pmc_set_override(handle, object, pmc_address(0, R, 0), 1), RC_NUMBER);
    EXPECT_EQ(pmc_reset_override(handle, object, x, 1), RC_NUMBER);
    EXPECT_EQ(pmc_reset_all_override(handle, object), RC_OK);
    EXPECT_EQ(pmc_force_status_bit(handle, x, 1), RC_OK);
    EXPECT_EQ(pmc.read<u8>(at(0, 'X', 10)), 8);
    u8 signal = 0;
    EXPECT_EQ(pmc_read_machine_signal(handle, x, 1, &signal), RC_OK);
    EXPECT_EQ(signal, 8);
}

// ---- Instructions ------------------------------------------------------------------------------------

TEST_F(PmcSignals, SetTheTypesOfTimers)
{
    const auto setting = [&](u32 timer) { return pmc.areas[11].address + 2 * (timer - 1); };
    ASSERT_EQ(pmc.areas[11].letter_start, 9000u);
    const u16 types[] = {4, 5, 0};
    EXPECT_EQ(pmc_set_timer_type(handle, 1, 3, types), RC_OK);
    EXPECT_EQ(pmc.read<u32>(setting(1)), 0x00050004u);
    u16 read[2] = {};
    EXPECT_EQ(pmc_get_timer_type(handle, 2, 3, read), RC_OK);
    EXPECT_EQ(read[0] + read[1], 5);

    const u16 strange[] = {0, 6, 1};
    u16 details[2] = {};
    EXPECT_EQ(pmc_set_timer_type(handle, 1, 3, strange), RC_DATA);
    EXPECT_EQ(pmc_getdtailerr(handle, details), RC_OK);
    EXPECT_EQ(details[0], 2);
    EXPECT_EQ(pmc.read<u16>(setting(1)), 4);
    for (const auto& [first, last] : {std::pair(5, 4), {0, 1}, {250, 251}}) {
        EXPECT_EQ(pmc_set_timer_type(handle, first, last, types), RC_NUMBER) << first;
        EXPECT_EQ(pmc_get_timer_type(handle, first, last, read), RC_NUMBER) << first;
    }

    const struct {
        u16 timer, setting;
        u32 accuracy;
    } accuracies[] = {{40, 0, 1}, {41, 0, 0}, {41, 1, 5},     {1, 2, 6}, {1, 3, 7},
                      {1, 4, 2},  {1, 5, 4},  {1, 0x0105, 4}, {1, 6, 0}, {1, 255, 0}};
    u32 accuracy = 0;
    for (const auto& [timer, value, wanted] : accuracies) {
        pmc.write<u16>(setting(timer), value);
        EXPECT_EQ(pmc_get_tmr_instruction_accuracy(handle, timer, &accuracy), RC_OK);
        EXPECT_EQ(accuracy, wanted) << timer << ' ' << value;
    }
    EXPECT_EQ(pmc_get_tmr_instruction_accuracy(handle, 0, &accuracy), RC_NUMBER);
}

TEST_F(PmcSignals, AreMonitored)
{
    const u32 question[] = {1, 2, 3};
    u32 answer[] = {9, 9, 9};
    pmc.answer(4, simulator::answer_of<u32>({4, 5}));
    machine.expect(pmc_read_instruction_monitor_status(handle, 54, question, answer), "PMC 04(0, 54) 1 2 3",
                   "3*u32"_record);
    EXPECT_EQ(std::to_array(answer), (std::array<u32, 3>{4, 5, 9}));
    pmc.answer(4, simulator::answer_of<u32>({4, 5, 6, 7}));
    EXPECT_EQ(pmc_read_instruction_monitor_status(handle, 54, question, answer), RC_LENGTH);
}

// ---- Memory ------------------------------------------------------------------------------------------

TEST_F(PmcSignals, LieInMemoryThatTravelsInParts)
{
    std::vector<u8> bytes(601, 9);
    pmc.on(0x7C, [](const simulator::Pmc::Posted& posted) {
        const u32 length = posted.command.params[2];
        return simulator::answer_of(std::vector<u8>(length == 88 ? 80 : length, 7)); // short at the end
    });
    machine.expect(pmc_read_raw_memory(handle, 1000, 600, bytes.data()),
                   "PMC 7C(0, 1000, 256); PMC 7C(0, 1256, 256); PMC 7C(0, 1512, 88)");
    EXPECT_EQ(bytes[591], 7);
    EXPECT_EQ(bytes[592] + bytes[599], 0);
    EXPECT_EQ(bytes[600], 9);
    pmc.answer(0x7D, {});
    machine.expect(pmc_write_raw_memory(handle, 1000, 257, bytes.data()),
                   "PMC 7D(0, 1000, 256) 07*256; PMC 7D(0, 1256, 1) 07");
    machine.expect(pmc_write_raw_memory(handle, 1000, 0, bytes.data()), "");

    u32 memory = 0;
    pmc.answer(0xAB, simulator::answer_of<u32>({5}));
    machine.expect(pmc_allocate_work_memory(handle, 100, &memory), "PMC AB(0, 100)");
    EXPECT_EQ(memory, 5u);
    machine.expect(pmc_allocate_work_memory(handle, 100, nullptr), "", RC_DATA);
}

} // namespace
} // namespace kalep::test
