// Remote commands for programs: which there are, what runs, and changes to them as a whole.
#include "cnc/programs/directory.h"
#include "cnc/programs/executing_program.h"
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
    // Which programs there are
    {6, run<read_program_directory, A3W, A1, list<"2*u32 52*x8 6*u16", A2>, COUNT>},
    {7, run<cnc_rdproginfo_impl, answer<"4*u32">>},
    {28, run<cnc_rdprgnumo8_impl, answer<U32>, answer<U32>>},
    {118, run<read_program_directory_time, A1, list<"2*u32 68*x8 6*u16", A2>, COUNT>},
    {692, run<read_sysfolder_count, answer<U16>>},

    // The running program
    {29, run<cnc_rdseqnum_impl, answer<U32>>},
    {32, run<cnc_rdexecprog_impl, answer<U32>, list<BYTES, A1>, COUNT>},
    {53, run<cnc_rdblkcount_impl, answer<U32>>},
    {117, run<cnc_rdproctime_impl, list<"u32 4*u16", PROC_TIMES>, COUNT>},
    {207, run<cnc_exeprgname_impl, answer<U32>, answer<BYTES, 36>>},
    {252, run<cnc_exeprgname2_impl, answer<BYTES, 256>>},
    {693, run<cnc_rdproctime2_impl, list<"36*x8 3*u16", ROOM>, COUNT>},
    {786, run<cnc_rdexecprog2_impl, COUNT16, answer<U16>, answer<U16, 2>, list<BYTES, A1>>},
    {794, run<cnc_rdproctime3_impl, TEXT, answer<"4*u16">>},
    {796, run<cnc_rdseqnum_bg_impl, answer<U32>>},

    // Changes to programs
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
