#include <kalep/devicenet.h>

#include <algorithm>

#include "boards/board_records.h"
#include "core/handle/frame.h"

using namespace kalep;

namespace
{

BoardRequest to_master(u16 command, Argument first = {}, Argument second = {})
{
    BoardRequest request = to_field_bus(command, first, second);
    request.value = 1;
    return request;
}

// ---- The master's parameters ------------------------------------------------------------------------

struct ParamKind {
    RecordLayout read, written;
    u32 length; // of the data that are sent
};
constexpr ParamKind PARAM_KINDS[] = {
    {"4*u16 2*u8 7*u16"_record, "4*u16 2*u8 3*u16"_record, 32},
    {"2*u16 12*x8 2*u8 u16 4*x8 2*u8 2*u16 2*x8 2*u8 2*u16"_record,
     "2*x8 u16 12*x8 2*u8 u16 4*x8 2*u8 2*u16 2*x8 2*u8 2*u16"_record, 56},
};

i16 check_param(HandleRecord& record, i16 kind, i16 node)
{
    if (i16 failed = check_ranges(record, {{kind, 1, 2, 1}})) return failed;
    return kind == 2 ? check_ranges(record, {{node, 0, 63, 2}}) : i16{RC_OK};
}

constexpr RecordLayout SLAVE_PARAM = "3*u16 2*x8 2*(2*u8 2*u16 2*x8) 2*u8 2*u16"_record;

} // namespace

KALEP_EXPORT i16 KALEP_CALL dnm_rdparam(u16 handle, i16 kind, i16 node, DnmParamRecord* params)
{
    return framed<Gate::capability>(handle, {params}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = check_param(record, kind, node)) return failed;
        return read_record(record, to_master(0x0401, kind, node), PARAM_KINDS[kind - 1].read, params);
    });
}

KALEP_EXPORT i16 KALEP_CALL dnm_wrparam(u16 handle, i16 kind, i16 node, const u8* head,
                                        const DnmParamRecord* params)
{
    return framed<Gate::capability>(handle, {head, params}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = check_param(record, kind, node)) return failed;
        const ParamKind& fields = PARAM_KINDS[kind - 1];
        return write_records(record, to_master(0x0402, kind, node), fields.length,
                             {{0, "16*u8"_record, head}, {16, fields.written, params}});
    });
}

KALEP_EXPORT i16 KALEP_CALL dnm_rdnodetable(u16 handle, u8* table)
{
    return framed<read_record, Gate::capability>(handle, to_master(0x0403), "64*u8"_record, table);
}

KALEP_EXPORT i16 KALEP_CALL dnm_rdnodeinfo(u16 handle, i16 node, u16* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = check_ranges(record, {{node, 0, 63, 2}})) return failed;
        return read_record(record, to_master(0x0404, node), "6*u16"_record, info);
    });
}

KALEP_EXPORT i16 KALEP_CALL dnm_rdfirminfo(u16 handle, u16* info)
{
    return framed<read_record, Gate::capability>(handle, to_master(0x0405), "8*u16"_record, info);
}

KALEP_EXPORT i16 KALEP_CALL dnm_rderrorrecord(u16 handle, u16* errors)
{
    return framed<read_record, Gate::capability>(handle, to_master(0x0406), "16*u16"_record, errors);
}

KALEP_EXPORT i16 KALEP_CALL dnm_clrerrorrecord(u16 handle)
{
    return framed<tell_board, Gate::capability>(handle, to_master(0x0407));
}

KALEP_EXPORT i16 KALEP_CALL dns_rdparam(u16 handle, DnsParamRecord* params)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0501), SLAVE_PARAM, params);
}

KALEP_EXPORT i16 KALEP_CALL dns_wrparam(u16 handle, const u8* head, const DnsParamRecord* params)
{
    return framed<Gate::capability>(handle, {head, params}, [&](HandleRecord& record) -> i16 {
        return write_records(record, to_field_bus(0x0502), 48,
                             {{0, "9*u8"_record, head}, {16, SLAVE_PARAM, params}});
    });
}

KALEP_EXPORT i16 KALEP_CALL dns_rdinfo(u16 handle, DnsInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        constexpr RecordLayout FIELDS = "3*u16 2*u8 u32 t36 5*u8"_record;
        if (i16 failed = read_record(record, to_field_bus(0x0503), FIELDS, info)) return failed;
        std::ranges::rotate(info->bytes2, std::end(info->bytes2) - 1); // the board has the first one last
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL dns_restart(u16 handle)
{
    return framed<tell_board, Gate::capability>(handle, to_field_bus(0x0504));
}
