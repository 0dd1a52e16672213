#include <kalep/cclr_board.h>

#include "boards/board_records.h"
#include "core/handle/frame.h"

using namespace kalep;

namespace
{

// Between the groups lies nothing that travels.
constexpr RecordLayout PARAMETERS = "4*u16 2*u8 u16 3*(2*u8 2*u16 2*x8) 2*u8 2*u16"_record;

} // namespace

KALEP_EXPORT i16 KALEP_CALL cclr_rdparam(u16 handle, CclrParamRecord* parameters)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0601), PARAMETERS, parameters);
}

KALEP_EXPORT i16 KALEP_CALL cclr_wrparam(u16 handle, const u8* head, const CclrParamRecord* parameters)
{
    return framed<Gate::capability>(handle, {head, parameters}, [&](HandleRecord& record) -> i16 {
        return write_records(record, to_field_bus(0x0602), 60,
                             {{0, "13*u8"_record, head}, {16, PARAMETERS, parameters}});
    });
}

KALEP_EXPORT i16 KALEP_CALL cclr_rdinfo(u16 handle, CclrInfoRecord* info)
{
    return framed<read_record, Gate::capability>(handle, to_field_bus(0x0603), "2*u8 2*u16"_record, info);
}
