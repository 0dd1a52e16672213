// Keep memory, which no controller of this family has.
#include <kalep/pmc_data.h>

#include "core/handle/frame.h"

using namespace kalep;

constexpr auto no_keep_memory = [](HandleRecord&) -> i16 { return RC_NO_OPTION; };

KALEP_EXPORT i16 KALEP_CALL pmc_kpmsiz(u16 handle, u32* size)
{
    return framed(handle, {size}, [&](HandleRecord& record) {
        *size = 0;
        return no_keep_memory(record);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdkpm(u16 handle, u32, void* bytes, u16)
{
    return framed(handle, {bytes}, no_keep_memory);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrkpm(u16 handle, u32, const void* bytes, u16)
{
    return framed(handle, {bytes}, no_keep_memory);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdkpm2(u16 handle, u32 offset, void* bytes, u32 length)
{
    return length ? pmc_rdkpm(handle, offset, bytes, 0) : i16{RC_OK};
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrkpm2(u16 handle, u32 offset, const void* bytes, u32 length)
{
    return length ? pmc_wrkpm(handle, offset, bytes, 0) : i16{RC_OK};
}
