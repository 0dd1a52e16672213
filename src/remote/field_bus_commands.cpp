// Remote commands for the controller's field buses.
#include <algorithm>

#include "boards/flnet.h"
#include "boards/profibus.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Parameters of the PROFIBUS master ---------------------------------------------------------------
// Their record depends on the kind, and is sent without what the kind doesn't use.

RecordLayout pbm_fields(i16 kind)
{
    switch (kind) {
    case 0:
        return "2*x8 3*u16 4*x8 u32 4*x8 3*u16 38*x8 u16 62*x8"_record;
    case 1:
        return "2*x8 u16 2*x8"_record;
    case 21:
        return "20*x8 u16 2*x8 u16 202*x8 u16 128*x8 u16 30*x8"_record;
    case 22:
        return "4*x8 u16 2*x8"_record;
    case 40:
        return "2*x8 u16 128*x8"_record;
    case 41:
        return "6*x8 2*u16 4*x8"_record;
    default:
        return {}; // travel as they are
    }
}

i16 read_pbm_param(Call& call)
{
    const i16 kind = A1W.get<i16>(call);
    const auto& selector = call.rest<u8[2]>();
    const std::span answer = call.list<BYTES, std::byte>(sizeof(PbmParamRecord));
    auto* const params = reinterpret_cast<PbmParamRecord*>(answer.data());
    if (i16 failed = pbm_rd_param_impl(call.record, kind, selector, params)) return failed;
    call.count() = pbm_param_size(kind);
    convert_records(pbm_fields(kind), answer, 1);
    return RC_OK;
}

i16 write_pbm_param(Call& call)
{
    const i16 kind = A1W.get<i16>(call);
    const auto& selection = call.data<BYTES, u8[28]>();
    PbmParamRecord params{};
    const auto bytes = std::as_writable_bytes(std::span(&params, 1));
    std::ranges::copy(call.data_list<BYTES, std::byte>(pbm_param_size(kind)), bytes.begin());
    convert_records(pbm_fields(kind), bytes, 1);
    return pbm_wr_param_impl(call.record, kind, selection, &params);
}

// ----------------------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // FL-net
    {617, run<read_flnet, &FLNET_PARAM, A1W,
              answer<"68*x8 4*u16 4*x8 2*(2*x8 u16) 2*(2*x8 3*u16) 2*x8 2*u16 2*x8 2*(2*x8 u16) 2*x8 3*u16 "
                     "2*(2*x8 2*u16 2*x8) 2*u16">>},
    {618, run<flnt_rdnodeinfo2_impl, A2W, A1W, answer<"36*x8 6*u16 4*x8">>},
    {619, run<read_flnet, &FLNET_NETWORK, A1W, answer<"2*x8 4*u16">>},
    {620, run<flnt_rdlog2_impl, A1W, answer<"17*u32 u16 2*x8">>},
    {847, run<flnt_rdmsg2_impl, A4W, A1W, A2W, A3W, answer<"u16 14*x8 15*(u16 38*x8)">>},
    {848, run<clear_flnet, CLEAR_MESSAGES, A1W>},
    {849, run<read_flnet, &FLNET_ENTRY, A1W, answer<"4*x8 8*u32">>},
    {851, run<read_flnet, &FLNET_0310, A1W, answer<"u16 2*x8 u32">>},
    {852, run<read_flnet, &FLNET_SF_STATUS, A1W, answer<"8*x8 u16 2*x8">>},
    {853, run<flnt_rdsferrnode_impl, A1W, answer<"4*x8 u32 240*x8">>},
    {854, run<clear_flnet, CLEAR_LOG, A1W>},
    {855, run<clear_flnet, CLEAR_NETWORK, A1W>},
    {911, run<flnt_wrparam2_impl, A1W, data<BYTES, 32>,
              data<"52*x8 4*u16 4*x8 2*(2*x8 u16) 2*(2*x8 3*u16) 2*x8 2*u16 2*x8 2*(2*x8 u16) 2*x8 3*u16 "
                   "2*(2*x8 2*u16 2*x8) 2*u16">>},

    // PROFIBUS
    {621, read_pbm_param},
    {622, write_pbm_param},
    {623, run<pbm_chg_mode_impl, A1B, answer<"2*x8 u16">>},
};

} // namespace

std::span<const Command> field_bus_commands()
{
    return COMMANDS;
}

} // namespace kalep
