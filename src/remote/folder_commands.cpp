// Remote commands for program folders and drives.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> folder_commands()
{
    return {};
}

} // namespace kalep
