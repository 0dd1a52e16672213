#include <kalep/guidance.h>

#include "core/handle/frame.h"
#include "core/link/ask.h"

using namespace kalep;

namespace
{

struct Answer {
    RemoteDiagRecord diagnosis;
    u16 state, unused;
};

i16 ask_diagnosis(HandleRecord& record, u16 command, i8 selector, i16 mode, Answer& answer)
{
    return ask(
        record,
        {.command = command, .arg1 = selector, .arg2 = mode, .type = DATA_BYTES, .length = sizeof answer},
        answer);
}

i16 tell_diagnosis(HandleRecord& record, u16 command, i8 selector, i16 value)
{
    return ask(record, {.command = command, .arg1 = selector, .arg2 = value, .type = DATA_WORDS});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_pdf_startrmtdgn(u16 handle, i8 selector, i16 mode,
                                                RemoteDiagRecord* diagnosis)
{
    return framed(handle, {diagnosis}, [&](HandleRecord& record) {
        Answer answer;
        const i16 result = ask_diagnosis(record, 0x20F1, selector, mode, answer);
        if (result == RC_OK) *diagnosis = answer.diagnosis;
        return result;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_pdf_stoprmtdgn(u16 handle, i8 selector, i16 mode)
{
    return framed<tell_diagnosis>(handle, 0x20F2, selector, mode);
}
KALEP_EXPORT i16 KALEP_CALL cnc_pdf_rdrmtdgn(u16 handle, i8 selector, u16* state, RemoteDiagRecord* diagnosis)
{
    return framed(handle, {state, diagnosis}, [&](HandleRecord& record) {
        Answer answer;
        const i16 result = ask_diagnosis(record, 0x20F3, selector, 0, answer);
        if (result == RC_OK) {
            *state = answer.state;
            *diagnosis = answer.diagnosis;
        }
        return result;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_pdf_chginquiry(u16 handle, i8 selector, i16 setting)
{
    return framed<tell_diagnosis>(handle, 0x20F4, selector, setting);
}
