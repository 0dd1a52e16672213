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

u16 pbm_record_type(i16 kind)
{
    switch (kind) {
    case 0:
        return 116;
    case 1:
        return 117;
    case 21:
        return 118;
    case 22:
        return 119;
    case 40:
        return 120;
    case 41:
        return 121;
    default:
        return BYTES;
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
    convert_record_byte_order(pbm_record_type(kind), answer, 1);
    return RC_OK;
}

i16 write_pbm_param(Call& call)
{
    const i16 kind = A1W.get<i16>(call);
    const auto& selection = call.data<BYTES, u8[28]>();
    PbmParamRecord params{};
    const auto bytes = std::as_writable_bytes(std::span(&params, 1));
    std::ranges::copy(call.data_list<BYTES, std::byte>(pbm_param_size(kind)), bytes.begin());
    convert_record_byte_order(pbm_record_type(kind), bytes, 1);
    return pbm_wr_param_impl(call.record, kind, selection, &params);
}

// ----------------------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // FL-net
    {617, run<read_flnet, &FLNET_PARAM, A1W, answer<89>>},
    {618, run<flnt_rdnodeinfo2_impl, A2W, A1W, answer<92>>},
    {619, run<read_flnet, &FLNET_NETWORK, A1W, answer<93>>},
    {620, run<flnt_rdlog2_impl, A1W, answer<115>>},
    {847, run<flnt_rdmsg2_impl, A4W, A1W, A2W, A3W, answer<229>>},
    {848, run<clear_flnet, CLEAR_MESSAGES, A1W>},
    {849, run<read_flnet, &FLNET_ENTRY, A1W, answer<91>>},
    {851, run<read_flnet, &FLNET_0310, A1W, answer<190>>},
    {852, run<read_flnet, &FLNET_SF_STATUS, A1W, answer<191>>},
    {853, run<flnt_rdsferrnode_impl, A1W, answer<192>>},
    {854, run<clear_flnet, CLEAR_LOG, A1W>},
    {855, run<clear_flnet, CLEAR_NETWORK, A1W>},
    {911, run<flnt_wrparam2_impl, A1W, data<BYTES, 32>, data<90>>},

    // PROFIBUS
    {621, read_pbm_param},
    {622, write_pbm_param},
    {623, run<pbm_chg_mode_impl, A1B, answer<122>>},
};

} // namespace

std::span<const Command> field_bus_commands()
{
    return COMMANDS;
}

} // namespace kalep
