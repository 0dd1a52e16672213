#include "cnc/programs/management.h"

#include "core/handle/path.h"
#include "core/link/ask.h"

namespace kalep
{

i16 cnc_searcho8_impl(HandleRecord& record, u32 number)
{
    return ask(record, {.command = 0x200B, .kind = program_kind(record), .arg1 = number});
}

i16 cnc_deleteo8_impl(HandleRecord& record, u32 number)
{
    return ask(record, {.command = 0x200C, .kind = program_kind(record), .arg1 = number});
}

} // namespace kalep
