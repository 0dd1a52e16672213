// Programs that the controller compares with its own.
#include <kalep/programs.h>

#include "cnc/programs/transfer/data_sets.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_vrfstart4(u16 handle, const char* name)
{
    return cnc_dwnstart4(handle, PROGRAM_VERIFY_BY_NAME, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_verify4(u16 handle, u32* count, const void* data)
{
    return cnc_download3(handle, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_vrfend4(u16 handle)
{
    return cnc_dwnend3(handle);
}

// ---- Older functions ---------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_vrfstart(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord& record) {
        return older_start_result(download_start(record, PROGRAM_VERIFY));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_cverify(u16 handle, const void* data, i16 count)
{
    if (count > 256) return RC_LENGTH;
    return framed<download_whole, Gate::capability>(handle, data, static_cast<u32>(count));
}

KALEP_EXPORT i16 KALEP_CALL cnc_verify(u16 handle, const void* data, i16 count)
{
    return until_ready([=] { return cnc_cverify(handle, data, count); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_vrfend(u16 handle)
{
    return framed<download_end, Gate::capability>(handle);
}
