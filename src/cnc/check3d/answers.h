// What the 3D interference check answers: numbers and lists. Questions that only read name no type of data.
#pragma once

#include <algorithm>

#include "core/link/pieces.h"

namespace kalep
{

// 0 after a failure.
template <typename Number>
i16 read_pair(HandleRecord& record, const Question& question, Number* first, Number* second)
{
    *first = *second = 0;
    Number pair[2] = {};
    const i16 result = ask(record, question, pair);
    *first = pair[0];
    *second = pair[1];
    return result;
}

// Also tells the count of what came, 0 after a failure. `clear` takes out of each record what callers
// don't get.
template <typename Record, typename Clear>
i16 read_records(HandleRecord& record, const Question& question, std::span<Record> records, u16* count,
                 Clear clear)
{
    *count = 0;
    const Piece piece = ask_list(record, question, room_for(records));
    *count = static_cast<u16>(piece.count);
    std::ranges::for_each(records.first(piece.count), clear);
    return piece.result;
}

} // namespace kalep
