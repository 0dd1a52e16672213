#include "boards/flnet.h"

#include <algorithm>

#include "core/handle/frame.h"

using namespace kalep;

namespace kalep
{

namespace
{

constexpr u16 WRONG_UNIT = 601;

} // namespace

i16 read_flnet(HandleRecord& record, const FlnetRead& what, i16 unit, void* answer)
{
    if (i16 failed = check_ranges(record, {{unit, what.first_unit, what.last_unit, WRONG_UNIT}}))
        return failed;
    return read_record(record, to_field_bus(what.command, unit), what.fields, answer);
}

i16 clear_flnet(HandleRecord& record, FlnetClear what, i16 unit)
{
    if (i16 failed = check_ranges(record, {{unit, 0, 3, WRONG_UNIT}})) return failed;
    return board_request(record, to_field_bus(what, unit));
}

i16 flnt_wrparam2_impl(HandleRecord& record, i16 unit, const u8* head, const FlnetParamWriteRecord* params)
{
    constexpr RecordLayout WRITABLE{FLNET_PARAM_FIELDS.runs.subspan(1),
                                    sizeof(FlnetParamWriteRecord)}; // without the first text
    if (i16 failed = check_ranges(record, {{unit, 0, 3, WRONG_UNIT}})) return failed;
    return write_records(record, to_field_bus(0x0302, unit), 180,
                         {{0, "29*u8"_record, head}, {48, WRITABLE, params}});
}

i16 flnt_rdnodeinfo2_impl(HandleRecord& record, i16 unit, u16 node, FlnetNodeRecord* info)
{
    if (i16 failed = check_ranges(record, {{unit, 0, 3, WRONG_UNIT}, {static_cast<i16>(node), 1, 254, 201}}))
        return failed;
    const u8 sent = static_cast<u8>(node);
    BoardRequest request = to_field_bus(0x0304, unit);
    request.data = sent;
    return read_record(record, request, "3*t12 6*u16 4*u8"_record, info);
}

i16 flnt_rdlog2_impl(HandleRecord& record, i16 unit, FlnetLogRecord* log)
{
    constexpr FlnetRead UNIT_0{0x0307, "17*u32"_record}, OTHERS{0x0307, "17*u32 u16"_record};
    return read_flnet(record, unit == 0 ? UNIT_0 : OTHERS, unit, log);
}

i16 flnt_rdmsg2_impl(HandleRecord& record, i16 unit, i16 kind, i16 start, i16 count,
                     FlnetMessageRecord* messages)
{
    if (i16 failed = check_ranges(
            record, {{unit, 0, 3, WRONG_UNIT}, {kind, 0, 1, 301}, {start, 0, 249, 302}, {count, 1, 15, 303}}))
        return failed;
    const i16 wanted[] = {kind, start, count};
    BoardRequest request = to_field_bus(0x0309, unit);
    request.data = std::span(wanted);
    FlnetMessageRecord answer;
    if (i16 failed = board_request(record, request, answer)) return failed;
    messages->count = std::min<u16>(answer.count, count);
    for (i16 i = 0; i < count; ++i)
        copy_fields("u16 6*u8 t32"_record, &answer.messages[i], &messages->messages[i]);
    return RC_OK;
}

i16 flnt_rdsferrnode_impl(HandleRecord& record, i16 unit, FlnetSfErrorNodeRecord* errors)
{
    constexpr FlnetRead ERRORS{0x030F, "u8 3*x8 u32 30*(2*u8 2*x8 2*u8 2*x8)"_record, 1, 2};
    FlnetSfErrorNodeRecord answer;
    if (i16 failed = read_flnet(record, ERRORS, unit, &answer)) return failed;
    answer.count = std::min<u32>(answer.count, std::size(answer.nodes));
    copy_fields(answer.count ? ERRORS.fields : "u8 3*x8 u32"_record, &answer, errors);
    return RC_OK;
}

} // namespace kalep

// ---- Exports -----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL flnt_rdparam2(u16 handle, i16 unit, FlnetParamRecord* params)
{
    return framed<read_flnet, Gate::capability>(handle, FLNET_PARAM, unit, params);
}

KALEP_EXPORT i16 KALEP_CALL flnt_wrparam2(u16 handle, i16 unit, const u8* head,
                                          const FlnetParamWriteRecord* params)
{
    return framed<flnt_wrparam2_impl, Gate::capability>(handle, unit, head, params);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdentry2(u16 handle, i16 unit, FlnetEntryRecord* entry)
{
    return framed<read_flnet, Gate::capability>(handle, FLNET_ENTRY, unit, entry);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdnodeinfo2(u16 handle, i16 unit, u8 node, FlnetNodeRecord* info)
{
    return framed<flnt_rdnodeinfo2_impl, Gate::capability>(handle, unit, node, info);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdnetwork2(u16 handle, i16 unit, FlnetNetworkRecord* network)
{
    return framed<read_flnet, Gate::capability>(handle, FLNET_NETWORK, unit, network);
}

KALEP_EXPORT i16 KALEP_CALL flnt_clrnetwork2(u16 handle, i16 unit)
{
    return framed<clear_flnet, Gate::capability>(handle, CLEAR_NETWORK, unit);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdsfstatus(u16 handle, i16 unit, FlnetSfStatusRecord* status)
{
    return framed<read_flnet, Gate::capability>(handle, FLNET_SF_STATUS, unit, status);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdsferrnode(u16 handle, i16 unit, FlnetSfErrorNodeRecord* errors)
{
    return framed<flnt_rdsferrnode_impl, Gate::capability>(handle, unit, errors);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdlog2(u16 handle, i16 unit, FlnetLogRecord* log)
{
    return framed<flnt_rdlog2_impl, Gate::capability>(handle, unit, log);
}

KALEP_EXPORT i16 KALEP_CALL flnt_clrlog2(u16 handle, i16 unit)
{
    return framed<clear_flnet, Gate::capability>(handle, CLEAR_LOG, unit);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdmsg2(u16 handle, i16 unit, i16 kind, i16 start, i16 count,
                                        FlnetMessageRecord* messages)
{
    return framed<flnt_rdmsg2_impl, Gate::capability>(handle, unit, kind, start, count, messages);
}

KALEP_EXPORT i16 KALEP_CALL flnt_clrmsg2(u16 handle, i16 unit)
{
    return framed<clear_flnet, Gate::capability>(handle, CLEAR_MESSAGES, unit);
}

// ---- ... that are not available ----------------------------------------------------------------------

namespace
{

i16 answer_not_available(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord&) -> i16 { return RC_NOT_AVAILABLE; });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL flnt_rdparam(u16 handle, void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_wrparam(u16 handle, const void*, const void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdentry(u16 handle, void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdnodeinfo(u16 handle, u8, void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdnetwork(u16 handle, void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdlog(u16 handle, void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_clrlog(u16 handle)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rdmsg(u16 handle, i16, i16, i16, void*)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_clrmsg(u16 handle)
{
    return answer_not_available(handle);
}

KALEP_EXPORT i16 KALEP_CALL flnt_rddeviceinfo(u16 handle, void*)
{
    return answer_not_available(handle);
}
