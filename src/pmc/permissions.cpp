// What callers do with the permissions of the PMC.
#include "core/pmc/permissions.h"

#include <algorithm>

#include <kalep/pmc_permissions.h>

#include "core/handle/frame.h"

using namespace kalep;

namespace
{

// On a path that exists.
template <auto body, typename... Arguments>
i16 on_path(HandleRecord& record, Arguments... arguments)
{
    return pmc_enter(record) ? body(record, arguments...) : i16{RC_NOT_AVAILABLE};
}

i16 exchange(HandleRecord& record, u32 kind, u32 code, const u32* objects, u32* object)
{
    u32 bound[8] = {};
    for (u32 i = 0; i < std::size(bound) && objects[i]; ++i) bound[i] = objects[i];
    return pmc_exchange_objects(record, kind, code, bound, object);
}

i16 read_status(HandleRecord& record, u32 object)
{
    const PmcHeld held = pmc_check_held(record, object, PmcAccess::unchanged);
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    switch (held.verdict) {
    case PmcVerdict::gone:
        area.detail1 = 4;
        return RC_PMC_CODE_18;
    case PmcVerdict::changing:
        area.detail1 = 6;
        return RC_PMC_CODE_18;
    default:
        return pmc_object_check_result(held.verdict);
    }
}

i16 refresh(HandleRecord& record, u32 object, u32* same_object)
{
    if (i16 failed = pmc_refresh_object(record, object)) return failed;
    *same_object = object;
    return RC_OK;
}

u32 read_counter(HandleRecord& record, PmcScope scope, u32 kind)
{
    u16 counter = 0;
    pmc_object_state(record, scope, kind, counter);
    return counter & 0xFF;
}

i16 read_version(HandleRecord& record, u32 object, u32* version)
{
    const PmcHeld held = pmc_check_held(record, object, PmcAccess::unchanged);
    if (held.verdict == PmcVerdict::busy) return RC_BUSY;
    *version = held.verdict == PmcVerdict::good ? read_counter(record, held.scope, held.kind) : 0;
    return RC_OK;
}

i16 read_update_counter(HandleRecord& record, u32 path, u32 kind, u32* counter)
{
    const PmcScope scope = pmc_scope_on(record, path);
    if (!pmc_scope_valid(record, scope)) return RC_NOT_AVAILABLE;
    *counter = read_counter(record, pmc_scope_of(kind, scope), kind);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_request_permission(u16 handle, u32 kind, u32 code, u32* object)
{
    return framed<on_path<pmc_request_object, u32, u32, Text, u32*>>(handle, kind, code, Text(), object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_request_permission_with_passwd(u16 handle, u32 kind, u32 code,
                                                               const char* password, u32* object)
{
    return framed<on_path<pmc_request_object, u32, u32, Text, u32*>>(handle, kind, code, password, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_return_permission(u16 handle, u32 object)
{
    return framed<on_path<pmc_return_object, u32>>(handle, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_check_permission(u16 handle, u32 kind, u32 code, u32 object)
{
    return framed<on_path<pmc_check_object, u32, u32, Text, u32>>(handle, kind, code, Text(), object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_check_permission_with_passwd(u16 handle, u32 kind, u32 code,
                                                             const char* password, u32 object)
{
    return framed<on_path<pmc_check_object, u32, u32, Text, u32>>(handle, kind, code, password, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_change_operation(u16 handle, u32 code, u32* object)
{
    return pmc_change_operation_with_passwd(handle, code, "", object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_change_operation_with_passwd(u16 handle, u32 code, const char* password,
                                                             u32* object)
{
    return framed(handle, {password, object}, [&](HandleRecord& record) {
        return on_path<pmc_change_object>(record, code, Text(password), *object);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_exchange_permission(u16 handle, u32 kind, u32 code, const u32* objects,
                                                    u32* object)
{
    return framed<on_path<exchange, u32, u32, const u32*, u32*>>(handle, kind, code, objects, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_force_release_object(u16 handle, u32 kind)
{
    return framed<on_path<pmc_release_object, u32>>(handle, kind);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_permission_status(u16 handle, u32 object)
{
    return framed<on_path<read_status, u32>>(handle, object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_retrieve_permission(u16 handle, u32 object, u32* same_object)
{
    return framed<on_path<refresh, u32, u32*>>(handle, object, same_object);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_object_version(u16 handle, u32 object, u32* version)
{
    return framed<on_path<read_version, u32, u32*>>(handle, object, version);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_object_update_counter(u16 handle, u32 path, u32 kind, u32* counter)
{
    return framed<on_path<read_update_counter, u32, u32, u32*>>(handle, path, kind, counter);
}
