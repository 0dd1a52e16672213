// Remote commands for programs: which there are, what runs, and changes to them as a whole.
#include "cnc/programs/program_locks.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr Command COMMANDS[] = {
    {695, run<pglock_set, TEXT>},
    {696, run<pglock_reset, TEXT>},
    {697, run<cnc_rdpdf_pglockstat_impl, COUNT, list<BYTES, 12>>},
    {803, run<pglock_set_exec, TEXT>},
};

} // namespace

std::span<const Command> program_commands()
{
    return COMMANDS;
}

} // namespace kalep
