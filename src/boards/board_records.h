// Boards exchange records whose fields are described as in core/records.h. What lies between the fields is
// neither sent nor written:
//
//     return read_record(record, to_field_bus(0x0304, unit), "3*t12 6*u16 4*u8"_record, node);
#pragma once

#include <initializer_list>

#include "core/link/board.h"
#include "core/records.h"

namespace kalep
{

// Field buses have no path.
inline BoardRequest to_field_bus(u16 command, Argument first = {}, Argument second = {}, Argument third = {})
{
    return {.command = command, .arguments = {first, second, third}, .path = 0};
}

// The caller's record is touched on RC_OK only. What the board left out is zero.
i16 read_record(HandleRecord& record, const BoardRequest& request, const RecordLayout& fields, void* answer);

// One word; 0xFFFF after a failure.
inline constexpr u16 NO_VALUE = 0xFFFF;
inline i16 read_word(HandleRecord& record, const BoardRequest& request, u16* word)
{
    *word = NO_VALUE;
    return board_request(record, request, *word);
}

// A record in the answer, from an offset on. The board is told which ones the caller left out (null).
struct AnsweredRecord {
    u32 offset;
    RecordLayout fields;
    void* target;
};
i16 read_records(HandleRecord& record, BoardRequest request, std::initializer_list<AnsweredRecord> records);

// A record in the data that are sent, from an offset on.
struct SentRecord {
    u32 offset;
    RecordLayout fields;
    const void* source;
};
i16 write_records(HandleRecord& record, BoardRequest request, u32 length,
                  std::initializer_list<SentRecord> records);

// For commands that answer nothing but their result.
inline i16 tell_board(HandleRecord& record, const BoardRequest& request)
{
    return board_request(record, request);
}

// Refuses the first argument that is out of its range. Arguments of 16 bits have no sign here.
struct ArgumentRange {
    i16 argument;
    u16 first, last;
    u16 detail; // second detail word
};
i16 check_ranges(HandleRecord& record, std::initializer_list<ArgumentRange> ranges, i16 result = RC_DATA);

} // namespace kalep
