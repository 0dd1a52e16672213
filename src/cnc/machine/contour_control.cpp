#include "cnc/machine/contour_control.h"

#include <kalep/machine.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/ask.h"

namespace kalep
{

i16 cnc_hpccatset_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2055, .type = DATA_WORDS});
}

i16 cnc_hpccattune_impl(HandleRecord& record, u16 select, u16* value)
{
    *value = 0;
    return ask(record, {.command = 0x2054, .arg1 = select, .type = DATA_WORDS});
}

i16 cnc_hpccselfine_impl(HandleRecord& record, u16 select)
{
    return ask(record, {.command = 0x2053, .arg1 = select, .type = DATA_WORDS});
}

i16 cnc_hpccactfine_impl(HandleRecord& record, u16* value)
{
    u32 values[MAX_AXES];
    if (i16 failed = read_param_axis_dwords(record, 31519, values)) return failed;
    *value = static_cast<u16>(values[0]);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_hpccatset(u16 handle)
{
    return framed<cnc_hpccatset_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_hpccattune(u16 handle, u16 select, u16* value)
{
    return framed<cnc_hpccattune_impl, Gate::capability>(handle, select, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_hpccselfine(u16 handle, u16 select)
{
    return framed<cnc_hpccselfine_impl, Gate::capability>(handle, select);
}

KALEP_EXPORT i16 KALEP_CALL cnc_hpccactfine(u16 handle, u16* value)
{
    return framed<cnc_hpccactfine_impl, Gate::capability>(handle, value);
}
