// Sequential function charts: how long their steps are active.
#include <kalep/pmc_programs.h>

#include <algorithm>

#include "core/link/pieces.h"
#include "pmc/guarded.h"

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_get_sfc_diagram_memory(u16 handle, u32* value1, u32* value2)
{
    return framed(handle, {value1, value2}, [&](HandleRecord& record) -> i16 {
        u32 values[2];
        if (i16 failed = pmc_run(record, {.code = 0x91, .params = {PATH}, .answer = &values})) return failed;
        *value1 = values[1];
        *value2 = values[0];
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_max_sfc_monitor_time_count(u16 handle, u32* count)
{
    return pmc_framed(handle, {.code = 0x92, .params = {PATH}, .answer = count});
}

KALEP_EXPORT i16 KALEP_CALL pmc_set_sfc_monitor_time(u16 handle, u32 number, const u32* times)
{
    return framed(handle, {times}, [&](HandleRecord& record) {
        return pmc_run(record, {.code = 0x93, .params = {PATH, number - 1, times[0], times[1]}});
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_reset_sfc_monitor_time(u16 handle, u32 number)
{
    return pmc_framed(handle, {.code = 0x96, .params = {PATH, number}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_sfc_monitor_time(u16 handle, u32 number)
{
    return pmc_framed(handle, {.code = 0x97, .params = {PATH, number}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_sfc_monitor_status(u16 handle, SfcStepStatus* steps, u32* count)
{
    constexpr u32 MOST = 236, IN_COMMAND = 59;
    return framed(handle, {steps, count}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, SELECTED_PATH);
        if (entry.refused() || *count == 0) return entry.refused();
        *count = std::min(*count, MOST);
        const i16 result = in_pieces(count, {.of = IN_COMMAND}, [&](u32 done, u32 n) -> Piece {
            struct {
                u32 count;
                u16 steps[IN_COMMAND + 1];
            } request{n, {}};
            std::transform(steps + done, steps + done + n, request.steps,
                           [](const SfcStepStatus& step) { return step.step; });
            const std::span sent = std::as_bytes(std::span(&request, 1)).first(sizeof(u32) + sizeof(u16) * n);
            const PmcReply reply = pmc_ask_up_to(
                record, {.code = 0x94, .params = {entry.path()}, .data = sent}, std::span(steps + done, n));
            return {reply, reply.length / u32{sizeof *steps}};
        });
        if (result != RC_OK) *count = 0;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_sfc_monitor_time_information(u16 handle, u32 first, SfcMonitorTime* times,
                                                                 u32* count)
{
    constexpr u32 IN_COMMAND = PMC_SCRATCH_SIZE / sizeof *times;
    return framed(handle, {times, count}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, SELECTED_PATH);
        if (entry.refused() || *count == 0) return entry.refused();
        const u32 wanted = std::min(*count, IN_COMMAND);
        const PmcReply reply = pmc_ask_up_to(record, {.code = 0x95, .params = {entry.path(), first, wanted}},
                                             std::span(times, wanted));
        *count = reply == RC_OK ? reply.length / u32{sizeof *times} : 0;
        return reply;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_sfc_active_step_trace(u16 handle, i32 size, u8* trace)
{
    constexpr i32 IN_COMMAND = 384;
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!trace) return RC_NUMBER;
        if (size == 0) return RC_LENGTH;
        const PmcEntry entry(record, SELECTED_PATH);
        if (entry.refused()) return entry.refused();
        for (i32 done = 0; done < size; done += IN_COMMAND) {
            const std::span part(trace + done, std::min(size - done, IN_COMMAND));
            const PmcReply reply =
                pmc_ask_up_to(record, {.code = 0xD8, .params = {entry.path(), done, part.size()}}, part);
            if (reply != RC_OK) return reply;
            std::ranges::fill(part.subspan(reply.length), 0);
        }
        return RC_OK;
    });
}
