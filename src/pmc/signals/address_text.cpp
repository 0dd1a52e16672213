#include "pmc/signals/address_text.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "pmc/guarded.h"
#include "pmc/signals/address_info.h"

namespace kalep
{

namespace
{

constexpr std::string_view UNITS = " 12345678S"; // by the unit types of paths

// ---- From texts --------------------------------------------------------------------------------------

// A refusal when there is no such symbol.
PmcReply find_symbol(HandleRecord& record, PmcScope scope, const char* text, PmcAddress* address, u8* is_byte)
{
    struct {
        PmcAddress address;
        u32 is_byte;
    } symbol;
    PmcReply reply = pmc_ask_patiently(record, {.code = 0x39, .params = {scope}, .data = text}, symbol);
    if (reply == RC_OK && !symbol.address) reply.result = RC_NUMBER;
    if (reply != RC_OK) return reply;
    *address = symbol.address;
    *is_byte = symbol.is_byte != 0;
    return reply;
}

// The unit type that a text names in front of an address; 0 when it names none.
u32 unit_in_front(std::string_view text)
{
    if (text.size() <= 3 || std::string_view(":;\n/").find(text[1]) == text.npos) return 0;
    const std::size_t unit = UNITS.find(static_cast<char>(std::toupper(static_cast<u8>(text[0]))));
    return unit != UNITS.npos ? unit : 0;
}

// A letter, the number of a byte, and perhaps a point and a bit.
i16 parse_letter_and_number(const HandleRecord& record, u32 path, const char* text, PmcAddress* address,
                            u8* is_byte)
{
    if (!*text) return RC_DATA;
    char* end;
    const u32 type = pmc_letter_to_type(*text), byte = std::strtoul(text + 1, &end, 10);
    const std::string_view bit = end;
    const bool has_bit = bit.size() == 2 && bit[0] == '.' && bit[1] >= '0' && bit[1] <= '7';
    const bool is_address = end != text + 1 && (has_bit || bit.empty());
    if (!is_address || !type || static_cast<i32>(byte) < 0) return RC_DATA;
    if (byte > PMC_LAST_BYTE) return RC_NUMBER;

    *address = pmc_address(path, type, byte, has_bit ? bit[1] - '0' : 0);
    *is_byte = !has_bit;
    PmcPlace place;
    return pmc_find_area_of_address(record, *address, 1, place);
}

// A text as the PMC itself understands it.
struct Parsed {
    PmcScope scope;
    PmcAddress address;
    u32 types;
    u32 value;
};

i16 parse_in_scope(HandleRecord& record, PmcScope scope, Text text, u32 flags, Parsed& parsed)
{
    return pmc_run(record, {.code = 0x9A,
                            .guard = SELECTED_SCOPE,
                            .params = {SCOPE, scope, flags},
                            .data = Input(std::span<const char>(text)),
                            .answer = &parsed});
}

} // namespace

i16 pmc_parse_string_into_pmc_address_impl(HandleRecord& record, const char* text, PmcAddress* address,
                                           u8* is_byte)
{
    const PmcEntry entry(record, SELECTED_SCOPE);
    if (entry.refused()) return entry.refused();
    // A symbol may look like an address.
    PmcReply symbol = find_symbol(record, entry.scope, text, address, is_byte);
    if (symbol == RC_OK || symbol.is_unanswered()) return symbol;

    const u32 unit = unit_in_front(text);
    if (!unit) return parse_letter_and_number(record, entry.path(), text, address, is_byte);
    const PmcPath* path = pmc_path_of_unit(record, unit);
    if (!path) return RC_NOT_AVAILABLE;
    const PmcScope scope = pmc_scope_on(record, path->index);
    if (!pmc_scope_valid(record, scope)) return RC_NOT_AVAILABLE;
    text += 2;
    symbol = find_symbol(record, scope, text, address, is_byte);
    if (symbol == RC_OK || symbol.is_unanswered()) return symbol;
    return parse_letter_and_number(record, path->index, text, address, is_byte);
}

i16 pmc_convert_from_string_to_address_impl(HandleRecord& record, const char* text, PmcParsedAddress* address)
{
    *address = {};
    Parsed parsed;
    if (i16 failed = parse_in_scope(record, 0, text, 0, parsed)) return failed;
    const PmcPath* path = pmc_path(record, pmc_address_path(parsed.address));
    if (!path) return RC_NOT_AVAILABLE;
    const i16 area = pmc_type_to_legacy_code_ext(pmc_address_type(parsed.address));
    const u16 type = pmc_kind_mask_to_data_type(parsed.types);
    if (area < 0 || type == PMC_NO_TYPE) return RC_DATA;
    *address = {static_cast<u16>(path->unit_type), area, pmc_address_byte(parsed.address),
                static_cast<u16>(pmc_address_bit(parsed.address)), type};
    return RC_OK;
}

// ---- To texts ----------------------------------------------------------------------------------------

namespace
{

enum Kind : u32 { BIT_ADDRESS, BYTE_ADDRESS };

// Of a path that exists.
i16 print(const HandleRecord& record, PmcAddress address, u32 kind, i32 digits, i32 flags, char* text)
{
    constexpr i32 MOST_DIGITS = PMC_ADDRESS_TEXT - sizeof "S:X?????";
    const PmcPath& path = *pmc_path(record, pmc_address_path(address));
    const char letter = pmc_type_to_letter(pmc_address_type(address));
    if (!letter) return RC_ATTRIBUTE;
    if (kind > BYTE_ADDRESS) return RC_NUMBER;
    if (digits > MOST_DIGITS) return RC_LENGTH;

    char unit[3] = {}, bit[4] = {};
    const u32 when = flags & 0xF;
    if (when == 1 || (when == 2 && path.index != record.pmc_handle_area->path)) {
        unit[0] = path.unit_type < UNITS.size() ? UNITS[path.unit_type] : ' ';
        unit[1] = ':';
    }
    const u32 number = pmc_address_bit(address);
    if (kind == BIT_ADDRESS && flags < 0)
        std::snprintf(bit, sizeof bit, "\x1B%c\x01", 0xD2 + number); // a sign of the operator's screen
    else if (kind == BIT_ADDRESS)
        std::snprintf(bit, sizeof bit, ".%c", '0' + number);
    std::snprintf(text, PMC_ADDRESS_TEXT, "%s%c%0*u%s", unit, letter, std::max(digits, 0),
                  pmc_address_byte(address), bit);
    return RC_OK;
}

} // namespace

i16 pmc_convert_pmc_address_to_string_impl(HandleRecord& record, PmcAddress address, u32 kind, i32 digits,
                                           i32 flags, char* text)
{
    pmc_enter_memory(record);
    if (!pmc_path(record, pmc_address_path(address))) return RC_NOT_AVAILABLE;
    if (pmc_is_fb_instance(record, address) == RC_OK) return RC_ATTRIBUTE;
    return print(record, address, kind, digits, flags, text);
}

i16 pmc_convert_vio_address_to_string_impl(HandleRecord& record, PmcAddress vio, i32 path, u32 kind,
                                           i32 digits, i32 flags, char* text)
{
    pmc_enter_memory(record);
    if (path < 0) return RC_NOT_AVAILABLE;
    PmcAddress address;
    if (i16 failed = pmc_vio_to_pmc_address(record, path, vio, address)) return failed;
    return print(record, address, kind, digits, flags, text);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_parse_string_into_pmc_address(u16 handle, const char* text, u32* address,
                                                              u8* is_byte)
{
    return framed<pmc_parse_string_into_pmc_address_impl>(handle, text, address, is_byte);
}

KALEP_EXPORT i16 KALEP_CALL pmc_parse_string_into_scoped_pmc_address(u16 handle, u32* scope, const char* text,
                                                                     u32* address, u32* types, u32* value,
                                                                     u32 flags)
{
    return framed(handle, {scope, text, address, types, value}, [&](HandleRecord& record) -> i16 {
        Parsed parsed;
        if (i16 failed = parse_in_scope(record, *scope, text, flags, parsed)) return failed;
        *scope = parsed.scope;
        *address = parsed.address;
        *types = parsed.types;
        *value = parsed.value;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_from_string_to_address(u16 handle, const char* text,
                                                               PmcParsedAddress* address)
{
    return framed<pmc_convert_from_string_to_address_impl>(handle, text, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_pmc_address_to_string(u16 handle, u32 address, u32 kind, i32 digits,
                                                              i32 flags, char* text)
{
    return framed<pmc_convert_pmc_address_to_string_impl>(handle, address, kind, digits, flags, text);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_vio_address_to_string(u16 handle, u32 vio, i32 path, u32 kind,
                                                              i32 digits, i32 flags, char* text)
{
    return framed<pmc_convert_vio_address_to_string_impl>(handle, vio, path, kind, digits, flags, text);
}
