// Remote commands for parameters, settings and diagnoses.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> param_commands()
{
    return {};
}

} // namespace kalep
