#include <kalep/guidance.h>

#include "cnc/machine/protection.h"
#include "core/handle/frame.h"
#include "core/records.h"

using namespace kalep;

namespace
{

i16 send_password(HandleRecord& record, u16 command, i16 selector, const char* password)
{
    return ask_in_secret(record, {.command = command, .arg1 = selector}, {{password, 16}});
}

i16 send(HandleRecord& record, u16 command, i16 selector)
{
    return ask(record, {.command = command, .arg1 = selector});
}

i16 read_info(HandleRecord& record, i16 selector, MddInfo* info)
{
    static constexpr RecordLayout ANSWERED = "11*u32"_record, INFO = "8*u16 2*u32 u16 2*x8"_record;
    u32 answer[11];
    const Question question{
        .command = 0x21C9, .arg1 = selector, .type = DATA_WORDS, .length = std::size(answer)};
    if (i16 failed = ask(record, question, answer)) return failed;
    convert_record<ANSWERED, INFO>(answer, *info);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_mdd_unlock(u16 handle, i16 selector, const char* password)
{
    return framed<send_password, Gate::capability>(handle, 0x21C5, selector, password);
}
KALEP_EXPORT i16 KALEP_CALL cnc_mdd_lock(u16 handle, i16 selector)
{
    return framed<send, Gate::capability>(handle, 0x21C6, selector);
}
KALEP_EXPORT i16 KALEP_CALL cnc_mdd_setpassword(u16 handle, i16 selector, const char* password)
{
    return framed<send_password, Gate::capability>(handle, 0x21C7, selector, password);
}
KALEP_EXPORT i16 KALEP_CALL cnc_mdd_register(u16 handle, i16 selector)
{
    return framed<send, Gate::capability>(handle, 0x21C8, selector);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdd_rdinfo(u16 handle, i16 selector, MddInfo* info)
{
    return framed<read_info, Gate::capability>(handle, selector, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdd_setswitch(u16 handle, i16 selector, u16 value)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x21CA, .arg1 = selector, .arg2 = value});
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_mdd_getswitch(u16 handle, i16 selector, u16* value)
{
    return framed<Gate::capability>(handle, {value}, [&](HandleRecord& record) {
        const Question question{
            .command = 0x21CB, .arg1 = selector, .type = DATA_BYTES_4, .length = sizeof *value};
        return ask(record, question, *value);
    });
}
