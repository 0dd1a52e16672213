// Requests that take something from others. The controller may carry one out after its call has given up, and
// then it has to be given back:
//
//     const auto [locked, late] = take(record, [&] { return pglock_set(record, path); });
//     if (late) pglock_give_back(record, path);
#pragma once

#include "core/handle_record.h"

namespace kalep
{

struct Taking {
    i16 result;
    bool late; // the call has given up on a request that the controller has got
};

// Without a time-out in seconds, a call that gives up answers RC_BUSY, as if it had sent nothing.
template <typename Send>
Taking take(HandleRecord& record, Send send)
{
    i32& seconds = record.options[LIBOPT_REQUEST_TIMEOUT];
    const i32 of_caller = seconds;
    if (of_caller <= 0) seconds = 10;
    const i16 result = send();
    seconds = of_caller;
    const bool late = result == RC_TIMEOUT;
    return {late && of_caller <= 0 ? i16{RC_BUSY} : result, late};
}

} // namespace kalep
