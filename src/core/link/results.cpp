/*
 * Turns a finished request's status into the caller's result: the general case for the status is
 * applied first, then the command's own case over it, with detail words written to the record.
 */
#include "core/link/results.h"

#include "core/handle_record.h"
#include "core/link/result_rules.h"

namespace kalep
{

namespace
{

i16 apply(const ResultCase& outcome, HandleRecord& record, const KernelRequest& request, i16 result)
{
    const auto set = [&](auto& target, const ResultWord& word) {
        const i32 number = word.find ? word.find(record, request) : word.number;
        // KEPT has to be caught before the assignment, since the i16 result would cut it to 0.
        if (number != KEPT) target = number;
    };
    set(record.detail_error, outcome.detail_error);
    set(record.detail_error2, outcome.detail_error2);
    set(result, outcome.result);
    return result;
}

} // namespace

i16 request_status_to_result(HandleRecord& record, const KernelRequest& request)
{
    if (request.status == 0) return RC_OK;
    const i16 result = apply(status_case(request.status), record, request, RC_UNKNOWN);
    const ResultCase* outcome = command_case(request);
    return outcome ? apply(*outcome, record, request, result) : result;
}

i16 stream_status_to_result(HandleRecord& record, const KernelRequest& request)
{
    if (request.status == 0) return RC_OK;
    // Cleared first, so that a case without a detail leaves 0 and not an earlier request's value.
    record.detail_error = 0;
    const ResultCase* outcome = stream_start_case(request);
    return outcome ? apply(*outcome, record, request, RC_UNKNOWN) : request_status_to_result(record, request);
}

} // namespace kalep
