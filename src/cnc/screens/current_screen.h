// What the controller shows.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 set_current_screen(HandleRecord& record, i16 screen);
i16 read_display_mode(HandleRecord& record, u16* mode);

} // namespace kalep
