#include "pmc/signals/addresses.h"

#include <algorithm>
#include <cctype>
#include <string_view>

#include "core/handle_record.h"

namespace kalep
{

namespace
{

// ---- Letters -----------------------------------------------------------------------------------------

struct Letter {
    char letter;
    u8 type;
    i16 code; // of the range functions
};
constexpr Letter LETTERS[] = {
    {'X', 1, PMC_X},  {'Y', 2, PMC_Y},  {'F', 3, PMC_F},  {'G', 4, PMC_G},  {'M', 5, PMC_M},
    {'N', 6, PMC_N},  {'R', 7, PMC_R},  {'A', 8, PMC_A},  {'S', 9, 16},     {'T', 10, PMC_T},
    {'C', 11, PMC_C}, {'D', 12, PMC_D}, {'K', 14, PMC_K}, {'U', 15, -1},    {'V', 16, -1},
    {'W', 17, -1},    {'P', 18, 14},    {'L', 19, 15},    {'E', 20, PMC_E}, {'Z', 21, PMC_Z},
};
constexpr i16 LAST_CODE = PMC_Z; // that the range functions take

constexpr Letter NONE{0, 0, -1};

template <typename T>
const Letter& find_letter(T Letter::* field, T value)
{
    const auto* found = std::ranges::find(LETTERS, value, field);
    return found != std::end(LETTERS) ? *found : NONE;
}

// The letters of signals and of their twins.
constexpr std::string_view SIGNALS = "XFM";
constexpr std::string_view TWINS = "VUW";

bool replace_letter(PmcAddress& address, std::string_view letters, std::string_view by)
{
    const std::size_t place = letters.find(pmc_type_to_letter(pmc_address_type(address)));
    if (place == letters.npos) return false;
    address = (address & ~(0xFFu << 20)) | pmc_letter_to_type(by[place]) << 20;
    return true;
}

// ---- Lookups -----------------------------------------------------------------------------------------

// Whether an area holds the bytes, whose numbers begin with `start` there.
bool holds(u32 start, u32 size, u32 byte, u32 length)
{
    const std::uint64_t end = std::uint64_t{start} + size;
    return byte >= start && byte < end && std::uint64_t{byte} + length <= end;
}

i16 find_by_letter(std::span<const PmcAreaEntry> areas, u32 letter, u32 byte, u32 length,
                   const PmcAreaEntry*& found)
{
    i16 result = RC_ATTRIBUTE;
    for (const PmcAreaEntry& area : areas) {
        if (area.letter != letter) continue;
        result = RC_NUMBER;
        if (!holds(area.letter_start, area.size, byte, length)) continue;
        found = &area;
        return RC_OK;
    }
    return result;
}

i16 check_signal(const HandleRecord& record, PmcAddress address)
{
    PmcPlace place;
    const i16 result = pmc_find_area_of_address(record, address, 1, place);
    return result == RC_ATTRIBUTE ? i16{RC_NUMBER} : result;
}

i16 resolved(const HandleRecord& record, const PmcPlace& place, u32 width, std::byte*& memory)
{
    memory = pmc_place_memory(record, place, width);
    return memory ? RC_OK : RC_UNKNOWN;
}

} // namespace

u32 pmc_letter_to_type(char letter)
{
    return find_letter(&Letter::letter, static_cast<char>(std::toupper(static_cast<u8>(letter)))).type;
}

char pmc_type_to_letter(u32 type)
{
    return type <= 0xFF ? find_letter(&Letter::type, static_cast<u8>(type)).letter : '\0';
}

char pmc_legacy_code_to_letter(u16 code)
{
    return code <= LAST_CODE ? find_letter(&Letter::code, static_cast<i16>(code)).letter : '\0';
}

i16 pmc_type_to_legacy_code_ext(u32 type)
{
    return find_letter(&Letter::type, static_cast<u8>(type)).code;
}

u32 pmc_data_type_width(u32 type)
{
    constexpr u8 WIDTHS[] = {1, 2, 4, 1, 4, 8};
    return type < std::size(WIDTHS) ? WIDTHS[type] : 0;
}

u16 pmc_kind_mask_to_data_type(u32 mask)
{
    switch (mask) {
    case 1:
        return PMC_BYTES;
    case 2:
    case 62:
        return PMC_WORDS;
    case 4:
        return PMC_LONGS;
    case 8:
        return PMC_BITS;
    case 16:
        return PMC_REALS;
    case 32:
        return PMC_DOUBLES;
    default:
        return PMC_NO_TYPE;
    }
}

i16 pmc_find_area_by_letter(const PmcPath& path, u32 letter, u32 byte, u32 length, PmcPlace& place)
{
    if (i16 failed = find_by_letter(path.areas, letter, byte, length, place.area)) return failed;
    place.path = &path;
    place.offset = byte - place.area->letter_start;
    return RC_OK;
}

i16 pmc_find_area_of_address(const HandleRecord& record, PmcAddress address, u32 length, PmcPlace& place)
{
    const PmcPath* path = pmc_path(record, pmc_address_path(address));
    if (!path) return RC_NOT_AVAILABLE;
    const char letter = pmc_type_to_letter(pmc_address_type(address));
    if (!letter) return RC_ATTRIBUTE;
    return pmc_find_area_by_letter(*path, letter, pmc_address_byte(address), length, place);
}

i16 pmc_find_area_by_type(const HandleRecord& record, i32 path_index, PmcAddress vio, u32 length,
                          PmcPlace& place)
{
    const PmcPath* path = pmc_path(record, path_index);
    if (!path) return RC_NOT_AVAILABLE;
    const u32 type = pmc_address_type(vio) & 0x3F, byte = pmc_address_byte(vio);
    const auto found = std::ranges::find_if(path->areas, [&](const PmcAreaEntry& area) {
        return area.type == type && holds(area.type_start, area.size, byte, length);
    });
    if (found == path->areas.end()) return RC_NUMBER;
    place = {path, &*found, byte - found->type_start};
    return RC_OK;
}

std::byte* pmc_place_memory(const HandleRecord& record, const PmcPlace& place, u32 length)
{
    return pmc_ioram_pointer(record, place.path->unit_type, place.area->address + place.offset, length);
}

i16 pmc_resolve_pmc_address(const HandleRecord& record, PmcAddress address, u32 width, std::byte*& memory)
{
    PmcPlace place;
    if (i16 failed = pmc_find_area_of_address(record, address, width, place)) return failed;
    return resolved(record, place, width, memory);
}

i16 pmc_resolve_vio_address(const HandleRecord& record, PmcAddress vio, u32 width, std::byte*& memory)
{
    PmcPlace place;
    if (i16 failed = pmc_find_area_by_type(record, -1, vio, width, place)) return failed;
    return resolved(record, place, width, memory);
}

i16 pmc_lookup_area_info(u32 path, u32 letter, u32 byte, PmcAreaEntry& area)
{
    if (path >= PMC_PATHS) return RC_NOT_AVAILABLE;
    const std::vector<PmcAreaEntry> areas = pmc_known_areas(path);
    const PmcAreaEntry* found;
    if (i16 failed = find_by_letter(areas, letter, byte, 1, found)) return failed;
    area = *found;
    return RC_OK;
}

// ---- Conversions -------------------------------------------------------------------------------------

namespace
{

// Of a byte that has a number there. Larger ones would name another byte.
i16 make_address(u32 path, u32 type, u32 byte, u32 bit, PmcAddress& address)
{
    if (byte > PMC_LAST_BYTE) return RC_NUMBER;
    address = pmc_address(path, type, byte, bit);
    return RC_OK;
}

} // namespace

i16 pmc_pmc_to_vio_address(const HandleRecord& record, PmcAddress address, PmcAddress& vio)
{
    PmcPlace place;
    if (i16 failed = pmc_find_area_of_address(record, address, 1, place)) return failed;
    return make_address(0, place.area->type, place.area->type_start + place.offset, pmc_address_bit(address),
                        vio);
}

i16 pmc_vio_to_pmc_address(const HandleRecord& record, i32 path, PmcAddress vio, PmcAddress& address)
{
    PmcPlace place;
    if (i16 failed = pmc_find_area_by_type(record, path, vio, 1, place)) return failed;
    return make_address(place.path->index, pmc_letter_to_type(static_cast<char>(place.area->letter)),
                        place.area->letter_start + place.offset, pmc_address_bit(vio), address);
}

i16 pmc_address_to_sync(const HandleRecord& record, PmcAddress address, PmcAddress& sync)
{
    PmcAddress twin = address;
    if (!replace_letter(twin, SIGNALS, TWINS)) return RC_ATTRIBUTE;
    sync = twin;
    return check_signal(record, address);
}

i16 pmc_address_from_sync(const HandleRecord& record, PmcAddress sync, PmcAddress& address)
{
    if (!replace_letter(sync, TWINS, SIGNALS)) return RC_ATTRIBUTE;
    address = sync;
    return check_signal(record, address);
}

// ---- Lists -------------------------------------------------------------------------------------------

i16 pmc_list_areas(const PmcPath& path, u16 code, PmcAreaList& list)
{
    list.count = 0;
    const auto add = [&](char letter) {
        for (const PmcAreaEntry& area : path.areas)
            if (area.letter == letter && list.count < std::size(list.areas))
                list.areas[list.count++] = {area.letter, static_cast<i8>(area.attribute), area.letter_start,
                                            area.size ? area.letter_start + area.size - 1 : 0};
    };
    if (code == ALL_AREAS) {
        for (u16 each = 0; each <= LAST_CODE; ++each) add(pmc_legacy_code_to_letter(each));
        return RC_OK;
    }
    const char letter = pmc_legacy_code_to_letter(code);
    if (!letter) return RC_ATTRIBUTE;
    add(letter);
    return RC_OK;
}

} // namespace kalep
