// Requests that take something from others. The controller may carry one out after its call has given up, and
// then it has to be given back:
//
//     const auto [result, late] = take(record, [&] { return ask(record, lock); });
//     if (late) owe(record, unlock);
#pragma once

#include "core/handle_record.h"
#include "core/link/ask.h"

namespace kalep
{

// Neither RC_OK nor a refusal (ask.h): the controller may not have seen the request, or not have finished it.
constexpr bool is_unseen(i16 result)
{
    return result == RC_BUSY || result == RC_TIMEOUT || result == RC_SIMULATOR_GONE;
}

struct Taking {
    i16 result;
    bool late; // the call has given up on a request that the controller has got
};

template <typename Send>
Taking take(HandleRecord& record, Send send)
{
    const i16 result = send();
    return {result, record.gave_up_request && (result == RC_BUSY || result == RC_TIMEOUT)};
}

// ---- What is owed ------------------------------------------------------------------------------------
// A request that gives something back finds the controller busy, too. Then the process owes it: it is sent
// again before the body of the node's next call, by whatever handle, and when a handle closes. Other requests
// go out meanwhile. Nobody pays for a program that was killed.

// Tries for some seconds, and owes what the controller has not seen by then: RC_BUSY or RC_TIMEOUT.
Reply give_back(HandleRecord& record, const Question& question);

// `after`: a job that still needs it. It is given back once the controller has done with that.
void owe(HandleRecord& record, const Question& question, const Question* after = nullptr);
bool owes(const HandleRecord& record); // something that this handle was to give back
void pay_debts(HandleRecord& record);  // as far as the controller listens; leaves the caller's details alone

// Somebody has taken the same thing anew: paid now, the debt would take it from him. Call it with the channel
// of the requests still held from the taking on.
void cancel_debt(HandleRecord& record, const Question& question);

// Its handle closes: others go on with what it owes.
void leave_debts(const HandleRecord& record);

} // namespace kalep
