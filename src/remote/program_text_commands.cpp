// Remote commands for the text of programs.
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

std::span<const Command> program_text_commands()
{
    return {};
}

} // namespace kalep
