#include "pmc/signals/instructions.h"

#include <algorithm>

#include "pmc/guarded.h"
#include "pmc/signals/ranges.h"

namespace kalep
{

// ---- Timers ------------------------------------------------------------------------------------------

namespace
{

// The settings of the timers are words behind the timers themselves.
PmcRange settings(i32 first, i32 last)
{
    return {PMC_T, PMC_WORDS, 8998 + 2 * first, 8999 + 2 * last};
}

i16 check_timers(HandleRecord& record, u16 first, u16 last)
{
    if (!pmc_enter_memory(record)) return RC_NOT_AVAILABLE;
    return first < 1 || first > last ? RC_NUMBER : RC_OK;
}

i16 read_accuracy(HandleRecord& record, u16 timer, u32* accuracy)
{
    constexpr u8 ACCURACIES[] = {1, 5, 6, 7, 2, 4}; // by types
    u16 setting;
    if (i16 failed = pmc_get_timer_type_impl(record, timer, timer, &setting)) return failed;
    const u32 type = setting & 0xFF;
    const bool known = type < std::size(ACCURACIES) && (type > 0 || timer <= pmc_path(record, -1)->timers);
    *accuracy = known ? ACCURACIES[type] : 0;
    return RC_OK;
}

} // namespace

i16 pmc_set_timer_type_impl(HandleRecord& record, u16 first, u16 last, const u16* types)
{
    constexpr u16 LAST_TYPE = 5;
    if (i16 wrong = check_timers(record, first, last)) return wrong;
    const std::span written(types, last - first + 1);
    const auto strange = std::ranges::find_if(written, [](u16 type) { return type > LAST_TYPE; });
    if (strange != written.end()) {
        record.pmc_handle_area->detail1 = static_cast<u16>(first + (strange - written.begin()));
        return RC_DATA;
    }
    return pmc_wrpmcrng_impl(record, settings(first, last), std::as_bytes(written), PmcWriteClass::usual);
}

i16 pmc_get_timer_type_impl(HandleRecord& record, u16 first, u16 last, u16* types)
{
    if (i16 wrong = check_timers(record, first, last)) return wrong;
    return pmc_rdpmcrng_impl(record, settings(first, last),
                             std::as_writable_bytes(std::span(types, last - first + 1)));
}

// ---- Monitors ----------------------------------------------------------------------------------------

i16 pmc_read_instruction_monitor_status_impl(HandleRecord& record, u32 item, const u32* question, u32* answer)
{
    return pmc_run_up_to(record,
                         {.code = 0x04,
                          .guard = SELECTED_SCOPE,
                          .params = {SCOPE, item},
                          .data = Input(std::span(question, 3))},
                         std::span(answer, 3));
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_set_timer_type(u16 handle, u16 first, u16 last, const u16* types)
{
    return framed<pmc_set_timer_type_impl>(handle, first, last, types);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_timer_type(u16 handle, u16 first, u16 last, u16* types)
{
    return framed<pmc_get_timer_type_impl>(handle, first, last, types);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_tmr_instruction_accuracy(u16 handle, u16 timer, u32* accuracy)
{
    return framed<read_accuracy>(handle, timer, accuracy);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_instruction_monitor_status(u16 handle, u32 item, const u32* question,
                                                                u32* answer)
{
    return framed<pmc_read_instruction_monitor_status_impl>(handle, item, question, answer);
}
