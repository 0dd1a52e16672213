#include "cnc/screens/current_screen.h"

#include <kalep/screens.h>

#include "core/handle/frame.h"
#include "core/link/ask.h"

namespace kalep
{

i16 set_current_screen(HandleRecord& record, i16 screen)
{
    return ask(record, {.command = 0x2142, .arg1 = screen});
}

i16 read_display_mode(HandleRecord& record, u16* mode)
{
    return ask(record, {.command = 0x0011}, *mode);
}

namespace
{

i16 run_nc_commands(HandleRecord& record, bool run)
{
    return ask(record, {.command = 0x104B, .arg1 = run, .type = DATA_WORDS});
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_setcurscrn(u16 handle, i16 screen)
{
    return framed<set_current_screen>(handle, screen);
}

KALEP_EXPORT i16 KALEP_CALL cnc_getdspmode(u16 handle, u16* mode)
{
    return framed<read_display_mode>(handle, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_startnccmd(u16 handle)
{
    return framed<run_nc_commands>(handle, true);
}

KALEP_EXPORT i16 KALEP_CALL cnc_stopnccmd(u16 handle)
{
    return framed<run_nc_commands>(handle, false);
}
