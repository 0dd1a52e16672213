// What a path executes: its program, the block, and the text around it.
#pragma once

#include <span>
#include <string_view>

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

i16 cnc_exeprgname_impl(HandleRecord& record, u32* number, char (&name)[36]);
i16 cnc_exeprgname2_impl(HandleRecord& record, char (&path)[256]);
i16 cnc_rdseqnum_impl(HandleRecord& record, u32* number);
i16 cnc_rdseqnum_bg_impl(HandleRecord& record, u32* number); // of background editing
i16 cnc_rdblkcount_impl(HandleRecord& record, i32* count);

// ---- The text around the running block ---------------------------------------------------------------
// The kernel's blocks end with ";". Each begins with a mark: ">" where the path is, a blank elsewhere. In
// comments these signs mean nothing.

enum class ExecTextForm {
    whole,
    from_running, // without the block before the running one
    with_marks,
};

struct ExecBlocks {
    u16 length; // of their text, which also has a terminator
    u16 blocks;
    u16 current; // the running one, from 1 on
};

// Copies blocks as lines, as far as there is room. `split`: the controller divides its text, and this is one
// part of it.
ExecBlocks copy_exec_text(std::string_view source, ExecTextForm form, bool split, std::span<char> text);

// RC_LENGTH without any room.
i16 cnc_rdexecprog_impl(HandleRecord& record, u32* blocks, std::span<char> text, u32* length);
i16 cnc_rdexecprog2_impl(HandleRecord& record, u32* length, u16* blocks, u16* current, std::span<char> text);

// ---- Machining times ---------------------------------------------------------------------------------

struct ProcTime {
    u32 program;
    u16 times[3];
    u16 unused;
};
struct ProcTime2 {
    char program[36];
    u16 times[3];
};
inline constexpr u32 PROC_TIMES = 10; // that the controller keeps

// Of as many programs as there is room for; `count` becomes those that were read. The second one answers
// RC_LENGTH without room for all.
i16 cnc_rdproctime_impl(HandleRecord& record, std::span<ProcTime> times, u32* count);
i16 cnc_rdproctime2_impl(HandleRecord& record, std::span<ProcTime2> times, u32* count);

i16 cnc_rdproctime3_impl(HandleRecord& record, Text program, u16 (&times)[4]); // the last one means nothing

} // namespace kalep
