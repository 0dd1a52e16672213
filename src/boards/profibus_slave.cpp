#include <array>
#include <utility>

#include <kalep/profibus.h>

#include "boards/board_records.h"
#include "core/handle/frame.h"
#include "core/tables/layout.h"

using namespace kalep;

namespace
{

// The board orders the fields in another way. Short records and data have no place for the last ones.
constexpr std::array FROM_BOARD{copied<u8>(0),     moved<u8>(2, 12, 2),  copied<u8>(4, 4),
                                copied<u16>(8, 2), moved<u8>(12, 14, 2), moved<u16>(14, 16)};
constexpr std::array TO_BOARD = [] {
    std::array items = FROM_BOARD;
    for (LayoutItem& item : items) std::swap(item.to, item.from);
    return items;
}();
// Of the selection, which has a byte for each field.
constexpr LayoutItem SELECTED[] = {copied<u8>(0), moved<u8>(8, 2, 2), moved<u8>(2, 4, 6), copied<u8>(10, 3)};

template <typename Params>
i16 read_params(u16 handle, u16 command, Params* params)
{
    return framed<Gate::capability>(handle, {params}, [&](HandleRecord& record) -> i16 {
        std::byte answer[18];
        if (i16 failed = board_request(record, to_field_bus(command), answer)) return failed;
        copy_by_layout(FROM_BOARD, answer, std::as_writable_bytes(std::span(params, 1)));
        return RC_OK;
    });
}

template <u32 selected, u32 length, typename Params>
i16 write_params(u16 handle, u16 command, const u8* selection, const Params* params)
{
    return framed<Gate::capability>(handle, {selection, params}, [&](HandleRecord& record) -> i16 {
        std::byte data[length] = {};
        const std::span fields(data);
        copy_by_layout(SELECTED, std::as_bytes(std::span(selection, selected)), fields.first(16));
        copy_by_layout(TO_BOARD, std::as_bytes(std::span(params, 1)), fields.subspan(16));
        BoardRequest request = to_field_bus(command);
        request.data = fields;
        return board_request(record, request);
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pbs_rd_param(u16 handle, PbsParamRecord* params)
{
    return read_params(handle, 0x0201, params);
}

KALEP_EXPORT i16 KALEP_CALL pbs_wr_param(u16 handle, const u8* selection, const PbsParamRecord* params)
{
    return write_params<10, 30>(handle, 0x0202, selection, params);
}

KALEP_EXPORT i16 KALEP_CALL pbs_rd_param2(u16 handle, PbsParam2Record* params)
{
    return read_params(handle, 0x0205, params);
}

KALEP_EXPORT i16 KALEP_CALL pbs_wr_param2(u16 handle, const u8* selection, const PbsParam2Record* params)
{
    return write_params<13, 34>(handle, 0x0206, selection, params);
}

KALEP_EXPORT i16 KALEP_CALL pbs_ini_prm(u16 handle, i16 kind)
{
    return framed<tell_board, Gate::capability>(handle, to_field_bus(0x0203, kind));
}

KALEP_EXPORT i16 KALEP_CALL pbs_rd_cominfo(u16 handle, PbsComInfo* info)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0204), "3*u8 x8 u16"_record, info);
}

KALEP_EXPORT i16 KALEP_CALL pbs_rd_cominfo2(u16 handle, PbsComInfo2* info)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0207), "3*u8 x8 u16 u8"_record, info);
}
