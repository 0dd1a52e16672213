#include "cnc/screens/panel_screens.h"

#include <kalep/screens.h>

#include "core/handle/frame.h"
#include "core/link/ask.h"

namespace kalep
{

i16 cnc_panx_setcurscrninfo_impl(HandleRecord& record, const void* info)
{
    return ask(record, {.command = 0x113D, .data = std::span(static_cast<const std::byte*>(info), 8)});
}

i16 cnc_panx_stopgetofsnumfromvdf_impl(HandleRecord& record, i16 value)
{
    return ask(record, {.command = 0x113E, .arg1 = value});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_panx_setcurscrninfo(u16 handle, const u8* info)
{
    return framed<cnc_panx_setcurscrninfo_impl>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_panx_stopgetofsnumfromvdf(u16 handle, i16 value)
{
    return framed<cnc_panx_stopgetofsnumfromvdf_impl>(handle, value);
}
