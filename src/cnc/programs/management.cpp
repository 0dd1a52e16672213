#include "cnc/programs/management.h"

#include "cnc/programs/memory_card.h"
#include "cnc/programs/program_folders.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/queue_marks.h"
#include "core/link/sessions.h"
#include "core/tables/path_tables.h"
#include "core/tables/program_tables.h"
#include "platform/platform.h"

namespace kalep
{

// ---- Programs ----------------------------------------------------------------------------------------

Reply cnc_searcho8_impl(HandleRecord& record, u32 number)
{
    return ask(record, {.command = 0x200B, .queue = program_queue(record), .arg1 = number});
}

i16 cnc_deleteo8_impl(HandleRecord& record, u32 number)
{
    return ask(record, {.command = 0x200C, .queue = program_queue(record), .arg1 = number});
}

i16 cnc_delall_impl(HandleRecord& record)
{
    return cnc_pdf_delall_impl(record, 0, {});
}

i16 cnc_pdf_delall_impl(HandleRecord& record, u16 kind, Text folder)
{
    if (i16 in_use = memcard_check_path(record, folder)) return in_use;
    return ask_by_name(record, {.command = 0x200D, .queue = program_queue(record), .arg1 = kind},
                       {{folder, PROGRAM_FIELD, 1}});
}

i16 cnc_condense_impl(HandleRecord& record, i16 type, u32 number)
{
    constexpr i16 NOTHING = 0, ONE = 1, ALL = 2;
    if (type == NOTHING) return RC_OK;
    return type == ONE || type == ALL ? cnc_pdf_cond_impl(record, number, type == ALL) : i16{RC_ATTRIBUTE};
}

// ---- The running program -----------------------------------------------------------------------------

i16 cnc_seqsrch_impl(HandleRecord& record, i32 number)
{
    // The counter is odd while the kernel writes the text that is executed, and the block that was found is
    // there when it has gone on.
    const auto wait_until = [&](auto done) { wait_for_answer(Patience::up_to(record, 3200), done); };
    u32 before, now;
    bool known;
    wait_until([&] {
        known = read_exec_ring_counter(record, record.path_index, before) == 0;
        return !known || before % 2 == 0;
    });
    const i16 result = ask(record, {.command = 0x201D, .queue = program_queue(record), .arg1 = number});
    if (result == RC_OK && known)
        wait_until([&] {
            return read_exec_ring_counter(record, record.path_index, now) != 0 || (now & ~1u) != before;
        });
    return result;
}

i16 cnc_rewind_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x201C, .queue = program_queue(record)});
}

i16 cnc_confirm_restart_impl(HandleRecord& record, i16 type)
{
    if (type != 0 && type != 1) return RC_NUMBER;
    u16 state;
    if (read_restart_confirm_state(record, record.path_index, state) != 0) return RC_UNKNOWN;
    if (state == 0) return RC_CNC_CODE_9;
    if (state == 1) return RC_REJECTED;
    return ask(record, {.command = 0x21A3, .arg1 = type, .type = DATA_WORDS});
}

// ---- Saving ------------------------------------------------------------------------------------------

namespace
{

constexpr Question SAVE = {.command = 0x3078, .type = DATA_WORDS};

} // namespace

i16 cnc_saveprog_start_impl(HandleRecord& record)
{
    const Session& running = record.node_work_area->sessions[0][SAVE.queue];
    const bool left = left_in_queue(record.node, 0, SAVE.queue) != Left::no; // by a handle in the same place
    if (running.owner == &record && is_outstanding(record, SAVE) && !left) return RC_REJECTED;
    return kernel_request_async_start(record, SAVE);
}

i16 cnc_saveprog_end_impl(HandleRecord& record, i16* outcome)
{
    touch(outcome);
    Reply reply{};
    if (i16 failed = kernel_request_async_end(record, SAVE, {}, reply)) return failed;
    *outcome = reply;
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_searcho8(u16 handle, u32 number)
{
    return framed<cnc_searcho8_impl>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_search2(u16 handle, u32 number)
{
    return cnc_searcho8(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_search(u16 handle, i16 number)
{
    return cnc_searcho8(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_deleteo8(u16 handle, u32 number)
{
    return framed<cnc_deleteo8_impl>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delete(u16 handle, i16 number)
{
    return cnc_deleteo8(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delall(u16 handle)
{
    return framed<cnc_delall_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_newprog(u16 handle, u32 number)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        const Program program = number;
        if (number == MDI_PROGRAM) { // is there in the MDI mode, and only there
            i32 mode;
            if (read_operation_mode(record, record.path_index, mode) != 0) return RC_UNKNOWN;
            return mode != 0 ? i16{RC_MODE} : refuse(record, RC_DATA, 4);
        }
        return program.is_possible(record) ? cnc_pdf_add_impl(record, program) : i16{RC_NUMBER};
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_copyprog(u16 handle, u32 source, u32 destination)
{
    return framed<cnc_pdf_copy_impl, Gate::capability>(handle, source, destination);
}

KALEP_EXPORT i16 KALEP_CALL cnc_renameprog(u16 handle, u32 number, u32 new_number)
{
    return framed<cnc_pdf_rename_impl, Gate::capability>(handle, number, new_number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_condense(u16 handle, i16 type, u32 number)
{
    return framed<cnc_condense_impl, Gate::capability>(handle, type, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_delall(u16 handle, u16, const char* folder)
{
    return framed<cnc_pdf_delall_impl>(handle, u16{1}, folder);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_mergeprog(u16 handle, i16 mode, const char* path, u32 value1, u32 value2,
                                              const char* second_path)
{
    return framed<Gate::capability>(handle, {path, second_path}, [&](HandleRecord& record) -> i16 {
        const Question question = {.command = 0x214A,
                                   .queue = program_queue(record),
                                   .arg1 = mode,
                                   .arg2 = value1,
                                   .arg3 = value2,
                                   .type = DATA_BYTES,
                                   .flags = 0x80};
        return until_free(
            record, [&] { return ask_by_name(record, question, {{path, 256, 1}, {second_path, 256, 2}}); });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprgrmupdtcnt(u16 handle, u32* count)
{
    return framed<Gate::capability>(handle, {count}, [&](HandleRecord& record) -> i16 {
        return read_program_update_count(record, record.path_index, *count) == 0 ? RC_OK : RC_UNKNOWN;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_setsumdt(u16 handle, i16 type, const char* text)
{
    return framed(handle, {text}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x20B2, .arg1 = type, .data = text, .type = DATA_BYTES_4});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_seqsrch(u16 handle, i32 number)
{
    return framed(handle, {}, [&](HandleRecord& record) {
        const i16 result = cnc_seqsrch_impl(record, number);
        if (result == RC_OK) platform::sleep(64); // until the other tables tell of the block, too
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_seqsrch2(u16 handle, i32 number)
{
    return cnc_seqsrch(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rewind(u16 handle)
{
    return framed<cnc_rewind_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_confirm_restart(u16 handle, i16 type)
{
    return framed<cnc_confirm_restart_impl>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_buff(u16 handle, void*)
{
    return framed(handle, {}, [](HandleRecord&) -> i16 { return RC_NOT_AVAILABLE; });
}

KALEP_EXPORT i16 KALEP_CALL cnc_saveprog_start(u16 handle)
{
    return framed<cnc_saveprog_start_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_saveprog_end(u16 handle, i16* outcome)
{
    return framed<cnc_saveprog_end_impl>(handle, outcome);
}

// ---- M codes that wait -------------------------------------------------------------------------------

constexpr i16 MAX_WAITING_M_CODES = 30;

KALEP_EXPORT i16 KALEP_CALL cnc_rd_scrlwaitmcode(u16 handle, i16 number, i16* count,
                                                 ScrollWaitMCodeRecord* codes)
{
    return framed<Gate::capability>(handle, {count, codes}, [&](HandleRecord& record) -> i16 {
        if (*count < 1) return RC_LENGTH;
        struct {
            u32 count;
            ScrollWaitMCodeRecord codes[MAX_WAITING_M_CODES];
        } answer;
        if (i16 failed = ask(record, {.command = 0x226F, .arg1 = number, .arg2 = *count}, answer))
            return failed;
        *count = std::min<u32>({answer.count, static_cast<u32>(*count), MAX_WAITING_M_CODES});
        std::copy_n(answer.codes, *count, codes);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr_scrlwaitmcode(u16 handle, i16 number, i16* count,
                                                 const ScrollWaitMCodeRecord* codes)
{
    return framed<Gate::capability>(handle, {count, codes}, [&](HandleRecord& record) -> i16 {
        if (*count < 1) return RC_LENGTH;
        *count = std::min(*count, MAX_WAITING_M_CODES);
        const Question question = {.command = 0x226E,
                                   .arg1 = number,
                                   .arg2 = *count,
                                   .data = std::span(codes, *count),
                                   .type = DATA_WORDS};
        return ask(record, question, *count); // that were written
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_del_scrlwaitmcode(u16 handle)
{
    return framed<Gate::capability>(handle, {},
                                    [](HandleRecord& record) { return ask(record, {.command = 0x2270}); });
}
