// Remote commands for the guidance to alarms, and for operation and protection levels.
#include "cnc/guidance/messages.h"
#include "cnc/guidance/monitor.h"
#include "cnc/machine/protection.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Passwords, which end with their command ---------------------------------------------------------

using Password = char[12];

i16 enter_password(HandleRecord& record, Password& password)
{
    const i16 result = cnc_prot_pswinp_impl(record, password);
    wipe(password);
    return result;
}

i16 change_password(HandleRecord& record, i16 item, Password& text1, Password& text2, Password& text3)
{
    const i16 result = cnc_prot_pswchg_impl(record, item, text1, text2, text3);
    for (Password* text : {&text1, &text2, &text3}) wipe(*text);
    return result;
}

template <auto body, typename... More>
i16 with_secret(HandleRecord& record, i16 number, Text secret, More... more)
{
    const i16 result = body(record, number, secret, more...);
    wipe({const_cast<char*>(secret.data()), secret.size()});
    return result;
}

// ---- Guidance ----------------------------------------------------------------------------------------

i16 read_monitor_state(HandleRecord& record, u32& wide_state)
{
    u16 state;
    const i16 result = cnc_mdg_monistat_impl(record, &state);
    wide_state = state;
    return result;
}

// Each type has numbers of its own. The wire leaves some of them as they are.
i16 read_alarm_view(HandleRecord& record, u16 type, i16 mode, i16 number, MdgAlarmView& view)
{
    const i16 result = cnc_mdg_rdalminfoview2_impl(record, type, mode, number, &view);
    convert_argument_byte_order(type, std::as_writable_bytes(std::span(&view, 1)));
    return result;
}

constexpr Command COMMANDS[] = {
    // Operation and protection levels
    {192, run<cnc_rdope_lvl_impl, answer<U16>>},
    {193, run<enter_password, data<BYTES, 12>>},
    {194, run<cnc_prot_pswcan_impl>},
    {195, run<change_password, A1W, data<BYTES, 12>, data<BYTES, 12>, data<BYTES, 12>>},
    {196, run<cnc_prot_pswinit_impl, A1W>},
    {197, run<cnc_rdprt_lvl_impl, A1W, answer<U16>, answer<U16>>},
    {198, run<cnc_wrprt_lvl_impl, A1W, A2W, A3W>},
    {199, run<cnc_rdprt_data_impl, A1W, answer<U16>>},
    {721, run<with_secret<cnc_set_prps_impl, u32>, A1W, TEXT, A2>},
    {722, run<with_secret<cnc_reset_prps_impl>, A1W, TEXT>},
    {723, run<cnc_status_prps_impl, A1W, answer<U32>>},

    // Guidance
    {756, run<cnc_mdg_moniclear_impl>},
    {757, run<read_monitor_state, answer<U32>>},
    {758, run<read_alarm_view, A1W, A2W, A3W, answer<BYTES, 48>>},
    {759, run<cnc_mdg_rdflow_impl, A1W, A2W, data<"u32 4*u16">, answer<"4*u16 400*x8 2*u16">>},
    {760, run<cnc_mdg_rdmsg_impl, data<"u32 4*u16">, answer<"u32 2*u16 436*x8">>},
};

} // namespace

std::span<const Command> guidance_commands()
{
    return COMMANDS;
}

} // namespace kalep
