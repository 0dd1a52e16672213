#include <kalep/ethercat.h>

#include "boards/board_records.h"
#include "core/handle/frame.h"

using namespace kalep;

namespace
{

// The answer has the four records one after the other.
constexpr struct {
    u16 offset;
    RecordLayout fields;
} RECORDS[] = {
    {0, "u16 2*u8 2*u32 4*u16"_record},
    {20, "32*u8"_record},
    {52, "u16 2*x8 t84 2*(2*u16 2*u32) 2*u16 u32 u8"_record},
    {180, "8*u16"_record},
};
constexpr u32 ANSWER_BYTES = 196;

} // namespace

KALEP_EXPORT i16 KALEP_CALL ecatm_rdmntinfo(u16 handle, i16 kind, EcatMntRecord1* first, u8* second,
                                            EcatMntRecord3* third, u16* fourth)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        void* const outputs[] = {first, second, third, fourth};
        BoardRequest request{.command = 0x0C01, .arguments = {kind}};
        for (u32 i = 0; i < std::size(outputs); ++i)
            if (!outputs[i]) request.missing_outputs |= 1 << i;
        std::byte answer[ANSWER_BYTES];
        if (i16 failed = board_request(record, request, answer)) return failed;
        for (u32 i = 0; i < std::size(outputs); ++i)
            if (outputs[i]) copy_fields(RECORDS[i].fields, answer + RECORDS[i].offset, outputs[i]);
        if (third) third->text[sizeof third->text - 1] = '\0';
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL ecatm_clrmntinfo(u16 handle, i16 kind)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        return board_request(record, {.command = 0x0C02, .arguments = {kind}});
    });
}
