#include <algorithm>

#include <kalep/cclr_board.h>

#include "core/handle/frame.h"
#include "core/link/board.h"
#include "core/records.h"

using namespace kalep;

namespace
{

constexpr u16 NO_PATH = 0;

// Between the groups lies nothing that travels.
constexpr RecordLayout PARAMETERS = "4*u16 2*u8 u16 3*(2*u8 2*u16 2*x8) 2*u8 2*u16"_record;

} // namespace

KALEP_EXPORT i16 KALEP_CALL cclr_rdparam(u16 handle, CclrParamRecord* parameters)
{
    return framed<Gate::capability>(handle, {parameters}, [=](HandleRecord& record) -> i16 {
        CclrParamRecord answer;
        if (i16 failed = board_request(record, {.command = 0x0601, .path = NO_PATH}, answer)) return failed;
        convert_record<PARAMETERS, PARAMETERS>(answer, *parameters);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cclr_wrparam(u16 handle, const u8* head, const CclrParamRecord* parameters)
{
    struct Sent {
        u8 head[16]; // 13 of the caller
        CclrParamRecord parameters;
        u16 unused;
    };
    static_assert(sizeof(Sent) == 60);
    return framed<Gate::capability>(handle, {head, parameters}, [=](HandleRecord& record) {
        Sent sent{};
        std::copy_n(head, 13, sent.head);
        convert_record<PARAMETERS, PARAMETERS>(*parameters, sent.parameters);
        return board_request(record, {.command = 0x0602, .data = sent, .path = NO_PATH});
    });
}

KALEP_EXPORT i16 KALEP_CALL cclr_rdinfo(u16 handle, CclrInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [=](HandleRecord& record) {
        return board_request(record, {.command = 0x0603, .path = NO_PATH}, *info);
    });
}
