#include "pmc/programs/control.h"

#include <algorithm>

#include "core/link/pieces.h"
#include "pmc/guarded.h"

namespace kalep
{

i16 pmc_read_seq_program_status_impl(HandleRecord& record, u8* status)
{
    return pmc_run(record, {.code = 0x18, .params = {PATH}, .answer = status});
}

i16 pmc_read_seq_program_and_memory_type_impl(HandleRecord& record, PmcProgramAndMemoryType* type)
{
    return pmc_run(record, {.code = 0xAC, .guard = SELECTED_SCOPE, .params = {SCOPE}, .answer = type});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_run_seq_program(u16 handle)
{
    return pmc_framed(handle, {.code = 0x16, .params = {PATH}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_stop_seq_program(u16 handle)
{
    return pmc_framed(handle, {.code = 0x17, .params = {PATH}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_program_status(u16 handle, u8* status)
{
    return framed<pmc_read_seq_program_status_impl>(handle, status);
}

KALEP_EXPORT i16 KALEP_CALL pmc_is_seq_program_available(u16 handle, u8* available)
{
    return pmc_framed(handle,
                      {.code = 0x19, .guard = SELECTED_SCOPE, .params = {SCOPE}, .answer = available});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_program_type(u16 handle, PmcProgramType* type)
{
    return pmc_framed(handle, {.code = 0x14, .guard = SELECTED_SCOPE, .params = {SCOPE}, .answer = type});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_program_and_memory_type(u16 handle, PmcProgramAndMemoryType* type)
{
    return framed<pmc_read_seq_program_and_memory_type_impl>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_program_config(u16 handle, PmcProgramConfig* config)
{
    return pmc_framed(handle, {.code = 0x15, .guard = SELECTED_SCOPE, .params = {SCOPE}, .answer = config});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_seq_program_size(u16 handle, PmcProgramSize* size)
{
    return pmc_framed(handle, {.code = 0x1C, .guard = SELECTED_SCOPE, .params = {SCOPE}, .answer = size});
}

// ---- Times -------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_read_scan_time(u16 handle, PmcScanTime* time)
{
    return pmc_framed(handle, {.code = 0x1A, .params = {PATH}, .answer = time});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_detail_scan_time(u16 handle, u32 value, PmcScanTime* time)
{
    return pmc_framed(handle, {.code = 0xB2, .params = {PATH, value}, .answer = time});
}

KALEP_EXPORT i16 KALEP_CALL pmc_reset_scan_time(u16 handle)
{
    return pmc_framed(handle, {.code = 0xB3, .params = {PATH}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_performance_information(u16 handle, PmcPerformance* items, u32* count)
{
    return framed(handle, {items, count}, [&](HandleRecord& record) -> i16 {
        if (!pmc_enter(record)) return RC_NOT_AVAILABLE;
        // More than the mailbox holds is never answered.
        const u32 room = std::min<u32>(*count, PMC_SCRATCH_SIZE);
        const PmcReply reply =
            pmc_ask_up_to(record, {.code = 0x1B, .params = {*count}}, std::span(items, room));
        if (reply == RC_OK) *count = reply.length / sizeof *items;
        return reply;
    });
}

// ---- Its subprograms ---------------------------------------------------------------------------------

namespace
{

// The objects that a list needs; the first detail tells which one is refused.
i16 start_list(HandleRecord& record, u32 task, u32 value, u32 program, u32 symbols)
{
    const auto refuse = [&](i16 result, u16 object) {
        record.pmc_handle_area->detail1 = object;
        return result;
    };
    const PmcEntry for_task(record, running(PMC_SUBPROGRAM_LIST, task));
    if (for_task.refused()) return refuse(for_task.refused(), 1);
    const PmcEntry for_program(record, searching(PMC_SEQUENCE_PROGRAM, program));
    if (for_program.refused()) return refuse(for_program.refused(), 2);
    const PmcEntry for_symbols(record, searching(PMC_SYMBOLS, symbols, PmcGuard::not_told));
    if (for_symbols.refused() || for_symbols.scope != for_program.scope) return refuse(RC_PMC_CODE_19, 3);
    return pmc_ask(record, {.code = 0x82,
                            .params = {for_program.scope, for_task.permission, for_program.permission,
                                       for_symbols.permission},
                            .data = value});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_start_list_subprogram(u16 handle, u32 task, u32 value, u32 program,
                                                      u32 symbols)
{
    return framed<start_list>(handle, task, value, program, symbols);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_splist_status(u16 handle, u32 task, u32* status)
{
    return pmc_framed(handle, {.code = 0x83,
                               .guard = running(PMC_SUBPROGRAM_LIST, task),
                               .params = {PATH, PERMISSION},
                               .answer = status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_subprogram_list(u16 handle, u32 task, u32 start, i32 count,
                                                    u16* subprograms)
{
    constexpr u32 IN_COMMAND = 192;
    return framed(handle, {subprograms}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, running(PMC_SUBPROGRAM_LIST, task));
        if (entry.refused()) return entry.refused();
        if (count < 1) return RC_NUMBER;
        return in_pieces(&count, {.of = IN_COMMAND}, [&](u32 done, u32 n) -> Piece {
            return {pmc_ask(record,
                            {.code = 0x84, .params = {entry.path(), entry.permission, start + done, n}},
                            std::span(subprograms + done, n)),
                    n};
        });
    });
}
