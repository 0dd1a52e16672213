#include "cnc/status/memory.h"

#include <algorithm>
#include <cstring>

#include <kalep/memory.h>

#include "cnc/params/work_set_error.h"
#include "cnc/programs/files/cnc_memory.h"
#include "core/handle/frame.h"
#include "core/link/views.h"

namespace kalep
{

i16 cnc_resetcntr_impl(HandleRecord& record, ResetCounter* counter)
{
    return read_reset_counter(record, record.path_index, *counter) == 0 ? RC_OK : RC_UNKNOWN;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Where items of a mapped area stand.
i16 find_items(i16 type, u32 area, i32 offset, i32 count, std::byte*& items)
{
    if (count < 0) return RC_LENGTH;
    if (offset < 0) return RC_NUMBER;
    if (type < 0 || type > 2) return RC_ATTRIBUTE;
    const u16 number = static_cast<u16>(std::min<u32>(area, 0xFFFF));
    if (!view_address(number, offset, 0)) return RC_NUMBER;
    items = view_address(number, offset, static_cast<std::uint64_t>(count) << type);
    return items ? RC_OK : RC_LENGTH;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdfbusmem(u16 handle, i16 type, u32 area, i32 offset, i32 count, void* items)
{
    return framed(handle, {items}, [&](HandleRecord&) -> i16 {
        std::byte* shared;
        if (i16 wrong = find_items(type, area, offset, count, shared)) return wrong;
        std::memcpy(items, shared, static_cast<u32>(count) << type);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfbusmem(u16 handle, i16 type, u32 area, i32 offset, i32 count,
                                          const void* items)
{
    return framed(handle, {items}, [&](HandleRecord&) -> i16 {
        std::byte* shared;
        if (i16 wrong = find_items(type, area, offset, count, shared)) return wrong;
        std::memcpy(shared, items, static_cast<u32>(count) << type);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcncmem(u16 handle, i16 type, u32 address, u32 count, void* items)
{
    return framed<cnc_rdcncmem_impl>(handle, type, address, count, items);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcncmem(u16 handle, i16 type, u32 address, u32 count, const void* items)
{
    return framed<cnc_wrcncmem_impl>(handle, type, address, count, items);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwseterror(u16 handle, i16 a, i16 b, i16 c, WorkSetErrorRecord* error)
{
    return framed<cnc_rdwseterror_impl, Gate::capability>(handle, a, b, c, error);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwseterror(u16 handle, i16 a, i16 b, i16 c, const WorkSetErrorRecord* error)
{
    return framed<cnc_wrwseterror_impl, Gate::capability>(handle, a, b, c, error);
}
