// Remote commands for programs: which there are, what runs, and changes to them as a whole.
#include "cnc/programs/management.h"
#include "cnc/programs/program_folders.h"
#include "cnc/programs/program_locks.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr Command COMMANDS[] = {
    {3, run<cnc_searcho8_impl, A1>},
    {4, run<cnc_delall_impl>},
    {5, run<cnc_deleteo8_impl, A1>},
    {30, run<cnc_seqsrch_impl, A1>},
    {31, run<cnc_rewind_impl>},
    {243, run<cnc_pdf_delall_impl, A1W, data<BYTES, 256>>},
    {454, run<cnc_pdf_copy_impl, A1, A2>},
    {455, run<cnc_pdf_rename_impl, A1, A2>},
    {456, run<cnc_condense_impl, A1W, A2>},
    {556, run<cnc_saveprog_start_impl>},
    {557, run<cnc_saveprog_end_impl, answer<U16>>},
    {695, run<pglock_set, TEXT>},
    {696, run<pglock_reset, TEXT>},
    {697, run<cnc_rdpdf_pglockstat_impl, COUNT, list<BYTES, 12>>},
    {803, run<pglock_set_exec, TEXT>},
    {954, run<cnc_confirm_restart_impl, A1W>},
};

} // namespace

std::span<const Command> program_commands()
{
    return COMMANDS;
}

} // namespace kalep
