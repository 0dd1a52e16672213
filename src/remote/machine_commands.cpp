// Remote commands for the controller itself and for functions around the machine.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> machine_commands()
{
    return {};
}

} // namespace kalep
