// The mailbox of the simulated PMC: one command, as nearly every PMC body sends it.
//
//     const PmcPath* path = pmc_enter(record);
//     if (!path) return RC_NOT_AVAILABLE;
//     return pmc_ask(record, {.code = 0xA5, .params = {path->index}}, *version);
//
// A text or a record travels with the command: {.code = 0x4D, .params = {path->index}, .data = name}.
#pragma once

#include "core/link/ask.h"
#include "core/pmc/work_areas.h"

namespace kalep
{

// Room for answers whose length only the PMC knows, and for inputs put together from several parts.
inline constexpr u32 PMC_SCRATCH_SIZE = 476;

struct PmcCommand {
    u16 code;
    Argument params[4] = {};
    Input data = {};
    bool secret = false; // nothing of the data stays in the mailbox
};

// Results: what the PMC answers, its details in the handle's work area; RC_LENGTH for an answer that finds no
// room; RC_UNKNOWN without a mailbox; RC_SIMULATOR_GONE; RC_BUSY and RC_TIMEOUT for handles with a time-out;
// RC_SYSTEM, also while the PMC still works on a command that somebody gave up, or while something has to be
// taken back first (settle.h).

// Stands for its result wherever a result is wanted.
struct PmcReply {
    i16 result;
    u32 length = 0; // bytes answered
    enum Stage : u8 { unsent, sent, answered } stage = unsent;

    constexpr operator i16() const { return result; }

    // No refusal: the PMC was busy, or the call gave up.
    constexpr bool is_unanswered() const
    {
        return result != RC_OK && (stage != answered || result == RC_BUSY);
    }

    // Nothing has come of it, and it may be sent again: the PMC never got it, or called it busy.
    constexpr bool was_in_vain() const
    {
        if (stage == unsent) return result != RC_OK && result != RC_SIMULATOR_GONE;
        return stage == answered && result == RC_BUSY;
    }
};

// The answer must be as long as the output: RC_SYSTEM when it is shorter, and nothing is written. Without an
// output, any will do.
PmcReply pmc_ask(HandleRecord& record, const PmcCommand& command, Output output = {});

// Takes an answer of any length that finds room.
PmcReply pmc_ask_up_to(HandleRecord& record, const PmcCommand& command, Output room);

// For bodies that go on after a refusal: a PMC that says that it is busy is asked again (link/ask.h).
PmcReply pmc_ask_patiently(HandleRecord& record, const PmcCommand& command, Output output = {});
PmcReply pmc_until_answered(HandleRecord& record, FunctionRef<PmcReply()> ask_once); // another way of asking

// ---- The mailbox itself ------------------------------------------------------------------------------

// The data follow: first the input, then the answer.
struct PmcMailbox {
    u8 request; // raised by one for each command
    u8 answer;  // follows when the command has been answered
    u16 code;
    u32 params[4];
    u32 input_length;
    u32 status;
    u16 detail1, detail2;
    u32 answer_length;
};
static_assert(sizeof(PmcMailbox) == 36);

i16 pmc_status_to_result(u32 status); // what the PMC's answer means for the caller

} // namespace kalep
