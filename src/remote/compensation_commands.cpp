// Remote commands for compensation data.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> compensation_commands()
{
    return {};
}

} // namespace kalep
