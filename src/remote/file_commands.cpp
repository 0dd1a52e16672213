// Remote commands for files and memories of the controller.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> file_commands()
{
    return {};
}

} // namespace kalep
