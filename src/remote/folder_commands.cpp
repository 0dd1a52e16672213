// Remote commands for program folders and drives.
#include "cnc/programs/file_sessions.h"
#include "cnc/programs/memory_card.h"
#include "cnc/programs/program_folders.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

i16 poll_file_copy(HandleRecord& record, FileJob job, i32& state, char* name)
{
    i16 told;
    const i16 result = poll_file_copy_session(record, job, &told, name);
    state = told;
    return result;
}

constexpr auto PATH = data<BYTES, 256>;

constexpr Command COMMANDS[] = {
    {174, run<cnc_rdpdf_drive_impl, COUNT, list<BYTES, MAX_DRIVES>>},
    {175, run<cnc_rdpdf_inf_impl, data<BYTES, 12>, A1W, answer<"4*u32">>},
    {176, run<cnc_rdpdf_curdir_impl, A1W, answer<BYTES, 256>>},
    {177, run<cnc_wrpdf_curdir_impl, A1W, PATH>},
    {178, run<cnc_rdpdf_subdir_impl, PATH, A1, COUNT, list<"u32 36*x8", A2>>},
    {179, run<cnc_rdpdf_alldir_impl, PATH, A1, A3W, A4W, COUNT, list<"7*u16 6*x8 2*u32 100*x8", A2>>},
    {180, run<cnc_rdpdf_subdirn_impl, PATH, answer<"2*u32">>},
    {181, run<cnc_pdf_add_impl, PATH>},
    {182, run<cnc_pdf_del_impl, PATH>},
    {183, run<cnc_pdf_rename_impl, PATH, data<BYTES, 36>>},
    {184, run<cnc_wrpdf_attr_impl, PATH, A1, A2>},
    {185, run<cnc_pdf_rdmain_impl, answer<BYTES, 256>>},
    {186, run<cnc_pdf_slctmain_impl, PATH>},
    {187, run<cnc_pdf_cond_impl, PATH, false>},
    {392, run<cnc_pdf_copy_impl, PATH, PATH>},
    {393, run<cnc_pdf_move_impl, PATH, PATH>},
    {444, run<cnc_rdprotect_impl, TEXT, A1W, answer<U16, 4>>},
    {689, run<cnc_rdpdf_prginf_impl, text<256>, A2W, A1W, answer<"6*u16 2*u32 64*x8">>},
    {761, run<cnc_pdf_add_bgedt_impl, PATH>},
    {767, run<cnc_pdf_dncread_impl, answer<BYTES, 20>>},
    {768, run<cnc_pdf_dncset_impl, data<BYTES, 20>>},
    {773, run<cnc_pdf_relsmain_impl>},
    {753, run<cnc_mcdp_mount_impl>},
    {754, run<cnc_mcdp_mountchk_impl, answer<BYTES, 4>>},
    {755, run<cnc_mcdp_unmount_impl>},
    {862, run<cnc_mcdp_create_impl, A1, A2>},

    {747, run<end_file_session, COPY_FILES>},
    {748, run<poll_file_copy, COPY_FILES, answer<U32>, answer<BYTES, 256>>},
    {749, run<restart_file_copy_session, COPY_FILES, A1W, nullptr>},
    {750, run<cnc_file_cpmv_start_impl, A1W, PATH, PATH, A2W>},
    {762, run<end_file_session, COPY_IN_FOLDERS>},
    {763, run<poll_file_copy, COPY_IN_FOLDERS, answer<U32>, answer<BYTES, 256>>},
    {764, run<restart_file_copy_session, COPY_IN_FOLDERS, A1W, nullptr>},
    {765, run<start_file_copy_session, COPY_IN_FOLDERS, A1W, PATH, PATH, A2W, 0>},
};

} // namespace

std::span<const Command> folder_commands()
{
    return COMMANDS;
}

} // namespace kalep
