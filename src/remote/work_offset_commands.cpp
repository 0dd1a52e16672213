// Remote commands for work zero offsets, shifts and fixture offsets.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> work_offset_commands()
{
    return {};
}

} // namespace kalep
