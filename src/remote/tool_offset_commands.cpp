// Remote commands for tool offsets and measured tools.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> tool_offset_commands()
{
    return {};
}

} // namespace kalep
