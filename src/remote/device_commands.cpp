// Remote commands for what the controller sends to its devices and reads from them.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> device_commands()
{
    return {};
}

} // namespace kalep
