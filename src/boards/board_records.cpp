#include "boards/board_records.h"

#include "core/handle_record.h"

namespace kalep
{

i16 read_record(HandleRecord& record, const BoardRequest& request, const RecordLayout& fields, void* answer)
{
    std::byte answered[BOARD_DATA_BYTES];
    if (i16 failed = board_request(record, request, std::span(answered).first(fields.size))) return failed;
    copy_fields(fields, answered, answer);
    return RC_OK;
}

i16 read_records(HandleRecord& record, BoardRequest request, std::initializer_list<AnsweredRecord> records)
{
    u16 bit = 1;
    for (const AnsweredRecord& wanted : records) {
        if (!wanted.target) request.missing_outputs |= bit;
        bit <<= 1;
    }
    std::byte answer[BOARD_DATA_BYTES];
    if (i16 failed = board_request(record, request, answer)) return failed;
    for (const auto& [offset, fields, target] : records)
        if (target) copy_fields(fields, answer + offset, target);
    return RC_OK;
}

i16 write_records(HandleRecord& record, BoardRequest request, u32 length,
                  std::initializer_list<SentRecord> records)
{
    std::byte data[BOARD_DATA_BYTES] = {};
    for (const auto& [offset, fields, source] : records) copy_fields(fields, source, data + offset);
    request.data = std::span(data).first(length);
    return board_request(record, request);
}

i16 check_ranges(HandleRecord& record, std::initializer_list<ArgumentRange> ranges, i16 result)
{
    for (const auto& [argument, first, last, detail] : ranges)
        if (const u16 value = argument; value < first || value > last)
            return refuse(record, result, 2, detail);
    return RC_OK;
}

} // namespace kalep
