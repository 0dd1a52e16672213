// The exported functions of kalep/handles.h.
#include <kalep/handles.h>

#include "core/handle/frame.h"
#include "core/handle/handles.h"
#include "core/handle/options.h"
#include "core/handle/settings.h"

using namespace kalep;

namespace
{

i16 read_detail_error(HandleRecord& record, DetailErrorRecord* detail)
{
    return get_detail_error(record, &detail->error, &detail->detail);
}

template <u16 HandleRecord::* field>
i16 read_field(HandleRecord& record, u16* value)
{
    *value = record.*field;
    return RC_OK;
}

template <u16 HandleRecord::* field>
i16 write_field(HandleRecord& record, u16 value)
{
    record.*field = value;
    return RC_OK;
}

} // namespace

// ---- Allocation --------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_allclibhndl2(i32 node, u16* handle)
{
    return allocate_handle(node, handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_allclibhndl(u16* handle)
{
    return allocate_handle(0, handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_freelibhndl(u16 handle)
{
    return free_handle(handle);
}

// ---- Path --------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_getpath(u16 handle, u16* path, u16* path_count)
{
    return framed<cnc_getpath_impl>(handle, path, path_count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setpath(u16 handle, i16 path)
{
    return framed<cnc_setpath_impl>(handle, path);
}

// ---- Detail errors -----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_getdtailerr(u16 handle, DetailErrorRecord* detail)
{
    return framed<read_detail_error>(handle, detail);
}

KALEP_EXPORT i16 KALEP_CALL cnc_getdtailerr2(u16 handle, DetailErrorRecord* detail)
{
    return framed<read_detail_error>(handle, detail);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setdtailerr(u16 handle, const DetailErrorRecord* detail)
{
    return framed(handle, {detail}, [&](HandleRecord& record) -> i16 {
        record.detail_error = detail->error;
        record.detail_error2 = detail->detail;
        return RC_OK;
    });
}

// ---- Macro types -------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_getmactype(u16 handle, u16* type)
{
    return framed<read_field<&HandleRecord::macro_type>>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setmactype(u16 handle, u16 type)
{
    return framed<write_field<&HandleRecord::macro_type>>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_getpmactype(u16 handle, u16* type)
{
    return framed<read_field<&HandleRecord::pmacro_type>>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setpmactype(u16 handle, u16 type)
{
    return framed<write_field<&HandleRecord::pmacro_type>>(handle, type);
}

// ---- Library options ---------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_getlibopt(u16 handle, i32 option, u32* value, u32* size)
{
    return framed<get_option>(handle, option, value, size);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setlibopt(u16 handle, i32 option, const u32* value, u32 size)
{
    return framed<set_option>(handle, option, value, size);
}
