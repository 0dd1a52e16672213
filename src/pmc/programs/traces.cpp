// Signals that the PMC records.
#include <kalep/pmc_programs.h>

#include "pmc/data/nonvolatile.h"
#include "pmc/guarded.h"
#include "pmc/messages.h"

using namespace kalep;

namespace
{

constexpr u32 STORED_PARAMETER = 0x201; // a block of nonvolatile memory

}

KALEP_EXPORT i16 KALEP_CALL pmc_get_trace_specification(u16 handle, u32* value1, u32* value2, u32* value3)
{
    return pmc_framed_numbers(handle, {.code = 0x72, .params = {PATH}}, {value1, value2, value3});
}

KALEP_EXPORT i16 KALEP_CALL pmc_is_trace_function_active(u16 handle, u8* active)
{
    return pmc_framed(handle, {.code = 0x73, .params = {PATH}, .answer = active});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_maximum_trace_frames(u16 handle, const PmcTraceParameter* parameter,
                                                         u32* frames)
{
    return pmc_framed(handle, {.code = 0x74, .params = {PATH}, .data = parameter, .answer = frames});
}

KALEP_EXPORT i16 KALEP_CALL pmc_start_trace_function(u16 handle, u32 object,
                                                     const PmcTraceParameter* parameter)
{
    return pmc_framed(
        handle, {.code = 0x75, .guard = following(object), .params = {PATH, PERMISSION}, .data = parameter});
}

KALEP_EXPORT i16 KALEP_CALL pmc_abort_trace_function(u16 handle, u32 object)
{
    return pmc_framed(handle, {.code = 0x76, .guard = following(object), .params = {PATH, PERMISSION}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_result_trace_parameter(u16 handle, u32 object,
                                                           PmcTraceParameter* parameter)
{
    return pmc_framed(
        handle,
        {.code = 0x77, .guard = following(object), .params = {PATH, PERMISSION}, .answer = parameter});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_trace_status(u16 handle, u32 object, PmcTraceStatus* status)
{
    return pmc_framed(
        handle, {.code = 0x78, .guard = following(object), .params = {PATH, PERMISSION}, .answer = status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_trace_result(u16 handle, u32 object, u8* result, u32 value1, u32 value2,
                                                 u32* answer1, u32* answer2, void* frames)
{
    return framed(handle, {result, answer1, answer2, frames}, [&](HandleRecord& record) -> i16 {
        const PmcEntry entry(record, following(object));
        if (entry.refused()) return entry.refused();
        const u32 request[] = {value1, value2};
        struct {
            u8 result, reserved, segments, segment;
            u32 answers[2];
            std::byte frames[PMC_SCRATCH_SIZE - 12];
        } answer;
        std::byte* to = static_cast<std::byte*>(frames);
        for (u32 segment = 1;; ++segment) {
            const PmcReply reply = pmc_ask_up_to(
                record, {.code = 0x79, .params = {entry.path(), entry.permission, segment}, .data = request},
                answer);
            if (reply != RC_OK) return reply;
            if (reply.length < offsetof(decltype(answer), frames)) return RC_SYSTEM;
            if (answer.segment != segment || segment > answer.segments) return RC_DATA;
            to = std::copy_n(answer.frames, reply.length - offsetof(decltype(answer), frames), to);
            if (segment == answer.segments) break;
        }
        *result = answer.result;
        *answer1 = answer.answers[0];
        *answer2 = answer.answers[1];
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_trace_parameter(u16 handle, PmcTraceParameter* parameter)
{
    return framed(handle, {parameter}, [&](HandleRecord& record) {
        return read_nonvolatile(record, STORED_PARAMETER, 0, std::as_writable_bytes(std::span(parameter, 1)));
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_trace_parameter(u16 handle, const PmcTraceParameter* parameter)
{
    return framed(handle, {parameter}, [&](HandleRecord& record) {
        return write_nonvolatile(record, STORED_PARAMETER, 0, std::as_bytes(std::span(parameter, 1)));
    });
}
