// Lists that are longer than a request or a work area travel in pieces:
//
//     return in_pieces(count, {.of = 20}, [&](u32 done, u32 n) {
//         return ask_list(record, {.command = 0x10CA, .arg1 = first + done, .arg2 = n},
//                         std::span(pots + done, n));
//     });
//
// Many lists are cut a second time, by the work area through which callers' records go. An export and its
// body then share one loop, though their records differ: see register_tools in cnc/tools/tool_data.cpp.
#pragma once

#include <algorithm>

#include "core/link/ask.h"

namespace kalep
{

// What came of a piece.
struct Piece {
    i16 result;
    u32 count;         // records that were read or taken
    bool last = false; // the answer says that no more follow
};

inline constexpr int ANY_REFUSAL = 0x10000; // as an end

struct Pieces {
    u32 of;                   // records, at most
    u32 within = 0;           // no piece crosses a multiple of this: 100 of 80 within 85 go as 80, 5 and 15
    int end = RC_OK;          // this result only means that there are no more, unless it is the first piece's
    bool keep_count = false;  // a failure leaves `count` as it was; else it tells how far the list came
    bool until_empty = false; // a piece shorter than wanted is not the last, only an empty one

    bool end_with(i16 result) const { return end == ANY_REFUSAL ? is_refusal(result) : result == end; }
};

// Calls step(done, n) for the n records that follow the first `done`. `count`: the records wanted, then those
// that were read or taken. RC_LENGTH when none are wanted.
template <std::integral Count, typename Step>
i16 in_pieces(Count* count, const Pieces& pieces, Step step)
{
    if (*count < 1) return RC_LENGTH;
    const u32 total = *count;
    u32 done = 0;
    for (bool more = true; more && done < total;) {
        u32 n = std::min(total - done, pieces.of);
        if (pieces.within) n = std::min(n, pieces.within - done % pieces.within);
        const Piece piece = step(done, n);
        const u32 came = std::min(piece.count, n);
        if (piece.result != RC_OK) {
            if (done > 0 && pieces.end_with(piece.result)) break;
            if (!pieces.keep_count) *count = static_cast<Count>(done + came);
            return piece.result;
        }
        done += came;
        more = !piece.last && (pieces.until_empty ? came > 0 : came == n);
    }
    *count = static_cast<Count>(done);
    return RC_OK;
}

// ---- Pieces that are one request ---------------------------------------------------------------------

// A busy controller is asked again (ask.h): many lists end with a refusal.
Piece ask_list(HandleRecord& record, const Question& question, Output records);

// Room for whole records.
template <PlainData T, std::size_t N>
Output room_for(std::span<T, N> records)
{
    Output room = records;
    room.record = sizeof(T);
    return room;
}

// Reads records. Only those that were answered are written. The question names their type; give it
// room_for(records) where the controller wants no type named.
template <PlainData T, std::size_t N>
Piece ask_list(HandleRecord& record, Question question, std::span<T, N> records)
{
    if (question.type == DATA_NONE) question.type = data_type_of<T>();
    return ask_list(record, question, room_for(records));
}

// Sends records. Those that the controller took are counted even when it refused the others.
template <PlainData T, std::size_t N>
Piece tell_list(HandleRecord& record, Question question, std::span<T, N> records)
{
    question.data = records;
    const Reply reply = ask(record, question);
    const u32 item = data_item_size(question.type != DATA_NONE ? question.type : question.data.type);
    return {reply, std::max<i16>(reply.length, 0) * item / u32{sizeof(T)}};
}

// Some writes answer how many values they took as a negative number.
constexpr u32 taken_values(const Reply& reply)
{
    return reply.length < 0 ? -reply.length : 0;
}

} // namespace kalep
