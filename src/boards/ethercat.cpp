#include <kalep/ethercat.h>

#include "boards/board_records.h"
#include "core/handle/frame.h"

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL ecatm_rdmntinfo(u16 handle, i16 kind, EcatMntRecord1* first, u8* second,
                                            EcatMntRecord3* third, u16* fourth)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        const BoardRequest request{.command = 0x0C01, .arguments = {kind}};
        if (i16 failed = read_records(record, request,
                                      {{0, "u16 2*u8 2*u32 4*u16"_record, first},
                                       {20, "32*u8"_record, second},
                                       {52, "u16 2*x8 t84 2*(2*u16 2*u32) 2*u16 u32 u8"_record, third},
                                       {180, "8*u16"_record, fourth}}))
            return failed;
        if (third) third->text[sizeof third->text - 1] = '\0';
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL ecatm_clrmntinfo(u16 handle, i16 kind)
{
    const BoardRequest request{.command = 0x0C02, .arguments = {kind}};
    return framed<tell_board, Gate::capability>(handle, request);
}
