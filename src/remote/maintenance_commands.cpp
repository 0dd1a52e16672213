// Remote commands for maintenance items and the power that the machine consumes.
#include <algorithm>

#include "cnc/machine/maintenance.h"
#include "cnc/machine/power.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

i16 read_outer_setting(HandleRecord& record, u32 (&values)[8], u16& word, u8 (&bytes)[2])
{
    PowcOuterSetting setting;
    if (i16 failed = cnc_powc_rd_outer_set_impl(record, &setting)) return failed;
    std::ranges::copy(setting.values, values);
    word = setting.word;
    std::ranges::copy(setting.bytes, bytes);
    return RC_OK;
}

i16 write_outer_setting(HandleRecord& record, u16 what, const u32 (&values)[8], u16 word,
                        const u8 (&bytes)[2])
{
    PowcOuterSetting setting{.word = word};
    std::ranges::copy(values, setting.values);
    std::ranges::copy(bytes, setting.bytes);
    return cnc_powc_wr_outer_set_impl(record, what, &setting);
}

constexpr Command COMMANDS[] = {
    // Maintenance items
    {188, run<cnc_rdpm_mcnitem_impl, A1, list<BYTES, A2>, COUNT>},
    {189, run<cnc_wrpm_mcnitem_impl, A1, data_list<BYTES>>},
    {190, run<cnc_rdpm_item_impl, A1, list<"64*x8 4*u32", A2>, COUNT>},
    {191, run<cnc_wrpm_item_impl, A1, A2W, data_list<"64*x8 4*u32">>},
    {939, run<cnc_save_maint_impl>},

    // The power consumption monitor
    {926, run<cnc_powc_rd_cycle_data_impl, A1W, A2W, answer<U32, 4>>},
    {927, run<cnc_powc_del_cycle_data_impl, A1W>},
    {928, run<cnc_powc_clear_inte_impl>},
    {929, run<cnc_powc_rd_clear_time_impl, answer<U32>>},
    {930, run<write_outer_setting, A1W, data<U32, 8>, data<U16>, data<BYTES, 2>>},
    {931, run<read_outer_setting, answer<U32, 8>, answer<U16>, answer<BYTES, 2>>},
    {932, run<cnc_powc_rd_history_impl, A1W, COUNT, list<"4*u32", A2W>>},

    // The power consumption meter
    {933, run<cnc_pwcm_clear_consump_impl>},
    {934, run<cnc_pwcm_rd_consump_impl, A1W, answer<"u32 2*u16 484*u32">>},
    {935, run<cnc_pwcm_rd_consump2_impl, A1W, answer<"u32 4*u16 645*u32">>},
    {936, run<cnc_rd_peripheral_name_impl, answer<BYTES, PERIPHERAL_NAMES>>},
    {937, run<cnc_wr_peripheral_name_impl, A1W, data_list<BYTES, A2W>>},
    {938, run<cnc_clear_peripheral_name_impl, A1W>},
    {961, run<cnc_pwcm_rd_consump_his_impl, answer<"u32 3*(36*x8 18*u32)">>},
};

} // namespace

std::span<const Command> maintenance_commands()
{
    return COMMANDS;
}

} // namespace kalep
