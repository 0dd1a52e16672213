#include "pmc/signals/address_info.h"

#include "pmc/guarded.h"

namespace kalep
{

i16 pmc_check_area(HandleRecord& record, u16 refused, PmcAddress address)
{
    pmc_enter_memory(record);
    PmcPlace place;
    if (i16 failed = pmc_find_area_of_address(record, address, 1, place)) return failed;
    return place.area->attribute & refused ? RC_ATTRIBUTE : RC_OK;
}

i16 pmc_is_fb_instance(const HandleRecord& record, PmcAddress address)
{
    if (pmc_type_to_letter(pmc_address_type(address)) != 'P') return RC_ATTRIBUTE;
    PmcPlace place;
    if (i16 failed = pmc_find_area_of_address(record, address, 1, place)) return failed;
    return place.area->attribute & PMC_FB_INSTANCES ? RC_OK : RC_ATTRIBUTE;
}

// ---- Other names -------------------------------------------------------------------------------------

i16 pmc_convert_address_pmc_to_vio_impl(HandleRecord& record, PmcAddress address, PmcAddress* vio, u32* path)
{
    pmc_enter_memory(record);
    if (i16 failed = pmc_pmc_to_vio_address(record, address, *vio)) return failed;
    *path = pmc_address_path(address);
    return RC_OK;
}

i16 pmc_convret_address_vio_to_pmc_impl(HandleRecord& record, PmcAddress vio, i32 path, PmcAddress* address)
{
    pmc_enter_memory(record);
    return pmc_vio_to_pmc_address(record, path, vio, *address);
}

i16 pmc_find_twin(HandleRecord& record, PmcToTwin to_twin, PmcAddress address, PmcAddress* twin)
{
    pmc_enter_memory(record);
    if (!pmc_path(record, pmc_address_path(address))) return RC_NOT_AVAILABLE;
    return to_twin(record, address, *twin);
}

i16 pmc_find_vio_twin(HandleRecord& record, PmcToTwin to_twin, PmcAddress vio, PmcAddress* twin)
{
    pmc_enter_memory(record);
    PmcAddress address, twin_address;
    if (i16 failed = pmc_vio_to_pmc_address(record, -1, vio, address)) return failed;
    if (i16 failed = to_twin(record, address, twin_address)) return failed;
    return pmc_pmc_to_vio_address(record, twin_address, *twin);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_is_effective_pmc_address(u16 handle, u32 address)
{
    return framed<pmc_check_area>(handle, u16{0}, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_is_writable_pmc_address(u16 handle, u32 address)
{
    return framed<pmc_check_area>(handle, PMC_PROTECTED, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_is_bit_accessible_pmc_address(u16 handle, u32 address)
{
    return framed<pmc_check_area>(handle, PMC_WHOLE_BYTES, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_is_visible_pmc_address(u16 handle, u32 address)
{
    return framed<pmc_check_area>(handle, PMC_HIDDEN, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_is_fb_instance_id(u16 handle, u32 address)
{
    return framed(handle, {}, [&](HandleRecord& record) {
        pmc_enter_memory(record);
        return pmc_is_fb_instance(record, address);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_pmc_address_attribute(u16 handle, u32 kind, u32 address, u32* attribute)
{
    return framed(handle, {attribute}, [&](HandleRecord& record) -> i16 {
        const PmcScope scope = pmc_scope_on(record, pmc_address_path(address));
        return pmc_run(record, {.code = 0xCF,
                                .guard = SELECTED_SCOPE.in(scope),
                                .params = {kind, address, scope >> 16},
                                .answer = attribute});
    });
}

// ---- Other names -------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_convert_address_pmc_to_vio(u16 handle, u32 address, u32* vio, u32* path)
{
    return framed<pmc_convert_address_pmc_to_vio_impl>(handle, address, vio, path);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convret_address_vio_to_pmc(u16 handle, u32 vio, i32 path, u32* address)
{
    return framed<pmc_convret_address_vio_to_pmc_impl>(handle, vio, path, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_pmc_address_to_sync(u16 handle, u32 address, u32* sync)
{
    return framed<pmc_find_twin>(handle, pmc_address_to_sync, address, sync);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_pmc_address_from_sync(u16 handle, u32 sync, u32* address)
{
    return framed<pmc_find_twin>(handle, pmc_address_from_sync, sync, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_vio_address_to_sync(u16 handle, u32 vio, u32* sync)
{
    return framed<pmc_find_vio_twin>(handle, pmc_address_to_sync, vio, sync);
}

KALEP_EXPORT i16 KALEP_CALL pmc_convert_vio_address_from_sync(u16 handle, u32 sync, u32* vio)
{
    return framed<pmc_find_vio_twin>(handle, pmc_address_from_sync, sync, vio);
}

// ---- The simulator's memory --------------------------------------------------------------------------

KALEP_EXPORT i16 pmc_get_pmc_address_info(u32 path, u32 letter, u32 byte, u32* address, u32* size, u32* first,
                                          u32* attribute)
{
    if (!address || !size || !first || !attribute) return RC_DATA;
    PmcAreaEntry area;
    if (i16 failed = pmc_lookup_area_info(path, letter & 0xFFFF, byte, area)) return failed;
    *address = area.address;
    *size = area.size;
    *first = area.letter_start;
    *attribute = area.attribute;
    return RC_OK;
}

KALEP_EXPORT i16 KALEP_CALL pmc_getpmcptr(u16 handle, u16 area, u32 first, u16 length, PmcPointer* pointer)
{
    constexpr u32 FOUND = 1u << 31, WRITABLE = 1u << 30;
    return framed(handle, {pointer}, [&](HandleRecord& record) -> i16 {
        *pointer = {};
        const PmcPath* path = pmc_enter_memory(record);
        if (!path) return RC_NOT_AVAILABLE;
        const char letter = pmc_legacy_code_to_letter(area);
        if (!letter) return RC_ATTRIBUTE;
        if (length == 0) return RC_LENGTH;
        PmcPlace place;
        if (pmc_find_area_by_letter(*path, letter, first, length, place) != RC_OK) return RC_NUMBER;
        const u16 attribute = place.area->attribute;
        if (attribute & PMC_HIDDEN) return RC_NUMBER;
        *pointer = {FOUND | (attribute & PMC_PROTECTED ? 0 : WRITABLE) | length,
                    place.area->address + place.offset};
        return RC_OK;
    });
}
