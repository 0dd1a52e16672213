#include "cnc/machine/power.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/ask.h"

namespace kalep
{

namespace
{

constexpr u32 HISTORY_ROWS = 30;

template <typename Data>
i16 read_consumption(HandleRecord& record, u16 command, u16 kind, Data* data)
{
    if (kind != 0) return RC_ATTRIBUTE;
    return ask(record, {.command = command}, *data);
}

// The controller's reasons are not told apart.
i16 change_name(HandleRecord& record, const Question& question)
{
    const Reply reply = ask_patiently(record, question);
    return reply.status != 0 && reply != RC_BUSY ? i16{RC_DATA} : reply.result;
}

} // namespace

// ---- The monitor -------------------------------------------------------------------------------------

i16 cnc_powc_rd_cycle_data_impl(HandleRecord& record, u16 cycle, u16 form, PowcRecord* data)
{
    if (cycle > 7 || form > 1) return RC_NUMBER;
    return ask(record,
               {.command = 0x2211, .arg1 = cycle, .arg2 = form, .type = DATA_BYTES, .length = sizeof *data},
               *data);
}

i16 cnc_powc_del_cycle_data_impl(HandleRecord& record, i16 cycle)
{
    if (cycle < -1 || cycle > 7) return RC_NUMBER;
    return ask(record, {.command = 0x2225, .arg1 = cycle});
}

i16 cnc_powc_rd_history_impl(HandleRecord& record, u16 kind, u16& count, std::span<PowcRecord> rows)
{
    struct Answer {
        PowcRecord rows[HISTORY_ROWS];
        u16 count, unused;
    } answer;
    if (kind > 3 || count < 1 || count > HISTORY_ROWS) return RC_NUMBER;
    const i16 result = ask(
        record, {.command = 0x2226, .arg1 = kind, .arg2 = count, .type = DATA_BYTES, .length = sizeof answer},
        answer);
    if (result != RC_OK) return result;
    const u32 room = std::min<u32>(rows.size(), HISTORY_ROWS);
    std::copy_n(answer.rows, room, rows.begin());
    count = std::min<u32>(answer.count, room);
    return RC_OK;
}

i16 cnc_powc_clear_inte_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2212});
}

i16 cnc_powc_rd_clear_time_impl(HandleRecord& record, u32* time)
{
    return ask(record, {.command = 0x2213, .type = DATA_WORDS, .length = 1}, *time);
}

i16 cnc_powc_rd_outer_set_impl(HandleRecord& record, PowcOuterSetting* setting)
{
    return ask(record, {.command = 0x2215, .type = DATA_BYTES, .length = sizeof *setting}, *setting);
}

i16 cnc_powc_wr_outer_set_impl(HandleRecord& record, u16 what, const PowcOuterSetting* setting)
{
    if (what > 7 && what != 100 && what != 110) return RC_NUMBER;
    return ask(record, {.command = 0x2214, .arg1 = what, .data = *setting});
}

// ---- The meter ---------------------------------------------------------------------------------------

i16 cnc_pwcm_rd_consump_impl(HandleRecord& record, u16 kind, PwcmConsumption* data)
{
    return read_consumption(record, 0x2279, kind, data);
}

i16 cnc_pwcm_rd_consump2_impl(HandleRecord& record, u16 kind, PwcmConsumption2* data)
{
    return read_consumption(record, 0x22CB, kind, data);
}

i16 cnc_pwcm_rd_consump_his_impl(HandleRecord& record, PwcmHistory* history)
{
    return ask(record, {.command = 0x22D9}, *history);
}

i16 cnc_pwcm_clear_consump_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x224B});
}

i16 cnc_rd_peripheral_name_impl(HandleRecord& record, char* names)
{
    return ask(record, {.command = 0x22CC}, std::span(names, PERIPHERAL_NAMES));
}

i16 cnc_wr_peripheral_name_impl(HandleRecord& record, i16 device, std::span<const char> name)
{
    constexpr u32 LONGEST = 20;
    if (name.empty() || name.size() > LONGEST) return RC_DATA;
    return change_name(
        record, {.command = 0x22CD, .arg1 = device, .arg2 = name.size(), .data = name, .type = DATA_BYTES_4});
}

i16 cnc_clear_peripheral_name_impl(HandleRecord& record, i16 device)
{
    return change_name(record, {.command = 0x22CD, .arg1 = device, .arg3 = 1});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_powc_rd_cycle_data(u16 handle, u16 cycle, u16 form, PowcRecord* data)
{
    return framed<cnc_powc_rd_cycle_data_impl, Gate::capability>(handle, cycle, form, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_powc_del_cycle_data(u16 handle, i16 cycle)
{
    return framed<cnc_powc_del_cycle_data_impl, Gate::capability>(handle, cycle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_powc_rd_history(u16 handle, u16 kind, i16* count, PowcRecord* rows)
{
    return framed<Gate::capability>(handle, {count, rows}, [=](HandleRecord& record) {
        u16 came = *count;
        const i16 result = cnc_powc_rd_history_impl(record, kind, came, std::span(rows, HISTORY_ROWS));
        if (result == RC_OK) *count = static_cast<i16>(came);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_powc_clear_inte(u16 handle)
{
    return framed<cnc_powc_clear_inte_impl, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_powc_rd_clear_time(u16 handle, u32* time)
{
    return framed<cnc_powc_rd_clear_time_impl, Gate::capability>(handle, time);
}

KALEP_EXPORT i16 KALEP_CALL cnc_powc_rd_outer_set(u16 handle, PowcOuterSetting* setting)
{
    return framed<cnc_powc_rd_outer_set_impl, Gate::capability>(handle, setting);
}
KALEP_EXPORT i16 KALEP_CALL cnc_powc_wr_outer_set(u16 handle, u16 what, const PowcOuterSetting* setting)
{
    return framed<cnc_powc_wr_outer_set_impl, Gate::capability>(handle, what, setting);
}

KALEP_EXPORT i16 KALEP_CALL cnc_pwcm_rd_consump(u16 handle, u16 kind, PwcmConsumption* data)
{
    return framed<cnc_pwcm_rd_consump_impl, Gate::capability>(handle, kind, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_pwcm_rd_consump2(u16 handle, u16 kind, PwcmConsumption2* data)
{
    return framed<cnc_pwcm_rd_consump2_impl, Gate::capability>(handle, kind, data);
}
KALEP_EXPORT i16 KALEP_CALL cnc_pwcm_rd_consump_his(u16 handle, PwcmHistory* history)
{
    return framed<cnc_pwcm_rd_consump_his_impl, Gate::capability>(handle, history);
}
KALEP_EXPORT i16 KALEP_CALL cnc_pwcm_clear_consump(u16 handle)
{
    return framed<cnc_pwcm_clear_consump_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_peripheral_name(u16 handle, char* names)
{
    return framed<cnc_rd_peripheral_name_impl, Gate::capability>(handle, names);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wr_peripheral_name(u16 handle, i16 device, u32 length, const char* name)
{
    return framed<Gate::capability>(handle, {name}, [=](HandleRecord& record) {
        return cnc_wr_peripheral_name_impl(record, device, std::span(name, length));
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_clear_peripheral_name(u16 handle, i16 device)
{
    return framed<cnc_clear_peripheral_name_impl, Gate::capability>(handle, device);
}
