#include <kalep/pmc_signals.h>

#include <string>

#include <kalep/pmc.h>

#include "pmc/signals/addresses.h"
#include "pmc/signals/signals.h"

namespace kalep::test
{
namespace
{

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
    pmc.on(0x39, [](const simulator::Pmc::Posted& posted) {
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
    pmc.on(0x39, [&](const simulator::Pmc::Posted&) {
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

    // A PMC that refuses has no symbols.
    pmc.answer(0x39, simulator::refused(RC_SYSTEM));
    EXPECT_EQ(parse("1:F8"), RC_OK);
    EXPECT_EQ(address, pmc_address(0, F, 8));
    pmc.answer(0x39, simulator::refused(RC_BUSY));
    EXPECT_EQ(parse("1:F8"), RC_BUSY);
    EXPECT_EQ(parse(std::string(2000, 'F').c_str()), RC_DATA); // more than the PMC could take
}

TEST_F(PmcSignals, AreParsedByThePmcItself)
{
    pmc.answer(0x9A, simulator::answer_of<u32>({1, pmc_address(1, D, 100, 3), 2, 77}));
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
        pmc.answer(0x9A, simulator::answer_of<u32>({0, strange_address, strange_types, 0}));
        EXPECT_EQ(pmc_convert_from_string_to_address(handle, "D0", &parsed), result);
        EXPECT_EQ(parsed.unit_type | parsed.byte | parsed.type, 0u);
    }
    pmc.answer(0x9A, simulator::answer_of<u32>({0, 0, 0}));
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

    const u32 d = pmc_address(0, D, 15, 2); // the VIO address of D10
    EXPECT_EQ(pmc_convert_vio_address_to_string(handle, d, 1, 0, 3, 2, text), RC_OK);
    EXPECT_STREQ(text, "S:D010.2");
    EXPECT_EQ(pmc_convert_vio_address_to_string(handle, d, 0, 0, 3, 2, text), RC_OK);
    EXPECT_STREQ(text, "D010.2");
    for (const i32 path : {-1, 2})
        EXPECT_EQ(pmc_convert_vio_address_to_string(handle, d, path, 0, 3, 2, text), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_convert_vio_address_to_string(handle, pmc_address(0, 60, 0), 0, 0, 3, 2, text), RC_NUMBER);
}

} // namespace
} // namespace kalep::test
