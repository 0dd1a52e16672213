#include "cnc/histories/operations.h"

#include <algorithm>
#include <cstring>

#include <kalep/histories.h>

#include "cnc/histories/recording.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/link/queues.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

u8 request_flags(const HandleRecord& record)
{
    return record.options[LIBOPT_HISTORY_REQUEST_FLAG] ? 0x20 : 0;
}

// ---- Third version -----------------------------------------------------------------------------------

constexpr i16 LAST_RECORDS = 16; // the result that comes with the end of a sample's history
constexpr Pieces REQUESTS{.of = 11, .end = RC_NUMBER, .until_empty = true};

Piece ask_records(HandleRecord& record, Question question, std::span<OphisWorkRecord> records)
{
    u32 words[QUEUE_DATA_BYTES / sizeof(u32)];
    Output room = std::span(words);
    room.also_with[0] = LAST_RECORDS;
    question.flags = request_flags(record);
    const Reply reply = ask_patiently(record, question, room);
    const bool ended = reply == LAST_RECORDS;
    if (reply != RC_OK && !ended) return {reply, 0};

    std::span left(words, reply.bytes / sizeof(u32));
    u32 came = 0;
    for (; came < records.size() && !left.empty(); ++came) {
        WorkRecord work;
        const u32 length = read_operation_words(record, Version::third, left, work);
        if (length == 0) return {RC_SYSTEM, came};
        std::memcpy(&records[came], work.bytes, sizeof records[came]);
        left = left.subspan(length);
    }
    if (came == 0 && !ended) return {RC_SYSTEM, 0};
    return {RC_OK, came, ended};
}

// ---- Fourth version ----------------------------------------------------------------------------------

i16 read_ophis4_variable(HandleRecord& record, u32 start, u32* last, u32* size, std::byte* work_area)
{
    std::byte answer[QUEUE_DATA_BYTES];
    Question question{.command = 0x21F9,
                      .arg1 = start - 1,
                      .arg2 = *last - 1,
                      .arg3 = std::min(*size, QUEUE_DATA_BYTES),
                      .flags = request_flags(record)};
    Reply reply = ask_patiently(record, question, answer);
    if (reply == RC_NOT_AVAILABLE) {
        question.command = 0x21A4;
        reply = ask_patiently(record, question, answer);
    }
    if (reply != RC_OK) return reply;
    if (reply.bytes == 0) return RC_SYSTEM;

    std::span<const std::byte> left(answer, reply.bytes);
    const u32 wanted = *last - start + 1;
    u32 records = 0, filled = 0;
    for (; records < wanted && !left.empty(); ++records) {
        WorkRecord work;
        const u32 length = read_packed_operation(record, left, work);
        if (length == 0) return RC_SYSTEM;
        if (work.type->size > *size - filled) break;
        std::memcpy(work_area + filled, work.bytes, work.type->size);
        filled += work.type->size;
        left = left.subspan(length);
    }
    if (records == 0) return RC_LENGTH;
    *last = start + records - 1;
    *size = filled;
    return RC_OK;
}

i16 read_ophis4_single(HandleRecord& record, u32 start, u32* last, u32* size, std::byte* work_area)
{
    u32 words[QUEUE_DATA_BYTES / sizeof(u32)];
    const Reply reply =
        ask_patiently(record, {.command = 0x108E, .arg1 = start - 1, .arg2 = start - 1}, std::span(words));
    if (reply != RC_OK) return reply;
    WorkRecord work;
    const std::span answer(words, reply.bytes / sizeof(u32));
    if (read_operation_words(record, Version::fourth, answer, work) == 0) return RC_SYSTEM;
    if (work.type->size > *size) return RC_LENGTH;
    std::memcpy(work_area, work.bytes, work.type->size);
    *last = start;
    *size = work.type->size;
    return RC_OK;
}

} // namespace

i16 read_ophis3_records(HandleRecord& record, u32 start, u32* last, u32* count, OphisWorkRecord* records)
{
    const u32 recorded = record.history_counts.operations3;
    if (start == 0 || start > recorded || start > *last) return RC_NUMBER;
    *last = std::min(*last, recorded);
    const u32 wanted = *last - start + 1;
    if (*count < wanted) return RC_LENGTH;
    *count = wanted;
    const i16 result = in_pieces(count, REQUESTS, [&](u32 done, u32 n) {
        const u32 first = start - 1 + done;
        return ask_records(record, {.command = 0x1044, .arg1 = first, .arg2 = first + n - 1},
                           std::span(records + done, n));
    });
    *last = start + *count - 1;
    return result;
}

i16 read_msr_ophis_records(HandleRecord& record, i16 sample, u32 start, u32* last, u32* count,
                           OphisWorkRecord* records)
{
    if (start == 0) return RC_NUMBER;
    if (start > *last) {
        *count = 0;
        return RC_OK;
    }
    const u32 wanted = *last - start + 1;
    if (*count < wanted) return RC_LENGTH;
    *count = wanted;
    const i16 result = in_pieces(count, REQUESTS, [&](u32 done, u32 n) {
        const u32 first = start - 1 + done;
        return ask_records(record,
                           {.command = 0x2220, .arg1 = sample - 1, .arg2 = first, .arg3 = first + n - 1},
                           std::span(records + done, n));
    });
    *last = start + *count - 1;
    return result;
}

i16 read_ophis4_records(HandleRecord& record, u32 start, u32* last, u32* size, std::byte* work)
{
    const HistoryCounts& counts = record.history_counts;
    const u32 recorded = has_extended_numbers(record) ? counts.operations_extended : counts.operations;
    if (start == 0 || start > recorded || start > *last) return RC_NUMBER;
    *last = std::min(*last, recorded);
    if (record.node_work_area->config.transfer_mode > 3) {
        const i16 result = read_ophis4_variable(record, start, last, size, work);
        if (result != RC_NOT_AVAILABLE) return result;
    }
    return read_ophis4_single(record, start, last, size, work);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Callers also learn what came before a failure.
template <typename Read>
i16 read_callers_records3(u16 start, u16* end, u16* length, void* buffer, Read read)
{
    constexpr u32 IN_WORK_AREA = 69;
    if (start > *end) return RC_NUMBER;
    CallersOperations callers(static_cast<std::byte*>(buffer), *length);
    u32 count = *end - start + 1;
    const i16 result =
        in_pieces(&count, {.of = IN_WORK_AREA, .end = RC_NUMBER}, [&](u32 done, u32 n) -> Piece {
            OphisWorkRecord work[IN_WORK_AREA];
            u32 last = start + done + n - 1, came = n;
            if (i16 failed = read(start + done, &last, &came, work)) return {failed, 0};
            for (u32 i = 0; i < came; ++i)
                if (!callers.add(Version::third, reinterpret_cast<const std::byte*>(&work[i])))
                    return {done + i > 0 ? i16{RC_OK} : i16{RC_LENGTH}, i, true};
            return {RC_OK, came};
        });
    if (count > 0) *end = static_cast<u16>(start + count - 1);
    *length = static_cast<u16>(callers.bytes());
    return result;
}

i16 read_operations3(HandleRecord& record, u16 start, u16* end, u16* length, void* buffer)
{
    if (i16 failed = check_stopped(record)) return failed;
    return read_callers_records3(start, end, length, buffer, [&](auto... arguments) {
        return read_ophis3_records(record, arguments...);
    });
}

i16 read_sample_operations(HandleRecord& record, i16 sample, u16 start, u16* end, u16* length, void* buffer)
{
    return read_callers_records3(start, end, length, buffer, [&](auto... arguments) {
        return read_msr_ophis_records(record, sample, arguments...);
    });
}

i16 read_operations4(HandleRecord& record, u16 start, u16* end, u16* length, void* buffer)
{
    if (i16 failed = check_stopped(record)) return failed;
    if (start > *end) return RC_NUMBER;
    CallersOperations callers(static_cast<std::byte*>(buffer), *length);
    u32 count = *end - start + 1;
    const Pieces pieces{.of = count, .end = RC_NUMBER, .until_empty = true};
    const i16 result = in_pieces(&count, pieces, [&](u32 done, u32 n) -> Piece {
        std::byte work[3072];
        const u32 first = start + done;
        u32 last = first + n - 1, size = sizeof work;
        if (i16 failed = read_ophis4_records(record, first, &last, &size, work)) return {failed, 0};
        const u32 came = last - first + 1;
        const std::byte* at = work;
        for (u32 i = 0; i < came; ++i) {
            if (!callers.add(Version::fourth, at))
                return {done + i > 0 ? i16{RC_OK} : i16{RC_LENGTH}, i, true};
            u32 type;
            std::memcpy(&type, at, sizeof type);
            at += operation_type(type).size;
        }
        return {RC_OK, came};
    });
    if (result != RC_OK) return result;
    *end = static_cast<u16>(start + count - 1);
    *length = static_cast<u16>(callers.bytes());
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdophistry(u16, u32, u32, u32, u32)
{
    return RC_NOT_AVAILABLE;
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdophistry2(u16 handle, u16 start, u16* end, u16* length, void* buffer)
{
    return framed(handle, {end, length, buffer}, [&](HandleRecord&) -> i16 {
        if (start > *end) return RC_NUMBER;
        *length = 0;
        return RC_NOT_AVAILABLE;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdophistry3(u16 handle, u16 start, u16* end, u16* length, void* buffer)
{
    return framed<read_operations3>(handle, start, end, length, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_msr_rdhis_ohisrec(u16 handle, i16 sample, u16 start, u16* end, u16* length,
                                                  void* buffer)
{
    return framed<read_sample_operations>(handle, sample, start, end, length, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdophistry4(u16 handle, u16 start, u16* end, u16* length, void* buffer)
{
    return framed<read_operations4>(handle, start, end, length, buffer);
}
