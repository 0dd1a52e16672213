// What the PMC looks up in a sequence program, as a task of its own: where something is used, and what is
// there more than once.
#include <kalep/pmc_programs.h>

#include <algorithm>
#include <cstring>

#include "pmc/guarded.h"
#include "pmc/messages.h"

using namespace kalep;

namespace
{

// ---- Cross references --------------------------------------------------------------------------------

enum Form : u32 { ADDRESS, INSTRUCTION, ADDRESS2, INSTRUCTION2 };

i16 start_xref(u16 handle, u32 task, u32 program, Form form, std::initializer_list<u32> values)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        const PmcEntry for_task(record, running(PMC_CROSS_REFERENCE, task));
        if (for_task.refused()) return for_task.refused();
        const PmcEntry entry(record, searching(PMC_SEQUENCE_PROGRAM, program, PmcGuard::not_told));
        if (entry.refused()) return entry.refused();
        return pmc_ask(record, {.code = 0x7E,
                                .params = {entry.scope, for_task.permission, entry.permission, u32{form}},
                                .data = std::span(values.begin(), values.size())});
    });
}

// Calls take(answer) with what the PMC has found.
template <typename Take>
i16 read_xref(u16 handle, u32 task, Form form, const void* result, Take take)
{
    return framed(handle, {result}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, running(PMC_CROSS_REFERENCE, task));
        if (entry.refused()) return entry.refused();
        std::byte answer[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_ask_up_to(
            record, {.code = 0x80, .params = {entry.path(), entry.permission, 0, u32{form}}}, answer);
        if (reply != RC_OK || reply.length <= 8) return reply;
        return take(PmcAnswered(std::span(answer, reply.length)));
    });
}

// The next list of bytes, which callers may leave out.
void take_list(PmcAnswered& answer, u32 count, u8* bytes)
{
    const std::span list = answer.take_bytes(count);
    if (bytes) std::memcpy(bytes, list.data(), list.size());
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_start_xref_address(u16 handle, u32 task, u32 program, u32 value1, u32 value2)
{
    return start_xref(handle, task, program, ADDRESS, {value1, value2});
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_xref_address2(u16 handle, u32 task, u32 program, u32 value1, u32 value2,
                                                    u32 value3)
{
    return start_xref(handle, task, program, ADDRESS2, {value1, value2, value3});
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_xref_instruction(u16 handle, u32 task, u32 program, u32 value1,
                                                       u32 value2, u32 value3)
{
    return start_xref(handle, task, program, INSTRUCTION, {value1, value2, value3});
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_xref_instruction2(u16 handle, u32 task, u32 program, u32 value1,
                                                        u32 value2, u32 value3, u32 value4)
{
    return start_xref(handle, task, program, INSTRUCTION2, {value1, value2, value3, value4});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_xref_status(u16 handle, u32 task, PmcXrefStatus* status)
{
    return pmc_framed(handle, {.code = 0x7F,
                               .guard = running(PMC_CROSS_REFERENCE, task),
                               .params = {PATH, PERMISSION},
                               .answer = status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_xref_address_result(u16 handle, u32 task, PmcXrefAddressResult* result)
{
    return read_xref(handle, task, ADDRESS, result, [&](PmcAnswered answer) -> i16 {
        result->word = answer.take<u32>();
        result->count = answer.take<u32>();
        if (answer.left() != u64{3} * result->count) return RC_SYSTEM;
        for (u8* bytes : result->bytes) take_list(answer, result->count, bytes);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_xref_address_result2(u16 handle, u32 task, PmcXrefAddressResult2* result)
{
    return read_xref(handle, task, ADDRESS2, result, [&](PmcAnswered answer) -> i16 {
        result->word = answer.take<u32>();
        result->count = answer.take<u32>();
        if (answer.left() < u64{6} * result->count) return RC_SYSTEM;
        for (u8* bytes : result->bytes) take_list(answer, result->count, bytes);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_xref_instruction_result(u16 handle, u32 task, u8* bytes)
{
    return read_xref(handle, task, INSTRUCTION, bytes, [&](PmcAnswered answer) -> i16 {
        answer.take_bytes(8);
        const bool has_count = answer.left() >= sizeof(u32);
        const u32 count = answer.take<u32>();
        if (!has_count || answer.left() != count) return RC_SYSTEM;
        take_list(answer, count, bytes);
        return RC_OK;
    });
}

// ---- What is there more than once --------------------------------------------------------------------

namespace
{

constexpr u32 ITEMS_IN_ANSWER = 27;

struct CheckAnswer {
    PmcMultipleCheckItem header, next;
    u32 count, remaining, word;
    PmcMultipleCheckItem items[ITEMS_IN_ANSWER];
};
static_assert(sizeof(CheckAnswer) == PMC_SCRATCH_SIZE);

enum Check : u32 { COILS = 1, INSTRUCTIONS, COILS2, INSTRUCTIONS2 };

struct CheckStart {
    u32 value1, value2;
    u16 value3, reserved[3];
};

// With `negate`, the last value is sent with the other sign.
i16 start_check(u16 handle, u32 task, Check check, const CheckStart& start, i32 value, u8 negate)
{
    return pmc_framed(handle, {.code = 0xA6,
                               .guard = running(PMC_MULTIPLE_CHECK, task).at_selected(),
                               .params = {SCOPE, PERMISSION, u32{check}, negate ? 0u - value : value},
                               .data = &start});
}

// The first bytes of an item tell whether it is the end.
bool is_end(Check check, const PmcMultipleCheckItem& item)
{
    return (check == COILS ? item.words[0] : item.words[0] & 0xFFFF) == 0;
}

i16 read_check(HandleRecord& record, u32 task, u32 count, u32 value, PmcMultipleCheckResult* result,
               Check check)
{
    const PmcEntry entry(record, running(PMC_MULTIPLE_CHECK, task).at_selected());
    if (entry.refused()) return entry.refused();
    if (count == 0) return RC_LENGTH;
    if (!result->items) return RC_DATA;
    for (u32 done = 0; done < count;) {
        const u32 request[] = {done, count - done, value};
        CheckAnswer answer;
        const PmcReply reply =
            pmc_ask_up_to(record,
                          {.code = 0xA7,
                           .params = {entry.path(), entry.permission, u32{check}, check == COILS ? 0 : done},
                           .data = request},
                          answer);
        if (reply != RC_OK) return reply;
        const u64 needed = offsetof(CheckAnswer, items) + sizeof *answer.items * u64{answer.count};
        if (reply.length < offsetof(CheckAnswer, items) || reply.length < needed) return RC_SYSTEM;
        if (answer.count == 0 && !is_end(check, answer.next)) return RC_NOT_READY; // it is still looking
        if (done == 0) {
            result->header = answer.header;
            result->word = answer.word;
        }
        const u32 read = std::min(answer.count, count - done);
        std::copy_n(answer.items, read, result->items + done);
        done += read;
        const bool more_than_wanted = answer.count > read, all = done == count;
        result->next = more_than_wanted ? answer.items[read] : all ? answer.next : PmcMultipleCheckItem{};
        result->remaining = all ? answer.remaining + answer.count - read : 0;
        result->count = done;
        if (is_end(check, answer.next)) {
            std::fill(result->items + done, result->items + count, PmcMultipleCheckItem{});
            break;
        }
    }
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL pmc_start_multiple_coil_check(u16 handle, u32 task, u32 value1, u16 value2,
                                                          u32 value3, i32 value4, u8 negate)
{
    return start_check(handle, task, COILS, {value1, value3, value2}, value4, negate);
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_multiple_coil_check2(u16 handle, u32 task, u32 value1, u16 value2,
                                                           u32 value3, i32 value4, u8 negate, u32)
{
    return start_check(handle, task, COILS2, {value1, value3, value2}, value4, negate);
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_multiple_instruction_check(u16 handle, u32 task, u16 value1, u16 value2,
                                                                 u16 value3, u32 value4, i32 value5,
                                                                 u8 negate)
{
    return start_check(handle, task, INSTRUCTIONS, {u32{value1} | u32{value2} << 16, value4, value3}, value5,
                       negate);
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_multiple_instruction_check2(u16 handle, u32 task, u16 value1,
                                                                  u16 value2, u16 value3, u32 value4,
                                                                  i32 value5, u8 negate, u32)
{
    return start_check(handle, task, INSTRUCTIONS2, {u32{value1} | u32{value2} << 16, value4, value3}, value5,
                       negate);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_multiple_coil_result(u16 handle, u32 task, u32 count, u32 value,
                                                         PmcMultipleCheckResult* result)
{
    return framed<read_check>(handle, task, count, value, result, COILS);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_multiple_instruction_result(u16 handle, u32 task, u32 count, u32 value,
                                                                PmcMultipleCheckResult* result)
{
    return framed<read_check>(handle, task, count, value, result, INSTRUCTIONS);
}

KALEP_EXPORT i16 KALEP_CALL pmc_abort_multiple_write_check(u16 handle, u32 task)
{
    return pmc_framed(handle, {.code = 0xA8,
                               .guard = running(PMC_MULTIPLE_CHECK, task).at_selected(),
                               .params = {PATH, PERMISSION}});
}
