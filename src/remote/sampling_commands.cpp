// Remote commands for samplings of servo data and positions.
#include "cnc/servo/position_sampling.h"
#include "cnc/servo/sampling.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// The client asks for records and gets as many as find room. While there are none yet, it gets a zero for
// each.
template <auto read>
i16 read_records(Call& call)
{
    u16& status = call.answer<U16>();
    u16& records = call.answer<U16>();
    const std::span samples = call.open_list<U16>(call.room() / sizeof(u16));
    u32& words = call.count();
    words = A1.value(call);
    return read(call.record, status, words, records, samples);
}

i16 read_with_status(HandleRecord& record, u16& status, u32& words, u16& records, std::span<u16> samples)
{
    constexpr u16 THAT_WAS_ALL = 0x8000;
    u16 running;
    const i16 result = cnc_sdreadsmpl2_impl(record, running, status, words, records, samples);
    if (running == 0) status |= THAT_WAS_ALL;
    return result;
}

constexpr Command COMMANDS[] = {
    // Channels
    {248, run<cnc_sdsetchnl2_impl, A1W, data<"2*u16 u32 2*u16", 8>, data<"u16 2*x8 u16", 16>>},
    {307, run<cnc_sdsetchnl_impl, A1W, data_list<"2*u16 u32 2*u16", A1W>>},
    {308, run<cnc_sdclrchnl_impl>},

    // Samplings
    {229, run<cnc_sdstartsmplb_impl, A1, data<"2*(4*x8 u32)">, answer<U32, 16>>},
    {249, run<cnc_sdstartsmpl2_impl, A1W, A2W, data<"u32 2*(u16 2*x8)">, answer<U32, 16>>},
    {250, read_records<read_with_status>},
    {251, run<cnc_sdendsmpl2_impl>},
    {309, run<cnc_sdstartsmpl_impl, A1, A2, answer<U32, 16>>},
    {310, run<cnc_sdcancelsmpl_impl>},
    {311, read_records<cnc_sdreadsmpl_impl>},
    {312, run<cnc_sdendsmpl_impl>},

    // Without one
    {228, run<cnc_sdtiroinfo_impl, COUNT, list<"3*u16 2*x8 3*u16", A1>>},
    {314, run<cnc_sdread1shot_impl, answer<U16, 8>>},
    {834, run<cnc_sdstartocp_impl, A1>},
    {835, run<cnc_sdendocp_impl>},
    {836, run<cnc_sdclrocp_impl>},

    // Positions
    {662, run<possmpl_start, A1W, data_list<BYTES, A1W>>},
    {663, run<possmpl_read, COUNT, list<"8*u16", A1>>},
    {664, run<possmpl_end>},
};

} // namespace

std::span<const Command> sampling_commands()
{
    return COMMANDS;
}

} // namespace kalep
