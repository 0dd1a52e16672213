// How PMC bytes are named, and where they are. An area has two names: a letter, and a type code; the bytes
// have numbers of their own under each. The second name is called the VIO address.
//
// Results of the lookups: RC_NOT_AVAILABLE for a path that is not there, RC_ATTRIBUTE for a letter that no
// area of the path has, RC_NUMBER for bytes that do not all lie in one area.
#pragma once

#include "core/pmc/work_areas.h"

namespace kalep
{

// ---- Addresses ---------------------------------------------------------------------------------------

// One signal or byte, as callers name it: the path in bits 29 to 31, the type of the letter in bits 20 to 27,
// the byte in bits 3 to 19, the bit in bits 0 to 2. VIO addresses have the area's type code in place of the
// letter's type, and no path.
using PmcAddress = u32;
inline constexpr u32 PMC_LAST_BYTE = 0x1FFFF;

constexpr u32 pmc_address_path(PmcAddress address)
{
    return address >> 29;
}
constexpr u32 pmc_address_type(PmcAddress address)
{
    return address >> 20 & 0xFF;
}
constexpr u32 pmc_address_byte(PmcAddress address)
{
    return address >> 3 & PMC_LAST_BYTE;
}
constexpr u32 pmc_address_bit(PmcAddress address)
{
    return address & 7;
}
constexpr PmcAddress pmc_address(u32 path, u32 type, u32 byte, u32 bit = 0)
{
    return path << 29 | type << 20 | (byte & PMC_LAST_BYTE) << 3 | bit;
}

// ---- Letters -----------------------------------------------------------------------------------------
// 0 for what has no letter or no type.

u32 pmc_letter_to_type(char letter); // capital or not
char pmc_type_to_letter(u32 type);

// The numbers that the range functions give to areas (PMC_X ...); -1 for an area without one.
char pmc_legacy_code_to_letter(u16 code);
i16 pmc_type_to_legacy_code_ext(u32 type); // has numbers for S, P and L, too, which no function takes

// ---- Data types --------------------------------------------------------------------------------------

// PMC_BYTES ...

u32 pmc_data_type_width(u32 type); // bytes of a value; 0 for no type

inline constexpr u16 PMC_NO_TYPE = 0xFFFF;
u16 pmc_kind_mask_to_data_type(u32 mask); // as the PMC tells it for an address

// ---- Lookups -----------------------------------------------------------------------------------------

// Bytes of an area.
struct PmcPlace {
    const PmcPath* path;
    const PmcAreaEntry* area;
    u32 offset; // of the first one
};

i16 pmc_find_area_by_letter(const PmcPath& path, u32 letter, u32 byte, u32 length, PmcPlace& place);
i16 pmc_find_area_of_address(const HandleRecord& record, PmcAddress address, u32 length, PmcPlace& place);
i16 pmc_find_area_by_type(const HandleRecord& record, i32 path, PmcAddress vio, u32 length, PmcPlace& place);

// Where the bytes stand in this process; null when the simulator does not share them.
std::byte* pmc_place_memory(const HandleRecord& record, const PmcPlace& place, u32 length);

// Where a value of an address stands. A VIO address is looked up on the selected path. RC_UNKNOWN for memory
// that the simulator does not share.
i16 pmc_resolve_pmc_address(const HandleRecord& record, PmcAddress address, u32 width, std::byte*& memory);
i16 pmc_resolve_vio_address(const HandleRecord& record, PmcAddress vio, u32 width, std::byte*& memory);

// The same for callers without a handle, on the paths of the PMC that was opened last.
i16 pmc_lookup_area_info(u32 path, u32 letter, u32 byte, PmcAreaEntry& area);

// ---- Conversions -------------------------------------------------------------------------------------

// Path -1 is the selected one.
i16 pmc_pmc_to_vio_address(const HandleRecord& record, PmcAddress address, PmcAddress& vio);
i16 pmc_vio_to_pmc_address(const HandleRecord& record, i32 path, PmcAddress vio, PmcAddress& address);

// Signals of X, F and M have twins, whose addresses have the letters V, U and W. RC_ATTRIBUTE for other
// addresses. The twin is written also when there is no such byte (RC_NUMBER).
i16 pmc_address_to_sync(const HandleRecord& record, PmcAddress address, PmcAddress& sync);
i16 pmc_address_from_sync(const HandleRecord& record, PmcAddress sync, PmcAddress& address);

// ---- Lists -------------------------------------------------------------------------------------------

// Areas with a number. What has no room is left out.
struct PmcAreaList {
    u32 count;
    struct {
        u16 letter;
        i16 attribute; // the low byte, extended by its sign
        u32 first, last;
    } areas[64];
};
static_assert(sizeof(PmcAreaList) == 772);

inline constexpr u16 ALL_AREAS = 0xFFFF;
i16 pmc_list_areas(const PmcPath& path, u16 code,
                   PmcAreaList& list); // RC_ATTRIBUTE when no area has this number

} // namespace kalep
