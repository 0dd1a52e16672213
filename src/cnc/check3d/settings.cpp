/*
 * Turns calls that read or write settings into numbered questions for the controller; only the
 * status comes from read_tdi_status. An exported function passes the handle to framed, which runs
 * the matching _impl or lambda on a HandleRecord. The caller's selectors travel as arguments of
 * the question, and a value to be written travels as its data. Lists of records have a fixed
 * limit: reads shorten the caller's count, while writes refuse one that is too large.
 */
#include "cnc/check3d/settings.h"

#include "cnc/check3d/answers.h"
#include "core/handle/frame.h"
#include "core/tables/node_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// Readers cap the room they offer at these counts; writers refuse more, because their local arrays
// have exactly this many places.
constexpr u32 MAX_NAMES = 14, MAX_DISPLAY_SETTINGS = 10;

// 0 after a failure.
i16 read_number(HandleRecord& record, const Question& question, u16* number)
{
    *number = 0;
    return ask(record, question, *number);
}

} // namespace

// Every failure of read_tdi_status becomes RC_UNKNOWN, whatever its own code was, and the caller's
// structure then stays as it was.
i16 cnc_chktdistatus_impl(HandleRecord& record, TdiStatus* status)
{
    TdiState state;
    if (read_tdi_status(record, state) != 0) return RC_UNKNOWN;
    // The upper half of the byte's range turns negative: 0xFF reaches the caller as -1.
    status->state = static_cast<i8>(state.byte);
    std::ranges::copy(state.words, status->words);
    return RC_OK;
}

i16 cnc_rdtdiinfo_impl(HandleRecord& record, TdiInfo* info)
{
    return ask(record, {.command = 0x2176}, *info);
}

// ---- Single numbers ----------------------------------------------------------------------------------

i16 cnc_rdtdifignum_impl(HandleRecord& record, u16* number)
{
    return read_number(record, {.command = 0x2179}, number);
}

i16 cnc_wrtdifignum_impl(HandleRecord& record, u16 number)
{
    return ask(record, {.command = 0x217A, .data = number});
}

i16 cnc_rdtdiblankfigno_impl(HandleRecord& record, u16* number)
{
    // Goes to ask directly and not through read_number, so the number is not set to 0 beforehand;
    // look at the result before using it.
    return ask(record, {.command = 0x229D}, *number);
}

i16 cnc_rdtdiinitview_impl(HandleRecord& record, u16* view)
{
    return read_number(record, {.command = 0x219F}, view);
}

i16 cnc_wrtdiinitview_impl(HandleRecord& record, u16 view)
{
    return ask(record, {.command = 0x21A0, .data = view});
}

i16 cnc_rdtdieffectshape_impl(HandleRecord& record, i16 a, u16 b, u16* shape)
{
    return read_number(record, {.command = 0x2182, .arg1 = a, .arg2 = b}, shape);
}

i16 cnc_wrtdieffectshape_impl(HandleRecord& record, i16 a, u16 b, u16 shape)
{
    return ask(record, {.command = 0x2183, .arg1 = a, .arg2 = b, .data = shape});
}

i16 cnc_rdtdicurrentshape_impl(HandleRecord& record, i16 a, u16 b, u16* shape)
{
    return read_number(record, {.command = 0x218D, .arg1 = a, .arg2 = b}, shape);
}

i16 cnc_rdtdiseltool_impl(HandleRecord& record, u32 a, i32* first, i32* second)
{
    return read_pair(record, {.command = 0x2186, .arg2 = a}, first, second);
}

i16 cnc_settdiobjectshape_impl(HandleRecord& record, u16 object, u16 shape)
{
    return ask(record, {.command = 0x21A1, .arg2 = object, .data = shape});
}

i16 cnc_settditoolshape_impl(HandleRecord& record, u16 tool, u16 shape)
{
    // Tool 0 is refused before the controller is asked; cnc_settdiobjectshape_impl has no such
    // check and sends object 0 on.
    if (tool == 0) return RC_NUMBER;
    return ask(record, {.command = 0x2175, .arg2 = tool, .data = shape});
}

// ---- Names and display -------------------------------------------------------------------------------

i16 cnc_rdtdinamesetting_impl(HandleRecord& record, i16 a, u16 b, u16* count, TdiNameSetting* names)
{
    // The count is both input and output: it first gives the caller's room, and a count of 20 asks
    // for 14 names. It has to be read here, before read_records gets the pointer to it.
    const std::span room(names, std::min<u32>(*count, MAX_NAMES));
    return read_records(record, {.command = 0x2177, .arg1 = a, .arg2 = b, .arg3 = room.size()}, room, count,
                        [](TdiNameSetting& name) { clear_behind_end(name.name); });
}

i16 cnc_wrtdinamesetting_impl(HandleRecord& record, i16 a, u16 b, u16 count, const TdiNameSetting* names)
{
    // This check has to come before the loop, which would write behind the end of sent with a
    // count of 15 or more.
    if (count > MAX_NAMES) return RC_LENGTH;
    // Starts at zero, so words that the loop does not take over, such as words[0] and words[1],
    // reach the controller as 0.
    TdiNameSetting sent[MAX_NAMES] = {};
    for (u32 i = 0; i < count; ++i) {
        sent[i].words[2] = names[i].words[2];
        sent[i].words[3] = names[i].words[3];
        copy_text(names[i].name, sent[i].name);
    }
    // Both arg3 and the length of the span follow count: 3 names send three records, not all 14
    // places.
    return ask(record,
               {.command = 0x2178, .arg1 = a, .arg2 = b, .arg3 = count, .data = std::span(sent, count)});
}

i16 cnc_rdtdidispsetting_impl(HandleRecord& record, i16 a, u16 b, u16* count, TdiDispSetting* settings)
{
    const std::span room(settings, std::min<u32>(*count, MAX_DISPLAY_SETTINGS));
    return read_records(record, {.command = 0x217B, .arg1 = a, .arg2 = b, .arg3 = room.size()}, room, count,
                        [](TdiDispSetting&) {});
}

i16 cnc_wrtdidispsetting_impl(HandleRecord& record, i16 a, u16 b, u16 count, const TdiDispSetting* settings)
{
    if (count > MAX_DISPLAY_SETTINGS) return RC_LENGTH;
    TdiDispSetting sent[MAX_DISPLAY_SETTINGS] = {};
    // Only bytes is taken over; anything else in a setting goes out as 0 from the clearing above.
    for (u32 i = 0; i < count; ++i) std::ranges::copy(settings[i].bytes, sent[i].bytes);
    return ask(record,
               {.command = 0x217C, .arg1 = a, .arg2 = b, .arg3 = count, .data = std::span(sent, count)});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

// The _impl is a template argument of framed, and the values behind the handle are passed on in
// the order of its parameters.
KALEP_EXPORT i16 KALEP_CALL cnc_chktdistatus(u16 handle, TdiStatus* status)
{
    return framed<cnc_chktdistatus_impl, Gate::capability>(handle, status);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdiinfo(u16 handle, TdiInfo* info)
{
    return framed<cnc_rdtdiinfo_impl, Gate::capability>(handle, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtdifignum(u16 handle, u16* number)
{
    return framed<cnc_rdtdifignum_impl, Gate::capability>(handle, number);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdifignum(u16 handle, u16 number)
{
    return framed<cnc_wrtdifignum_impl, Gate::capability>(handle, number);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdiblankfigno(u16 handle, u16* number)
{
    return framed<cnc_rdtdiblankfigno_impl, Gate::capability>(handle, number);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdiinitview(u16 handle, u16* view)
{
    return framed<cnc_rdtdiinitview_impl, Gate::capability>(handle, view);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdiinitview(u16 handle, u16 view)
{
    return framed<cnc_wrtdiinitview_impl, Gate::capability>(handle, view);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdieffectshape(u16 handle, i16 a, u16 b, u16* shape)
{
    return framed<cnc_rdtdieffectshape_impl, Gate::capability>(handle, a, b, shape);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdieffectshape(u16 handle, i16 a, u16 b, u16 shape)
{
    return framed<cnc_wrtdieffectshape_impl, Gate::capability>(handle, a, b, shape);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdicurrentshape(u16 handle, i16 a, u16 b, u16* shape)
{
    return framed<cnc_rdtdicurrentshape_impl, Gate::capability>(handle, a, b, shape);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdiseltool(u16 handle, u32 a, i32* first, i32* second)
{
    return framed<cnc_rdtdiseltool_impl, Gate::capability>(handle, a, first, second);
}
KALEP_EXPORT i16 KALEP_CALL cnc_settdiobjectshape(u16 handle, u16 object, u16 shape)
{
    return framed<cnc_settdiobjectshape_impl, Gate::capability>(handle, object, shape);
}
KALEP_EXPORT i16 KALEP_CALL cnc_settditoolshape(u16 handle, u16 tool, u16 shape)
{
    return framed<cnc_settditoolshape_impl, Gate::capability>(handle, tool, shape);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtdinamesetting(u16 handle, i16 a, u16 b, u16* count, TdiNameSetting* names)
{
    return framed<cnc_rdtdinamesetting_impl, Gate::capability>(handle, a, b, count, names);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdinamesetting(u16 handle, i16 a, u16 b, u16 count,
                                                 const TdiNameSetting* names)
{
    return framed<cnc_wrtdinamesetting_impl, Gate::capability>(handle, a, b, count, names);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdidispsetting(u16 handle, i16 a, u16 b, u16* count,
                                                 TdiDispSetting* settings)
{
    return framed<cnc_rdtdidispsetting_impl, Gate::capability>(handle, a, b, count, settings);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdidispsetting(u16 handle, i16 a, u16 b, u16 count,
                                                 const TdiDispSetting* settings)
{
    return framed<cnc_wrtdidispsetting_impl, Gate::capability>(handle, a, b, count, settings);
}

// The answer counts the terminator, for which callers have room beside the length.
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdicomment(u16 handle, i16* length, char* text)
{
    return framed<Gate::capability>(handle, {length, text}, [&](HandleRecord& record) -> i16 {
        // Takes the caller's room and sets the length to 0 in one step, so a return before the
        // answer is measured reports a length of 0.
        const i32 room = std::exchange(*length, i16{0});
        // A negative room is refused, since room + 1 would give a span of no bytes or of a huge
        // size.
        if (room < 0) return RC_LENGTH;
        const Reply reply = ask(record, {.command = 0x220D, .arg3 = room}, std::span(text, room + 1));
        if (reply != RC_OK) return reply;
        // Takes the terminator off the count: a length of 10 offers 11 bytes, and a full answer of
        // 11 gives length 10. An answer of 0 bytes leaves the length at 0.
        if (reply.bytes > 0) *length = static_cast<i16>(reply.bytes - 1);
        // Written even when the answer brought its own terminator. After a full answer the index
        // equals room, which is the last byte of the span.
        text[*length] = '\0';
        return RC_OK;
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdicomment(u16 handle, u16* length, const char* text)
{
    return framed<Gate::capability>(handle, {length, text}, [&](HandleRecord& record) -> i16 {
        // One byte more than the length is sent, so the terminator has to stand behind the text.
        // The sum is an int, so 65535 becomes 65536 and not 0. The length is cleared before the
        // question, and a failure leaves it so.
        const std::span sent(text, std::exchange(*length, u16{0}) + 1);
        const Reply reply = ask(record, {.command = 0x220E, .data = sent, .type = DATA_BYTES_4});
        if (reply == RC_OK) *length = static_cast<u16>(reply.length);
        return reply;
    });
}
