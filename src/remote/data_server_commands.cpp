// Remote commands for the data server.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> data_server_commands()
{
    return {};
}

} // namespace kalep
