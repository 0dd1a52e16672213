/*
 * Carries the table between the caller's record and the 143 words of the controller, converting
 * after the request when reading and before it when writing.
 */
#include "cnc/params/work_set_error.h"

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/records.h"

namespace kalep
{

namespace
{

// An entry's i16 and its 2 filler bytes become one i32 for the controller, so 15 + 64 * 2 = 143
// words.
constexpr RecordLayout CALLERS_ERROR = "15*i32 64*(i32 i16 2*x8)"_record;
constexpr RecordLayout CONTROLLERS_ERROR = "143*i32"_record;

} // namespace

i16 cnc_rdwseterror_impl(HandleRecord& record, i16 a, i16 b, i16 c, WorkSetErrorRecord* error)
{
    // Starts at zero because the conversion below runs even after a failed request: what ask did
    // not fill then reaches the caller as 0.
    i32 words[143] = {};
    const i16 result =
        ask(record, {.command = 0x2128, .arg1 = a, .arg2 = b, .arg3 = c, .type = DATA_WORDS}, words);
    convert_record<CONTROLLERS_ERROR, CALLERS_ERROR>(words, *error);
    return result;
}

i16 cnc_wrwseterror_impl(HandleRecord& record, i16 a, i16 b, i16 c, const WorkSetErrorRecord* error)
{
    i32 words[143];
    convert_record<CALLERS_ERROR, CONTROLLERS_ERROR>(*error, words);
    return ask(record,
               {.command = 0x2129, .arg1 = a, .arg2 = b, .arg3 = c, .data = words, .type = DATA_BYTES});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdwseterror(u16 handle, i16 a, i16 b, i16 c, WorkSetErrorRecord* error)
{
    return framed<cnc_rdwseterror_impl, Gate::capability>(handle, a, b, c, error);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwseterror(u16 handle, i16 a, i16 b, i16 c, const WorkSetErrorRecord* error)
{
    return framed<cnc_wrwseterror_impl, Gate::capability>(handle, a, b, c, error);
}
