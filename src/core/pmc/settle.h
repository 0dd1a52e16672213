// The PMC executes a command also when its call has given up. Where that must not stay so, or where an
// earlier command must be taken back, the call says how. It happens at once when the PMC has refused the
// command, else as soon as a call finds the mailbox free again. Until then, the process sends the PMC nothing
// else, though the controller gets other requests while something is owed to it (link/taking.h).
//
//     const auto take_back = [=](HandleRecord& record, const PmcLate& late) -> PmcReply {
//         if (late.result != RC_OK) return {RC_OK}; // there is nothing to take back
//         return pmc_ask_patiently(record, {.code = 0x11, .params = {scope, 0, 0, late.number}});
//     };
//     return pmc_ask_settled(record, {.code = 0x0F, .params = {scope, kind}}, {take_back}, *number);
#pragma once

#include <functional>

#include "core/link/gateway.h"
#include "core/pmc/mailbox.h"

namespace kalep
{

// How the command of a failed call ended.
struct PmcLate {
    i16 result; // RC_OK: it was executed
    u32 number; // that the PMC answered
};

struct PmcSettle {
    // Another handle's call may run it. The PMC's locks are held meanwhile. When its reply tells that the PMC
    // was too busy for it, the next call runs it again, but not for ever.
    std::function<PmcReply(HandleRecord& record, const PmcLate& late)> run;
    bool only_if_sent = false; // a command that the PMC never got has left nothing
};

// As pmc_ask, and beside it in mailbox.cpp. Without an output, any answer will do.
PmcReply pmc_ask_settled(HandleRecord& record, const PmcCommand& command, const PmcSettle& settle,
                         Output output = {});

void pmc_settle(HandleRecord& record); // what is left, if the PMC listens; pmc_enter calls it
bool pmc_is_settled();                 // nothing is left
void pmc_forget_unsettled();           // of a simulator that has ended

// For what others have left: the caller wants something else, and perhaps nothing of the PMC.
Patience pmc_patience_to_settle(HandleRecord& record);

} // namespace kalep
