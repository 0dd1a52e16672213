#include <kalep/signal_history.h>

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/pieces.h"

using namespace kalep;

namespace
{

i16 read_signals(HandleRecord& record, i16 start, i16* count, i16 selector, SignalInfoHalf* first,
                 SignalInfoHalf* second)
{
    constexpr u32 PIECE = 30;
    struct {
        SignalInfoHalf first, second;
    } answer[PIECE];
    if (*count < 1) {
        *count = 0;
        return RC_OK;
    }
    return in_pieces(count, {.of = PIECE}, [&](u32 done, u32 n) {
        const Question question{.command = 0x10FB, .arg1 = start + done, .arg2 = n, .arg3 = selector};
        const Piece piece = ask_list(record, question, room_for(std::span(answer, n)));
        for (u32 i = 0; i < piece.count; ++i) {
            first[done + i] = answer[i].first;
            second[done + i] = answer[i].second;
        }
        return piece;
    });
}

i16 read_samples(HandleRecord& record, SignalHistoryRequest* request, u8* bits1, u8* bits2)
{
    constexpr u32 MOST_BYTES = 480; // of a string
    u8 answer[2 * MOST_BYTES];
    Output strings = answer;
    strings.whole = true; // the length is that of one string, in bits
    SignalHistoryRequest one = *request;
    one.count = 1;
    const u32 wanted = request->count;
    request->count = request->bits = 0;
    for (u32 i = 0; i < wanted; ++i, ++one.start) {
        const Reply reply = ask(record, {.command = 0x10FC, .data = one}, strings);
        const u16 bits = static_cast<u16>(reply.length);
        if (reply != RC_OK || bits == 0) return reply;
        const u32 bytes = (bits + 7u) / 8;
        if (bytes > MOST_BYTES) return RC_LENGTH;
        std::copy_n(answer, bytes, bits1 + i * bytes);
        std::copy_n(answer + bytes, bytes, bits2 + i * bytes);
        request->count = static_cast<u16>(i + 1);
        request->bits = bits;
    }
    return RC_OK;
}

} // namespace

// ---- The recording -----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_loginf(u16 handle, u16* words)
{
    return framed<Gate::capability>(handle, {words}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x10FA}, std::span(words, 16));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_signal_num(u16 handle, u16* numbers)
{
    return framed<Gate::capability>(handle, {numbers}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x10FD}, std::span(numbers, 2));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_update_count(u16 handle, u16* counter)
{
    return framed<Gate::capability>(
        handle, {counter}, [=](HandleRecord& record) { return ask(record, {.command = 0x10FE}, *counter); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr_sfsg_extractslct(u16 handle, i16 a, i16 b, i16 c)
{
    return framed<Gate::capability>(handle, {}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x21FB, .arg1 = a, .arg2 = b, .arg3 = c});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_disp_stat(u16 handle, u16* state)
{
    return framed<Gate::capability>(handle, {state}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x1100}, std::span(state, 3));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wr_sfsg_disp_stat(u16 handle, const u16* state, i16 value)
{
    return framed<Gate::capability>(handle, {state}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x1101, .arg1 = value, .data = std::span(state, 3)});
    });
}

// ---- Signals and samples -----------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_siginf(u16 handle, i16 start, i16* count, i16 selector,
                                               SignalInfoHalf* first, SignalInfoHalf* second)
{
    return framed<read_signals, Gate::capability>(handle, start, count, selector, first, second);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_sighis(u16 handle, SignalHistoryRequest* request, u8* bits1,
                                               u8* bits2)
{
    return framed<read_samples, Gate::capability>(handle, request, bits1, bits2);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd_sfsg_search(u16 handle, const SignalSearchCondition* condition, i16 value,
                                               u16* found)
{
    return framed<Gate::capability>(handle, {condition, found}, [=](HandleRecord& record) {
        return ask(record, {.command = 0x10FF, .arg1 = value, .data = *condition}, *found);
    });
}
