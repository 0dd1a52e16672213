// Which device has which bytes of the PMC.
#include <kalep/pmc_io.h>

#include <algorithm>

#include "core/link/pieces.h"
#include "pmc/guarded.h"
#include "pmc/signals/addresses.h"

using namespace kalep;

namespace
{

constexpr u32 BYTES_IN_COMMAND = 384;

// ---- The table ---------------------------------------------------------------------------------------

PmcAddress further(PmcAddress address, u32 bytes)
{
    constexpr PmcAddress BYTE = 0x1FFFF << 3;
    return (address & ~BYTE) | ((address + (bytes << 3)) & BYTE);
}

i16 read_assignments(HandleRecord& record, u32 object, PmcAddress first, i32 count,
                     PmcIoAssignment* assignments)
{
    PmcEntry entry(record, reading(PMC_IO_ASSIGNMENT, object));
    if (entry.refused() || count < 1) return entry.refused();
    return entry.leave(
        in_pieces(&count, {.of = BYTES_IN_COMMAND / sizeof *assignments}, [&](u32 done, u32 n) -> Piece {
            return {
                pmc_ask(record,
                        {.code = 0x20, .params = {entry.path(), further(first, done), n, entry.permission}},
                        std::span(assignments + done, n)),
                n};
        }));
}

i16 remove(u16 handle, u32 object, PmcAddress first, i32 count)
{
    return pmc_framed(handle, {.code = 0x23,
                               .guard = editing(PMC_IO_ASSIGNMENT, object),
                               .params = {PATH, first, count, PERMISSION}});
}

// From the end on, so that the first bytes come last.
i16 write_raw(HandleRecord& record, u32 object, u32 value, u32 offset, u32 length, const void* bytes)
{
    const PmcEntry entry(record, editing(PMC_IO_ASSIGNMENT, object));
    if (entry.refused()) return entry.refused();
    if (length > ~offset) return RC_NUMBER;
    while (length > 0) {
        const u32 n = std::min(length, BYTES_IN_COMMAND);
        length -= n;
        const std::span data(static_cast<const std::byte*>(bytes) + length, n);
        const PmcCommand command{
            .code = 0x81, .params = {entry.path(), value, offset + length, entry.permission}, .data = data};
        if (i16 failed = pmc_ask(record, command)) return failed;
    }
    return RC_OK;
}

// ---- The real assignment -----------------------------------------------------------------------------

// `got`: how many of the records the PMC has; the others become 0.
template <typename Record>
i16 read_real(HandleRecord& record, u16 code, u32 selector, Record* records, i32 count, u32& got)
{
    pmc_enter(record);
    if (count < 0) return RC_LENGTH;
    std::byte bytes[PMC_SCRATCH_SIZE];
    const PmcReply reply = pmc_ask_up_to(record, {.code = code, .params = {selector}}, bytes);
    if (reply != RC_OK) return reply;
    PmcAnswered answer(std::span(bytes, reply.length / sizeof(Record) * sizeof(Record)));
    got = std::min<u32>(count, answer.left() / sizeof(Record));
    for (Record& item : std::span(records, count)) item = answer.take<Record>();
    return RC_OK;
}

// ---- The actual assignment ---------------------------------------------------------------------------

i16 read_actual(HandleRecord& record, const PmcActualIoQuery* query, PmcActualIoRequest* request)
{
    const PmcEntry entry(record, SELECTED_PATH);
    if (entry.refused()) return entry.refused();
    request->count = std::max(request->count, 0);
    if (request->count == 0) return RC_OK;
    if (!query->key || !request->records) return RC_DATA;
    constexpr u32 IN_COMMAND = 16;
    return in_pieces(&request->count, {.of = IN_COMMAND}, [&](u32 done, u32 n) -> Piece {
        const std::span records(request->records + done, n);
        const PmcReply reply = pmc_ask_up_to(
            record, {.code = 0x88, .params = {entry.path(), n, query->selector}, .data = *query->key},
            records);
        const u32 came = reply.length / sizeof(PmcActualIo);
        if (reply == RC_OK && came == IN_COMMAND) { // where the next command goes on
            std::ranges::copy(records[came - 1].place, query->key->place);
            query->key->type = pmc_address_type(records[came - 1].address);
        }
        return {reply, came};
    });
}

i16 read_actual_by_address(HandleRecord& record, PmcActualIoRequest* request)
{
    struct Answer {
        u16 value1, value2;
        u32 value3;
        u16 place[4];
        u32 value4;
    };
    constexpr u32 MOST = PMC_SCRATCH_SIZE / sizeof(u32);
    const PmcEntry entry(record, SELECTED_PATH);
    if (entry.refused() || request->count < 1) return entry.refused();
    if (!request->records) return RC_DATA;
    if (request->count > static_cast<i32>(MOST)) return RC_SYSTEM;
    return in_pieces(&request->count, {.of = 20, .until_empty = true}, [&](u32 done, u32 n) -> Piece {
        const std::span records(request->records + done, n);
        PmcMessage addresses;
        for (const PmcActualIo& item : records) addresses << item.address;
        Answer answers[20];
        const PmcReply reply =
            pmc_ask_up_to(record, {.code = 0x89, .params = {entry.path(), n}, .data = addresses}, answers);
        const u32 came = std::min<u32>(reply.length / sizeof(Answer), n);
        for (u32 i = 0; reply == RC_OK && i < came; ++i) {
            const auto& [value1, value2, value3, place, value4] = answers[i];
            records[i] = {value1, value2, value3, {}, records[i].address, value4};
            std::ranges::copy(place, records[i].place);
        }
        return {reply, came};
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_get_programable_io_channels(u16 handle, u32* count)
{
    return pmc_framed(handle, {.code = 0x1E, .params = {PATH}, .answer = count});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_io_assignment_address(u16 handle, u32 index, u32* value1, u32* value2,
                                                          u32* value3)
{
    return pmc_framed_numbers(handle, {.code = 0x1F, .params = {PATH, index}}, {value1, value2, value3});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_io_assignment_data(u16 handle, u32 object, u32 first, i32 count,
                                                        PmcIoAssignment* assignments)
{
    return framed<read_assignments>(handle, object, first, count, assignments);
}

KALEP_EXPORT i16 KALEP_CALL pmc_check_io_assignment_empty(u16 handle, u32 object, u32 value1, u32 value2)
{
    return pmc_framed(handle, {.code = 0x21,
                               .guard = reading(PMC_IO_ASSIGNMENT, object),
                               .params = {PATH, value1, value2, PERMISSION}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_io_assignment_data(u16 handle, u32 object, u32 first, i32 count,
                                                         const PmcIoAssignment* assignments)
{
    const bool fits = count >= 1 && count <= static_cast<i32>(PMC_SCRATCH_SIZE / sizeof *assignments);
    return framed(handle, {assignments}, [&](HandleRecord& record) {
        return pmc_run(record, {.code = 0x22,
                                .guard = editing(PMC_IO_ASSIGNMENT, object),
                                .params = {PATH, first, count, PERMISSION},
                                .data = Input(std::span(assignments, fits ? count : 0)),
                                .wrong = fits ? i16{RC_OK} : i16{RC_SYSTEM}});
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_raw_io_assignment_data(u16 handle, u32 object, u32 value, u32 offset,
                                                             u32 length, const void* bytes)
{
    return framed<write_raw>(handle, object, value, offset, length, bytes);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_io_assignment_data(u16 handle, u32 object, u32 first, i32 count)
{
    return count < 0 ? pmc_framed_result(handle, RC_NUMBER) : remove(handle, object, first, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_all_io_assignment_data(u16 handle, u32 object, u32 first)
{
    return remove(handle, object, first, -1);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_real_selectable_io_assignment_data(u16 handle, u32 selector,
                                                                       PmcSelectableIo* records, i32 count)
{
    return framed(handle, {records}, [&](HandleRecord& record) {
        u32 got;
        return read_real(record, 0xD9, selector, records, count, got);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_real_io_assignment_info(u16 handle, u32 selector, i32 count,
                                                            PmcRealIo* records, u32* got)
{
    return framed(handle, {records, got}, [&](HandleRecord& record) {
        *got = 0;
        return read_real(record, 0xDA, selector, records, count, *got);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_actual_io_assignment_data(u16 handle, const PmcActualIoQuery* query,
                                                               PmcActualIoRequest* request)
{
    return framed<read_actual>(handle, query, request);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_actual_io_assignment_data_by_address(u16 handle,
                                                                          PmcActualIoRequest* request)
{
    return framed<read_actual_by_address>(handle, request);
}
